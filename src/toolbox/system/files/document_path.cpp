/*
 * Translates between colon paths and the file system's references, and creates files and folders
 * named by such paths. FindPlace is the common first step: it looks up the folder and converts the
 * last name to Unicode, without asking whether the item itself exists. The calls then work with
 * that pair, which lets names be longer than a file specification takes.
 */
#include "toolbox/system/files/document_path.h"

#include <string>

#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

struct Place {
  FSRef folder;
  std::u16string name;
};

OSErr FindPlace(int16_t volume, int32_t folder, PView path, Place& place) {
  if (path.size() > 255) return kErrBadName;
  SplitPath parts = SplitPathAtLastColon(path);
  // In "Disk:Note" the split leaves "Disk", which without its colon would not read as a volume, so
  // the colon is put back. "Disk:Work" from "Disk:Work:Note" still has one and stays as it is.
  const bool isVolume = volume == 0 && folder == 0 && !parts.folder.IsEmpty() &&
                        parts.folder.View().find(':') == PView::npos;
  if (isVolume) parts.folder = std::string(parts.folder.View()) + ":";
  if (!VFolder(volume, folder, parts.folder).GetFSRef(place.folder)) return kErrNotFound;
  return TextToUnicode(parts.name.View(), kTextEncodingMacRoman, place.name) ? OSErr{0}
                                                                             : kErrBadName;
}

OSErr ReplaceFile(const Place& place, FSRef& reference, FSSpec& file) {
  FSCatalogInfo info;
  if (const OSErr error = FSGetCatalogInfo(reference, kCatNodeFlags, &info)) return error;
  // A folder is refused before anything is deleted, so replacing never removes one.
  if (info.nodeFlags & kNodeFolder) return kErrExists;
  if (const OSErr error = FSDeleteObject(reference)) return error;
  return FSCreateFileUnicode(place.folder, place.name, kCatNone, nullptr, &reference, &file);
}

}  // namespace

// The host has ":" in names where colon paths have "/".
std::string ColonPath(std::string_view path) {
  FSRef root;
  std::u16string volume;
  std::string colons;
  // Each step needs the one before it, and if one fails the path is returned unchanged.
  const bool isOfHost = path.starts_with('/') && FSPathMakeRef("/", &root) == 0 &&
                        ColonPathOfRef(root, &volume) == 0 &&
                        TextFromUnicode(volume, kTextEncodingMacRoman, colons);
  if (!isOfHost) return std::string(path);
  if (!colons.ends_with(':')) colons += ':';
  // The two signs change places: with a startup volume named "Disk", "/Work/a:b" becomes
  // "Disk:Work:a/b".
  for (const char c : path.substr(1)) colons += c == '/' ? ':' : c == ':' ? '/' : c;
  return colons;
}

std::string NameInPath(const FSRef& item) {
  HFSUniStr255 name;
  FSSpec spec;
  std::string text;
  // The empty name given on an error is also what ends the climb in PathOfItem.
  if (FSGetCatalogInfo(item, 0, nullptr, &name, &spec) != 0) return {};
  const std::u16string_view letters(reinterpret_cast<const char16_t*>(name.unicode), name.length);
  return TextFromUnicode(letters, kTextEncodingMacRoman, text) ? text
                                                               : std::string(TextOf(spec.name));
}

std::string PathOfItem(FSRef item) {
  std::string path = NameInPath(item);
  FSRef folder;
  // Climbs from folder to folder and puts each name in front: "Note", "Work:Note",
  // "Disk:Work:Note".
  while (FSGetCatalogInfo(item, 0, nullptr, nullptr, nullptr, &folder) == 0) {
    const std::string name = NameInPath(folder);
    if (name.empty()) break;  // above the volumes
    path = name + ":" + path;
    item = folder;
  }
  return path;
}

SplitPath SplitPathAtLastColon(PView path) {
  // The index runs one ahead, so that the unsigned count can end at 0. A path that ends with a
  // colon gives an empty name.
  for (size_t i = path.size(); i > 0; --i) {
    if (path[i - 1] == ':' && IsSingleByteAt(path, i - 1))
      return {path.substr(0, i - 1), path.substr(i)};
  }
  return {{}, path};
}

OSErr FSSpecToFSRef(int16_t volume, int32_t folder, PView path, FSSpec& file, FSRef* reference) {
  Place place;
  FSRef found;
  OSErr error = FindPlace(volume, folder, path, place);
  if (!error) error = FSMakeFSRefUnicode(place.folder, place.name, &found);
  if (!error) error = FSGetCatalogInfo(found, kCatNone, nullptr, nullptr, &file);
  // The caller's reference is written only after all steps have succeeded.
  if (!error && reference) *reference = found;
  return error;
}

OSErr CreateFileWithType(int16_t volume, int32_t folder, PView path, bool replace, OSType type,
                         OSType creator, FSSpec& file) {
  Place place;
  if (const OSErr error = FindPlace(volume, folder, path, place)) return error;
  FSRef reference;
  OSErr error = FSCreateFileUnicode(place.folder, place.name, kCatNone, nullptr, &reference, &file);
  // Creating comes first and the existing file is handled as an error, so no separate check can be
  // outdated by the time the file is made.
  if (error == kErrExists) {
    error = FSMakeFSRefUnicode(place.folder, place.name, &reference);
    if (!error) {
      error = replace ? ReplaceFile(place, reference, file)
                      : FSGetCatalogInfo(reference, kCatNone, nullptr, nullptr, &file);
    }
  }
  if (error) return error;
  FSCatalogInfo info;
  // New, replaced and kept files all get here, each with `reference` naming the file that is there
  // now.
  info.finderInfo.fdType = type;
  info.finderInfo.fdCreator = creator;
  return FSSetCatalogInfo(reference, kCatFinderInfo, info);
}

OSErr CreateFolderUnicode(int16_t volume, int32_t folder, PView path) {
  Place place;
  const OSErr error = FindPlace(volume, folder, path, place);
  // Only the last folder is created; those above it must exist, or FindPlace has already failed.
  return error ? error : PBCreateDirectoryUnicodeSync(place.folder, place.name, nullptr);
}

}  // namespace zv
