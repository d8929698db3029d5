// Labels: a sheet with so many of them across and down, and the drawing that each of them gets.
//
//   Label label;                       // as new ones are, on the paper of the print job
//   label.elements.push_back(...);     // from the back to the front
//   PrintLabels(...)                   // label_printing.h
//
// All lengths are points. Elements have their places from the corner of the label, so they stay
// there whatever size it gets. Printing and each editor work on a copy of their own.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/memory.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {

struct LabelFieldRef {
  int16_t table = 0, field = 0;
  bool startsLine = false;

  bool operator==(const LabelFieldRef&) const = default;
};

// As documents have them.
enum class LabelKind : int16_t {
  kText = 1,
  kRectangle = 2,
  kRoundRectangle = 3,
  kOval = 4,
  kLine = 5,
  kPicture = 6,
  kFields = 7,  // what the records hold
};

enum LabelLine : int16_t {  // the justification of a line
  kFallingLine = 0,         // from the top left
  kRisingLine = 1,
  kVerticalLine = 2,
  kHorizontalLine = 3,
};

// A colour is a ColourNumber, but for the first one here. As a background, one below 0 stands for
// none: what lies below shows through.
constexpr int16_t kLabelBlack = 271, kLabelWhite = 256;

// Black on white, until the user chooses otherwise.
struct LabelLook {
  Pattern framePattern, fillPattern{};
  int16_t lineThickness = 1;  // 0: no frame
  int16_t frameForeColor = kLabelBlack, frameBackColor = kLabelWhite;
  int16_t fillForeColor = kLabelBlack, fillBackColor = kLabelWhite;
  PStr<41> fontName;
  int16_t fontSize = 9;
  uint8_t textStyle = 0;
  int16_t justification = 0;

  LabelLook();
  bool operator==(const LabelLook&) const = default;
};

// 'PICT' data, shared by the copies of an element.
using LabelPicture = std::shared_ptr<char*>;

struct LabelElement : LabelLook {
  LabelKind kind = LabelKind::kText;
  Rect bounds{0, 0, 1, 1};
  bool isSelected = false;  // in the editor
  std::string text;         // of a text
  PStr<41> format;          // of values
  std::vector<LabelFieldRef> fields;
  int16_t lastFieldType = 0;  // of the field that came last; see FieldType
  LabelPicture picture;       // null: it is missing

  // Kept for whoever has written them.
  int16_t reserved = 0;
  std::array<int32_t, 4> spareValues{1, 2, 3, 4};

  bool HasText() const { return kind == LabelKind::kText || kind == LabelKind::kFields; }
};

enum class LabelUnit : int32_t { kPoints = 1, kMillimetres = 2, kCentimetres = 3, kInches = 4 };

struct LabelMargins {
  int16_t top = 0, bottom = 0, left = 0, right = 0;
};

struct Label {
  static constexpr int16_t kMostInRow = 25;
  static constexpr size_t kMostElements = 500;
  static constexpr int16_t kNoForm = -1;

  Label();  // empty, on the paper of the running job

  // --- The sheet ---

  int16_t width = 255, height = 113;
  int16_t across = 2, down = 7;
  LabelMargins margins;
  int16_t horizontalGap = 0, verticalGap = 0;
  int16_t firstLabel = 1;       // on the first page, from 1; those before are used up
  bool fillsDown = false;       // one column after the other, else row by row
  bool sizesByMargins = false;  // the right and bottom margins are what the user gives
  std::shared_ptr<const PrintRecord> printRecord;  // never null

  // --- What is printed ---

  int16_t labelsPerRecord = 1;
  int16_t layoutForm = kNoForm;  // printed in place of the elements
  PStr<41> layoutFormName;       // by which it is found, since its number may be another one's
  PStr<41> methodName;           // runs meanwhile; empty: none
  bool runsPerLabel = false;     // else once for each record
  std::vector<LabelElement> elements;
  LabelLook usualLook;  // that new elements begin with

  // --- For the editor ---

  LabelUnit unit = LabelUnit::kPoints;
  PStr<255> documentName;  // that it was saved under

  PStr<41> spareText;
  std::array<int32_t, 3> spareValues{1, 2, 3};

  // Brings counts and sizes that can't be printed back to what can.
  void Mend();
  int16_t CountPerPage() const { return static_cast<int16_t>(across * down); }
  bool PrintsForm() const { return layoutForm != kNoForm; }

  // The paper from its own corner, and what of it can't be printed on.
  Rect GetPaper() const;
  bool IsLandscape() const;
  void SetPrintRecord(const PrintRecord& record);
  LabelMargins GetPrinterMargins() const;
};

// Of the label that lies so many places behind the first one, on the paper. `column` and `row`
// count from 0.
struct LabelPlace {
  int16_t column = 0, row = 0;
};
LabelPlace PlaceOfLabel(const Label& label, int16_t number);  // from 1
Rect RectOfLabel(const Label& label, LabelPlace place);
// More may be counted than the paper has room for: those whose middle lies beyond it are none. The
// first one always is.
bool IsOnPaper(const Label& label, int16_t number, const Rect& paper);
// What of a label comes onto paper wherever it lies on the sheet, from its own corner.
Rect PrintableRectOfLabels(const Label& label);

// Width and height that use up the paper inside the margins.
void FitLabelToPaper(Label& label);

}  // namespace zv
