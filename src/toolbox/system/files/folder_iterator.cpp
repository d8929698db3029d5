#include "toolbox/system/files/folder_iterator.h"

#include "platform/folders.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/folder.h"

namespace zv {

struct VFileIterator::Entry {
  FSRef ref;
  FSCatalogInfo info;
  HFSUniStr255 name;

  bool IsFolder() const { return info.nodeFlags & kNodeFolder; }
  bool Has(FinderFlag flag) const { return info.finderInfo.fdFlags & flag; }
};

namespace {

constexpr uint32_t kFields = kCatNodeFlags | kCatFinderInfo;

}  // namespace

VFileIterator::VFileIterator(const VFolder& folder, uint32_t options, OSType type)
    : fFolderExists(folder.GetFSRef(fFolder)),
      fOptions(options),
      fType(gFileTypes.IsRegistered(type) ? type : kAnyFileType) {}

VFileIterator::~VFileIterator() { Close(); }

void VFileIterator::Close() {
  if (fIterator) FSCloseIterator(std::exchange(fIterator, nullptr));
}

std::unique_ptr<VPath> VFileIterator::First() {
  Close();
  fPosition = 0;
  if (fFolderExists && FSOpenIterator(fFolder, &fIterator) != 0) fIterator = nullptr;
  return Advance();
}

std::unique_ptr<VPath> VFileIterator::Next() {
  if (fIsAtEnd) return nullptr;
  return fPosition == 0 ? First() : Advance();
}

std::unique_ptr<VPath> VFileIterator::Advance() {
  fIsAtEnd = false;
  while (fIterator) {
    Entry entry;
    int32_t count = 0;
    FSGetCatalogInfoBulk(fIterator, 1, &count, kFields, &entry.info, &entry.ref, &entry.name);
    if (count == 0) break;
    if (auto accepted = Accept(entry)) {
      ++fPosition;
      return accepted;
    }
  }
  fIsAtEnd = true;
  return nullptr;
}

std::unique_ptr<VPath> VFileIterator::Accept(Entry entry) const {
  if (entry.Has(kFlagAlias) && (fOptions & kWalkResolveAliases)) {
    Entry target = entry;
    Boolean isFolder, wasAlias;
    if (FSResolveAliasFile(&target.ref, true, &isFolder, &wasAlias) == 0 &&
        FSGetCatalogInfo(target.ref, kFields, &target.info, &target.name) == 0)
      entry = target;
  }
  if (entry.Has(kFlagInvisible) && !(fOptions & kWalkInvisible)) return nullptr;
  if (entry.IsFolder())
    return fOptions & kWalkFolders ? std::make_unique<VFolder>(entry.ref) : nullptr;
  if (!(fOptions & kWalkFiles)) return nullptr;

  const FInfo& info = entry.info.finderInfo;
  const OSType type = gFileTypes.TypeOfFile(info, VText({entry.name.unicode, entry.name.length}));
  if (fType != kAnyFileType && fType != type) return nullptr;
  return std::make_unique<VFile>(entry.ref, type, info.fdCreator);
}

}  // namespace zv
