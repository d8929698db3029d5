// Properties of controls that lie in parts of their formats, and what they do with drags and double
// clicks.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

enum ControlPropertyNumber : int16_t {
  kBooleanDisplayProperty = 252,
  kTrueTextProperty = 174,
  kFalseTextProperty = 175,
  kMenuAloneProperty = 177,  // of a pop-up menu, which then shows nothing until it is clicked
  kTransparentProperty = 227,
  kTabSideProperty = 604,  // of a tab control, which keeps it as the alignment of its text
  kAutoSizeProperty = 343,
  kSpellingProperty = 272,
  kLeastValueProperty = 290,
  kGreatestValueProperty = 291,
  kScaleStepProperty = 292,
  kMouseStepProperty = 293,
  kScaleBeforeProperty = 294,
  kScaleLabelsProperty = 296,
  kScaleTicksProperty = 297,
  kFollowsMouseProperty = 298,
  kScaleFormatProperty = 171,
  kPictureRowsProperty = 300,
  kPictureColumnsProperty = 301,
  kStepsWhileHeldProperty = 302,
  kWrapsProperty = 303,
  kRollsOverProperty = 304,
  kSwitchesBackProperty = 305,
  kDisabledCellProperty = 306,
  kPictureDelayProperty = 307,
  kGridRowsProperty = 310,
  kGridColumnsProperty = 311,
  kMenuRowsProperty = 320,
  kMenuColumnsProperty = 321,
  kMenuMarginHProperty = 322,
  kMenuMarginVProperty = 323,
  kRowActionProperty = 346,
  kEmptyAreaActionProperty = 347,
  kTitlePlaceProperty = 499,
  kBevelKindProperty = 500,
  kButtonPictureProperty = 502,
  kBackgroundPictureProperty = 504,
  kShowsTitleProperty = 505,
  kShowsPictureProperty = 506,
  kPressOffsetProperty = 507,
  kBevelMarginHProperty = 508,
  kBevelMarginVProperty = 509,
  kThreeStatesProperty = 510,
  kPushesProperty = 511,
  kBevelMenuProperty = 513,
  kAutoDragProperty = 515,
  kAutoDropProperty = 516,
  kCellPictureProperty = 601,  // of picture buttons and menus, which have no library picture
  kSubformFocusProperty = 602,
  kSubformBarProperty = 603,
};
void RegisterControlProperties();  // once

bool IsMenuAlone(const LayoutObject& object);

// Of the field or variable, as fields have it. -1: nothing, or nobody knows.
int TypeOfData(const LayoutObject& object, TableDefinition formTable);

// Of a field that is true or false. ";" would make two buttons of it.
PStr<255> TitleOfBox(PView field);
// Once it shows other data than before: formats of dates and pictures mean nothing for texts.
void ForgetFormatOf(int dataBefore, EditableObject& object, TableDefinition formTable);
// Of a field that became a variable, or the other way round: it shows the same data as before, in
// the same format, as far as it can.
void KeepData(const LayoutObject& before, LayoutObject& object, TableDefinition formTable);

// Dates, times and pictures have formats with names, which are stored as numbers. Which ones is up
// to what the object shows.
std::string ShownFormat(const LayoutObject& object, std::string_view stored,
                        TableDefinition formTable);
std::string StoredFormat(const LayoutObject& object, std::string_view shown,
                         TableDefinition formTable);
std::vector<std::string> OfferedFormats(const LayoutObject& object, TableDefinition formTable);
std::vector<std::string> NamesOfFormats(int16_t fieldType);  // by their numbers, from 1

}  // namespace zv
