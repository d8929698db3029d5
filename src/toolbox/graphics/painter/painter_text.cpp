/*
 * Sets the painter's font, measures texts and draws them, freely at the text pen or fitted into
 * boxes. Setters only record what is wanted and mark the text state as old; ApplyTextState brings
 * the port's font, the font buffer and its metrics up to date when a method needs them. Texts in
 * other character sets are converted to the Mac one first and then share DrawMacText and
 * GetMacTextWidth. The text pen is kept relative to the painter's origin, with a fraction for
 * scaled text. Whoever leaves a scaled font in the port has to mark it old again.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/base/numbers.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/text_edit.h"
#include "platform/ui/theme_text.h"
#include "toolbox/graphics/painter/font_buffer.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/system/host/fonts.h"

namespace zv {
namespace {

// QuickDraw takes text lengths as 16-bit numbers, so what lies beyond 32767 bytes is neither
// measured nor drawn.
int32_t Length(std::string_view text) {
  return static_cast<int32_t>(std::min<size_t>(text.size(), INT16_MAX));
}

// Room left before a text of the given length.
int32_t Indent(int32_t alignment, int32_t room, int32_t length) {
  if (alignment == kAlignStart) return 0;
  // With room 100 and length 40 the indent is 60 at the end and 30 in the centre; a text longer
  // than the room gets a negative one.
  return alignment == kAlignEnd ? room - length : (room - length) >> 1;
}

int16_t JustificationOf(int32_t alignment) {
  if (alignment == kAlignStart) return kJustifyDefault;
  return alignment == kAlignEnd ? kJustifyRight : kJustifyCenter;
}

// While it lives, text boxes don't erase what lies under them.
class StTransparentBoxes {
 public:
  explicit StTransparentBoxes(CGrafPtr port) : fPort(port), fBefore(GetPortGrafProcs(port)) {
    // Starts from the standard procs and replaces only the one for rectangles, by which a text box
    // erases its background. Until the destructor runs, no other rectangle is drawn in this port
    // either.
    SetStdCProcs(&fProcs);
    fProcs.rect = [](GrafVerb, const Rect*) {};
    SetPortGrafProcs(port, &fProcs);
  }
  ~StTransparentBoxes() { SetPortGrafProcs(fPort, fBefore); }
  // The port points at the procs inside this object, so it must be neither copied nor outlived by
  // that use.
  StTransparentBoxes(const StTransparentBoxes&) = delete;
  StTransparentBoxes& operator=(const StTransparentBoxes&) = delete;

 private:
  CGrafPtr fPort;
  CQDProcs* fBefore;
  CQDProcs fProcs;
};

// How many lines the current port's font needs.
int32_t CountWrappedLines(std::string_view text, int32_t width) {
  // TextEdit does the wrapping in a record of the wanted width; the height is as large as possible
  // and plays no part.
  const Rect box{0, 0, INT16_MAX, ClampToPort(width)};
  const TEHandle record = TENew(&box, &box);
  if (!record) return 0;
  TESetText(text.data(), Length(text), record);
  // TextEdit leaves out the empty line after a final return, which is added here: "a" and a return
  // make two lines, as in the unwrapped count of GetTextBoxSize.
  const int32_t lines = (*record)->nLines + text.ends_with('\r');
  TEDispose(record);
  return lines;
}

}  // namespace

void VPainter::SetFontByIndex(int32_t role) {
  VStr<80> name;
  int16_t size = 0;
  bool bold = false, italic = false;
  VLookHandler* look = GetLookHandler(fLookKind);
  if (fPort) zv::SetPort(fPort);
  // The handler may have changed some of the values before it failed, so the fallback sets every
  // one of them.
  if (!look || !look->GetFont(role, name, size, bold, italic)) {
    name = VStr<80>("Geneva");
    size = 9;
    bold = italic = false;
  }
  SetFontName(name);
  SetTextSize(size);
  SetTextStyle(static_cast<uint8_t>((bold ? kFaceBold : 0) | (italic ? kFaceItalic : 0)));
}

// Only the name is noted; GetFontNumber looks up the number when it is first needed. The same name
// again costs nothing and keeps the buffer.
void VPainter::SetFontName(const VString& name) {
  if (fFontName.CompareNoWildcard(name, true) == 0) return;
  fFontName = name;
  fFontNumber = kUnresolvedFont;
  fTextFlags = kAllTextOld;
}

int16_t VPainter::GetFontNumber() {
  if (fFontNumber == kUnresolvedFont) fFontNumber = VSystem::GetFontNumber(fFontName);
  return fFontNumber;
}

void VPainter::SetTextSize(double points) {
  if (fTextSize == points) return;
  fTextSize = points;
  fTextFlags = kAllTextOld;
}

void VPainter::SetTextStyle(uint8_t face) {
  if (fStyle == face) return;
  fStyle = face;
  fTextFlags = kAllTextOld;
}

void VPainter::SetStyleBit(uint8_t bit, bool on) {
  SetTextStyle(static_cast<uint8_t>(on ? fStyle | bit : fStyle & ~bit));
}

// The font is saved by number, which resolves it now if need be. Colour, transfer mode and pen
// aren't part of this state.
void VPainter::PushTextState() { fTextStates.push_back({GetFontNumber(), fTextSize, fStyle}); }

void VPainter::PopTextState() {
  if (fTextStates.empty()) return;
  const TextState state = fTextStates.back();
  fTextStates.pop_back();
  // The name is fetched from the number, so that a later SetFontName compares with the font really
  // in use.
  VSystem::GetFontName(state.font, fFontName);
  fFontNumber = state.font;
  fTextSize = state.size;
  fStyle = state.style;
  fTextFlags = kAllTextOld;
}

void VPainter::SetTextColorBytes(uint8_t red, uint8_t green, uint8_t blue) {
  // Red lies in the lowest byte: 0x12, 0x34 and 0x56 give 0x563412. GetTextColorBytes takes it
  // apart in the same order.
  SetTextColorRGB(red | green << 8 | blue << 16);
}

void VPainter::GetTextColorBytes(uint8_t& red, uint8_t& green, uint8_t& blue) const {
  red = static_cast<uint8_t>(fTextColor);
  green = static_cast<uint8_t>(fTextColor >> 8);
  blue = static_cast<uint8_t>(fTextColor >> 16);
}

int16_t VPainter::SetTextTransferMode(int16_t mode) { return std::exchange(fTextMode, mode); }

int16_t VPainter::GetAscent() {
  // After this call the buffer exists and holds the metrics of the unscaled font, so it can be
  // read without a test.
  ApplyTextState(kMetricsOld, 1);
  return fFontBuffer->ascent;
}

int16_t VPainter::GetDescent() {
  ApplyTextState(kMetricsOld, 1);
  return fFontBuffer->descent;
}

int16_t VPainter::GetLeading() {
  ApplyTextState(kMetricsOld, 1);
  return fFontBuffer->leading;
}

int16_t VPainter::GetLineHeight() {
  return static_cast<int16_t>(GetAscent() + GetDescent() + GetLeading());
}

void VPainter::SetTextPosition(double x, double y) {
  // Starts on a whole pixel; any fraction left over from scaled text is dropped.
  fTextPen = {TruncToLong(x), 0, TruncToLong(y)};
}

void VPainter::GetTextPosition(double& x, double& y) const {
  x = fTextPen.h + fTextPen.fraction;
  y = fTextPen.v;
}

void VPainter::PushPenPosition() { fTextPens.push_back(fTextPen); }

void VPainter::PopPenPosition() {
  if (fTextPens.empty()) return;
  fTextPen = fTextPens.back();
  fTextPens.pop_back();
}

void VPainter::DrawString(const VString& text) { DrawMacText(ByteView(text), 1); }

void VPainter::DrawText(std::string_view text, CharSet charSet, double factor) {
  DrawMacText(ByteView(text, charSet, kMacCharSet, DefaultConverter()), factor);
}

void VPainter::DrawText(std::u16string_view text, double factor) {
  DrawMacText(ByteView(text, kMacCharSet, DefaultConverter()), factor);
}

void VPainter::DrawMacText(std::string_view text, double factor) {
  if (!fPort) return;
  ApplyTextState(kPortFontOld, 1);
  ApplyTextColor();
  // Takes its own path, because the widths are measured at the unscaled size that was just put in
  // the port.
  if (factor != 1) return DrawStretchedText(text, factor);

  MoveTo(ClampToPort(int64_t{fOriginH} + fTextPen.h), ClampToPort(int64_t{fOriginV} + fTextPen.v));
  zv::DrawText(text.data(), 0, Length(text));
  Point pen;
  GetPen(&pen);
  // Reads back where QuickDraw left the pen, so that the next text goes on from there, and takes
  // the origin off again.
  fTextPen = {pen.h - fOriginH, 0, pen.v - fOriginV};
}

// Each character at its own place; the pen keeps what whole pixels leave.
void VPainter::DrawStretchedText(std::string_view text, double factor) {
  const int32_t length = Length(text);
  std::vector<int16_t> edges(length + 1);
  // Fills in length + 1 running widths, from 0 before the first character to the full width. They
  // have to be measured before the scaled font is set.
  MeasureText(static_cast<int16_t>(length), text.data(), edges.data());
  SetScaledPortFont(factor);
  // The extra last round draws nothing and only moves the pen past the final character.
  for (int32_t i = 0; i <= length; ++i) {
    const int32_t advance = i == 0 ? 0 : edges[i] - edges[i - 1];
    const double place = fTextPen.h + fTextPen.fraction + factor * advance;
    // With two widths of 7 and factor 1.5, the pen goes from 0 to 10.5, is rounded to 11 and keeps
    // -0.5; the next step gives 11 - 0.5 + 10.5 = 21. Without the fraction the error would grow
    // along the line.
    fTextPen.h = static_cast<int32_t>(std::lround(place));
    fTextPen.fraction = place - fTextPen.h;
    if (i == length) break;
    MoveTo(ClampToPort(int64_t{fOriginH} + fTextPen.h),
           ClampToPort(int64_t{fOriginV} + fTextPen.v));
    zv::DrawText(text.data(), i, 1);
  }
  // The port still has the scaled font, so the next user must set the plain one again.
  fTextFlags |= kPortFontOld;
}

double VPainter::GetStringWidth(const VString& text) { return GetMacTextWidth(ByteView(text), 1); }

double VPainter::GetTextWidth(std::string_view text, CharSet charSet, double factor) {
  return GetMacTextWidth(ByteView(text, charSet, kMacCharSet, DefaultConverter()), factor);
}

double VPainter::GetTextWidth(std::u16string_view text, double factor) {
  return GetMacTextWidth(ByteView(text, kMacCharSet, DefaultConverter()), factor);
}

double VPainter::GetMacTextWidth(std::string_view text, double factor) {
  if (!fPort || text.empty()) return 0;
  ApplyTextState(kPortFontOld, 1);
  // Scales the unscaled width, as DrawStretchedText does with its steps, so that measured and
  // drawn lengths agree.
  return factor * TextWidth(text.data(), 0, Length(text));
}

double VPainter::GetCharWidth(char character, CharSet charSet) {
  return GetTextWidth({&character, 1}, charSet);
}

uint16_t VPainter::GetCachedCharWidth(UniChar character, double factor) {
  if (!fPort) return 0;
  ApplyTextState(kFontBufferOld, factor);
  // The buffer holds widths for one size only; asking for another size throws them away and starts
  // anew.
  if (fFontBuffer->GetSize() != ScaledTextSize(factor)) RebuildFontBuffer(factor);
  return fFontBuffer->GetCharWidth(character, *this, factor);
}

// Measures at the scaled size itself, unlike GetMacTextWidth. It works on the current port, so
// that must already be the painter's.
uint16_t VPainter::MeasureChar(UniChar character, double factor) {
  const ByteView bytes({&character, 1}, kMacCharSet, DefaultConverter());
  const std::string_view text = bytes;
  SetScaledPortFont(factor);
  const int16_t width = TextWidth(text.data(), 0, Length(text));
  // A scaled font mustn't be taken for the plain one by the next ApplyTextState.
  if (factor != 1) fTextFlags |= kPortFontOld;
  return static_cast<uint16_t>(width);
}

void VPainter::DrawTextInRect(const VString& text, int32_t horizontal, int32_t vertical,
                              const VRect& rect, bool useTheme) {
  DrawTextBox(text, horizontal, vertical, rect.GetX(), rect.GetY(), rect.GetWidth(),
              rect.GetHeight(), useTheme);
}

void VPainter::DrawTextBox(const VString& text, int32_t horizontal, int32_t vertical, int32_t x,
                           int32_t y, int32_t width, int32_t height, bool useTheme) {
  // The test for width also protects the division in DrawWrappedTextInBox.
  if (!fPort || width <= 0 || height <= 0 || text.IsEmpty()) return;
  // Both ways of drawing take the font from the port, so it must be up to date before they start.
  ApplyTextState(kAllTextOld, 1);
  ApplyTextColor();
  const VRect box(fOriginH + x, fOriginV + y, width, height);
  if (useTheme) {
    DrawThemeTextInBox(text, horizontal, vertical, box);
  } else {
    DrawWrappedTextInBox(ByteView(text), horizontal, vertical, box);
  }
}

void VPainter::DrawThemeTextInBox(const VString& text, int32_t horizontal, int32_t vertical,
                                  const VRect& box) {
  // Mutable, because TruncateThemeText shortens the string in place when it is wider than the box.
  const CFOwned<CFString> line = text.CreateMutableCFString();
  Point size{};
  GetThemeTextDimensions(line.get(), kThemeCurrentPortFont, kThemeStateActive, false, &size,
                         nullptr);
  if (size.h > box.GetWidth()) {
    Boolean truncated;
    TruncateThemeText(line.get(), kThemeCurrentPortFont, kThemeStateActive,
                      ClampToPort(box.GetWidth()), &truncated);
  }
  // Only the vertical place is worked out here; the horizontal one is left to the justification
  // within the full width.
  const int32_t top = box.GetY() + Indent(vertical, box.GetHeight(), size.v);
  const Rect place{ClampToPort(top), ClampToPort(box.GetX()), ClampToPort(int64_t{top} + size.v),
                   ClampToPort(box.GetRight())};
  DrawThemeTextBox(line.get(), kThemeCurrentPortFont, kThemeStateActive, false, &place,
                   JustificationOf(horizontal), nullptr);
}

void VPainter::DrawWrappedTextInBox(std::string_view text, int32_t horizontal, int32_t vertical,
                                    const VRect& box) {
  const int32_t lineHeight = GetLineHeight();
  const int32_t textWidth = TextWidth(text.data(), 0, Length(text));
  int32_t height = lineHeight;
  if (box.GetHeight() > 2 * lineHeight && textWidth > box.GetWidth()) {
    // Estimates the lines from the whole width: a text 250 wide in a box 100 wide needs 250 / 100
    // + 1 = 3. With lines of 12 in a box 60 high that makes 36, and a centred text starts 12 down.
    // Boxes of two lines or less count as one line.
    height = lineHeight * (textWidth / box.GetWidth() + 1);
  }
  height = std::min(height, box.GetHeight());

  const int32_t top = box.GetY() + Indent(vertical, box.GetHeight(), height);
  const Rect place{ClampToPort(top), ClampToPort(box.GetX()), ClampToPort(int64_t{top} + height),
                   ClampToPort(box.GetRight())};
  std::optional<StTransparentBoxes> transparent;
  // When printing, the port keeps the procs it has, since StTransparentBoxes would put the
  // standard ones in their place.
  if (!IsPrinting()) transparent.emplace(fPort);
  TETextBox(text.data(), Length(text), &place, JustificationOf(horizontal));
}

// When wrapping, width is an input and stays as it is; otherwise it returns the widest line. Lines
// end at returns, and a final return adds an empty line. Without a port or text the height is 0.
void VPainter::GetTextBoxSize(const VString& text, int32_t& width, int32_t& height, bool wrap) {
  height = 0;
  if (!wrap) width = 0;
  if (!fPort || text.IsEmpty()) return;
  ApplyTextState(kPortFontOld, 1);
  const ByteView bytes(text);
  std::string_view rest = bytes;
  if (wrap) {
    height = CountWrappedLines(rest, width) * GetLineHeight();
    return;
  }
  for (bool isLast = false; !isLast;) {
    const size_t end = rest.find('\r');
    const std::string_view line = rest.substr(0, end);
    width = std::max<int32_t>(width, TextWidth(line.data(), 0, Length(line)));
    height += GetLineHeight();
    isLast = end == std::string_view::npos;
    if (!isLast) rest.remove_prefix(end + 1);
  }
}

void VPainter::PrepareText() {
  // Leaves the plain, unscaled font in the port, for callers that go on to use the port
  // themselves.
  if (fPort) ApplyTextState(kAllTextOld, 1);
}

void VPainter::ApplyTextColor() {
  if (fTextColor != fPortFore) SetPortFore(fTextColor);
  if (!fTextModeDirty) return;
  fTextModeDirty = false;
  switch (fTextMode) {
    case kPaintCopy: TextMode(kSrcCopy); break;
    case kPaintOr:
    case kPaintTransparent: TextMode(kSrcOr); break;
    case kPaintXor: TextMode(kSrcXor); break;
  }
}

// Metrics need the font in the port, and that the buffer.
void VPainter::ApplyTextState(uint8_t needed, double factor) {
  if (fPort) zv::SetPort(fPort);
  if (needed & kMetricsOld) needed |= kPortFontOld;
  // A rebuilt buffer has no metrics yet, so a change of font renews them too, by the test for
  // ascent below.
  const bool usesBuffer = needed & (kFontBufferOld | kMetricsOld);
  if (usesBuffer && (!fFontBuffer || (fTextFlags & kFontBufferOld))) RebuildFontBuffer(factor);
  // Must come before GetFontInfo, which describes the font that is in the port at that moment.
  if (needed & fTextFlags & kPortFontOld) SetScaledPortFont(factor);
  if ((needed & kMetricsOld) && fFontBuffer->ascent <= 0) {
    FontInfo info;
    GetFontInfo(&info);
    fFontBuffer->ascent = info.ascent;
    fFontBuffer->descent = info.descent;
    fFontBuffer->leading = info.leading;
  }
}

void VPainter::SetScaledPortFont(double factor) {
  SetTextFont(GetFontNumber());
  TextSize(ScaledTextSize(factor));
  TextFace(fStyle);
  // Cleared for scaled sizes as well, so callers with a factor other than 1 set the flag again
  // when they are done.
  fTextFlags &= ~kPortFontOld;
}

int16_t VPainter::ScaledTextSize(double factor) const {
  return ClampToPort(std::max(TruncToLong(fTextSize * factor), 0));
}

void VPainter::RebuildFontBuffer(double factor) {
  // Drops the cached widths and metrics of the former font or size along with the old buffer.
  fFontBuffer = std::make_unique<VFontBuffer>(ScaledTextSize(factor));
  fTextFlags &= ~kFontBufferOld;
}

}  // namespace zv
