#pragma once

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"

namespace zv {

// A white offscreen world that is the current port when made and goes with the scope.
class TestWorld {
 public:
  TestWorld(int depth, const Rect& bounds, CTabHandle colors = nullptr) {
    NewGWorld(&fWorld, static_cast<int16_t>(depth), &bounds, colors, nullptr, 0);
    SetGWorld(fWorld, nullptr);
  }
  ~TestWorld() { DisposeGWorld(fWorld); }
  TestWorld(const TestWorld&) = delete;
  TestWorld& operator=(const TestWorld&) = delete;

  operator CGrafPtr() const { return fWorld; }
  const BitMap* Map() const { return GetPortBitMapForCopyBits(fWorld); }
  const Rect& Bounds() const { return Map()->bounds; }

 private:
  GWorldPtr fWorld = nullptr;
};

}  // namespace zv
