// Calls of the platform that leave their result in one place, the last error of the process.
#pragma once

#include "platform/base/memory.h"
#include "platform/draw/draw_types.h"
#include "platform/files/resources.h"

namespace zv {

// 0, a code of the platform, or one of our own. No reader resets it. Each process has its own: the
// scheduler exchanges it at every switch.
inline constinit OSErr LastError = 0;

constexpr OSErr kMemoryLowError = -9996;

// While one of these lives, a shortage of memory fails instead of using up the emergency reserve.
class StKeepReserve {
 public:
  StKeepReserve();
  ~StKeepReserve();
  StKeepReserve(const StKeepReserve&) = delete;
  StKeepReserve& operator=(const StKeepReserve&) = delete;

 private:
  bool fBefore;
};

// Null when memory is short or the size is negative.
OwnedHandle NewHandleErr(Size size);
OwnedHandle NewHandleKeepReserve(Size size);
// A copy; null also when there is no source.
OwnedHandle CopyHandleErr(Handle source);
OwnedHandle CopyHandleKeepReserve(Handle source);

OSErr SetHandleSizeErr(Handle handle, Size size);
OSErr SetHandleSizeKeepReserve(Handle handle, Size size);
OSErr SetHandleSizeZeroFill(Handle handle, Size size, uint8_t fill = 0);

// For records that keep a raw handle. The variable is null afterwards.
OSErr DisposeHandleVar(Handle& variable);  // an empty one leaves the last error alone

void DrawPictureKeepReserve(PicHandle picture, const Rect& frame);

// Borrowed, as from GetResource.
Handle GetResourceErr(ResType type, int16_t id);

OSErr FSCloseErr(int16_t file);
OSErr SetFPosErr(int32_t position, int16_t file);
// An input or output error is tried once more after ten ticks. What was not transferred in full is
// an error.
OSErr ReadFileTimed(void* bytes, int32_t count, int16_t file);
OSErr WriteFileTimed(const void* bytes, int32_t count, int16_t file);
// How often the second try helped.
int32_t FileRetriesThatHelped();
// Answers whether it was begun, and doesn't wait for its end.
OSErr FlushVolumeAsync(int16_t volume);

}  // namespace zv
