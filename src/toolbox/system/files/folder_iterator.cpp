/*
 * Walks the entries of one folder and hands out those that fit as VFolder or VFile objects. First
 * opens the platform's iterator anew, Next goes on from there or starts by itself, and both rely
 * on Advance, which fetches one entry at a time until Accept takes one. A folder that can't be
 * opened gives an empty walk.
 */
#include "toolbox/system/files/folder_iterator.h"

#include "platform/files/folders.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {

struct VFileIterator::Entry {
  FSRef ref;
  FSCatalogInfo info;
  HFSUniStr255 name;
  VText path;

  bool IsFolder() const { return info.nodeFlags & kNodeFolder; }
  bool Has(FinderFlag flag) const { return info.finderInfo.fdFlags & flag; }
};

namespace {

// IsFolder, Has and Accept read these fields of `info`; any other field used there must be asked
// for here too.
constexpr uint32_t kFields = kCatNodeFlags | kCatFinderInfo;

}  // namespace

// A type that isn't registered becomes kAnyFileType and so filters nothing.
VFileIterator::VFileIterator(const VFolder& folder, uint32_t options, OSType type)
    : fFolderExists(folder.GetFSRef(fFolder)),
      fOptions(options),
      fType(gFileTypes.IsRegistered(type) ? type : kAnyFileType) {
  if (fFolderExists) FSRefToHFSPath(fFolder, fFolderPath);
  fFolderPath.AppendUniChar(u':');
}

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
  // Must come before the look at fPosition, which counts accepted entries only: after a walk that
  // found none it is still 0, and Next would start over.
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
    entry.path = fFolderPath;
    entry.path.AppendUniChars({entry.name.unicode, entry.name.length});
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
    // Resolving works on a copy that replaces the entry only when all three calls succeed, so an
    // alias that leads nowhere is still listed as the file it is. After a success the checks below
    // see the target's flags, name and type.
    Entry target = entry;
    Boolean isFolder, wasAlias;
    if (FSResolveAliasFile(&target.ref, true, &isFolder, &wasAlias) == 0 &&
        FSGetCatalogInfo(target.ref, kFields, &target.info, &target.name) == 0 &&
        FSRefToHFSPath(target.ref, target.path))
      entry = target;
  }
  if (entry.Has(kFlagInvisible) && !(fOptions & kWalkInvisible)) return nullptr;
  if (entry.IsFolder())
    return fOptions & kWalkFolders ? std::make_unique<VFolder>(entry.ref, entry.path) : nullptr;
  if (!(fOptions & kWalkFiles)) return nullptr;

  const FInfo& info = entry.info.finderInfo;
  const OSType type = gFileTypes.TypeOfFile(info, VText({entry.name.unicode, entry.name.length}));
  if (fType != kAnyFileType && fType != type) return nullptr;
  return std::make_unique<VFile>(entry.ref, entry.path, FileKind{type, info.fdCreator});
}

}  // namespace zv
