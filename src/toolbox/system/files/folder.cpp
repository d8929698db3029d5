/*
 * Pairs a path text with a VFolder_Mac item: constructors derive one from the other or take both,
 * then see to the closing ":", which lets the name of an entry be appended directly. Creating and
 * deleting act on the item and record their success in fState. A tree is deleted from the bottom
 * up by way of VFileIterator, because only empty folders can be removed.
 */
#include "toolbox/system/files/folder.h"

#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {

VFolder::VFolder() { EnsureTrailingColon(); }

VFolder::VFolder(const VString& path) : VPath(path) {
  fItem.SetFromPath(fPath.GetView());
  EnsureTrailingColon();
}

VFolder::VFolder(std::u16string_view path) : VFolder(VText(path)) {}
VFolder::VFolder(PView path, CharSet charSet) : VFolder(VText(path, charSet)) {}

VFolder::VFolder(const VFolder& parent, const VString& name) : VPath(parent.fPath) {
  fPath.AppendString(name);
  fItem.SetFromFolderAndName(parent, name);
  EnsureTrailingColon();
}

VFolder::VFolder(SpecialFolder kind) {
  // Returning here keeps the path empty; EnsureTrailingColon would make it ":".
  if (fItem.SetToSpecialFolder(kind)) return;
  TakePathFromItem();
  EnsureTrailingColon();
}

VFolder::VFolder(const FSSpec& spec) {
  fItem.SetFromFSSpec(spec);
  TakePathFromItem();
  EnsureTrailingColon();
}

VFolder::VFolder(const FSRef& ref) {
  fItem.SetFromFSRef(ref);
  TakePathFromItem();
  EnsureTrailingColon();
}

VFolder::VFolder(const FSRef& ref, const VString& path) : VPath(path) {
  fItem.SetFromFSRef(ref);
  EnsureTrailingColon();
}

VFolder::VFolder(int16_t volume, int32_t directory, PView name) {
  // Without a volume and a directory, `name` is taken as a path of its own.
  if (volume != 0 || directory != 0) {
    fItem.SetFromVolumeAndDirectory(volume, directory, name);
  } else {
    fItem.SetFromPath(VText(name).GetView());
  }
  TakePathFromItem();
  EnsureTrailingColon();
}

void VFolder::SetPath(const VString& path) {
  fPath = path;
  fState = kPathNotAsked;
  fItem.SetFromPath(fPath.GetView());
  EnsureTrailingColon();
}

void VFolder::EnsureTrailingColon() {
  if (!fPath.GetView().ends_with(u':')) fPath.AppendUniChar(u':');
}

void VFolder::GetPath(VString& path) const { fItem.GetHFSPath(path); }

int32_t VFolder::GetName(VString& name) const { return fItem.GetName(name); }

int32_t VFolder::Create(bool replace) {
  if (Exists()) {
    if (!replace) return kFileExists;
    // Deleting leaves the item as a place, which fItem.Create needs to make it anew. A folder that
    // still holds something fails here and is kept.
    if (const int32_t error = DeleteEmpty()) return error;
  }
  FindPlace();
  const int32_t error = fItem.Create();
  if (!error) fState = kPathExists;
  return error;
}

int32_t VFolder::DeleteEmpty() {
  const int32_t error = fItem.Delete();
  if (!error) fState = kNothingAtPath;
  return error;
}

int32_t VFolder::DeleteContents(bool recursive) {
  if (!Exists()) return kFileNotFound;
  // Invisible entries are walked too, or they would keep the folder from becoming empty. Aliases
  // aren't resolved, so the alias file is deleted and not what it leads to.
  VFileIterator entries(*this, kWalkFolders | kWalkFiles | kWalkInvisible);
  int32_t error = kFileOk;
  // The first error ends the walk; what was deleted before it stays deleted.
  while (const auto entry = error ? nullptr : entries.Next()) {
    if (!entry->IsFolder()) {
      error = static_cast<VFile&>(*entry).Delete();
      continue;
    }
    auto& folder = static_cast<VFolder&>(*entry);
    if (recursive) error = folder.DeleteContents(true);
    if (!error) error = folder.DeleteEmpty();
  }
  return error;
}

int32_t VFolder::Delete(bool contentsOnly) {
  const int32_t error = DeleteContents(true);
  return error || contentsOnly ? error : DeleteEmpty();
}

std::unique_ptr<VArrayString> VFolder::GetContents(const VArrayLong* types, EntryKind kind) const {
  // Indexed by EntryKind, so the order must follow its values 0, 1 and 2.
  constexpr uint32_t kWanted[] = {kWalkFolders | kWalkFiles, kWalkFiles, kWalkFolders};
  VFileIterator entries(*this, kWanted[kind] | kWalkInvisible);
  auto paths = std::make_unique<VArrayString>();
  while (const auto entry = entries.Next()) {
    // Folders pass whatever `types` holds; only files are compared with it.
    const bool isWanted =
        !types || entry->IsFolder() ||
        types->Find(static_cast<int32_t>(static_cast<VFile&>(*entry).GetType())) > 0;
    if (isWanted) paths->AppendObject(std::make_unique<VText>(entry->GetPathText()));
  }
  return paths->GetCount() ? std::move(paths) : nullptr;
}

std::unique_ptr<VFolder> CreateFolderPath(const VString& path) {
  VText text(path);
  if (!text.GetView().ends_with(u':')) text.AppendUniChar(u':');
  // This view points into `text`, which must not change during the loop. "Disk:A:B" is made as
  // "Disk:", "Disk:A:" and "Disk:A:B:", and the last one is the answer. A path of ":" alone has no
  // level and gives null.
  const std::u16string_view full = text.GetView();
  std::unique_ptr<VFolder> folder;
  // A path that begins with ":" has no first level to make.
  for (size_t colon = full.find(u':', 1); colon != full.npos; colon = full.find(u':', colon + 1)) {
    folder = std::make_unique<VFolder>(full.substr(0, colon + 1));
    if (folder->ExistsAsOtherKind() || (!folder->Exists() && folder->Create() != 0)) return nullptr;
  }
  return folder;
}

}  // namespace zv
