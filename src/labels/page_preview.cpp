/*
 * Shows the sheet scaled down, with its labels and margins, and lets a click choose the first
 * label to be printed. The drawing, the clicks and FindPart all get their rectangles from the same
 * scaling, so they agree on where a label lies. A click changes the shared design and reports it
 * through Changed; LabelChanged has the sheet drawn again. The sheet keeps no copy of the label
 * and works out all places anew from the design.
 */
#include "labels/page_preview.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_text.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class PagePreview::Sheet final : public VView {
 public:
  Sheet(VView* parent, LabelDesign& design) : VView(parent), fDesign(design) {}

  // In the view.
  Rect PlaceOf(int16_t number) const;

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  // From points on the paper to the view, in which it lies as large as it fits.
  struct Fit {
    double scale;
    int32_t left, top;

    Rect operator()(const Rect& rect) const {
      // Each edge is scaled and rounded by itself, so labels that touch on the paper also touch
      // here. At a scale of 0.5 and from 12, a length of 100 ends at 62.
      const auto at = [this](int32_t length, int32_t from) {
        return ClampToPort(from + std::lround(length * scale));
      };
      return {at(rect.top, top), at(rect.left, left), at(rect.bottom, top), at(rect.right, left)};
    }
  };
  Fit GetFit() const;
  void DrawLabelAt(const Rect& place, int16_t turn) const;

  LabelDesign& fDesign;
};

// The smaller of the two ratios makes the whole paper fit, with 12 left free around it, and it is
// centred. Paper of 600 by 800 in a view of 324 by 324 gets the scale 0.375 and lies at left 49,
// top 12.
PagePreview::Sheet::Fit PagePreview::Sheet::GetFit() const {
  constexpr int32_t kAround = 12;
  const Rect paper = fDesign.label.GetPaper();
  // At least 1, as both are divisors.
  const double width = std::max<int>(paper.right, 1), height = std::max<int>(paper.bottom, 1);
  // A view narrower than the space around the paper would give a scale below 0; 0.01 is the least.
  const double scale =
      std::max(std::min((fWidth - 2 * kAround) / width, (fHeight - 2 * kAround) / height), 0.01);
  return {scale, (fWidth - static_cast<int32_t>(width * scale)) / 2,
          (fHeight - static_cast<int32_t>(height * scale)) / 2};
}

// Doesn't ask whether the label lies on the paper; Draw and HandleClick do that with IsOnPaper.
Rect PagePreview::Sheet::PlaceOf(int16_t number) const {
  const Label& label = fDesign.label;
  return GetFit()(RectOfLabel(label, PlaceOfLabel(label, number)));
}

void PagePreview::Sheet::Draw(VPainter& painter) {
  constexpr RGBColor kEdge{0x9000, 0x9000, 0x9000}, kMargin{0xC800, 0xD400, 0xE800},
      kUnprinted{0x8000, 0xA000, 0xD800};
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.FillRect(VRect(0, 0, fWidth, fHeight));
  int32_t h = 0, v = 0;
  // Must come before the port's origin is read. The drawing below goes straight to the port, so
  // each rectangle is moved by h and v first.
  painter.PrepareText();  // makes the port the current one
  painter.GetPortOrigin(h, v);
  const Label& label = fDesign.label;
  const Fit fit = GetFit();
  Rect paper = fit(label.GetPaper());
  OffsetRect(&paper, h, v);
  // This and the next one put the port's clip and font back at the end of Draw.
  const ClipSaver clip;
  const FontSaver font;
  PenNormal();
  {
    const StPortColors colours(kEdge, kWhiteRGB);
    EraseRect(&paper);
    FrameRect(&paper);
  }
  const auto drawMargins = [&](const LabelMargins& margins, const RGBColor& colour) {
    const Rect sheet = label.GetPaper();
    // Margins are measured inwards from the edges, so those at the bottom and right are taken off
    // the size of the sheet.
    Rect inside = fit({margins.top, margins.left, ClampToPort(sheet.bottom - margins.bottom),
                       ClampToPort(sheet.right - margins.right)});
    OffsetRect(&inside, h, v);
    const StPortColors colours(colour, kWhiteRGB);
    for (const int16_t line : {inside.top, inside.bottom}) {
      // The lines stop inside the frame of the paper and leave its edge as drawn.
      MoveTo(paper.left + 1, line);
      LineTo(paper.right - 2, line);
    }
    for (const int16_t line : {inside.left, inside.right}) {
      MoveTo(line, paper.top + 1);
      LineTo(line, paper.bottom - 2);
    }
  };
  drawMargins(label.margins, kMargin);
  int16_t turn = 0;
  for (int16_t number = 1; number <= label.CountPerPage(); ++number) {
    // A label that isn't on the paper is neither drawn nor given a turn.
    if (!IsOnPaper(label, number, label.GetPaper())) continue;
    // With 3 as the first label, 1 and 2 keep the turn 0 and label 3 gets 1.
    if (number >= label.firstLabel) ++turn;
    Rect place = PlaceOf(number);
    OffsetRect(&place, h, v);
    DrawLabelAt(place, turn);
  }
  drawMargins(label.GetPrinterMargins(), kUnprinted);  // also through labels
}

// With its turn on the first page; 0: it is used up.
void PagePreview::Sheet::DrawLabelAt(const Rect& place, int16_t turn) const {
  constexpr RGBColor kUsed{0xB400, 0xB400, 0xB400}, kFrame{0x6000, 0x6000, 0x6000};
  constexpr int kCorner = 6;
  constexpr int16_t kFont = 1, kSize = 9, kLineHeight = 12;
  const bool isUsed = turn == 0;
  const StPortColors colours(kFrame, isUsed ? kUsed : kWhiteRGB);
  EraseRoundRect(&place, kCorner, kCorner);
  FrameRoundRect(&place, kCorner, kCorner);
  // Used labels have no number, nor do those too low for a line of text.
  if (isUsed || place.bottom - place.top < kLineHeight) return;
  TextFont(kFont);
  TextSize(kSize);
  TextFace(1);
  PStr<15> text;
  NumToPString(turn, text);
  // Centres a box of one line: in a place from 10 to 50 it goes from 24 to 36.
  const auto middle = static_cast<int16_t>((place.top + place.bottom - kLineHeight) / 2);
  DrawTextInBox(text.View(),
                {middle, place.left, static_cast<int16_t>(middle + kLineHeight), place.right},
                kJustifyCenter);
}

bool PagePreview::Sheet::HandleClick(VClic& click) {
  Label& label = fDesign.label;
  // Clicks come in coordinates of the view, like PlaceOf, so the port's origin isn't added here.
  const Point point{ClampToPort(click.GetY()), ClampToPort(click.GetX())};
  for (int16_t number = 1; number <= label.CountPerPage(); ++number) {
    const Rect place = PlaceOf(number);
    if (!PtInRect(point, &place) || !IsOnPaper(label, number, label.GetPaper())) continue;
    // A click on the label that is first already reports no change.
    if (label.firstLabel != number) {
      label.firstLabel = number;
      fDesign.Changed(LabelChange::kSheet);
    }
    break;
  }
  // Also true for a click beside the labels, which changes nothing.
  return true;
}

PagePreview::PagePreview(const AreaPlace& place, LabelDesign& design)
    : LabelArea(place, design), fSheet(new Sheet(this, design)) {
  SetContentView(fSheet);
}

void PagePreview::LabelChanged() { fSheet->Refresh(Redraw::kLater); }

// Takes the number of a label as text and gives its place in the window. Text that gives a number
// below 1 finds nothing and leaves the rectangle alone.
bool PagePreview::FindPart(PView number, PView, Rect& inWindow) {
  const int32_t label = PStringToLong(number);
  if (label < 1) return false;
  int32_t h, v;
  fSheet->GetOrigin(h, v);
  inWindow = fSheet->PlaceOf(static_cast<int16_t>(label));
  // PlaceOf answers in the view; its origin leads to the window.
  OffsetRect(&inWindow, h, v);
  return true;
}

}  // namespace zv
