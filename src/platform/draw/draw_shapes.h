// Lines, shapes and polygons in the current port.
//
// Frame and paint use the pen with its pattern and mode, erase the background pattern, fill the
// given one; invert exchanges black and white. Nothing but Move, Line and text moves the pen.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

extern "C" void MoveTo(int h, int v);
void Move(int dh, int dv);
extern "C" void LineTo(int h, int v);
void Line(int dh, int dv);

extern "C" void FrameRect(const Rect* box);
extern "C" void PaintRect(const Rect* box);
extern "C" void EraseRect(const Rect* box);
void InvertRect(const Rect* box);
void FillRect(const Rect* box, const Pattern* pattern);

// The corners are quarters of an oval of the given size.
void FrameRoundRect(const Rect* box, int ovalWidth, int ovalHeight);
void PaintRoundRect(const Rect* box, int ovalWidth, int ovalHeight);
void EraseRoundRect(const Rect* box, int ovalWidth, int ovalHeight);
void FillRoundRect(const Rect* box, int ovalWidth, int ovalHeight, const Pattern* pattern);

void FrameOval(const Rect* box);
void PaintOval(const Rect* box);
void FillOval(const Rect* box, const Pattern* pattern);

// A wedge of the oval in `box`. Degrees from twelve o'clock, clockwise; 45 goes through the corner.
void FrameArc(const Rect* box, int start, int extent);
void PaintArc(const Rect* box, int start, int extent);
void EraseArc(const Rect* box, int start, int extent);

void FramePoly(PolyHandle polygon);
void PaintPoly(PolyHandle polygon);
void FillPoly(PolyHandle polygon, const Pattern* pattern);

void FrameRgn(RgnHandle region);
void PaintRgn(RgnHandle region);
void EraseRgn(RgnHandle region);
void InvertRgn(RgnHandle region);

// Between the two calls lines draw nothing: their ends become the points of the polygon, which is
// complete after ClosePoly. The caller owns it; null when out of memory.
PolyHandle OpenPoly();
void ClosePoly();
void KillPoly(PolyHandle polygon);
void OffsetPoly(PolyHandle polygon, int dh, int dv);
void MapPoly(PolyHandle polygon, const Rect* from, const Rect* to);

}  // namespace zv
