/*
 * Holds the standard procedures and the DrawCall functions that lead to a port's own ones. A
 * DrawCall function makes its port current, and CallProcedure then picks the procedure from that
 * port or falls back to the standard one. The standard procedures read the current port and pass
 * the operation to its outline, its recorder or its device, so a program's own procedure may call
 * them to get the usual result.
 */
#include "platform/draw/draw_procs.h"

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/quickdraw_text.h"

namespace zv {
namespace {

// An outline being defined takes the frame and nothing else happens; then comes the picture being
// recorded; then the device, unless the pen is hidden.
void DrawShapeInPort(GrafVerb verb, const DrawShape& shape) {
  CGrafPtr port = DrawCurrentPort();
  if (port->outline) {
    // Painting, erasing, inverting and filling are dropped while an outline is open, and reach
    // neither recorder nor device.
    if (verb == kVerbFrame) port->outline->AddShape(shape);
  } else if (port->recorder) {
    port->recorder->Shape(port, verb, shape);
  } else if (port->DrawsOnDevice()) {
    port->device->Shape(port, verb, shape);
  }
}

}  // namespace

void SetStdCProcs(CQDProcs* procs) {
  *procs = {StdText, StdLine, StdRect, StdRRect,   StdOval,  StdArc,
            StdPoly, StdRgn,  StdBits, StdComment, StdTxMeas};
}

void DrawCallBits(CGrafPtr port, const BitMap* source, const Rect* from, const Rect* to, int mode,
                  RgnHandle mask) {
  // Must come before CallProcedure, which looks up the procedures of the current port. The port
  // that was current returns at the end of the scope.
  const StPort current(port);
  CallProcedure(&CQDProcs::bits, StdBits, source, from, to, static_cast<int16_t>(mode), mask);
}

void DrawCallText(CGrafPtr port, const void* text, int length) {
  const StPort current(port);
  // Equal numerator and denominator ask for text at its natural size.
  CallProcedure(&CQDProcs::text, StdText, static_cast<int16_t>(length), text, Point{1, 1},
                Point{1, 1});
}

void DrawCallComment(CGrafPtr port, int kind, int size, Handle data) {
  const StPort current(port);
  CallProcedure(&CQDProcs::comment, StdComment, static_cast<int16_t>(kind),
                static_cast<int16_t>(size), data);
}

void StdText(int16_t length, const void* text, Point numerator, Point denominator) {
  CGrafPtr port = DrawCurrentPort();
  const auto* characters = static_cast<const uint8_t*>(text);
  if (port->recorder && !port->outline)
    port->recorder->Text(port, characters, length, numerator, denominator);
  // Called even while recording or with a hidden pen; the last argument tells whether the device
  // may be drawn on. An open outline only keeps the text out of the picture.
  DrawTextAtPen(port, characters, length, numerator, denominator, port->DrawsOnDevice());
}

void StdLine(Point to) {
  CGrafPtr port = DrawCurrentPort();
  const Point from = port->pen;
  if (port->outline)
    port->outline->AddLine(from, to);
  else if (port->recorder && port->penHidden <= 0)
    port->recorder->Line(port, from, to);
  else if (port->DrawsOnDevice())
    port->device->Line(port, from, to);
  // The pen moves whichever branch was taken, also when nothing was drawn, so the next line starts
  // from the right place.
  port->pen = to;
}

void StdRect(GrafVerb verb, const Rect* box) { DrawShapeInPort(verb, {DrawShape::rect, *box}); }

void StdRRect(GrafVerb verb, const Rect* box, int16_t ovalWidth, int16_t ovalHeight) {
  DrawShapeInPort(verb, {DrawShape::roundRect, *box, ovalWidth, ovalHeight});
}

void StdOval(GrafVerb verb, const Rect* box) { DrawShapeInPort(verb, {DrawShape::oval, *box}); }

void StdArc(GrafVerb verb, const Rect* box, int16_t start, int16_t extent) {
  // The two zeros fill the oval sizes, so that the angles land in their own fields.
  DrawShapeInPort(verb, {DrawShape::arc, *box, 0, 0, start, extent});
}

void StdPoly(GrafVerb verb, PolyHandle polygon) {
  // A null polygon draws nothing. The box is read from the polygon's own header, so that must be
  // up to date before the call.
  if (polygon)
    DrawShapeInPort(verb, {.kind = DrawShape::polygon, .box = (*polygon)->box, .poly = polygon});
}

void StdRgn(GrafVerb verb, RgnHandle region) {
  DrawShape shape{.kind = DrawShape::region, .box = {}, .rgn = region};
  GetRegionBounds(region, &shape.box);
  DrawShapeInPort(verb, shape);
}

void StdBits(const BitMap* source, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask) {
  CGrafPtr port = DrawCurrentPort();
  // Bits have no contour to add, so an open outline swallows them.
  if (port->outline) return;
  if (port->recorder)
    port->recorder->Bits(port, *source, *from, *to, mode, mask);
  else if (port->DrawsOnDevice())
    port->device->Bits(port, *source, *from, *to, mode, mask);
}

// Neither a hidden pen nor an open outline holds a comment back. While a picture is recorded the
// device doesn't get it.
void StdComment(int16_t kind, int16_t size, Handle data) {
  CGrafPtr port = DrawCurrentPort();
  (port->recorder ? port->recorder : port->device)->Comment(port, kind, size, data);
}

}  // namespace zv
