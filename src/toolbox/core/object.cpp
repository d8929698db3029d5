/*
 * Lets objects load and save themselves through streams over handles or plain memory, and counts
 * references for shared ones. The public calls build a stream and pass it to Load or Save, which
 * open it, call the object's own read or write method and close it again.
 */
#include "toolbox/core/object.h"

#include "toolbox/core/stream.h"

namespace zv {

// A class that can't be streamed inherits these, so loading or saving it reports an error.
int32_t VObject::ReadFromStream(VStream&, int32_t) { return kNotStreamable; }
int32_t VObject::WriteToStream(VStream&, int32_t) const { return kNotStreamable; }

int32_t VObject::LoadFromHandle(Handle handle, int32_t tag) {
  VHandleStream stream(handle);
  return Load(stream, tag);
}

int32_t VObject::LoadFromPtr(const void* bytes, int32_t length, int32_t tag) {
  VPtrStream stream(bytes, length);
  return Load(stream, tag);
}

int32_t VObject::SaveToHandle(OwnedHandle& handle, int32_t tag) const {
  VHandleStream stream(handle);
  return Save(stream, tag);
}

int32_t VObject::SaveToHandle(Handle handle, int32_t tag) const {
  VHandleStream stream(handle);
  return Save(stream, tag);
}

int32_t VObject::Load(VStream& stream, int32_t tag) {
  if (const int16_t error = stream.DoOpenReading()) return error;
  const int32_t readError = ReadFromStream(stream, tag);
  const int16_t closeError = stream.DoCloseReading();
  // The stream is closed even after a failed read, and the first error is the one reported.
  return readError ? readError : closeError;
}

int32_t VObject::Save(VHandleStream& stream, int32_t tag) const {
  if (const int16_t error = stream.DoOpenWriting()) return error;
  const int32_t writeError = WriteToStream(stream, tag);
  if (!writeError) stream.SetSize(stream.GetPos());  // what the handle held before is longer
  const int16_t closeError = stream.DoCloseWriting(true);
  return writeError ? writeError : closeError;
}

// Deletes the object with its last reference, so it must come from new, and the caller may not
// touch it afterwards.
void IRefCountable::Release() const {
  if (--fReferences > 0) return;
  fReferences = 1;  // so that the destructor may retain and release
  delete this;
}

}  // namespace zv
