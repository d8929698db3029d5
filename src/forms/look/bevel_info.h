// What the title of a bevel button says: text, pictures, shape and menu, between ";":
//
//   title; picture; background; place of the title; shows title; shows picture; kind; margin h;
//   margin v; offset while pressed; menu; underlined while pressed
#pragma once

#include "forms/look/named_picture.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VIObj;

// Numbers that the looks know; all others have a face of their own, or none.
enum BevelKind : int16_t {
  kFlatBevel = 0,
  kPlainBevel = 1,
  kPushButtonBevel = 2,
  kFramelessBevel = 3,   // the arrow of its menu sits in the corner of the picture
  kBackgroundBevel = 4,  // the background holds four frames, as the picture does
  kRoundBevel = 5,
  kHelpBevel = 6,
  kToolBevel = 7,
  kThemeBevel = 8,
  kRoundedBevel = 9,
  kStretchedBackground = 1966,
  kTiledBackground = 1967,
  kMenuBevel = 1969,
  kListHeaderBevel = 1970,
  kGroupBevel = 1971,
  kDisclosureBevel = 1972,
};
enum BevelMenu : int16_t { kNoBevelMenu = 0, kMenuOnAll = 1, kMenuOnArrow = 2 };

struct VI_BevelInfoBlock {
  explicit VI_BevelInfoBlock(PView title = {});

  bool isComplete = false;  // it names a menu; else the button is a plain one
  PStr<255> title, picture, background;
  int16_t titlePosition = 0;
  bool showsTitle = false, showsPicture = false;
  int16_t kind = kPlainBevel;  // BevelKind
  int16_t marginH = 10, marginV = 10, pressOffset = 0;
  int16_t menu = kNoBevelMenu;  // BevelMenu
  bool underlinesPressed = false;

  bool IsUsable() const;  // others don't follow the mouse
  // 1 the button, 2 its menu, 0 neither. After a look has laid it out.
  int16_t HitPart(Point where) const;

  // Where everything stands.
  Rect bounds{}, content{}, arrow{}, titleRect{}, pictureRect{};
  std::string text;  // the title in lines
  bool hasSeveralLines = false;

  // Beside, above or below each other in `content`, in the port's font.
  void Place(const VIObj& object, const NamedPicture& shown);
};

// Parts of `changes` that aren't empty take the place of the stored ones.
PStr<255> ParamStringMerger(PView stored, PView changes);

}  // namespace zv
