// What a structure consists of: client, server and compilers know its resources by these types.
#pragma once

#include "platform/base/types.h"

namespace zv {

inline constexpr ResType kStructureType = "PRZv"_4;  // settings of the database, and its tables
inline constexpr ResType kTableNamesType = "WNZv"_4;
inline constexpr ResType kTableType = "FIZv"_4;  // a table with its fields
inline constexpr ResType kTableFormsType = "TFZv"_4;
inline constexpr ResType kFormType = "FOZv"_4;
inline constexpr ResType kMethodsType = "TPZv"_4;  // the list of project methods
inline constexpr ResType kDatabaseMethodsType = "DBPR"_4;
inline constexpr ResType kCodeType = "CCZv"_4;  // a method, whatever it belongs to
inline constexpr ResType kMenuBarsType = "LIBA"_4;
inline constexpr ResType kMenuBarType = "BAZv"_4;
inline constexpr ResType kMenuBarPictureType = "MEPI"_4;  // 500 + number of the bar
inline constexpr ResType kMenuType = "MENZ"_4;
inline constexpr ResType kUsersType = "PAZv"_4;
inline constexpr ResType kChoiceListsType = "LEZv"_4;
inline constexpr ResType kChoiceListType = "List"_4;
inline constexpr ResType kPicturesType =
    "PIC#"_4;  // the picture library, whose pictures are 'PICT'
inline constexpr ResType kPictureSettingsType = "PIWZ"_4;  // cells of a picture
inline constexpr ResType kTipsType = "LiHe"_4;
inline constexpr ResType kTipType = "HEZv"_4;
inline constexpr ResType kStylesType = "Stlx"_4;  // text styles
inline constexpr ResType kFormatsType = "STZv"_4;
inline constexpr ResType kSaidByTextType =
    "SAID"_4;  // what the text of the database said of its forms and methods

}  // namespace zv
