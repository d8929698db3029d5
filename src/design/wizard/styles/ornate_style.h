// The styles with bands, frames and lines. They are rows of one table, and share all else.
//
// A page is made from the outside to the inside: each part (the buttons, the head, the plate) takes
// its strip of what is left.
#pragma once

#include "design/wizard/styles/form_decorator.h"

namespace zv {

constexpr int32_t kNoTone = FormMaker::kNoLine;

struct Tones {
  int32_t fill = kNoTone, line = kNoTone;
};

struct OrnateLook {
  int16_t number;  // as recipes keep it
  StyleNumbers numbers;

  // Around everything.
  int16_t edge = 0;
  Tones ground;

  // The title and the texts beside it. `sign`: a picture of the program at the left; 0: none.
  int16_t headHeight = 36, sign = 0;
  Tones head;

  // Buttons get a strip of their own; `outside`: before the head has its turn.
  int16_t barPad = 8;
  bool barIsOutside = false;
  Tones bar;

  int16_t sideBand = 0;  // an empty strip at the left, unless buttons stand at a side
  Tones plate;           // behind the fields
  int16_t footBand = 0;  // a strip in the colour of the head below everything

  // Behind the fields of a group that stand one below the other.
  enum class Rows : uint8_t { kFree, kLabelBand, kLines } rows = Rows::kFree;
  bool framesLooseFieldsOnPaper = false;

  // Lists: the strip of headings, and the lines between columns and around all of them.
  Tones headings;
  int32_t columnLines = kNoTone, outline = kNoTone;
};

class OrnateStyle final : public AFormDecorator {
 public:
  explicit OrnateStyle(const OrnateLook& look) : AFormDecorator(look.numbers), fLook(look) {}

  PageFrame FramePage(FormMaker& maker, const Rect& page, const BarExtent& bar) const override;
  ListFrame FrameList(FormMaker& maker, const ListExtent& list) const override;
  NewObjects DecorateRow(FormMaker& maker, const ListFrame& frame,
                         std::span<const ListColumn> columns) const override;
  NewObjects DecorateGroup(FormMaker& maker, const GroupExtent& group) const override;

 private:
  const OrnateLook& fLook;
};

const OrnateLook* FindOrnateLook(int16_t number);  // null: no style with ornaments has it

}  // namespace zv
