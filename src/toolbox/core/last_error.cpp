/*
 * Wraps platform calls for memory, resources and files so that their result lands in LastError.
 * The variants that keep the reserve hold a StKeepReserve around the plain ones, which switches a
 * global flag for as long as it lives. File transfers share TransferTimed, which repeats a failed
 * one.
 */
#include "toolbox/core/last_error.h"

#include <cstring>
#include <memory>
#include <utility>

#include "platform/draw/draw_picture.h"
#include "platform/files/forks.h"
#include "platform/files/volumes.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// A tick is a sixtieth of a second, so this is about a sixth of a second.
constexpr int32_t kRetryTicks = 10;
int32_t gRetriesThatHelped = 0;

OwnedHandle Copy(Handle source, OwnedHandle (*make)(Size)) {
  if (!source) return nullptr;
  const Size size = GetHandleSize(source);
  OwnedHandle copy = make(size);
  // Both handles are dereferenced only now, because the allocation may have moved the source's
  // block.
  if (copy && size > 0) std::memcpy(*copy, *source, size);
  return copy;
}

// A device may fail for a moment: the same transfer is tried once more from the same place.
template <class Transfer>
OSErr TransferTimed(int16_t file, Transfer transfer) {
  int64_t mark = 0;
  LastError = GetFPos(file, &mark);
  LastError = transfer();
  // Success and all other errors return at once; only this one is worth a second try.
  if (LastError != kErrInputOutput) return LastError;
  WaitYielding([] { return false; }, kRetryTicks);
  // The failed try may have moved the mark, so it is put back before the transfer is repeated.
  SetFPosErr(static_cast<int32_t>(mark), file);
  LastError = transfer();
  if (LastError == 0) ++gRetriesThatHelped;
  return LastError;
}

}  // namespace

// The earlier value is kept and restored, so these objects can be nested.
StKeepReserve::StKeepReserve() : fBefore(std::exchange(gMayReleaseReserve, false)) {}
StKeepReserve::~StKeepReserve() { gMayReleaseReserve = fBefore; }

OwnedHandle NewHandleErr(Size size) {
  OwnedHandle made(size < 0 ? nullptr : NewHandle(size));
  LastError = size < 0 ? OSErr{kMemoryFull} : MemError();
  return made;
}

OwnedHandle NewHandleKeepReserve(Size size) {
  const StKeepReserve keep;
  return NewHandleErr(size);
}

OwnedHandle CopyHandleErr(Handle source) { return Copy(source, NewHandleErr); }
OwnedHandle CopyHandleKeepReserve(Handle source) { return Copy(source, NewHandleKeepReserve); }

OSErr SetHandleSizeErr(Handle handle, Size size) {
  SetHandleSize(handle, size);
  return LastError = MemError();
}

OSErr SetHandleSizeKeepReserve(Handle handle, Size size) {
  const StKeepReserve keep;
  return SetHandleSizeErr(handle, size);
}

OSErr SetHandleSizeZeroFill(Handle handle, Size size, uint8_t fill) {
  const Size before = GetHandleSize(handle);
  if (size == before) return LastError = 0;
  // Growing from 10 to 16 bytes fills bytes 10 to 15; shrinking fills nothing. The handle is
  // dereferenced after the resize, which may have moved the block.
  if (SetHandleSizeErr(handle, size) == 0 && size > before)
    std::memset(*handle + before, fill, size - before);
  return LastError;
}

OSErr DisposeHandleVar(Handle& variable) {
  if (!variable) return 0;
  DisposeHandle(std::exchange(variable, nullptr));
  return LastError = MemError();
}

void DrawPictureKeepReserve(PicHandle picture, const Rect& frame) {
  const StKeepReserve keep;
  DrawPicture(picture, &frame);
}

Handle GetResourceErr(ResType type, int16_t id) {
  Handle resource = GetResource(type, id);
  LastError = ResError();
  return resource;
}

OSErr FSCloseErr(int16_t file) { return LastError = FSClose(file); }

OSErr SetFPosErr(int32_t position, int16_t file) {
  return LastError = SetFPos(file, kPosFromStart, position);
}

OSErr ReadFileTimed(void* bytes, int32_t count, int16_t file) {
  int64_t read = 0;
  return TransferTimed(file, [&] { return FSReadFork(file, count, bytes, &read); });
}

OSErr WriteFileTimed(const void* bytes, int32_t count, int16_t file) {
  // Nothing to write leaves the last error alone.
  if (count == 0) return 0;
  return TransferTimed(file, [=] { return FSWriteFork(file, count, bytes); });
}

int32_t FileRetriesThatHelped() { return gRetriesThatHelped; }

OSErr FlushVolumeAsync(int16_t volume) {
  auto flush = std::make_unique<VolumeFlush>();
  flush->volume = volume;
  // The record must outlive this function, so the completion deletes it. If the flush can't be
  // begun, the unique_ptr still owns the record and frees it on return.
  flush->completion = [](VolumeFlush* done) { delete done; };
  LastError = PBFlushVolAsync(flush.get());
  if (LastError == 0) flush.release();  // from now on the completion's
  return LastError;
}

}  // namespace zv
