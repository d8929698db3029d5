// Properties of objects that need what the database has: its tables, lists and pictures.
#pragma once

#include <string>
#include <vector>

#include "design/formeditor/layout_editor.h"

namespace zv {

enum MorePropertyNumber : int16_t {
  kGrowsOnPaperProperty = 260,
  kSeveralRowsProperty = 462,
  kMinimumProperty = 275,
  kMaximumProperty = 276,
  kChoiceListProperty = 277,
  kRequiredListProperty = 278,
  kExcludedListProperty = 279,
  kFillProperty = 223,
  kFrameProperty = 225,
  kSubformPrintingProperty = 261,
  kSubformTableProperty = 340,
  kRowSelectionProperty = 344,
  kRowsEnterableProperty = 345,
  kRowsDeletableProperty = 348,
  kPictureProperty = 354,
  kPicturePlaceProperty = 350,
  // Whether users may change the object, and then which of its properties.
  kUserEditableProperty = 470,
  kTextsForUsersProperty = 471,
  kPlaceForUsersProperty = 472,
  kLookForUsersProperty = 473,
  kLanguageProperty = 283,
  kOutlineProperty = 20008,  // these two are this editor's own
  kShadowProperty = 20016,
};
constexpr uint8_t kPrintedInFull = 0x40;  // option of subforms
// One of the last three. Also where nobody has chosen any: then all are meant.
bool MayUsersChange(const LayoutObject& object, int16_t property);

void RegisterMoreProperties();  // once, before anything is asked for

// What the database offers for the property of the selected objects; texts that aren't among them
// may be typed, too. Empty: nothing in particular.
std::vector<std::string> OfferedValues(const LayoutEditor& editor, int16_t property);
std::vector<std::string> FontNames();
std::vector<std::string> ChoiceListNames();
std::vector<std::string> PictureNames();  // of the database's library

}  // namespace zv
