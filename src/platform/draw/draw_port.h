// Ports: where drawing goes, and the state that it uses. One port is current for the whole program;
// with none (null) all drawing does nothing.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

struct FontInfo;

// A port without pixels, as big as the main screen: for measuring, for recording, and for
// exclusive-or feedback in global coordinates above all windows, which ends with the port.
// Its map may be pointed at pixels.
CGrafPtr CreateNewPort();
void DisposePort(CGrafPtr port);  // disposing the current port leaves none current
Boolean IsValidPort(CGrafPtr port);
bool IsPagePort(CGrafPtr port);  // of a printed page
bool IsDrawingOnPaper();         // the current port is one

void GetPort(CGrafPtr* port);
void SetPort(CGrafPtr port);

// Brings the current port back at the end of a scope.
class StPort {
 public:
  StPort() { GetPort(&fBefore); }
  explicit StPort(CGrafPtr port) : StPort() { SetPort(port); }
  ~StPort() { SetPort(fBefore); }
  StPort(const StPort&) = delete;
  StPort& operator=(const StPort&) = delete;

 private:
  CGrafPtr fBefore;
};

Rect* GetPortBounds(CGrafPtr port, Rect* out);  // answers `out`
// Gives the top left corner of the current port new local coordinates; clip and pen keep theirs.
void SetOrigin(int h, int v);

// The live map. Pages and ports without pixels report 32 bits.
PixMapHandle GetPortPixMap(CGrafPtr port);
const BitMap* GetPortBitMapForCopyBits(CGrafPtr port);
int16_t GetPixDepth(PixMapHandle map);

void LocalToGlobal(Point* p);
void GlobalToLocal(Point* p);

// The clip starts as the widest rectangle. Regions are copied.
void GetClip(RgnHandle out);
void SetClip(RgnHandle clip);
void ClipRect(const Rect* box);
RgnHandle GetPortClipRegion(CGrafPtr port, RgnHandle out);  // answers `out`
void SetPortClipRegion(CGrafPtr port, RgnHandle clip);
RgnHandle GetPortVisibleRegion(CGrafPtr port, RgnHandle out);
void SetPortVisibleRegion(CGrafPtr port, RgnHandle visible);

extern "C" void RGBForeColor(const RGBColor* color);
extern "C" void RGBBackColor(const RGBColor* color);
void GetForeColor(RGBColor* out);
void GetBackColor(RGBColor* out);

// Numbers of the eight classic colours; any other number is black.
enum ClassicColor : int16_t {
  kWhiteColor = 30,
  kBlackColor = 33,
  kYellowColor = 69,
  kMagentaColor = 137,
  kRedColor = 205,
  kCyanColor = 273,
  kGreenColor = 341,
  kBlueColor = 409,
};
void ForeColor(int32_t classicColor);
void BackColor(int32_t classicColor);

void OpColor(const RGBColor* color);  // operand of the arithmetic modes
void GetPortOpColor(CGrafPtr port, RGBColor* out);
void GetPortHiliteColor(CGrafPtr port, RGBColor* out);

// With the top bit of this byte clear, the next inversion exchanges background and highlight colour
// instead, and sets the bit again.
constexpr uint8_t kHiliteModeBit = 0x80;
uint8_t LMGetHiliteMode();
void LMSetHiliteMode(uint8_t mode);
void LMGetHiliteRGB(RGBColor* out);
void LMSetHiliteRGB(const RGBColor* color);  // of ports made from now on

extern "C" void PenNormal();  // 1 x 1, copy, black
void PenSize(int width, int height);
void PenMode(int mode);
void PenPat(const Pattern* pattern);
void BackPat(const Pattern* pattern);
void GetPenState(PenState* out);
void SetPenState(const PenState* state);
void GetPen(Point* out);
void HidePen();  // nested; the hidden pen still moves
void ShowPen();

extern "C" void TextFont(int font);
extern "C" void TextFace(int face);
void TextMode(int mode);
extern "C" void TextSize(int size);
void SpaceExtra(Fixed extra);
int16_t GetPortTextFont(CGrafPtr port);
uint8_t GetPortTextFace(CGrafPtr port);
int16_t GetPortTextMode(CGrafPtr port);
int16_t GetPortTextSize(CGrafPtr port);

Pattern* GetQDGlobalsBlack(Pattern* out);  // each answers `out`
Pattern* GetQDGlobalsWhite(Pattern* out);
Pattern* GetQDGlobalsGray(Pattern* out);
Pattern* GetQDGlobalsLightGray(Pattern* out);
Pattern* GetQDGlobalsDarkGray(Pattern* out);

// The procedures through which every drawing call of a port goes. A null one is the standard one.
struct CQDProcs {
  void (*text)(int16_t length, const void* text, Point numerator, Point denominator);
  void (*line)(Point to);
  void (*rect)(GrafVerb verb, const Rect* box);
  void (*roundRect)(GrafVerb verb, const Rect* box, int16_t ovalWidth, int16_t ovalHeight);
  void (*oval)(GrafVerb verb, const Rect* box);
  void (*arc)(GrafVerb verb, const Rect* box, int16_t start, int16_t extent);
  void (*poly)(GrafVerb verb, PolyHandle polygon);
  void (*region)(GrafVerb verb, RgnHandle region);
  void (*bits)(const BitMap* source, const Rect* from, const Rect* to, int16_t mode,
               RgnHandle mask);
  void (*comment)(int16_t kind, int16_t size, Handle data);
  int16_t (*textMeasure)(int16_t length, const void* text, Point* numerator, Point* denominator,
                         FontInfo* info);
};
void SetStdCProcs(CQDProcs* procs);
// The record that the program gave the port, which it may change; null: the standard procedures.
CQDProcs* GetPortGrafProcs(CGrafPtr port);
void SetPortGrafProcs(CGrafPtr port, CQDProcs* procs);

// They draw in the current port. StdTxMeas stands in quickdraw_text.h.
void StdText(int16_t length, const void* text, Point numerator, Point denominator);
void StdLine(Point to);
void StdRect(GrafVerb verb, const Rect* box);
void StdRRect(GrafVerb verb, const Rect* box, int16_t ovalWidth, int16_t ovalHeight);
void StdOval(GrafVerb verb, const Rect* box);
void StdArc(GrafVerb verb, const Rect* box, int16_t start, int16_t extent);
void StdPoly(GrafVerb verb, PolyHandle polygon);
void StdRgn(GrafVerb verb, RgnHandle region);
void StdBits(const BitMap* source, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask);
void StdComment(int16_t kind, int16_t size, Handle data);

Boolean IsPortPictureBeingDefined(CGrafPtr port);

Boolean QDIsPortBuffered(CGrafPtr port);  // windows are
// Shows what was drawn in the port at once; a region adds to what is dirty.
void QDFlushPortBuffer(CGrafPtr port, RgnHandle region);

}  // namespace zv
