/*
 * Works out the operators between a picture and a number and between two pictures. The result
 * starts as the empty picture and is filled only once a new handle has been made, so an early
 * return leaves a valid answer. The data of a source end with a trailer of six bytes: moving
 * copies the data and changes only that trailer, while scaling and joining draw the sources again
 * into a newly opened picture and put a trailer behind it. The result must not be one of the
 * operands, since it is emptied before they are read.
 */
#include "lang/interp/run/picture_operators.h"

#include <algorithm>

#include "lang/interp/process/error_dialogs.h"
#include "lang/tokens/token_stream.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int16_t kNoRoomForPicture = 54;  // the number of the message

// What a value holds of a picture; nothing, when its data end before the trailer.
struct Source {
  // Leaves `picture` null for missing or short data, which callers test before they use the other
  // members. The trailer is copied out because the block behind a handle may move later.
  explicit Source(const TypedValue& value) : value(value) {
    const Handle data = value.bytes.data;
    const Size size = data ? GetHandleSize(data) : 0;
    if (size < static_cast<Size>(sizeof(Picture) + sizeof(PictureTrailer))) return;
    picture = reinterpret_cast<PicHandle>(data);
    trailer = *reinterpret_cast<const PictureTrailer*>(*data + size - sizeof(PictureTrailer));
    QDGetPictureBounds(picture, &frame);
    // Bounds from left 30, top 20 to right 130, bottom 70 become 0, 0, 100, 50, so `right` and
    // `bottom` serve as width and height from here on.
    OffsetRect(&frame, -frame.left, -frame.top);
  }

  Rect FrameAt(int left, int top) const {
    Rect placed = frame;
    OffsetRect(&placed, left, top);
    return placed;
  }

  const TypedValue& value;
  PicHandle picture = nullptr;
  PictureTrailer trailer{};
  Rect frame{};  // its top left corner is the origin
};

// By default rinttol takes halves to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
int16_t Rounded(double number) { return static_cast<int16_t>(rinttol(number)); }

// Makes the result the owner of the handle. Without one the error is reported and the result stays
// as the caller prepared it.
void Answer(OwnedHandle data, TypedValue& result) {
  if (!data) return ReportError(kNoRoomForPicture, kMemoryFull);
  result.bytes = {GetHandleSize(data.get()), data.get()};
  data.release();
}

// The trailer is copied along, so the picture keeps its place.
void AnswerCopy(const Source& source, TypedValue& result) {
  Answer(CopyHandleKeepReserve(source.value.bytes.data), result);
}

// What is drawn into the frame, with the trailer behind it.
template <class Draw>
void AnswerDrawn(const Rect& frame, const PictureTrailer& trailer, TypedValue& result, Draw draw) {
  const StPort before;
  const CGrafPtr port = CreateNewPort();
  SetPort(port);
  // QuickDraw records what is drawn in the current port until ClosePicture, so `draw` must not
  // leave another port current. Without a port nothing is opened, and Answer reports the null
  // handle.
  OwnedHandle data(port ? reinterpret_cast<Handle>(OpenPicture(&frame)) : nullptr);
  if (data) {
    // A new port clips to the widest region there is, which can overflow when a recorded picture
    // is scaled, so the clip is narrowed before anything is recorded.
    ClipRect(&frame);
    draw();
    ClosePicture();
    const Size size = GetHandleSize(data.get());
    // A recording no longer than its header counts as failed, and so does one that can't grow by
    // the trailer. With 500 bytes the handle grows to 506, and the trailer goes to offset 500,
    // found from the handle again since growing may move the block.
    const bool isWhole = size > static_cast<Size>(sizeof(Picture)) &&
                         SetHandleSizeKeepReserve(data.get(), size + sizeof trailer) == 0;
    isWhole ? void(*reinterpret_cast<PictureTrailer*>(*data + size) = trailer) : data.reset();
  }
  if (port) DisposePort(port);
  Answer(std::move(data), result);
}

// The drawing itself is untouched: a trailer with left 10, moved by 5, says 15. Of the operators
// here only Superimpose heeds that place.
void Move(const Source& source, int16_t left, int16_t top, TypedValue& result) {
  AnswerCopy(source, result);
  if (!result.bytes.data) return;
  char* const end = *result.bytes.data + result.bytes.size;
  auto& trailer = *reinterpret_cast<PictureTrailer*>(end - sizeof(PictureTrailer));
  trailer.left = static_cast<int16_t>(trailer.left + left);
  trailer.top = static_cast<int16_t>(trailer.top + top);
}

void Scale(const Source& source, double width, double height, TypedValue& result) {
  // A Rect begins with top and left, so the height comes before the width. A picture 100 wide and
  // 50 high, scaled by 0.5 both ways, gets a frame of 50 by 25. If a side rounds to 0 or below,
  // the result stays empty.
  const Rect frame{0, 0, Rounded(source.frame.bottom * height),
                   Rounded(source.frame.right * width)};
  if (frame.right <= 0 || frame.bottom <= 0) return;
  AnswerDrawn(frame, source.trailer, result,
              [&] { DrawPictureKeepReserve(source.picture, frame); });
}

// The right one at a place beside or below the left one.
void Join(const Source& left, const Source& right, const Rect& place, TypedValue& result) {
  Rect frame;
  UnionRect(&left.frame, &place, &frame);
  AnswerDrawn(frame, left.trailer, result, [&] {
    DrawPictureKeepReserve(left.picture, left.frame);
    DrawPictureKeepReserve(right.picture, place);
  });
}

OwnedWorld DrawnInWorld(const Source& source, const Rect& bounds, const Rect& place) {
  OwnedWorld world = MakeWorld(bounds);
  if (!world) return world;
  const StPort inWorld(world.get());
  DrawPictureKeepReserve(source.picture, place);
  return world;
}

// Each where its trailer says.
void Superimpose(const Source& below, const Source& above, int16_t mode, TypedValue& result) {
  // Both places are in the same coordinates. A lower picture of 100 by 50 at 0, 0 and an upper one
  // of 40 by 40 at left 80, top 30 need a frame 120 wide and 70 high.
  const Rect first = below.FrameAt(below.trailer.left, below.trailer.top);
  const Rect second = above.FrameAt(above.trailer.left, above.trailer.top);
  Rect frame;
  UnionRect(&first, &second, &frame);
  const OwnedWorld whole = DrawnInWorld(below, frame, first);
  // The upper picture is turned into pixels in a world of its own, since the transfer mode has to
  // combine its finished pixels with those below, not each drawing step.
  const OwnedWorld added = DrawnInWorld(above, above.frame, above.frame);
  if (!whole || !added) return;
  const BitMap* const pixels = GetPortBitMapForCopyBits(whole.get());
  {
    const StPort inWorld(whole.get());
    CopyBits(GetPortBitMapForCopyBits(added.get()), pixels, &above.frame, &second, mode, nullptr);
  }
  const PictureTrailer trailer{.carried = above.trailer.carried};
  // The result records one copy of the combined pixels instead of the drawing steps of both
  // pictures. The port asked for is the one that AnswerDrawn has made current.
  AnswerDrawn(frame, trailer, result, [&] {
    CGrafPtr port = nullptr;
    GetPort(&port);
    CopyBits(pixels, GetPortBitMapForCopyBits(port), &frame, &frame, kSrcCopy, nullptr);
  });
}

void AnswerNothing(TypedValue& result) {
  result.type = kZvPicture;
  result.bytes = {};
}

}  // namespace

// Adding moves to the right, subtracting to the left and dividing downwards; the other three codes
// scale. A code that is not listed leaves the empty picture.
void ApplyPictureNumberOperator(const TypedValue& picture, double number, uint8_t code,
                                TypedValue& result) {
  AnswerNothing(result);
  const Source source(picture);
  if (!source.picture) return;
  switch (code) {
    case kAdd: return Move(source, Rounded(number), 0, result);
    case kSubtract: return Move(source, static_cast<int16_t>(-Rounded(number)), 0, result);
    case kDivide: return Move(source, 0, Rounded(number), result);
    case kMultiply: return Scale(source, number, number, result);
    case kScaleWidth: return Scale(source, number, 1, result);
    case kScaleHeight: return Scale(source, 1, number, result);
    default: return;
  }
}

int16_t ApplyPicturePictureOperator(const TypedValue& left, const TypedValue& right, uint8_t code,
                                    TypedValue& result) {
  AnswerNothing(result);
  if (code != kAdd && code != kDivide && code != kAnd && code != kOr) return kNoPictureOperator;
  const Source first(left), second(right);
  if (!first.picture || !second.picture) {
    // An empty picture is neutral: the other one is copied with its trailer, and two empty ones
    // give an empty result.
    if (first.picture || second.picture) AnswerCopy(first.picture ? first : second, result);
    return 0;
  }
  switch (code) {
    // The second picture begins where the first ends: 100 by 50 joined with 40 by 80 is 140 wide
    // and 80 high. The trailer of the first is kept.
    case kAdd: Join(first, second, second.FrameAt(first.frame.right, 0), result); break;
    case kDivide: Join(first, second, second.FrameAt(0, first.frame.bottom), result); break;
    default: Superimpose(first, second, code == kAnd ? kSrcXor : kSrcOr, result);
  }
  return 0;
}

}  // namespace zv
