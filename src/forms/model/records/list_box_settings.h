// All that is stored of a list box besides its place: a table of arrays, with a header above each.
//
// Colours are 0x00BBGGRR. Below 0 stands the usual one.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "forms/model/records/form_record.h"
#include "toolbox/core/typed_value.h"

namespace zv {

constexpr int32_t kUsualGridColour = -1;

enum class GridJustification : uint8_t {
  kAutomatic = 0,  // by the type of what shows
  kLeft = 1,
  kRight = 2,
  kCentre = 3,
};

struct GridFont {
  int16_t styleSheet = -1;  // -1: none
  int16_t font = 1, size = 9;
  uint8_t face = 0;
  GridJustification justification = GridJustification::kAutomatic;
  int32_t colour = kUsualGridColour;

  bool operator==(const GridFont&) const = default;
};

enum class GridBooleans : uint8_t { kTexts = 1, kCheckBox = 2 };

// By the type of the array one of them counts.
struct GridFormat {
  PStr<255> text, number;
  uint8_t date = 1, time = 1, picture = 1;  // the numbers of built-in formats
  GridBooleans booleans = GridBooleans::kCheckBox;
  PStr<255> trueText, falseText, checkBoxTitle;
};

struct GridColours {  // behind rows 2, 4, 6, and 1, 3, 5
  int32_t even = 0xFFFFFF, odd = 0xFFFFFF;
};

// Of variables that don't exist yet. A column of times is an array of longints.
enum class GridArrayKind : uint8_t {
  kText = 0,
  kString = 1,
  kLongText = 2,
  kReal = 3,
  kDate = 4,
  kTime = 5,
  kPicture = 6,
  kBoolean = 7,
};

struct GridHeader {
  PStr<63> name;
  VariableRef variable;  // 1: sorted upwards, 2: downwards; no name: none
  PStr<255> title;
  GridFont font;

  enum PictureSource : uint8_t { kVariable = 1, kLibrary = 2, kResource = 3 };
  PictureSource pictureSource = kVariable;
  PStr<63> pictureName;           // or number, in a library
  VariableRef pictureVariable;    // no name: none
  bool isPictureAtRight = false;  // of the title
  HelpTipRef helpTip;
};

struct GridColumn {
  PStr<63> name;
  VariableRef variable;  // no name: an empty column
  GridArrayKind kind = GridArrayKind::kText;
  bool isVisible = true;
  int16_t width = 0;
  int16_t minimumWidth = -1, maximumWidth = -1;  // -1: as narrow, or wide, as columns get
  bool isResizable = true, isEnterable = true;
  PStr<255> filter;
  // Below 1: none. A value has to stand in the second, and must not stand in the third.
  int16_t choiceList = -1, requiredList = -1, excludedList = -1;
  uint64_t eventMask = 0;
  int16_t objectMethod = 0;
  bool showsNumbersAsCheckBoxes = false;
  GridFont font;
  GridFormat format;
  GridColours colours;
  GridHeader header;
};

// Arrays with an element for each row.
enum GridRowArray : uint8_t { kRowStyles = 0, kRowTextColours = 1, kRowBackColours = 2 };
constexpr int32_t kGridRowArrays = 3;

constexpr int16_t kHighestGridRow = 32000, kWidestGridColumn = 32000;
constexpr int16_t GridRowHeight(int32_t height) {
  return static_cast<int16_t>(std::clamp<int32_t>(height, 1, kHighestGridRow));
}

struct ListBoxSettings {
  int16_t rowHeight = 17;
  bool showsHeaders = true;
  bool horizontalScrollBar = true, verticalScrollBar = true;
  bool isSortable = true;  // by a click on a header
  bool selectsSeveralRows = true;
  bool hasMovableRows = false;
  bool horizontalLines = true, verticalLines = true;
  int32_t horizontalLineColour = kUsualGridColour, verticalLineColour = kUsualGridColour;
  std::array<VariableRef, kGridRowArrays> rowArrays;  // by GridRowArray; no name: none
  int32_t lockedColumns = 0;                          // at the left, which stay where they are
  GridFont font;                                      // of columns that are added
  GridColours colours;
  std::vector<GridColumn> columns;
};

}  // namespace zv
