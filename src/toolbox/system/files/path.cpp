/*
 * Answers questions about one path and cuts path texts into parts. What concerns the disk goes to
 * the item behind the path, and GetState keeps its answer in fState so that later calls needn't
 * ask again. The extension and the free functions work on the text alone, so they also serve paths
 * where nothing exists.
 */
#include "toolbox/system/files/path.h"

#include <unistd.h>

#include "toolbox/system/files/file_object.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

constexpr uint16_t kAnyMayWrite = 0222, kOwnerMayWrite = 0200;

UniChar SeparatorOf(PathSeparator kind) {
  return kind == kColonPath ? u':' : kind == kSlashPath ? u'/' : u'\\';
}

}  // namespace

PathState VPath::GetState() const {
  if (fState == kPathNotAsked) {
    bool isFolder = false;
    fState = !Item().Refresh(&isFolder) ? kNothingAtPath
             : isFolder == IsFolder()   ? kPathExists
                                        : kOtherKindAtPath;
  }
  return fState;
}

void VPath::GetPath(VString& path) const { path = fPath; }

int32_t VPath::GetName(VString& name) const {
  GetNamePartOfPath(fPath, name);
  return 0;
}

void VPath::GetExtension(VString& extension) const {
  const std::u16string_view path = fPath.GetView();
  // The last of both signs decides, so a dot in a folder's name doesn't count: "Disk:a.b:file" has
  // no extension, "Disk:a.b.txt" has ".txt".
  const size_t found = path.find_last_of(u".:");
  const bool hasOne = !IsFolder() && found != path.npos && path[found] == u'.';
  extension.SetUniChars(hasOne ? path.substr(found) : std::u16string_view());
}

bool VPath::GetPosixPath(VString& path) const { return Item().GetPosixPath(path); }

std::unique_ptr<VFolder> VPath::GetParentFolder() const { return Item().GetParentFolder(); }

int32_t VPath::GetFSSpec(FSSpec& spec) const { return Item().GetFSSpec(&spec); }

bool VPath::GetFSRef(FSRef& ref) const { return Item().CopyFSRef(&ref); }

int32_t VPath::MakeWritable() { return Item().SetAccessMode(kOwnerMayWrite, true); }

bool VPath::IsWritable() const {
  uint16_t mode = 0;
  VText path;
  // Mode 0444 has no write bit and ends it here; 0644 goes on to access, which also considers who
  // we are and whether the disk can be written.
  if (Item().GetAccessMode(&mode) || !(mode & kAnyMayWrite) || !GetPosixPath(path)) return false;
  const ByteView diskPath(path, kUtf8CharSet);
  return access(std::string(diskPath).c_str(), W_OK) == 0;
}

void VPath::TakePathFromItem() { Item().GetHFSPath(fPath); }

void VPath::FindPlace() {
  if (!Item().IsKnown()) Item().SetFromPath(fPath.GetView());
}

void GetNamePartOfPath(const VString& path, VString& name) {
  const UniView view(path);
  std::u16string_view text = view;
  if (text.ends_with(u':')) text.remove_suffix(1);
  name.SetUniChars(text.substr(text.rfind(u':') + 1));  // behind none: the whole text
}

void GetFolderPartOfPath(const VString& path, VString& folder, PathSeparator separator) {
  const UniView view(path);
  const std::u16string_view text = view;
  // The last character is left out of the search, because a separator there belongs to the
  // folder's own name: "Disk:Folder:Sub:" is cut at index 11.
  const std::u16string_view inner = text.substr(0, text.empty() ? 0 : text.size() - 1);
  const size_t found = inner.rfind(SeparatorOf(separator));
  // A separator at the very start has nothing before it, so ":file" and "/usr" come back whole.
  folder.SetUniChars(found == inner.npos || found == 0 ? text : text.substr(0, found));
}

void GetPathBeforeLastColon(const VString& path, VString& before) {
  const UniView view(path);
  const std::u16string_view text = view;
  const size_t found = text.rfind(u':');
  before.SetUniChars(text.substr(0, found == text.npos ? 0 : found));
}

}  // namespace zv
