/*
 * Supplies a drawing target that ignores lines, shapes and bits, so that calls sent to it leave no
 * pixels behind.
 */
#include "platform/draw_core.h"

namespace zv {
namespace {

class PageTarget : public DrawTarget {
 public:
  void Line(CGrafPtr, Point, Point) override {}
  void Shape(CGrafPtr, GrafVerb, const DrawShape&) override {}
  void Bits(CGrafPtr, const BitMap&, const Rect&, const Rect&, int, RgnHandle) override {}
};

}  // namespace

std::unique_ptr<DrawTarget> MakePageTarget() { return std::make_unique<PageTarget>(); }

}  // namespace zv
