/*
 * Turns pictures and drawing commands into arrays of dots and back, and copies, cuts and scales
 * such arrays. Drawing goes through 32-bit offscreen worlds, whose rows are copied to or from the
 * dots. Pictures wider than a world may be are handled in vertical strips by VisitParts, both when
 * they are read and when they are recorded. WorldOfDots alone needs a single world and gives up on
 * wider ones.
 */
#include "design/toolkit/iconeditor/dots.h"

#include <algorithm>
#include <cstring>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"

namespace zv {
namespace {

// Makes a pixel of a world as large as a dot, which the copying of whole rows relies on.
constexpr int16_t kDepth = 32;
// Clears the top byte that drawing may leave in a pixel: 0xFF123456 becomes 0x123456. Otherwise
// equal colours could compare as different.
constexpr uint32_t kColour = 0xFFFFFF;

// Side by side, from the left; each part is seen through a world of its own.
template <class Visit>
bool VisitParts(int width, int height, const Visit& visit) {
  // A width of 5000 gives strips from 0 to 2048, 2048 to 4096 and 4096 to 5000. Each world keeps
  // the coordinates of the whole picture, so `visit` need not shift anything.
  for (int left = 0; left < width; left += kWidestWorld) {
    const Rect part{0, static_cast<int16_t>(left), static_cast<int16_t>(height),
                    static_cast<int16_t>(std::min(left + kWidestWorld, width))};
    const OwnedWorld world = MakeWorld(part, kDepth);
    if (!world) return false;
    visit(part, world.get());
  }
  return true;
}

// Only points into the world's pixels, so it must not outlive the world.
struct Rows {
  explicit Rows(GWorldPtr world) {
    const PixMapHandle map = GetGWorldPixMap(world);
    base = GetPixBaseAddr(map);
    // The upper bits of rowBytes are flags. The remaining length may exceed the visible dots, so
    // rows are copied one at a time.
    length = static_cast<ptrdiff_t>(static_cast<uint16_t>((*map)->rowBytes) & kRowBytesMask);
  }
  char* Row(int y) const { return base + y * length; }

  char* base;
  ptrdiff_t length;
};

}  // namespace

// The sides are tested first because they must fit the 16-bit coordinates of a Rect; their product
// then cannot overflow. 8192 by 8192 is exactly kMostDots and still allowed.
bool AreDotsPossible(int64_t width, int64_t height) {
  return width > 0 && height > 0 && width <= INT16_MAX && height <= INT16_MAX &&
         width * height <= kMostDots;
}

std::optional<Dots> DrawnDots(int width, int height, const std::function<void()>& draw) {
  if (!AreDotsPossible(width, height)) return {};
  Dots dots(width, height);
  const bool isWhole = VisitParts(width, height, [&](const Rect& part, GWorldPtr world) {
    const StPort inWorld(world);
    // Called once for each strip, so `draw` must draw the same whole picture every time.
    draw();
    const Rows rows(world);
    const auto count = static_cast<size_t>(part.right - part.left);
    for (int y = 0; y < height; ++y) {
      uint32_t* const row = dots.Row(y) + part.left;
      std::memcpy(row, rows.Row(y), count * sizeof(uint32_t));
      for (size_t x = 0; x < count; ++x) row[x] &= kColour;
    }
  });
  return isWhole ? std::optional(std::move(dots)) : std::nullopt;
}

std::optional<Dots> DotsOfPicture(Handle picture) {
  if (!picture) return {};
  const auto drawn = reinterpret_cast<PicHandle>(picture);
  Rect frame;
  QDGetPictureBounds(drawn, &frame);
  // Moves the corner to 0, 0, so that right and bottom are the width and height. An empty frame is
  // then refused by AreDotsPossible.
  OffsetRect(&frame, -frame.left, -frame.top);
  return DrawnDots(frame.right, frame.bottom, [&] { DrawPicture(drawn, &frame); });
}

OwnedWorld WorldOfDots(const Dots& dots) {
  OwnedWorld world = dots.width > kWidestWorld ? OwnedWorld() : MakeWorld(dots.Frame(), kDepth);
  if (!world) return world;
  const Rows rows(world.get());
  for (int y = 0; y < dots.height; ++y)
    std::memcpy(rows.Row(y), dots.Row(y), static_cast<size_t>(dots.width) * sizeof(uint32_t));
  return world;
}

OwnedHandle PictureOfDots(const Dots& dots) {
  const Rect frame = dots.Frame();
  // One dot is enough: this world only serves as the port for recording, and the strips are copied
  // into the open picture.
  const OwnedWorld recording = MakeWorld({0, 0, 1, 1});
  if (!recording || dots.width == 0 || dots.height == 0) return nullptr;
  const StPort inWorld(recording.get());
  const PicHandle picture = OpenPicture(&frame);
  if (!picture) return nullptr;
  ClipRect(&frame);
  const bool isWhole = VisitParts(dots.width, dots.height, [&](const Rect& part, GWorldPtr world) {
    const Rows rows(world);
    const auto count = static_cast<size_t>(part.right - part.left);
    for (int y = 0; y < dots.height; ++y)
      std::memcpy(rows.Row(y), dots.Row(y) + part.left, count * sizeof(uint32_t));
    CopyBits(GetPortBitMapForCopyBits(world), GetPortBitMapForCopyBits(recording.get()), &part,
             &part, kSrcCopy, nullptr);
  });
  // The picture is closed even if a strip failed; `result` then owns the handle and frees it when
  // null is returned.
  ClosePicture();
  OwnedHandle result(reinterpret_cast<Handle>(picture));
  constexpr int32_t kUnfinished = 10;
  // A picture that has not grown beyond this size is taken as failed, even if every strip was
  // visited.
  return isWhole && GetHandleSize(result.get()) > kUnfinished ? std::move(result) : nullptr;
}

void CopyDots(const Dots& from, const Rect& part, Dots& to, int left, int top) {
  // Width and height still include the skipped dots. With both pictures 10 wide, a part from 8 to
  // 14 and `left` at -1, skipX is 1 and width is 2: one dot goes from column 9 to column 0.
  const int skipX = std::max({0, -part.left, -left}), skipY = std::max({0, -part.top, -top});
  const int width = std::min({part.right - part.left, from.width - part.left, to.width - left});
  const int height = std::min({part.bottom - part.top, from.height - part.top, to.height - top});
  if (width <= skipX) return;
  for (int y = skipY; y < height; ++y)
    std::copy_n(from.Row(part.top + y) + part.left + skipX, width - skipX,
                to.Row(top + y) + left + skipX);
}

Dots CutDots(const Dots& from, const Rect& part) {
  // Starts out white, so whatever part of the cut lies outside `from` stays white. A reversed
  // rectangle gives no dots.
  Dots cut(std::max(part.right - part.left, 0), std::max(part.bottom - part.top, 0));
  CopyDots(from, part, cut, 0, 0);
  return cut;
}

// Takes the nearest source dot to the left and above, without blending: 3 columns made 6 read 0,
// 0, 1, 1, 2, 2, and 6 made 3 read 0, 2, 4. Unlike CopyDots it does not clip, so `part` must lie
// within `from`.
Dots ScaledDots(const Dots& from, const Rect& part, int width, int height) {
  Dots scaled(width, height);
  const int64_t fromWidth = part.right - part.left, fromHeight = part.bottom - part.top;
  for (int y = 0; y < height; ++y) {
    const uint32_t* const source = from.Row(part.top + static_cast<int>(y * fromHeight / height));
    uint32_t* const row = scaled.Row(y);
    for (int x = 0; x < width; ++x)
      row[x] = source[part.left + static_cast<int>(x * fromWidth / width)];
  }
  return scaled;
}

}  // namespace zv
