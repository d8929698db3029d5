/*
 * Draws colour icons in the current port, in their own size or scaled to a box, and builds check
 * boxes and radio buttons with labels from them. Changed colours come from WithColours, which
 * lends the icon an altered copy of its colour table for one drawing call. Normal and recoloured
 * icons end in PlotIconIn, which chooses how to copy for paper, pictures and the screen. Labels
 * are measured and drawn in the port's present font, so the caller sets that first.
 */
#include "toolbox/screen/icons.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/theme_text.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr RGBColor kLightGrey{0xDDDD, 0xDDDD, 0xDDDD};

struct IconDisposer {
  void operator()(CIconHandle icon) const { DisposeCIcon(icon); }
};
using OwnedIcon = std::unique_ptr<CIcon*, IconDisposer>;

CGrafPtr CurrentPort() {
  CGrafPtr port;
  GetPort(&port);
  return port;
}

Rect IconBox(const Rect& frame, const CIcon& icon) {
  Rect box = icon.pixMap.bounds;
  OffsetRect(&box, frame.left - box.left, frame.top - box.top);
  return box;
}

void CopyToPort(const BitMap& source, const Rect& box, int16_t mode) {
  CopyBits(&source, GetPortBitMapForCopyBits(CurrentPort()), &source.bounds, &box, mode, nullptr);
}

// The icon with its colours replaced one by one while it is drawn.
OSErr WithColours(CIconHandle icon, const std::function<RGBColor(RGBColor)>& replace,
                  const std::function<void()>& draw) {
  // The icon's own table is only read; the changed copy stands in for it while `draw` runs. `own`
  // must be back before `copy` is freed at the end of the scope, or the icon would keep a dead
  // handle. Without a copy, `draw` doesn't run at all.
  const auto own = reinterpret_cast<Handle>((*icon)->pixMap.table);
  const OwnedHandle copy = CopyHandleErr(own);
  if (!copy) return LastError;
  ColorTable& table = *HPtr<ColorTable>(copy.get());
  // `size` is the number of the last entry, hence <=: a table of 16 colours has size 15.
  for (int i = 0; i <= table.size; ++i) table.table[i].rgb = replace(table.table[i].rgb);
  (*icon)->pixMap.table = reinterpret_cast<CTabHandle>(copy.get());
  draw();
  (*icon)->pixMap.table = reinterpret_cast<CTabHandle>(own);
  return 0;
}

void PlotIconIn(const Rect& box, CIconHandle icon) {
  CIcon& record = **icon;
  // The pixels lie in a handle, whose block may move, and the mask's bits directly behind the
  // record, so both addresses are worked out anew.
  record.pixMap.baseAddr = *record.data;
  record.mask.baseAddr = reinterpret_cast<char*>(&record + 1);
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  if (IsDrawingOnPaper()) {
    CopyToPort(record.pixMap, box, kSrcCopy);
  } else if (IsPortPictureBeingDefined(CurrentPort())) {
    // Pictures don't hold masks: the icon's place is cleared, then all but its white is drawn.
    CopyToPort(record.mask, box, kSrcOr);
    // kSrcOr has made the masked pixels black; the same mask in kSrcXor inverts them to white and
    // leaves the pixels around them alone.
    CopyToPort(record.mask, box, kSrcXor);
    CopyToPort(record.pixMap, box, kTransparent);
  } else {
    PlotCIcon(&box, icon);
  }
}

// The icon's black and white form lies behind its mask.
size_t SizeOfMask(const CIcon& icon) {
  const Rect& bounds = icon.mask.bounds;
  return size_t{1} * (icon.mask.rowBytes & kRowBytesMask) * (bounds.bottom - bounds.top);
}

RGBColor BlackOrWhite(RGBColor colour) {
  // Weighs the parts by their brightness: pure green gives 59 * 65535 / 100 = 38665 and becomes
  // white, pure red gives 19660 and becomes black.
  return (30 * colour.red + 59 * colour.green + 11 * colour.blue) / 100 >= 32776 ? kWhiteRGB
                                                                                 : kBlackRGB;
}

RGBColor Lighter(RGBColor colour) {
  const auto half = [](uint16_t part) { return static_cast<uint16_t>((part + 0xFFFF) / 2); };
  return {half(colour.red), half(colour.green), half(colour.blue)};
}

// Changes exact greys only. 0x4444 is 1092 away from 0x4000 and becomes it; 0x8888 is near neither
// grey and stays.
RGBColor ThemeGrey(RGBColor colour) {
  constexpr int kTolerance = 2048;
  if (colour.red != colour.green || colour.red != colour.blue) return colour;
  if (colour.red == 0) return InterfaceColors().text;
  for (const uint16_t grey : {uint16_t{0x4000}, uint16_t{0xC000}})
    if (std::abs(colour.red - grey) <= kTolerance) return {grey, grey, grey};
  return colour;
}

constexpr int kMarkSize = 12;

// A size of 12 in 100 to 120 begins at 104; one larger than the room begins before `from`.
int Middle(int from, int to, int size) { return from + (to - from - size) / 2; }

struct LineOfText {
  FontInfo font;
  int height;
  LineOfText() {
    GetFontInfo(&font);
    height = font.ascent + font.descent;
  }
};

int16_t WidthOf(PView text) { return TextWidth(text.data(), 0, static_cast<int>(text.size())); }

// Greyed texts have a light shadow. `draw` gets the distance from the text's place.
void DrawLabel(bool isGreyed, const std::function<void(int)>& draw) {
  constexpr int kShadow = 6, kGreyedText = 5;
  const PortColors before = SavePortColors();
  const int16_t mode = GetPortTextMode(CurrentPort());
  TextMode(kSrcOr);
  // The shadow goes first so that the text covers it. `draw` therefore runs twice for greyed
  // labels; the others run it once, in the port's own foreground.
  if (isGreyed) {
    SetForeColorRGB24(GetInterfaceColorEntry(kShadow));
    draw(1);
    SetForeColorRGB24(GetInterfaceColorEntry(kGreyedText));
  }
  draw(0);
  TextMode(mode);
  SetPortColors(before);
}

void DrawLabelLine(PView text, int left, int baseline, bool isGreyed) {
  DrawLabel(isGreyed, [=](int shift) {
    MoveTo(left + shift, baseline + shift);
    DrawText(text.data(), 0, static_cast<int>(text.size()));
  });
}

void DrawWrapped(PView text, const Rect& box) {
  const PStr<255> copy(text);
  const auto string = CFStringCreateWithPascalString(copy, GetApplicationTextEncoding());
  DrawThemeTextBox(string.get(), kThemeCurrentPortFont, kThemeStateActive, true, &box, kJustifyLeft,
                   nullptr);
}

void DrawFocus(const Rect& label, int16_t mode) {
  PenState before;
  GetPenState(&before);
  Pattern grey;
  // PenNormal resets the pattern and the mode, so it has to come before both are set.
  PenNormal();
  PenPat(GetQDGlobalsGray(&grey));
  PenMode(mode);
  FrameRect(&label);
  SetPenState(&before);
}

}  // namespace

void DrawColorIcon(const Rect& frame, CIconHandle icon) {
  if (icon) PlotIconIn(IconBox(frame, **icon), icon);
}

// The icon must not be null here, unlike in the functions that take a frame: each look reads its
// record.
void DrawColorIconIn(const Rect& box, CIconHandle icon, IconLook look) {
  const auto plot = [&] { PlotIconIn(box, icon); };
  switch (look) {
    case IconLook::kNormal: return plot();
    case IconLook::kSelected: WithColours(icon, DarkenColor, plot); return;
    case IconLook::kDisabled: WithColours(icon, Lighter, plot); return;
    case IconLook::kBitmapOnly: {
      CIcon& record = **icon;
      // The bitmap's bits follow the mask's. kSrcBic then paints its black pixels in the
      // background colour, white, and leaves the rest of the port as it was.
      record.bitMap.baseAddr = reinterpret_cast<char*>(&record + 1) + SizeOfMask(record);
      const StPortColors colours(kBlackRGB, kWhiteRGB);
      return CopyToPort(record.bitMap, box, kSrcBic);
    }
  }
}

OSErr DrawColorIconEtched(const Rect& frame, CIconHandle icon) {
  if (!icon) return 0;
  CIcon& record = **icon;
  record.pixMap.baseAddr = *record.data;
  const Rect box = IconBox(frame, record);
  // `record` refers to the icon itself, so the copies below see the table of black and white.
  // After the grey ground, the black parts are drawn in white one pixel lower and to the right,
  // then in the shade on top; the other way round, the highlight would cover the shade.
  return WithColours(icon, BlackOrWhite, [&] {
    Rect shadow = box;
    OffsetRect(&shadow, 1, 1);
    {
      const StPortColors onGrey(kBlackRGB, kLightGrey);
      EraseRect(&box);
    }
    {
      const StPortColors plain(kBlackRGB, kWhiteRGB);
      CopyToPort(record.pixMap, shadow, kSrcBic);
    }
    const StPortColors shade(InterfaceColors().shade, kWhiteRGB);
    CopyToPort(record.pixMap, box, kSrcOr);
  });
}

OSErr DrawColorIconShaded(const Rect& frame, CIconHandle icon, bool lighter) {
  if (!icon) return 0;
  return WithColours(icon, lighter ? Lighter : DarkenColor, [&] { DrawColorIcon(frame, icon); });
}

void PlotIconThemeGreys(const Rect& frame, CIconHandle icon) {
  const auto draw = [&] { DrawColorIcon(frame, icon); };
  if (icon && WithColours(icon, ThemeGrey, draw) != 0) draw();
}

void DrawStateIcon(const Rect& frame, const CheckMark& mark) {
  constexpr int16_t kFirstIcon = 130;
  const bool isOn = mark.value != 0;
  // Three-state boxes take icons 130 to 132 by their value, whatever isGreyed says. The others add
  // 1 for on, 2 for greyed and 4 for radio buttons: a greyed radio button that is on gets 130 + 7
  // = 137.
  const int index = mark.hasThreeStates && !mark.isRadioButton
                        ? std::clamp<int>(mark.value, 0, 2)
                        : 4 * mark.isRadioButton + isOn + 2 * mark.isGreyed;
  const OwnedIcon icon(GetCIcon(static_cast<int16_t>(kFirstIcon + index)));
  Rect box;
  SetRect(&box, frame.left, Middle(frame.top, frame.bottom, kMarkSize), frame.left + kMarkSize,
          frame.bottom);
  DrawColorIcon(box, icon.get());
}

void DrawFramedTextWithIcon(const Rect& frame, PView label, const CheckMark& mark, bool isFocused) {
  constexpr int kIndent = 16;
  DrawStateIcon(frame, mark);

  const LineOfText line;
  const int room = frame.right - frame.left - kIndent, width = WidthOf(label);
  const bool isOneLine = width <= room && label.find('\r') == label.npos;
  Rect text;
  SetRect(&text, frame.left + kIndent, frame.top, frame.right, frame.bottom);
  if (isOneLine) {
    const int top = Middle(frame.top, frame.bottom, line.height);
    // Narrowed to the text itself, so that the focus frame fits closely around it; a wrapped label
    // keeps the whole room beside the mark.
    SetRect(&text, text.left, top, text.left + width, top + line.height);
    DrawLabelLine(label, text.left, top + line.font.ascent, mark.isGreyed);
  } else {
    DrawLabel(mark.isGreyed, [&](int shift) {
      Rect box = text;
      OffsetRect(&box, shift, shift);
      DrawWrapped(label, box);
    });
  }
  if (!isFocused) return;
  SetRect(&text, text.left - 2, text.top - 2, text.right + 2, text.bottom + 2);
  DrawFocus(text, kPatCopy);
}

void DrawFramedText(const Rect& frame, PView first, PView second, bool firstIsOn, bool isGreyed,
                    bool isFocused) {
  constexpr int kIndent = 20;
  const LineOfText line;
  const int top = Middle(frame.top, frame.bottom, line.height);
  Rect item = frame;
  for (const bool isFirst : {true, false}) {
    const PView label = isFirst ? first : second;
    const bool isOn = isFirst == firstIsOn;
    DrawStateIcon(item, {.value = isOn, .isGreyed = isGreyed, .isRadioButton = true});
    const int left = item.left + kIndent, width = WidthOf(label);
    DrawLabelLine(label, left, top + line.font.ascent, isGreyed);
    if (isOn && isFocused) {
      Rect text;
      SetRect(&text, left - 2, top - 2, left + width + 2, top + line.height + 2);
      DrawFocus(text, kPatXor);
    }
    // With the first mark at 0 and a label 50 wide, the label begins at 20 and the second mark at
    // 20 + 50 + 20 = 90.
    item.left = static_cast<int16_t>(left + width + kIndent);
  }
}

void ScrollRectInPort(const Rect& box, int16_t dh, int16_t dv, bool inLookColours) {
  const PortColors before = SavePortColors();
  // ScrollRect fills the uncovered part with the port's background, so the look's colours have to
  // be set before it.
  if (inLookColours) gWindowHost.SetLookColours();
  const RgnHandle uncovered = NewRgn();
  ScrollRect(&box, dh, dv, uncovered);
  DisposeRgn(uncovered);
  SetPortColors(before);
}

}  // namespace zv
