#include "toolbox/system/files/spec_files.h"

#include "platform/files/folders.h"
#include "platform/files/forks.h"
#include "platform/files/modules.h"
#include "platform/files/resources.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

OSErr MakeRef(const FSSpec& file, FSRef* ref) { return FSpMakeFSRef(file, ref); }

}  // namespace

HFSUniStr255 GetForkName(bool resourceFork) {
  HFSUniStr255 name;
  resourceFork ? FSGetResourceForkName(&name) : FSGetDataForkName(&name);
  return name;
}

bool GetBundlePackageInfo(const FSRef& item, OSType* type, OSType* creator) {
  OSType found[2] = {};
  const auto url = CFURLCreateFromFSRef(item);
  const auto bundle = url ? CFBundleCreate(url.get()) : nullptr;
  if (bundle) CFBundleGetPackageInfo(bundle.get(), &found[0], &found[1]);
  if (type) *type = found[0];
  if (creator) *creator = found[1];
  return bundle != nullptr;
}

bool GetBundlePackageInfoOfSpec(const FSSpec& item, OSType* type, OSType* creator) {
  if (type) *type = 0;
  if (creator) *creator = 0;
  FSRef ref;
  return MakeRef(item, &ref) == 0 && GetBundlePackageInfo(ref, type, creator);
}

int16_t OpenResourceForkOfFile(const FSSpec& file, int8_t permission) {
  FSRef ref;
  int16_t number = -1;
  if (MakeRef(file, &ref) != 0) return -1;
  if (permission == kPermCurrent && FSResourceFileAlreadyOpen(ref, &number)) return number;
  for (const bool resourceFork : {true, false})
    if (FSOpenResourceFile(ref, GetForkName(resourceFork), permission, &number) == 0) return number;
  return -1;
}

OSErr CreateFileFromSpec(const FSSpec& file, OSType creator, OSType type) {
  FSRef folder;
  if (const OSErr error = MakeRef({file.vRefNum, file.parID, {}}, &folder)) return error;
  FSCatalogInfo info;
  info.finderInfo.fdType = type;
  info.finderInfo.fdCreator = creator;
  return FSCreateFileUnicode(folder, GetNameOfSpec(file), kCatFinderInfo, &info);
}

OSErr PathToFileSpec(PView path, FSSpec& file, bool create) {
  const VFile item(path);
  if (item.GetFSSpec(file) != kFileOk || file.vRefNum == 0) return kErrNotFound;
  if (item.Exists()) return 0;
  return create ? CreateFileFromSpec(file, "    "_4, "TEXT"_4) : kErrNotFound;
}

OSErr CreateResourceFork(const FSSpec& file, OSType creator, OSType type, bool inDataFork) {
  OSErr error = CreateFileFromSpec(file, creator, type);
  if (error == kErrExists) {
    error = inDataFork ? FSpDelete(file) : OSErr{0};
    if (!error && inDataFork) error = CreateFileFromSpec(file, creator, type);
  }
  FSRef ref;
  if (!error) error = MakeRef(file, &ref);
  return error ? error : FSCreateResourceFork(ref, GetForkName(!inDataFork));
}

bool ResolveFolderAliasToFile(const FSSpec& alias, FSSpec* file) {
  FSSpec folder = alias;
  Boolean isFolder = false, wasAlias = false;
  FSRef ref;
  FSCatalogInfo info;
  if (ResolveAliasFile(&folder, true, &isFolder, &wasAlias) != 0 || !isFolder ||
      MakeRef(folder, &ref) != 0 || FSGetCatalogInfo(ref, kCatVolume | kCatNodeID, &info) != 0)
    return false;
  FSSpec entry;
  FSCatalogInfo found;
  for (int32_t index = 1;; ++index) {
    if (GetIndexedItem(info.volume, info.nodeID, index, &entry, kCatFinderInfo, &found) != 0)
      return false;
    const uint16_t flags = found.finderInfo.fdFlags;
    if ((flags & kFlagAlias) || !(flags & kFlagInvisible)) break;
  }
  if (ResolveAliasFile(&entry, true, &isFolder, &wasAlias) != 0 || isFolder) return false;
  *file = entry;
  return true;
}

}  // namespace zv
