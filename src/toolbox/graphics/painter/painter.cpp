/*
 * Keeps a painter's drawing state apart from its port and carries it over late. Setters store a
 * value and mostly raise a dirty flag; the Apply methods for lines, fills and erasing make the
 * port current, compare flags and remembered port colours, and send what is needed. All three
 * share one pen and one pair of colours, so applying lines or fills makes the other dirty, and
 * erasing makes both dirty. Switching ports marks everything dirty, since the remembered values
 * describe the port before.
 */
#include "toolbox/graphics/painter/painter.h"

#include <utility>

#include "platform/base/numbers.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/graphics/painter/font_buffer.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kWindowsLook = 3, kThemeColorsLook = 5;

constexpr Pattern kUnsetPattern{{0x12, 0x34, 0x56, 0x78, 0x12, 0x34, 0x56, 0x78}};
constexpr Pattern kSolid{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
constexpr Pattern kEmpty{};

// By pattern code.
constexpr Pattern kPatterns[] = {
    kEmpty,
    kEmpty,
    {{0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22}},
    {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}},
    {{0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD}},
    kSolid,
    kSolid,
    {{0xFF, 0x00, 0x00, 0x00, 0xFF, 0x00, 0x00, 0x00}},
    {{0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88}},
    {{0xFF, 0x88, 0x88, 0x88, 0xFF, 0x88, 0x88, 0x88}},
    {{0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80}},
    {{0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01}},
    {{0x82, 0x44, 0x28, 0x10, 0x28, 0x44, 0x82, 0x01}},
};

// Red takes the low byte: 0x12, 0x34, 0x56 become 0x563412. The result is never negative, so it
// cannot equal kNoColor.
int32_t Pack(uint8_t red, uint8_t green, uint8_t blue) { return red | green << 8 | blue << 16; }

// The printer draws lines in hundredths of a unit.
void SetLineScaleForPrinter(int16_t numerator, int16_t denominator) {
  be16 scale[2];
  scale[0] = numerator;
  scale[1] = denominator;
  const OwnedHandle data(NewHandleOf(scale, sizeof scale));
  constexpr int16_t kSetLineWidth = 182;
  if (data) PicComment(kSetLineWidth, sizeof scale, data.get());
}

}  // namespace

void GetPatternFromCode(int32_t code, Pattern& pattern) {
  if (code >= 0 && code < static_cast<int32_t>(std::size(kPatterns))) pattern = kPatterns[code];
}

VPainter::VPainter() = default;

VPainter::VPainter(CGrafPtr port, bool restorePortColors) : fRestorePortColors(restorePortColors) {
  SetPort(port);
}

VPainter::~VPainter() { ReleasePort(true); }

void VPainter::SetPort(CGrafPtr port) {
  ReleasePort(true);
  fPort = fOwnPort = port;
  if (!port) return;

  fTextPen = {};
  fOriginH = fOriginV = 0;
  fLinePattern = fFillPattern = kUnsetPattern;
  fTransferMode = fTextMode = kPaintCopy;
  fLineColor = fFillColor = fBackColor = fTextColor = kNoColor;
  fStyle = 0;
  fTextSize = kNoTextSize;
  fGrowIconPending = false;
  MarkAllDirty();
  // Has to come last, or the resets above would overwrite the look's colours and font.
  if (fRestorePortColors) ResetDrawingState();
}

void VPainter::ReleasePort(bool forget) {
  if (fPort && fRestorePortColors) {
    // ResetPortColors works on the current port, so the painter's own must be made current first.
    zv::SetPort(fPort);
    ResetPortColors();
  }
  if (forget) fPort = fOwnPort = nullptr;
}

void VPainter::ResetPortColors() {
  ResetPenAndColors();
  BackPat(&kEmpty);
}

void VPainter::BeginPortDrawing(CGrafPtr port) {
  // The count goes up even when nothing else is done, so that each EndPortDrawing finds its
  // partner.
  if (fNesting++ > 0 || IsDrawingOffscreen()) return;
  fRestorePortColors = true;
  // Pushed before SetPort zeroes the origin. From (30, 40) the move is (-30, -40), which already
  // gives (0, 0); PopOrigin later subtracts it and is back at (30, 40).
  PushOrigin(-fOriginH, -fOriginV);
  SetPort(port ? port : fPort);
}

void VPainter::EndPortDrawing() {
  if (fNesting == 0 || --fNesting > 0 || IsDrawingOffscreen()) return;
  // Must run while fRestorePortColors is still set, or the port would keep the painter's colours.
  ReleasePort(false);
  PopOrigin();
  fRestorePortColors = false;
}

int16_t VPainter::SetColorTableKind(int16_t kind) {
  const int16_t before = fLookKind;
  // Kinds are folded into two: 2 is stored as 3 and 0 as 5, so a later answer can differ from the
  // number passed in.
  if (kind >= -1) fLookKind = kind == 2 || kind == 3 ? kWindowsLook : kThemeColorsLook;
  return before;
}

int32_t VPainter::ColorFromIndex(int32_t role) const {
  VLookHandler* look = GetLookHandler(fLookKind);
  return look ? look->GetColor(role) : GetDefaultColor(role);
}

void VPainter::EndDrawing() {
  fOrigins.clear();
  fClips.clear();
  fTextStates.clear();
  fTextPens.clear();
  if (fPort) {
    zv::SetPort(fPort);
    ResetPenAndColors();
  }
  // The moves that could undo the origin went with fOrigins, so it is zeroed directly.
  fOriginH = fOriginV = 0;
  fTextPen.fraction = 0;
  MarkAllDirty();
}

void VPainter::MarkAllDirty() {
  fPortBack = fPortFore = kNoColor;
  fLineDirty = fFillDirty = fEraseDirty = fTextModeDirty = true;
  fTextFlags = kAllTextOld;
}

// Leaves fOwnPort alone; the difference between the two is what IsDrawingOffscreen reports.
void VPainter::SwitchPort(CGrafPtr port) {
  fPort = port;
  MarkAllDirty();
}

void VPainter::PushOrigin(int32_t dh, int32_t dv) {
  fOrigins.push_back({dh, dv});
  fOriginH += dh;
  fOriginV += dv;
}

void VPainter::PopOrigin() {
  if (fOrigins.empty()) return;
  const Move move = fOrigins.back();
  fOrigins.pop_back();
  fOriginH -= move.h;
  fOriginV -= move.v;
}

VPainter::Move VPainter::FrameOrigin() const {
  if (!IsDrawingOffscreen() || !fFrame) return {0, 0};
  return {fFrame->place.originH, fFrame->place.originV};
}

void VPainter::PortToLocalPoint(int32_t& h, int32_t& v) const {
  const Move frame = FrameOrigin();
  // Opening a frame must not change the answer: with origin 30 and a frame at 100, BeginFrame
  // leaves -70, and 100 - 70 is 30 again.
  h = frame.h + fOriginH;
  v = frame.v + fOriginV;
}

void VPainter::SetLineWidth(double width) {
  fLineWidth = width;
  fLineDirty = true;
}

void VPainter::SetLineColor(int32_t color) {
  fLineColor = color;
  fLineDirty = true;
}

void VPainter::SetLineColorBytes(uint8_t red, uint8_t green, uint8_t blue) {
  SetLineColor(Pack(red, green, blue));
}

void VPainter::SetLinePattern(int32_t code) {
  GetPatternFromCode(code, fLinePattern);
  fLineDirty = true;
}

void VPainter::SetLinePatternBytes(const Pattern& pattern) {
  fLinePattern = pattern;
  fLineDirty = true;
}

void VPainter::SetFillColor(int32_t color) {
  fFillColor = color;
  fFillDirty = true;
}

void VPainter::SetFillColorBytes(uint8_t red, uint8_t green, uint8_t blue) {
  SetFillColor(Pack(red, green, blue));
}

void VPainter::SetFillPattern(int32_t code) {
  GetPatternFromCode(code, fFillPattern);
  fFillDirty = true;
}

void VPainter::SetFillPatternBytes(const Pattern& pattern) {
  fFillPattern = pattern;
  fFillDirty = true;
}

void VPainter::SetBackColor(int32_t color) {
  fBackColor = color;
  // Lines and fills set the background too, but their early returns compare only the foreground,
  // so they need the flags.
  fLineDirty = fFillDirty = fEraseDirty = true;
}

int16_t VPainter::SetTransferMode(int16_t mode) { return std::exchange(fTransferMode, mode); }

void VPainter::ResetDrawingState() {
  SetBackColorIndex(kLookWhiteRole);
  SetFillColorIndex(kLookBlackRole);
  SetLineColorIndex(kLookBlackRole);
  SetTextColorIndex(kLookBlackRole);
  SetFillPattern(kPatternSolid);
  SetLinePattern(kPatternSolid);
  SetLineWidth(1);
  SetTransferMode(kPaintCopy);
  constexpr int32_t kApplicationFontRole = 5;
  SetFontByIndex(kApplicationFontRole);
  SetTextTransferMode(kPaintOr);
}

void VPainter::ApplyLineState() {
  zv::SetPort(fPort);
  if (!fLineDirty && fPortFore == fLineColor) return;
  SetPortBack(fBackColor);
  SetPortFore(fLineColor);
  PenPat(&fLinePattern);
  ApplyPenMode();
  if (IsPrinting()) {
    constexpr int16_t kFineness = 100;
    SetLineScaleForPrinter(1, kFineness);
    // The pen is a hundred times too wide and the scale of 1 to 100 makes up for it: width 0.5
    // gives 50, where a screen gets one whole pixel.
    const int32_t size = TruncToLong(kFineness * fLineWidth);
    PenSize(size, size);
  } else {
    PenSize(PenPixels(), PenPixels());
  }
  fFillDirty = true;
  fLineDirty = false;
}

void VPainter::ApplyFillState() {
  zv::SetPort(fPort);
  if (!fFillDirty && fPortFore == fFillColor) return;
  SetPortBack(fBackColor);
  SetPortFore(fFillColor);
  // Painting an area uses the pen's pattern and mode but not its size, which is left to the line
  // state.
  PenPat(&fFillPattern);
  ApplyPenMode();
  fLineDirty = true;
  fFillDirty = false;
}

void VPainter::ApplyEraseState() {
  zv::SetPort(fPort);
  if (!fEraseDirty && fPortBack == fBackColor && fPortFore == fBackColor) return;
  // Set bits of a pattern paint in the foreground colour. With solid patterns, erasing therefore
  // gives the background colour only because the foreground is set to it below.
  BackPat(&kSolid);
  PenPat(&kSolid);
  PenMode(kSrcCopy);
  PenSize(PenPixels(), PenPixels());
  SetPortBack(fBackColor);
  SetPortFore(fBackColor);
  fLineDirty = fFillDirty = true;
  fEraseDirty = false;
}

void VPainter::RestoreAfterErase() {
  BackPat(&kEmpty);
  SetPortFore(fLineColor);
}

// Modes without a case, such as kPaintBlend, leave the pen mode as it was.
void VPainter::ApplyPenMode() {
  switch (fTransferMode) {
    case kPaintCopy: PenMode(kPatCopy); break;
    case kPaintOr:
    case kPaintTransparent: PenMode(kSrcOr); break;
    case kPaintXor: PenMode(kSrcXor); break;
  }
}

// Rounds up, but drops fractions below a hundredth: 1.25 gives 2, 1.005 gives 1.
int32_t VPainter::PenPixels() const { return TruncToLong(fLineWidth + 0.99); }

void VPainter::SetPortBack(int32_t color) {
  SetBackColorRGB24(color);
  fPortBack = color;
}

void VPainter::SetPortFore(int32_t color) {
  SetForeColorRGB24(color);
  fPortFore = color;
}

}  // namespace zv
