/*
 * Works out where labels lie on a sheet and how large they can be. A new label takes its paper and
 * margins from a print record. PlaceOfLabel turns a number into column and row, RectOfLabel turns
 * these into points, and IsOnPaper and PrintableRectOfLabels build on both. The divisions by
 * `across` and `down` need counts of at least 1, which Mend ensures.
 */
#include "labels/label.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/draw/fonts.h"
#include "shell/printing/print_job.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr int16_t kUsualFont = 1;

int16_t Height(const Rect& rect) { return static_cast<int16_t>(rect.bottom - rect.top); }
int16_t Width(const Rect& rect) { return static_cast<int16_t>(rect.right - rect.left); }

int16_t AtLeastOne(int32_t length) { return std::max(ClampToPort(length), int16_t{1}); }

// In labels that the margins rule, rows share the height of the paper between them: what a label
// is higher than whole points would add up from row to row.
int32_t TopOfRow(const Label& label, int32_t row) {
  // The gap is added because each row brings one, also the last, and RectOfLabel takes it off
  // again. With 842 points of paper, margins of 18 and no gap, 7 rows share 806: they begin at 18,
  // 133, 248 and so on, and the last ends at 824. A fixed height of 115 would end at 823.
  const int32_t inside =
      Height(label.GetPaper()) - label.margins.top - label.margins.bottom + label.verticalGap;
  // With less than a point for each row, rows would fall together, so the fixed height counts.
  if (!label.sizesByMargins || inside < label.down)
    return label.margins.top + row * (label.height + label.verticalGap);
  return label.margins.top + row * inside / label.down;
}

}  // namespace

LabelLook::LabelLook() {
  GetQDGlobalsBlack(&framePattern);
  GetFontName(kUsualFont, fontName.bytes);
}

// Upright, however the last document was printed.
Label::Label() {
  PrintRecord record = GetJobPrintRecord();
  ForgetLastDocument(record);
  // Comes before SetPrintRecord, which reads the margins from the record.
  PMSetOrientation(record.Format(), kPMPortrait);
  SetPrintRecord(record);
}

// Copies of a label share their record, so it is replaced and not altered: theirs stays as it was.
// The margins that the label had are overwritten.
void Label::SetPrintRecord(const PrintRecord& record) {
  printRecord = std::make_shared<const PrintRecord>(record);
  margins = GetPrinterMargins();
}

LabelMargins Label::GetPrinterMargins() const {
  Rect page, paper;
  GetPageRect(*printRecord, page);
  GetPaperRect(*printRecord, paper);
  return {.top = ClampToPort(page.top - paper.top),
          .bottom = ClampToPort(paper.bottom - page.bottom),
          .left = ClampToPort(page.left - paper.left),
          .right = ClampToPort(paper.right - page.right)};
}

Rect Label::GetPaper() const {
  Rect paper;
  GetPaperRect(*printRecord, paper);
  return {0, 0, Height(paper), Width(paper)};
}

bool Label::IsLandscape() const {
  uint16_t orientation = kPMPortrait;
  PMGetOrientation(printRecord->Format(), &orientation);
  return orientation == kPMLandscape || orientation == kPMReverseLandscape;
}

void Label::Mend() {
  // The counts come first, since CountPerPage multiplies them: at most 25 * 25 = 625, which an
  // int16_t holds.
  across = std::clamp(across, int16_t{1}, kMostInRow);
  down = std::clamp(down, int16_t{1}, kMostInRow);
  width = std::max(width, int16_t{1});
  height = std::max(height, int16_t{1});
  firstLabel = std::clamp(firstLabel, int16_t{1}, CountPerPage());
  labelsPerRecord = std::max(labelsPerRecord, int16_t{1});
}

LabelPlace PlaceOfLabel(const Label& label, int16_t number) {
  // With 2 across and 7 down, number 9 has 8 before it: row by row that is column 0, row 4;
  // filling down it is column 1, row 1.
  const int before = number - 1;
  return label.fillsDown ? LabelPlace{.column = static_cast<int16_t>(before / label.down),
                                      .row = static_cast<int16_t>(before % label.down)}
                         : LabelPlace{.column = static_cast<int16_t>(before % label.across),
                                      .row = static_cast<int16_t>(before / label.across)};
}

Rect RectOfLabel(const Label& label, LabelPlace place) {
  const int32_t left = label.margins.left + place.column * (label.width + label.horizontalGap);
  const int32_t top = TopOfRow(label, place.row);
  const int32_t bottom = TopOfRow(label, place.row + 1) - label.verticalGap;
  return {ClampToPort(top), ClampToPort(left), ClampToPort(std::max(bottom, top + 1)),
          ClampToPort(left + label.width)};
}

bool IsOnPaper(const Label& label, int16_t number, const Rect& paper) {
  const Rect place = RectOfLabel(label, PlaceOfLabel(label, number));
  return number == 1 || (place.left + place.right < 2 * paper.right &&
                         place.top + place.bottom < 2 * paper.bottom);
}

Rect PrintableRectOfLabels(const Label& label) {
  const Rect paper = label.GetPaper();
  const LabelMargins margins = label.GetPrinterMargins();
  const Rect page{margins.top, margins.left, ClampToPort(paper.bottom - margins.bottom),
                  ClampToPort(paper.right - margins.right)};
  Rect common{0, 0, label.height, label.width};
  for (int16_t number = 1; number <= label.CountPerPage(); ++number) {
    if (!IsOnPaper(label, number, paper)) continue;
    Rect seen = RectOfLabel(label, PlaceOfLabel(label, number));
    // Kept from before the clipping, so that what is cut off at the top or left still counts from
    // the label's own corner.
    const Point corner{seen.top, seen.left};
    SectRect(&seen, &page, &seen);
    OffsetRect(&seen, ClampToPort(-corner.h), ClampToPort(-corner.v));
    // When the labels have no printable part in common, the whole label is given.
    if (!SectRect(&common, &seen, &common)) return {0, 0, label.height, label.width};
  }
  return common;
}

void FitLabelToPaper(Label& label) {
  // Two labels across 559 points with a gap of 5 get (559 - 5) / 2 = 277 each.
  const auto share = [](int32_t length, int32_t gap, int32_t count) {
    return AtLeastOne((length - gap * (count - 1)) / count);
  };
  const Rect paper = label.GetPaper();
  const LabelMargins& margins = label.margins;
  label.width =
      share(Width(paper) - margins.left - margins.right, label.horizontalGap, label.across);
  label.height = share(Height(paper) - margins.top - margins.bottom, label.verticalGap, label.down);
}

}  // namespace zv
