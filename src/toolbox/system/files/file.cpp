/*
 * Opens, reads, writes, copies and replaces a file through its item, and keeps its path and state
 * in step with that. fState holds both whether the file is there and how it is open; methods that
 * may change what lies at the place set it back to kPathNotAsked first. Data calls need a fork
 * opened before by Open or Create, while deleting, renaming, replacing and reassigning are refused
 * until Close. An attached stream may hold bytes not yet written, so reading and asking for the
 * size take it into account.
 */
#include "toolbox/system/files/file.h"

#include <algorithm>
#include <vector>

#include "toolbox/core/file_stream.h"
#include "toolbox/core/memory.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/fork_replacer.h"

namespace zv {

VFile::VFile(const VString& path, OSType type, OSType creator) : VPath(path), fKind{type, creator} {
  fItem.SetFromPath(fPath.GetView());
  ReadMissingKind();
}

VFile::VFile(std::u16string_view path, OSType type, OSType creator)
    : VFile(VText(path), type, creator) {}
VFile::VFile(PView path, CharSet charSet, OSType type, OSType creator)
    : VFile(VText(path, charSet), type, creator) {}

VFile::VFile(const VFolder& folder, const VString& name, OSType type, OSType creator)
    : VPath(folder.GetPathText()), fKind{type, creator} {
  fPath.AppendString(name);
  fItem.SetFromFolderAndName(folder, name);
  ReadMissingKind();
}

VFile::VFile(const FSSpec& spec, OSType type, OSType creator) : fKind{type, creator} {
  fItem.SetFromFSSpec(spec);
  TakePathFromItem();
  ReadMissingKind();
}

VFile::VFile(const FSRef& ref, OSType type, OSType creator) : fKind{type, creator} {
  fItem.SetFromFSRef(ref);
  TakePathFromItem();
  ReadMissingKind();
}

// The kind is taken as given: a type of 0 stays 0 here, since the file is not asked for it.
VFile::VFile(const FSRef& ref, const VString& path, const FileKind& kind)
    : VPath(path), fKind(kind) {
  fItem.SetFromFSRef(ref);
}

VFile::VFile(const VFile& other) : VPath(other), fKind(other.fKind), fItem(other.fItem) {
  // The open states lie above kPathExists, so the copy of an open file counts as existing but
  // closed. Lower states are kept.
  fState = std::min(fState, kPathExists);
}

void VFile::ReadMissingKind() {
  // A type given by the caller wins, together with its creator, and the file is not asked.
  if (fKind.type == 0) fItem.ReadTypeAndCreator(fKind);
}

int32_t VFile::Open(int16_t permission, bool resourceFork) {
  if (IsOpen()) return kFileInUse;
  if (!Exists()) return kFileNotFound;
  int32_t error = kFileNoAccess;
  if (permission != 0) {
    error = fItem.OpenFork(permission, resourceFork);
  } else {
    // With permission 0 the widest access is tried first, going down to kRead. The loop leaves
    // `permission` at the one that worked, or below kRead if none did, and then the answer is
    // kFileNoAccess whatever the single attempts gave.
    for (permission = kSharedReadWrite; permission >= kRead; --permission)
      if (fItem.OpenFork(permission, resourceFork) == 0) break;
    if (permission >= kRead) error = kFileOk;
  }
  // The open states must follow kPathExists in the order of the permissions, since the state is
  // computed: opening with kRead gives kPathExists + kRead.
  if (!error) fState = static_cast<PathState>(kPathExists + permission);
  return error;
}

int32_t VFile::Close(bool mustBeOpen) {
  if (!IsOpen()) return mustBeOpen ? kFileNotOpen : kFileOk;
  const int32_t flushError = MayWrite() ? fItem.FlushFork() : int32_t{kFileOk};
  // The fork is closed even when flushing failed. A failure to close outweighs the flush error,
  // and the file counts as closed in either case.
  const int32_t closeError = fItem.CloseFork();
  fState = kPathExists;
  return closeError ? kFileNotClosed : flushError;
}

// What a stream still holds belongs to the file. Writing it moves the position.
void VFile::FlushStream() {
  if (!fStream) return;
  // Put back after the flush, so that the next read goes on where the caller left off.
  const int64_t position = fItem.GetForkPosition();
  fStream->FlushBuffer();
  fItem.SetForkPosition(position);
}

int32_t VFile::GetData(void* bytes, int32_t& count) {
  if (!IsOpen()) return kFileNotOpen;
  // Without this, bytes just written through the stream would be missing from what is read.
  FlushStream();
  return fItem.Read(bytes, count);
}

int32_t VFile::GetDataAt(void* bytes, int32_t& count, int64_t position) {
  const int32_t error = SetPosition(position);
  if (!error) return GetData(bytes, count);
  // `count` tells how much was read, so it must not keep the wanted number when nothing was.
  count = 0;
  return error;
}

int32_t VFile::ReadAt(void* bytes, int32_t count, int64_t position) {
  // `count` is a copy here, so the caller learns the error but not how many bytes came.
  return GetDataAt(bytes, count, position);
}

int32_t VFile::PutData(const void* bytes, int32_t count) {
  return MayWrite() ? fItem.Write(bytes, count) : int32_t{kFileReadOnly};
}

int32_t VFile::PutDataAt(const void* bytes, int32_t count, int64_t position) {
  const int32_t error = SetPosition(position);
  // For a closed file the error is kFileNotOpen from SetPosition, before PutData can answer
  // kFileReadOnly.
  return error ? error : PutData(bytes, count);
}

int32_t VFile::SetPosition(int64_t position) {
  return IsOpen() ? fItem.SetForkPosition(position) : int32_t{kFileNotOpen};
}

int32_t VFile::SetSize(int64_t size) {
  return MayWrite() ? fItem.SetForkSize(size) : int32_t{kFileReadOnly};
}

int64_t VFile::GetSize(ForkChoice forks) {
  if (!Exists()) return -1;
  // The stream's size is preferred while the file is open, and `forks` then plays no part.
  return IsOpen() && fStream ? fStream->GetSize() : fItem.GetForkSize(forks);
}

int32_t VFile::AttachStream(VFileStream* stream) {
  // One stream at a time: null detaches it, and attaching the same one again is no error.
  if (stream && fStream && stream != fStream) return kFileInUse;
  fStream = stream;
  return kFileOk;
}

int32_t VFile::Create(bool replace) {
  if (IsOpen()) return kFileExists;
  if (Exists()) {
    if (!replace) return kFileExists;
    if (Delete() != 0) return kFileNotReplaced;
  }
  fState = kPathNotAsked;
  FindPlace();
  int32_t error = fItem.Create(fKind);
  if (!error) error = fItem.OpenFork(kReadWrite, false);
  // The state is set once both steps have succeeded; after a failure it stays at kPathNotAsked, so
  // the file does not count as open.
  if (!error) fState = kOpenToReadWrite;
  return error;
}

int32_t VFile::ReplaceData(std::string_view bytes, bool isPrivate) {
  if (IsOpen()) return kFileInUse;
  fState = kPathNotAsked;
  FindPlace();
  FSSpec place;
  if (const int32_t error = GetFSSpec(place)) return error;
  const PStr<63> name = PView(place.name);
  // ReplaceFork gets the name relative to volume and folder, so an empty one would name no file.
  if (name.IsEmpty()) return kFileNoPlace;
  const OSErr error = ReplaceFork({.volume = place.vRefNum,
                                   .folder = place.parID,
                                   .path = name,
                                   .type = fKind.type,
                                   .creator = fKind.creator,
                                   .isPrivate = isPrivate},
                                  bytes);
  fItem.Refresh();  // it may be there only now
  return FileErrorFromOSError(error);
}

int32_t VFile::Delete() {
  if (IsOpen()) return kFileInUse;
  if (!Exists()) return kFileNotFound;
  fState = kPathNotAsked;
  return fItem.Delete();
}

int32_t VFile::Rename(const VString& newName) {
  if (IsOpen()) return kFileInUse;
  if (!Exists()) return kFileNotFound;
  fState = kPathNotAsked;
  // A colon separates the names in a path, so a name with one could not be told from two.
  if (newName.FindUniChar(u':')) return kFileBadName;
  const int32_t error = fItem.Rename(newName);
  if (!error) TakePathFromItem();
  return error;
}

int32_t VFile::CopyTo(VFile& destination, bool replace, bool resourceFork) {
  if (!Exists()) return kFileNotFound;
  FSRef source, target;
  // Compared by reference, as two different paths can lead to one file. Otherwise Create with
  // `replace` would delete the source before it is read.
  if (GetFSRef(source) && destination.Exists() && destination.GetFSRef(target) && source == target)
    return kFileExists;
  // The data fork makes the destination anew, but the resource fork goes into a file that must
  // exist already. Copy the data first when both are wanted.
  int32_t error = resourceFork ? destination.Open(kWrite, true) : destination.Create(replace);
  if (error) return error;
  // Emptied first, or the end of a longer old fork would remain behind the new one.
  if (resourceFork) error = destination.SetSize(0);
  if (!error) error = CopyFork(destination, resourceFork);
  const int32_t closeError = destination.Close();
  return error ? error : closeError;
}

int32_t VFile::CopyFork(VFile& destination, bool resourceFork) {
  constexpr int32_t kChunk = 32768;
  const OwnedPtr buffer = gMemoryMgr.NewPtr(kChunk);
  if (!buffer) return kFileNoMemory;
  VFileStream from(this, resourceFork), to(&destination, resourceFork);
  int32_t error = from.DoOpenReading();
  if (!error) error = to.DoOpenWriting();
  for (int64_t left = error ? 0 : from.GetSize(); left > 0 && !error;) {
    // A fork of 70000 bytes goes in pieces of 32768, 32768 and 4464.
    int32_t count = static_cast<int32_t>(std::min<int64_t>(left, kChunk));
    error = from.GetData(buffer.get(), count);
    if (!error) error = to.PutData(buffer.get(), count);
    left -= count;
  }
  // Both streams are closed even after an error, and the earliest trouble is reported: copying,
  // then writing, then reading.
  const int32_t writeError = to.DoCloseWriting(false);
  const int32_t readError = from.DoCloseReading();
  return error ? error : writeError ? writeError : readError;
}

int32_t VFile::Reassign(const FSSpec& spec) {
  if (IsOpen()) return kFileInUse;
  fState = kPathNotAsked;
  // Whether the new place has a file is not checked here, and fKind keeps the type and creator
  // from before.
  fItem.SetFromFSSpec(spec);
  TakePathFromItem();
  return kFileOk;
}

bool VFile::IsAlias() const { return Exists() && fItem.IsAliasFile(); }

std::unique_ptr<VPath> VFile::ResolveAlias() const {
  return Exists() ? fItem.ResolveAliasFile() : nullptr;
}

int32_t VFile::MakeAlias(const VPath& target) {
  if (IsOpen()) return kFileExists;
  // The alias file is made at this file's own place, so what was known about that place no longer
  // holds.
  fState = kPathNotAsked;
  return fItem.MakeAliasTo(target, fKind);
}

}  // namespace zv
