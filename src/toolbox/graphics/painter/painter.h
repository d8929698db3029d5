// The painter: views, controls, forms, reports and charts draw through one.
//
// Its coordinates have 32 bits and count from its origin, which callers push and pop as they go
// down a tree of views. Colours are packed as 0x00BBGGRR. Setters only keep a value: it reaches the
// port when something is drawn with it. Every drawing operation makes the painter's port the
// current one. A painter without a port draws nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/polygon.h"
#include "toolbox/graphics/geometry/region.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/screen/icons.h"

namespace zv {

class VFontBuffer;
class VIcon;
class VPicture;

// How lines, areas and text go over what is there.
enum PainterMode : int16_t {
  kPaintCopy = 0,
  kPaintOr = 1,
  kPaintXor = 2,
  kPaintTransparent = 8,  // white lets through what is there
  kPaintBlend = 10,       // of pixels alone, see SetDrawOption
};

enum PatternCode : int32_t {
  kPatternEmpty = 1,
  kPatternLightGrey = 2,
  kPatternGrey = 3,
  kPatternDarkGrey = 4,
  kPatternSolid = 6,
  kPatternHorizontal = 7,
  kPatternVertical = 8,
  kPatternGrid = 9,
  kPatternRising = 10,
  kPatternFalling = 11,
  kPatternCross = 12,
};
// Codes without a pattern leave it as it was.
void GetPatternFromCode(int32_t code, Pattern& pattern);

// Of text in a box.
enum BoxAlignment : int32_t {
  kAlignStart = 0,  // left or top
  kAlignCenter = 1,
  kAlignEnd = 2,     // right or bottom
  kAlignMiddle = 3,  // as kAlignCenter
};

// Look roles that painters use themselves, see VLookHandler.
enum LookRole : int32_t { kLookWhiteRole = 0, kLookBlackRole = 10 };

constexpr int32_t kNoColor = -1;  // not set yet; drawn as white

class VPainter : public VObject {
 public:
  VPainter();  // without a port
  // With `restorePortColors` the painter starts with the look's colours and font, and leaves the
  // port black on white.
  explicit VPainter(CGrafPtr port, bool restorePortColors = false);
  ~VPainter() override;
  VPainter(const VPainter&) = delete;
  VPainter& operator=(const VPainter&) = delete;

  // --- Port and look ---

  void SetPort(CGrafPtr port);  // all but the font starts anew
  CGrafPtr GetPort() const { return fPort; }
  void ReleasePort(bool forget);
  // Draw in another port for a while, null for the painter's own, with the origin at (0, 0). Nested
  // pairs stay in the port of the outermost one.
  void BeginPortDrawing(CGrafPtr port);
  void EndPortDrawing();
  bool IsDrawingOffscreen() const { return fPort != fOwnPort; }

  // 2 and 3 draw in the colours and fonts of Windows, others in those of the theme. Answers the
  // previous kind; numbers below -1 only ask.
  int16_t SetColorTableKind(int16_t kind);
  int16_t GetColorTableKind() const { return fLookKind; }
  int32_t ColorFromIndex(int32_t role) const;  // of the look

  // --- A drawing pass ---
  //
  // Painters of windows draw a view and all in it into memory first:
  //   BeginFrame(view), draw, BeginDrawing(false) to show it at once.
  // With `keep` the frame stays open after it was shown. Other painters draw directly.

  virtual void BeginFrame(const FrameGeometry&) {}
  virtual void BeginDrawing(bool /*keep*/) {}
  virtual void BeginDrawingRect(const VRect&, bool /*keep*/) {}
  virtual void BeginDrawingRegion(const VRegion&, bool /*keep*/) {}
  virtual void EndFrame() {}  // drops what was not shown
  virtual void EndDrawing();  // empties all stacks and starts with a fresh state

  virtual bool IsRecordingPicture() const { return false; }
  virtual bool IsPrinting() const { return false; }
  virtual int32_t GetOffscreenWidth() const { return 0; }  // as it was asked for
  virtual int32_t GetOffscreenHeight() const { return 0; }

  // --- Origin ---

  void PushOrigin(int32_t dh, int32_t dv);
  void PopOrigin();
  // Where the painter's (0, 0) lies in its window. Two answers tell whether the origin moved.
  void PortToLocalPoint(int32_t& h, int32_t& v) const;
  // The same in the port that is drawn in now, for platform calls.
  void GetPortOrigin(int32_t& h, int32_t& v) const { h = fOriginH, v = fOriginV; }

  // --- Lines and areas ---

  void SetLineWidth(double width);
  void SetLineColor(int32_t color);
  void SetLineColorBytes(uint8_t red, uint8_t green, uint8_t blue);
  void SetLineColorIndex(int32_t role) { SetLineColor(ColorFromIndex(role)); }
  void SetLinePattern(int32_t code);
  void SetLinePatternBytes(const Pattern& pattern);
  int32_t GetLineColor() const { return fLineColor; }
  const Pattern& GetLinePattern() const { return fLinePattern; }

  void SetFillColor(int32_t color);
  void SetFillColorBytes(uint8_t red, uint8_t green, uint8_t blue);
  void SetFillColorIndex(int32_t role) { SetFillColor(ColorFromIndex(role)); }
  void SetFillPattern(int32_t code);
  void SetFillPatternBytes(const Pattern& pattern);
  int32_t GetFillColor() const { return fFillColor; }
  const Pattern& GetFillPattern() const { return fFillPattern; }

  void SetBackColor(int32_t color);
  void SetBackColorIndex(int32_t role) { SetBackColor(ColorFromIndex(role)); }
  int32_t GetBackColor() const { return fBackColor; }

  // Reaches the pen when the line or fill changes next. Answers the previous one.
  int16_t SetTransferMode(int16_t mode);

  // --- Clip ---
  //
  // Clipping with `intersect` narrows the clip, without it replaces it.

  void SaveClip(bool toPortBounds = false);
  bool RestoreClip();                   // false: none was saved
  void GetClipRegion(VRegion& region);  // in the port's coordinates
  void ClipToRect(const VRect& rect, bool intersect);
  void ClipToPortRect(const VRect& rect, bool intersect);  // in the port's coordinates
  void ClipToRegion(const VRegion& region, bool intersect);
  void ClipToRegionUnscaled(const VRegion& region, bool intersect);  // in the port's coordinates
  void ClipToFrame(const FrameGeometry& frame, bool intersect);
  void ClipToFrame(const FrameGeometry& frame, const VRect& inFrame, bool intersect);
  bool IsFrameVisible(const FrameGeometry& frame);
  bool IsRectVisible(const VRect& rect);

  // --- Lines ---

  // Centred on its points, which wide lines include.
  void DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
  void DrawLineBy(int32_t x, int32_t y, int32_t dx, int32_t dy) { DrawLine(x, y, x + dx, y + dy); }
  void DrawTwoSegments(int32_t x, int32_t y, int32_t dx1, int32_t dy1, int32_t dx2, int32_t dy2);
  void DrawTwoSegmentsTo(int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t x3, int32_t y3);

  // --- Rectangles ---
  //
  // Frame takes the line, Paint and Fill the fill; Draw fills, then frames.

  void FrameRectCoords(int32_t x, int32_t y, int32_t width, int32_t height);
  void PaintRectCoords(int32_t x, int32_t y, int32_t width, int32_t height);
  void DrawRect(int32_t x, int32_t y, int32_t width, int32_t height);
  void EraseRectCoords(int32_t x, int32_t y, int32_t width, int32_t height);
  void InvertRect(int32_t x, int32_t y, int32_t width, int32_t height);
  void FrameRect(const VRect& rect);
  void FillRect(const VRect& rect);
  void DrawRectShape(const VRect& rect);
  void EraseRect(const VRect& rect);
  void FillRectWithPattern(const VRect& rect);  // a checkered grey of the look
  // Moves pixels. What they leave is not reported.
  void ScrollRect(const VRect& rect, int32_t dh, int32_t dv);

  // --- Other shapes ---

  void DrawOval(const VOval& oval);
  void PaintOval(int32_t x, int32_t y, int32_t width, int32_t height);
  void FrameOval(int32_t x, int32_t y, int32_t width, int32_t height);
  void PaintRoundRect(const VRoundRect& rect);
  void EraseRegion(const VRegion& region);
  void FrameRegion(const VRegion& region);
  void PaintPolygon(const VPolygon& polygon);
  void FramePolygon(const VPolygon& polygon);

  // --- Pictures, icons and pixels ---

  // `factor` enlarges the picture and its frame.
  void DrawPicture(const VPicture& shape, double factor = 1);
  struct PicturePlace {
    VRect picture, frame;  // in the port's coordinates; without data the picture is empty
  };
  PicturePlace LayoutPicture(const VPicture& shape, double factor = 1) const;

  // Scaled to its shape.
  void DrawPixels(const VIcon& icon, IconLook look = IconLook::kNormal);
  void DrawPixelsMode1(const VIcon& icon) { DrawPixels(icon, IconLook::kSelected); }
  void DrawPixelsMode2(const VIcon& icon) { DrawPixels(icon, IconLook::kDisabled); }

  // Copies what was drawn here, scaled to `to`. Modes: 0 to 7 of the platform, kPaintTransparent,
  // and kPaintBlend, for which SetDrawOption says how much of the copy shows: 255 is all.
  void CopyBitsFrom(const VRect& from, VPainter& target, const VRect& to, int16_t mode);
  uint8_t SetDrawOption(uint8_t share);  // answers the previous one

  // --- Highlight: in the system's colour; a second time takes it away ---

  void HiliteRect(int32_t x, int32_t y, int32_t width, int32_t height);
  void HiliteRegion(const VRegion& region);
  void HiliteFrameRect(int32_t x, int32_t y, int32_t width, int32_t height);

  // --- Parts of the interface ---

  // Drawn by the look, or a framed box with text. Element, state and `extra`: see VLookHandler.
  void DrawLabelBox(int32_t element, int32_t state, int32_t x, int32_t y, int32_t width,
                    int32_t height, const VString* text, const void* extra);
  void DrawWindowGrowIcon();  // at the end of an open frame

  // --- Font ---

  void SetFontByIndex(int32_t role);  // of the look, plain
  void SetFontName(const VString& name);
  void GetFontName(VString& name) const { name = fFontName; }
  int16_t GetFontNumber();
  void SetTextSize(double points);
  double GetTextSize() const { return fTextSize; }

  void SetTextStyle(uint8_t face);  // FontFace bits
  void ClearTextStyle() { SetTextStyle(0); }
  void SetBold(bool on) { SetStyleBit(kFaceBold, on); }
  void SetItalic(bool on) { SetStyleBit(kFaceItalic, on); }
  void SetUnderline(bool on) { SetStyleBit(kFaceUnderline, on); }
  void SetOutline(bool on) { SetStyleBit(kFaceOutline, on); }
  void SetShadow(bool on) { SetStyleBit(kFaceShadow, on); }
  void SetCondense(bool on) { SetStyleBit(kFaceCondense, on); }
  void SetExtend(bool on) { SetStyleBit(kFaceExtend, on); }
  uint8_t GetTextStyle() const { return fStyle; }
  bool IsBold() const { return fStyle & kFaceBold; }
  bool IsItalic() const { return fStyle & kFaceItalic; }
  bool IsUnderline() const { return fStyle & kFaceUnderline; }
  bool IsOutline() const { return fStyle & kFaceOutline; }

  void PushTextState();  // font, size and style
  void PopTextState();

  void SetTextColorRGB(int32_t color) { fTextColor = color; }
  void SetTextColorBytes(uint8_t red, uint8_t green, uint8_t blue);
  void SetTextColorIndex(int32_t role) { SetTextColorRGB(ColorFromIndex(role)); }
  void GetTextColorBytes(uint8_t& red, uint8_t& green, uint8_t& blue) const;
  // Reaches the port after SetPort or EndDrawing. Answers the previous one.
  int16_t SetTextTransferMode(int16_t mode);

  int16_t GetAscent();
  int16_t GetDescent();
  int16_t GetLeading();
  int16_t GetLineHeight();  // all three together

  // --- Text ---
  //
  // Starts at the text pen, on the baseline, and moves it to the end of the text. `factor`
  // stretches it horizontally.

  void SetTextPosition(double x, double y);  // whole numbers count
  void GetTextPosition(double& x, double& y) const;
  void PushPenPosition();
  void PopPenPosition();

  void DrawString(const VString& text);
  void DrawText(std::string_view text, CharSet charSet = kMacCharSet, double factor = 1);
  void DrawText(std::u16string_view text, double factor = 1);

  double GetStringWidth(const VString& text);
  double GetTextWidth(std::string_view text, CharSet charSet = kMacCharSet, double factor = 1);
  double GetTextWidth(std::u16string_view text, double factor = 1);
  double GetCharWidth(char character, CharSet charSet = kMacCharSet);
  uint16_t GetCachedCharWidth(UniChar character, double factor = 1);

  // Inside a rectangle; see BoxAlignment. The theme draws one line and shortens it with "…", else
  // the text wraps.
  void DrawTextBox(const VString& text, int32_t horizontal, int32_t vertical, int32_t x, int32_t y,
                   int32_t width, int32_t height, bool useTheme);
  void DrawTextInRect(const VString& text, int32_t horizontal, int32_t vertical, const VRect& rect,
                      bool useTheme);
  // As lines that end at carriage returns. With `wrap`, `width` gives the width to wrap to.
  void GetTextBoxSize(const VString& text, int32_t& width, int32_t& height, bool wrap);

  // Makes the port ready for platform calls that draw text.
  void PrepareText();

 protected:
  // A frame that is drawn in memory.
  struct OpenFrame {
    OwnedWorld world;
    FramePlace place;
  };

  void SwitchPort(CGrafPtr port);  // the state stays

  CGrafPtr fPort = nullptr;     // where drawing goes now
  CGrafPtr fOwnPort = nullptr;  // a frame in memory leaves it alone
  std::optional<OpenFrame> fFrame;
  std::vector<OwnedRegion> fClips;
  bool fGrowIconPending = false;
  int32_t fOriginH = 0, fOriginV = 0;

 private:
  friend class VFontBuffer;

  struct TextState {
    int16_t font;
    double size;
    uint8_t style;
  };
  struct TextPen {
    int32_t h = 0;
    double fraction = 0;  // what whole pixels leave of stretched text
    int32_t v = 0;
  };
  struct Move {
    int32_t h, v;
  };
  // What the text state still needs, or what a caller needs of it.
  enum TextFlag : uint8_t {
    kFontBufferOld = 1,
    kPortFontOld = 2,
    kMetricsOld = 4,
    kAllTextOld = 7,
  };

  void ResetDrawingState();
  void ResetPortColors();
  void MarkAllDirty();  // forgets what the port holds, so that everything is set again
  void SetStyleBit(uint8_t bit, bool on);
  Move FrameOrigin() const;  // (0, 0) unless a frame is open

  Rect MapToPort(int32_t x, int32_t y, int32_t width, int32_t height) const;
  Rect MapToPort(const VShape& shape) const;
  Rect PlaceInPort(const FramePlace& place, const VRect* inFrame) const;
  void UseClip(RgnHandle area, bool intersect);  // may change the area
  bool MeetsClip(const Rect& box) const;
  void DrawWideLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2);
  OwnedRegion RegionInPort(const VRegion& region) const;

  // Each makes the port current and sets what differs there.
  void ApplyLineState();
  void ApplyFillState();
  void ApplyEraseState();
  void RestoreAfterErase();
  void ApplyTextColor();
  void ApplyTextState(uint8_t needed, double factor);
  void RebuildFontBuffer(double factor);
  void SetScaledPortFont(double factor);
  int16_t ScaledTextSize(double factor) const;
  uint16_t MeasureChar(UniChar character, double factor);
  void ApplyPenMode();
  int32_t PenPixels() const;
  void SetPortBack(int32_t color);
  void SetPortFore(int32_t color);

  void DrawMacText(std::string_view text, double factor);
  void DrawStretchedText(std::string_view text, double factor);
  double GetMacTextWidth(std::string_view text, double factor);
  void DrawThemeTextInBox(const VString& text, int32_t horizontal, int32_t vertical, const VRect&);
  void DrawWrappedTextInBox(std::string_view text, int32_t horizontal, int32_t vertical,
                            const VRect&);

  int32_t fNesting = 0;  // of BeginPortDrawing
  bool fRestorePortColors = true;

  int16_t fLookKind = 5;

  std::vector<Move> fOrigins;

  double fLineWidth = 1;
  int32_t fLineColor = kNoColor, fFillColor = kNoColor, fBackColor = kNoColor;
  Pattern fLinePattern{}, fFillPattern{};
  int16_t fTransferMode = kPaintCopy;
  uint8_t fBlendShare = 0;
  bool fLineDirty = true, fFillDirty = true, fEraseDirty = true;
  int32_t fPortBack = kNoColor, fPortFore = kNoColor;  // as last set in the port

  VStr<80> fFontName;
  static constexpr int16_t kUnresolvedFont = -1;  // the name tells it when it is needed
  int16_t fFontNumber = kUnresolvedFont;
  uint8_t fStyle = 0;
  static constexpr double kNoTextSize = -1;
  double fTextSize = kNoTextSize;
  int32_t fTextColor = kNoColor;
  int16_t fTextMode = kPaintCopy;
  bool fTextModeDirty = true;
  uint8_t fTextFlags = kAllTextOld;
  std::unique_ptr<VFontBuffer> fFontBuffer;
  TextPen fTextPen;
  std::vector<TextState> fTextStates;
  std::vector<TextPen> fTextPens;
};

}  // namespace zv
