/*
 * Works on one file through the platform's file manager: opens and closes a fork, moves data,
 * creates the file, and makes and resolves aliases. What fKnown says of the place decides what is
 * possible: opening needs an existing item, creating needs at least its folder. One fork can be
 * open at a time; fFork holds its number, 0 when closed, and reading, writing and positioning
 * depend on it.
 */
#include "toolbox/system/files/file_forks.h"

#include <algorithm>

#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "platform/files/forks.h"
#include "platform/files/process.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr uint8_t kVolumeIsShared = 0x20;

// Type and creator of an alias file, by which the file manager shows what it leads to.
FileKind AliasKindFor(FSRef item) {
  Boolean isFolder = false, wasAlias = false;
  FSCatalogInfo info;
  constexpr uint32_t kFields = kCatParentDirID | kCatFinderInfo | kCatSharingFlags;
  // The parameter is a copy, so resolving it leaves the caller's reference alone. For an alias to
  // an alias, the kind is that of the final target.
  if (FSResolveAliasFile(&item, true, &isFolder, &wasAlias) != 0 ||
      FSGetCatalogInfo(item, kFields, &info) != 0)
    return {};
  // Only the root folder of a volume has this parent, so the item is a whole volume.
  if (info.parentDirID == kParentOfRootID)
    return {info.sharingFlags & kVolumeIsShared ? "srvr"_4 : "hdsk"_4, kFileManagerSignature};
  if (!isFolder) {
    const FInfo& file = info.finderInfo;
    // Applications get a type of their own for aliases. Documents lend theirs unchanged.
    return {file.fdType == "APPL"_4 ? "adrp"_4 : file.fdType, file.fdCreator};
  }
  FileKind package;
  // A folder may be a package, which is told apart as application or other; a plain folder falls
  // through to the last line.
  if (GetBundlePackageInfo(item, &package.type, &package.creator))
    return {package.type == "APPL"_4 ? "fapa"_4 : "fpka"_4, package.creator};
  return {"fdrp"_4, kFileManagerSignature};
}

int32_t StoreAlias(const FSRef& file, OwnedHandle alias) {
  VMacResFile resources(file, kResourcesInResourceFork);
  resources.AddResourceFromHandle(std::move(alias), "alis"_4, 0, {});
  return resources.Update();
}

OSErr MarkAsAlias(const FSRef& file, const VPath& target) {
  FSRef item;
  // A target that can't be found gives an empty kind, but the file is still marked as an alias.
  const FileKind kind = target.GetFSRef(item) ? AliasKindFor(item) : FileKind{};
  FSCatalogInfo info;
  // The present Finder info is read first, so that fields not set below and the other flags
  // survive the writing back.
  const OSErr error = FSGetCatalogInfo(file, kCatFinderInfo, &info);
  if (error) return error;
  info.finderInfo.fdType = kind.type;
  info.finderInfo.fdCreator = kind.creator;
  info.finderInfo.fdFlags |= kFlagAlias;
  return FSSetCatalogInfo(file, kCatFinderInfo, info);
}

}  // namespace

// Only the base is copied. If the copy had the fork's number too, its destructor would close the
// fork under the original.
VFile_Mac::VFile_Mac(const VFile_Mac& other) : VFileObject_Mac(other) {}

VFile_Mac::~VFile_Mac() { CloseFork(); }

int32_t VFile_Mac::OpenFork(int32_t permission, bool resourceFork) {
  if (fKnown != kItem) return kFileNotFound;
  if (fFork) return kFileInUse;
  if (permission < kPermRead || permission > kPermSharedReadWrite) return kFileBadPermission;
  const OSErr error =
      FSOpenFork(fRef, GetForkName(resourceFork), static_cast<int8_t>(permission), &fFork);
  // The other methods take any number but 0 for an open fork, so a failed call must not leave one
  // behind.
  if (error) fFork = 0;
  return Map(error);
}

int32_t VFile_Mac::CloseFork() {
  // The number is given up before closing. Even if that fails, the object counts as closed and the
  // destructor won't close the fork a second time.
  const int16_t fork = std::exchange(fFork, int16_t{0});
  return fork ? Map(FSCloseFork(fork)) : int32_t{kFileOk};
}

int32_t VFile_Mac::FlushFork() { return fFork ? Map(FSFlushFork(fFork)) : int32_t{kFileOk}; }

int32_t VFile_Mac::Read(void* bytes, int32_t& count) {
  if (!fFork) return kFileNotOpen;
  int64_t read = 0;
  OSErr error = FSReadFork(fFork, count, bytes, &read);
  // A short read is made an error even if the platform reports none: of 100 bytes asked with 40
  // left, count becomes 40 and the result is kFileAtEnd.
  if (!error && read < count) error = kErrEndOfFile;
  count = static_cast<int32_t>(read);
  return Map(error);
}

int32_t VFile_Mac::Write(const void* bytes, int32_t count) {
  return fFork ? Map(FSWriteFork(fFork, count, bytes)) : int32_t{kFileNotOpen};
}

int32_t VFile_Mac::SetForkPosition(int64_t position) {
  return fFork ? Map(FSSetForkPosition(fFork, kPosFromStart, position)) : int32_t{kFileNotOpen};
}

int64_t VFile_Mac::GetForkPosition() const {
  int64_t position = 0;
  if (fFork) GetFPos(fFork, &position);
  return position;
}

int32_t VFile_Mac::SetForkSize(int64_t size) {
  return fFork ? Map(FSSetForkSize(fFork, size)) : int32_t{kFileNotOpen};
}

int64_t VFile_Mac::GetForkSize(ForkChoice forks) const {
  int64_t size = 0;
  // With a fork open, the choice in `forks` is ignored and that fork is measured.
  if (fFork) return FSGetForkSize(fFork, &size) == 0 ? size : -1;
  FSCatalogInfo info;
  if (fKnown != kItem || FSGetCatalogInfo(fRef, kCatDataSize | kCatResourceSize, &info) != 0)
    return -1;
  // Each test leaves out one fork, so a choice that is neither gives the sum: 300 bytes of data
  // and 50 of resources make 350.
  if (forks != kResourceFork) size += info.dataLogicalSize;
  if (forks != kDataFork) size += info.rsrcLogicalSize;
  return size;
}

int32_t VFile_Mac::Create(const FileKind& kind) {
  // An existing file counts as success and keeps its type and creator.
  if (fKnown == kItem) return kFileOk;
  if (fKnown == kNothing) return Map(kErrNotFound);
  FSCatalogInfo info;
  const OSType platformType = gFileTypes.PlatformTypeOf(kind.type);
  // The kind may hold a type the table doesn't know, such as one that is already the platform's;
  // it is then used as it is.
  info.finderInfo.fdType = platformType ? platformType : kind.type;
  info.finderInfo.fdCreator = kind.creator;
  if (gFileTypes.IsStationery(kind.type)) info.finderInfo.fdFlags = kFlagStationery;
  FSRef made;
  // At this point fRef is the folder and fName the name within it. SetFromFSRef then makes the
  // object stand for the new file, so that it can be opened.
  const OSErr error = FSCreateFileUnicode(fRef, fName, kCatFinderInfo, &info, &made);
  if (!error) SetFromFSRef(made);
  return Map(error);
}

int32_t VFile_Mac::ReadTypeAndCreator(FileKind& kind) const {
  // Cleared first, so that after a failure the caller finds no old values.
  kind = {};
  if (fKnown != kItem) return kFileNotFound;
  FSCatalogInfo info;
  HFSUniStr255 name;
  const OSErr error = FSGetCatalogInfo(fRef, kCatFinderInfo, &info, &name);
  if (!error) {
    kind.type = gFileTypes.TypeOfFile(info.finderInfo, VText({name.unicode, name.length}));
    kind.creator = info.finderInfo.fdCreator;
  }
  return Map(error);
}

bool VFile_Mac::IsAliasFile() const {
  Boolean isAlias = false, isFolder = false;
  return fKnown == kItem && FSIsAliasFile(fRef, &isAlias, &isFolder) == 0 && isAlias;
}

std::unique_ptr<VPath> VFile_Mac::ResolveAliasFile() const {
  if (fKnown != kItem) return nullptr;
  FSRef target = fRef;
  Boolean isFolder = false, wasAlias = false;
  const OSErr error = FSResolveAliasFile(&target, true, &isFolder, &wasAlias);
  // A lost target gives null, while any other failure gives the alias file itself. A file that is
  // no alias also comes back as itself.
  if (error == kErrNotFound) return nullptr;
  if (error) return std::make_unique<VFile>(fRef);
  if (isFolder) return std::make_unique<VFolder>(target);
  return std::make_unique<VFile>(target);
}

int32_t VFile_Mac::MakeAliasTo(const VPath& target, const FileKind& kind) {
  // Nothing that exists is overwritten. This is also why Delete below may remove the file after a
  // failure: it was made by this call.
  if (Refresh()) return kFileExists;
  OwnedHandle alias;
  // The alias record comes before the file, so a target that can't be recorded leaves no empty
  // file behind.
  int32_t error = NewAliasForPath(target, alias, nullptr);
  if (!error) error = Create(kind);
  if (error) return error;
  error = StoreAlias(fRef, std::move(alias));
  if (!error) error = Map(MarkAsAlias(fRef, target));
  // A half-made alias is removed. The first error is returned, whatever becomes of the deletion.
  if (error) Delete();
  return error;
}

}  // namespace zv
