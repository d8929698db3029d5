// A picture as the editor changes it: dot by dot.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "platform/base/memory.h"
#include "platform/draw/draw_bits.h"

namespace zv {

constexpr uint32_t kWhiteDot = 0xFFFFFF, kBlackDot = 0;

// Row by row from the top left; each dot is 0x00RRGGBB.
struct Dots {
  Dots() = default;
  Dots(int itsWidth, int itsHeight, uint32_t colour = kWhiteDot)
      : width(itsWidth),
        height(itsHeight),
        colours(static_cast<size_t>(itsWidth) * static_cast<size_t>(itsHeight), colour) {}

  int width = 0, height = 0;
  std::vector<uint32_t> colours;

  uint32_t& At(int x, int y) { return colours[Place(x, y)]; }
  uint32_t At(int x, int y) const { return colours[Place(x, y)]; }
  const uint32_t* Row(int y) const { return colours.data() + Place(0, y); }
  uint32_t* Row(int y) { return colours.data() + Place(0, y); }
  Rect Frame() const { return {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}; }
  bool operator==(const Dots&) const = default;

 private:
  size_t Place(int x, int y) const {
    return static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
  }
};

// No larger picture is edited: its dots take 256 MB.
constexpr int64_t kMostDots = int64_t{64} << 20;
bool AreDotsPossible(int64_t width, int64_t height);

// What is drawn on white in the current port. Nothing: it is too large.
std::optional<Dots> DrawnDots(int width, int height, const std::function<void()>& draw);
// Nothing: the picture is damaged, empty or too large.
std::optional<Dots> DotsOfPicture(Handle picture);
// For CopyBits. Null: memory is short, or it is too wide.
constexpr int kWidestWorld = 2048;  // rows of a world have a limit
OwnedWorld WorldOfDots(const Dots& dots);
// Null: memory is short.
OwnedHandle PictureOfDots(const Dots& dots);

// The part of `from` at the corner of `to`. What lies outside either is left out.
void CopyDots(const Dots& from, const Rect& part, Dots& to, int left, int top);
Dots CutDots(const Dots& from, const Rect& part);
Dots ScaledDots(const Dots& from, const Rect& part, int width, int height);

}  // namespace zv
