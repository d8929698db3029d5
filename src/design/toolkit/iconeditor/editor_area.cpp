/*
 * Stacks a bar with three ink fields on top of the picture pane and offers both as one area of a
 * dialog. The ink belongs to the editor inside the pane: the bar reads it when it draws and writes
 * it when a menu has been used, so ShowInk only has to repaint. FindPart turns the name of a
 * field, or the place of a dot, into a rectangle in the window.
 */
#include "design/toolkit/iconeditor/editor_area.h"

#include <charconv>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "resources/design/toolkit.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/frames/frame_places.h"

namespace zv {
namespace {

constexpr int32_t kBarHeight = 24;

// Dots have red in the high byte, menus in the low one.
uint32_t Exchanged(uint32_t colour) {
  // The same exchange leads both ways: 0xFF8000 becomes 0x0080FF and back again.
  return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
RGBColor ToRGB(uint32_t dot) {
  const auto part = [dot](int shift) {
    // Spreads 8 bits over 16, so 0xFF becomes 0xFFFF and 0x80 becomes 0x8080.
    return static_cast<uint16_t>((dot >> shift & 0xFF) * 0x101);
  };
  return {part(16), part(8), part(0)};
}

}  // namespace

class IconEditorArea::InkBar final : public VFrame {
 public:
  // FindPart lists its names in this order, and the labels are fetched by it too, one further on.
  enum Field : int32_t { kPen, kFill, kPattern, kFields };

  InkBar(VView* parent, const VRect& bounds, PictureEditorPane*& pane)
      : VFrame(parent, &bounds), fPane(pane) {}

  // Drawing, presses and FindPart share these places. The fill field begins at 110 + 56 = 166 and
  // is 44 wide.
  static VRect PlaceOf(int32_t field) {
    constexpr int32_t kWidth = 110, kLabel = 56, kSwatch = 44;
    return VRect(field * kWidth + kLabel, 3, kSwatch, kBarHeight - 7);
  }

  void Draw(VPainter& painter) override {
    constexpr int16_t kLabelSize = 11;
    painter.SetFillPattern(kPatternSolid);
    painter.SetFillColorIndex(kFaceRole);
    painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());
    painter.PrepareText();
    const StPortColors labels(kBlackRGB, kWhiteRGB);
    int32_t h = 0, v = 0;
    painter.GetPortOrigin(h, v);
    const PictureInk& ink = fPane->GetEditor().ink;
    for (int32_t field = 0; field < kFields; ++field) {
      const VRect place = PlaceOf(field);
      Rect swatch;
      place.ToQDRect(swatch);
      // The calls below draw in coordinates of the port, not of this view, so its origin is added.
      OffsetRect(&swatch, static_cast<int16_t>(h), static_cast<int16_t>(v));
      TextFont(0);
      TextSize(kLabelSize);
      const PStr<255> label = GetIndexedString(kDrawingToolTexts[field + 1]);
      MoveTo(static_cast<int16_t>(swatch.left - 6 - StringWidth(label)),
             static_cast<int16_t>(swatch.bottom - 4));
      DrawString(label);
      // In the pattern field set bits show the fill colour and the others the pen colour, as
      // FillSelectionWithInk uses them.
      const StPortColors colours(ToRGB(field == kPen ? ink.penColour : ink.fillColour),
                                 field == kPattern ? ToRGB(ink.penColour) : kWhiteRGB);
      field == kPattern ? FillRect(&swatch, &ink.pattern) : PaintRect(&swatch);
      const StPortColors plain(kBlackRGB, kWhiteRGB);
      FrameRect(&swatch);
    }
  }

  bool HandleClick(VClic& click) override {
    for (int32_t field = 0; field < kFields; ++field) {
      const VRect place = PlaceOf(field);
      if (!place.Contains(click)) continue;
      VPoint below(place.GetX(), place.GetY() + place.GetHeight());
      ConvertPoint(*this, nullptr, below);
      Choose(field, {static_cast<int16_t>(below.GetY()), static_cast<int16_t>(below.GetX())});
      break;
    }
    return true;
  }

 private:
  void Choose(int32_t field, Point place) {
    // The bar may be gone when the menu closes, so this is tested before the ink is touched.
    const FrameRef self(this);
    PictureInk& ink = fPane->GetEditor().ink;
    if (field == kPattern) {
      VPatternMenu menu(0);
      const int32_t item = menu.PopUp(place);
      if (!self || item == 0) return;
      // An item that yields no pattern sets the one that a new PictureInk has.
      if (!GetMenuPattern(item, ink.pattern)) ink.pattern = PictureInk().pattern;
    } else {
      uint32_t& colour = field == kPen ? ink.penColour : ink.fillColour;
      VColorMenu menu(Exchanged(colour));
      const int32_t item = menu.PopUp(place);
      if (!self || item == 0) return;
      colour = Exchanged(menu.ValueOf(item)) & kWhiteDot;
    }
    Refresh(Redraw::kLater);
  }

  // A reference to the pointer in the easel, which is not set yet when the bar is made; it must
  // not be followed before the pane exists.
  PictureEditorPane*& fPane;
};

class IconEditorArea::Easel final : public VView {
 public:
  Easel(VView* parent, PictureHost& host)
      : VView(parent),
        bar(new InkBar(this, VRect(0, 0, GetWidth(), kBarHeight), pane)),
        pane(new PictureEditorPane(this, host)) {
    Layout(Redraw::kNone);
  }

  void SetSize(int32_t width, int32_t height, Redraw redraw) override {
    // First, because the layout asks for the new width and height.
    VView::SetSize(width, height, redraw);
    Layout(redraw);
  }

  InkBar* const bar;
  PictureEditorPane* pane;

 private:
  void Layout(Redraw redraw) {
    bar->SetSize(GetWidth(), kBarHeight, redraw);
    pane->SetPosition(0, kBarHeight, redraw);
    // An easel lower than the bar gives the pane a height of 0, not a negative one.
    pane->SetSize(GetWidth(), std::max(GetHeight() - kBarHeight, 0), redraw);
  }
};

IconEditorArea::IconEditorArea(const AreaPlace& place, PictureHost& host, MessageTarget* dialog)
    : VPlugIn(place, dialog), fEasel(new Easel(this, host)) {
  SetContentView(fEasel);
  SetActive(true);
}

PictureEditorView& IconEditorArea::GetEditor() const { return fEasel->pane->GetEditor(); }

void IconEditorArea::ShowInk() { fEasel->bar->Refresh(Redraw::kLater); }

bool IconEditorArea::FindPart(PView name, PView, Rect& inWindow) {
  static constexpr const char* kFields[] = {"pen", "fill", "pattern"};
  VRect place;
  VFrame* frame = fEasel->bar;
  const auto* field = std::ranges::find_if(
      kFields, [&](const char* each) { return AreTextsEqual(PView(each), name); });
  if (field != std::end(kFields)) {
    // The position in the list serves as the field.
    place = InkBar::PlaceOf(static_cast<int32_t>(field - kFields));
  } else {
    DotPoint dot;
    const char* const end = name.data() + name.size();
    const auto x = std::from_chars(name.data(), end, dot.x);
    // The end is tested before the comma is read, since the name need not have a character after
    // it. "12,7" gives dot (12, 7), and "12" alone is refused.
    if (x.ec != std::errc() || x.ptr == end || *x.ptr != ',') return false;
    if (std::from_chars(x.ptr + 1, end, dot.y).ec != std::errc()) return false;
    frame = &GetEditor();
    place = GetEditor().PlaceOfDot(dot);
  }
  inWindow = RectInWindow(*frame, place);
  return true;
}

}  // namespace zv
