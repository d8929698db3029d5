// The style of a generated form: what stands around and behind its fields. Styles hold nothing;
// each operation gets all that it needs, and answers with objects. Where fields, columns and
// buttons go is the builders' work (page_builder.h, list_builder.h), by the numbers of the style.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "design/wizard/object_makers.h"

namespace zv {

struct StyleNumbers {
  // Forms for one record.
  int16_t rowGap = 8, labelGap = 8, fieldGap = 24;  // between fields below and beside each other
  int16_t insetH = 20, insetV = 20;                 // around all fields, inside the frame's content
  Rect groupMargins{30, 12, 12, 12};                // around the fields of a named group
  bool hasLabelColumn = true;  // labels end where the fields begin; else they begin side by side

  // Lists. The first column begins at `leftMargin`, the last one ends before `rightMargin`.
  int16_t columnGap = 16, leftMargin = 12, rightMargin = 12;
};

// The buttons as they were made, with their corner at 0, 0. Without buttons all is empty.
struct BarExtent {
  BarSide side = BarSide::kNone;
  Rect bounds{};
  Rect withoutTexts{};  // names below pictures may be wider than these
};

struct PageFrame {
  NewObjects objects;
  Rect content{};  // for the fields
  Rect bar{};      // for the buttons, which are aligned in it; those that have no room are left out
  Rect band{};  // for ornaments of the family, which stretch over it; empty: they stay in the bar
};

struct ListExtent {
  int32_t width = 0;        // of the form
  int32_t labelHeight = 0;  // 0: there are none
  int32_t rowHeight = 0;    // of the fields
  BarExtent bar;
};

// From the top of the form. What stands above `headerEnd` shows once, what lies between that and
// `detailEnd` once for each row, the rest below the rows.
struct ListFrame {
  NewObjects objects;
  int32_t labelTop = 0, headerEnd = 0, fieldTop = 0, detailEnd = 0, breakEnd = 0, footerEnd = 0;
  Rect bar{}, band{};  // as those of a page
};

struct ListColumn {
  Rect label, field;  // the label is empty when there is none
  FieldType type;
};

// The fields of a group that stand on one page.
struct GroupExtent {
  PView name;     // empty: loose fields
  Rect area{};    // that was free for it
  Rect fields{};  // around all fields and labels
  std::span<const Rect> labelRects, fieldRects;
};

class AFormDecorator {
 public:
  explicit AFormDecorator(const StyleNumbers& numbers) : fNumbers(numbers) {}
  virtual ~AFormDecorator() = default;

  const StyleNumbers& Numbers() const { return fNumbers; }

  // The usual ones are those of Plain: a title and texts in the head, hairlines between rows.
  virtual PageFrame FramePage(FormMaker& maker, const Rect& page, const BarExtent& bar) const;
  virtual ListFrame FrameList(FormMaker& maker, const ListExtent& list) const;
  // Between the labels and fields of a list, and behind them. Usual: the edges of columns, which
  // users can drag.
  virtual NewObjects DecorateRow(FormMaker& maker, const ListFrame& frame,
                                 std::span<const ListColumn> columns) const;
  // Behind the fields of a page. Usual: a box with the name around a named group.
  virtual NewObjects DecorateGroup(FormMaker& maker, const GroupExtent& group) const;

 private:
  const StyleNumbers fNumbers;
};

// That of a head whose usual height is too low for the recipe's titles.
int32_t HeightOfHead(const FormMaker& maker, int32_t usual);

// For this recipe, since screen and paper may differ. A number that no style has: Plain.
std::unique_ptr<AFormDecorator> NewFormDecorator(const AFormSample& sample);

}  // namespace zv
