/*
 * Finds, lists and writes resources for commands that may name a resource file. The constructor
 * makes one file current, and later calls rely on that: with a named file they look in it alone,
 * otherwise through the chain of open files. Put changes the current file and takes a failed write
 * back.
 */
#include "lang/commands/resource_args.h"

#include <cstring>
#include <string>

#include "lang/interp/process/error_dialogs.h"
#include "platform/base/bytes.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

// True if the number survives the cut to 16 bits: -5 does, 32768 would turn into -32768 and is
// refused.
bool IsResourceId(int32_t number) { return number == static_cast<int16_t>(number); }

OSErr Replace(Handle resource, std::string_view bytes) {
  // Marked as changed before its size or bytes are touched, so a refusal leaves the contents as
  // they were.
  ChangedResource(resource);
  if (const OSErr error = ResError()) return error;
  SetHandleSize(resource, static_cast<Size>(bytes.size()));
  if (const OSErr error = MemError()) return error;
  std::memcpy(*resource, bytes.data(), bytes.size());
  return 0;
}

OSErr Add(ResType type, int16_t id, std::string_view bytes) {
  OwnedHandle data = gMemoryMgr.NewHandleFromData(bytes.data(), static_cast<Size>(bytes.size()));
  if (!data) return kErrNoMemory;
  AddResource(data.get(), type, id, PStr<1>());
  if (const OSErr error = ResError()) return error;
  // Once added, the handle belongs to the resource file; until then the OwnedHandle frees it on an
  // error.
  data.release();
  return 0;
}

// What the file didn't take would keep it from taking anything else.
OSErr Remove(Handle resource) {
  RemoveResource(resource);
  const OSErr error = ResError();
  // A removed resource is an ordinary handle that has to be freed here; if removal failed, the
  // file still owns it.
  if (!error) DisposeHandle(resource);
  return error;
}

}  // namespace

std::optional<ResType> ResourceTypeOf(std::string_view code) {
  if (code.size() < 4) return std::nullopt;
  return ByteReader(code).U32();
}

CommandResFile::CommandResFile(const CommandParams& params, int argument) {
  const int32_t number = ArgLongint(params, argument);
  // A named file that isn't open sets fIsClosed, which makes ChangeError refuse changes.
  fIsAlone = HasArg(params, argument) && IsLanguageResFile(number);
  fIsClosed = HasArg(params, argument) && !fIsAlone;
  fIsAlone ? UseResFile(static_cast<int16_t>(number)) : UseStructureResFile();
}

Handle CommandResFile::Find(ResType type, int32_t id) const {
  if (!IsResourceId(id)) return nullptr;
  const auto number = static_cast<int16_t>(id);
  return fIsAlone ? Get1Resource(type, number) : GetResource(type, number);
}

Handle CommandResFile::FindNth(ResType type, int16_t n) const {
  return fIsAlone ? Get1IndResource(type, n) : GetIndResource(type, n);
}

int16_t CommandResFile::Count(ResType type) const {
  return fIsAlone ? Count1Resources(type) : CountResources(type);
}

std::vector<ResType> CommandResFile::Types() const {
  std::vector<ResType> types(static_cast<size_t>(fIsAlone ? Count1Types() : CountTypes()));
  int16_t n = 0;
  for (ResType& type : types) fIsAlone ? Get1IndType(&type, ++n) : GetIndType(&type, ++n);
  return types;
}

OSErr CommandResFile::ChangeError(int16_t file) const {
  if (fIsClosed) return kErrFileNotOpen;
  return IsLanguageResFile(file) ? OSErr{0} : OSErr{kErrReadOnly};
}

OSErr CommandResFile::MayChange(Handle resource) const {
  // Asks the file the resource came from, since a search through the chain may have found it
  // outside the current one.
  return ChangeError(HomeResFile(resource));
}

void CommandResFile::Put(ResType type, int32_t id, std::string_view bytes) const {
  const auto number = static_cast<int16_t>(id);
  OSErr error = IsResourceId(id) ? ChangeError(CurResFile()) : OSErr{kErrParameter};
  const Handle there = error ? nullptr : Get1Resource(type, number);
  // The old bytes are kept because Replace overwrites them before it is known whether the file
  // takes the new ones.
  const std::string before =
      there ? std::string(*there, static_cast<size_t>(GetHandleSize(there))) : std::string();
  if (!error) error = there ? Replace(there, bytes) : Add(type, number, bytes);
  if (!error) {
    WriteResource(Get1Resource(type, number));
    error = ResError() == kErrParameter ? OSErr{kErrAddResource} : ResError();  // it is too large
    // Puts the old bytes back, or removes what was newly added.
    if (error) there ? Replace(there, before) : Remove(Get1Resource(type, number));
  }
  if (error) ReportError(kResourceNotWritten, error);
  SetOK(error == 0);
}

}  // namespace zv
