/*
 * Projects points of a box in space onto the plot, turned about the vertical axis and then tilted.
 * The constructor measures the turned box with ToScreen at scale 1 and then sets the scale with
 * which later calls answer.
 */
#include "chart/drawing/kinds/box_3d.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

// 65536 is one degree: 2949120 gives 45 degrees, about 0.785.
double Radians(Fixed degrees) { return degrees / 65536.0 * M_PI / 180; }

}  // namespace

SpaceBox::SpaceBox(int width, int height, Fixed rotation, Fixed elevation)
    : fWidth(std::max(width - 2, 1)),
      fHeight(std::max(height - 2, 1)),
      fDepth(std::max(fWidth, fHeight)),
      fMiddleH(width / 2.0),
      fMiddleV(height / 2.0),
      fSinRotation(std::sin(Radians(rotation))),
      fCosRotation(std::cos(Radians(rotation))),
      fSinElevation(std::sin(Radians(elevation))),
      fCosElevation(std::cos(Radians(elevation))) {
  // Its middle stays in the middle of the plot, so one half tells the size.
  double halfWidth = 0, halfHeight = 0;
  for (const double x : {0.0, fWidth})
    for (const double z : {0.0, fDepth})
      for (const double y : {0.0, fHeight}) {
        // fScale must still be 1 here, or the measured halves would be scaled already.
        const ExactPoint corner = ToScreen({x, y, z});
        halfWidth = std::max(halfWidth, std::abs(corner.h - fMiddleH));
        halfHeight = std::max(halfHeight, std::abs(corner.v - fMiddleV));
      }
  // The tighter direction decides. A width of 198 and a half of 150 give 198 / 300 = 0.66. The
  // lower bound of 1 avoids a division by zero.
  fScale = std::min(fWidth / std::max(2 * halfWidth, 1.0), fHeight / std::max(2 * halfHeight, 1.0));
}

ExactPoint SpaceBox::ToScreen(SpacePoint point) const {
  // Turning goes about the middle of the box, so its middle falls on the middle of the plot.
  const double x = point.x - fWidth / 2, y = point.y - fHeight / 2, z = point.z - fDepth / 2;
  const double across = x * fCosRotation + z * fSinRotation;
  const double deep = z * fCosRotation - x * fSinRotation;
  const double up = y * fCosElevation + deep * fSinElevation;
  return {fMiddleH + across * fScale, fMiddleV - up * fScale};
}

}  // namespace zv
