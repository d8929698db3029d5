// The box in which charts in space stand, and how it looks from in front, above and the right.
//
// x goes from left to right, y up, z from the front to the back; all begin at 0.
#pragma once

#include "platform/draw/draw_smooth.h"
#include "platform/draw/draw_types.h"

namespace zv {

struct SpacePoint {
  double x, y, z;
};

class SpaceBox {
 public:
  // Turned about its vertical axis, then tilted, it just fits a plot of this size. Degrees
  // as 16.16.
  SpaceBox(int width, int height, Fixed rotation, Fixed elevation);

  double Width() const { return fWidth; }
  double Height() const { return fHeight; }
  double Depth() const { return fDepth; }

  ExactPoint ToScreen(SpacePoint point) const;
  double HeightOnScreen() const { return fHeight * fCosElevation * fScale; }

  // Which sides of a block are seen: -1 the one at its beginning, 1 the other one, 0 none.
  int SeenAcross() const { return SignOf(fSinRotation); }                 // left or right
  int SeenUp() const { return SignOf(fSinElevation); }                    // from below or above
  int SeenDeep() const { return -SignOf(fCosRotation * fCosElevation); }  // the front is -1

 private:
  static int SignOf(double part) { return part > 0.002 ? 1 : part < -0.002 ? -1 : 0; }

  double fWidth, fHeight, fDepth;
  double fMiddleH, fMiddleV;  // of the plot
  double fSinRotation, fCosRotation, fSinElevation, fCosElevation;
  double fScale = 1;
};

}  // namespace zv
