// For the drawing sources alone: what pages and smooth shapes have in common.
#pragma once

#include "platform/draw/draw_core.h"

namespace zv {

// The drawing of smooth shapes on a device. False: it is drawn as any other.
bool DrawSmoothLine(CGrafPtr port, Point from, Point to);
bool DrawSmoothShape(CGrafPtr port, GrafVerb verb, const DrawShape& shape);

// What comments tell a device of lines: their width, whether they are smooth, and where the next
// polygon has its corners between pixels.
void DrawObeyComment(CGrafPtr port, int kind, int size, Handle data);

enum PictureComment : int16_t {
  kApplicationComment = 100,  // begins with who knows it
  kTextBeginComment = 150,
  kTextEndComment = 151,
  kTextCenterComment = 154,
  kLineWidthComment = 182,
};

// Our own application comments.
enum class DrawNote : uint16_t { kPlain = 0, kSmooth = 1, kFractions = 2, kNone = 0xFFFF };
// The note of a comment, and what follows it.
DrawNote ReadDrawNote(std::string_view comment, std::string_view& data);
void DrawSetSmooth(CGrafPtr port, bool smooth);
// 128ths of a pixel for each corner of the next polygon, horizontal before vertical.
void DrawSendFractions(CGrafPtr port, const std::vector<int8_t>& fractions);

constexpr Pattern kSolid{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

void SetCairoSource(_cairo* cairo, const Pattern& pattern, const Ink& ink);

struct VectorBox {
  double left, top, right, bottom;

  double Width() const { return right - left; }
  double Height() const { return bottom - top; }
  bool IsEmpty() const { return Width() <= 0 || Height() <= 0; }
};
// Angles as of arcs: degrees from twelve o'clock, clockwise, on the oval scaled to a circle.
void AddOvalPart(_cairo* cairo, const VectorBox& box, double start, double end);
void AddRoundRect(_cairo* cairo, const VectorBox& box, double width, double height);

}  // namespace zv
