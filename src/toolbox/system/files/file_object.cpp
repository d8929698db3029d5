/*
 * Names a file or folder through three states: nothing known, a place (reference of the folder
 * plus a name) or an existing item (its own reference). Setters that look something up clear the
 * state first and raise it only once a reference is there, so fRef and fName count only as far as
 * fKnown says. Creating, deleting and refreshing move the object between the states. The free
 * functions at the end convert dates, measure volumes and make alias records.
 */
#include "toolbox/system/files/file_object.h"

#include <ctime>

#include "platform/files/catalog.h"
#include "platform/files/date_time.h"
#include "platform/files/folders.h"
#include "platform/files/volumes.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

std::u16string_view ViewOf(const HFSUniStr255& name) { return {name.unicode, name.length}; }

std::u16string TextOf(const VString& text) {
  const UniView view(text);
  return std::u16string(view);
}

// What stands before the last part of a path, with its ":". Alone, a name lies in the working
// directory.
std::u16string_view FolderOf(std::u16string_view path) {
  const size_t colon = path.rfind(u':');
  return colon == path.npos ? u":" : path.substr(0, colon + 1);
}

// `seconds` counts from 1904 in universal time. The offset is that of the local zone at that very
// moment, summer time included, or 0 when the system can't convert it.
int32_t LocalOffset(int64_t seconds) {
  const time_t time = seconds - kSecondsFrom1904To1970;
  tm local{};
  return localtime_r(&time, &local) ? static_cast<int32_t>(local.tm_gmtoff) : 0;
}

}  // namespace

// A path that leads nowhere yet is split: "Disk:Docs:New:" loses its last ":" and becomes the
// folder "Disk:Docs:" and the name "New", while a bare "New" gets the folder ":". Without a name
// or without the folder the object stays unknown.
int32_t VFileObject_Mac::SetFromPath(std::u16string_view path) {
  fKnown = kNothing;
  if (RefFromColonPath(path, &fRef) == 0) {
    fKnown = kItem;
    return kFileOk;
  }
  if (path.ends_with(u':')) path.remove_suffix(1);
  const std::u16string_view folder = FolderOf(path);
  const std::u16string_view name = path.substr(path.rfind(u':') + 1);
  if (name.empty() || RefFromColonPath(folder, &fRef) != 0) return kFileNoPlace;
  fName = name;
  fKnown = kPlace;
  return kFileOk;
}

int32_t VFileObject_Mac::SetFromFolderAndName(const VFolder& folder, const VString& name) {
  fKnown = kNothing;
  FSRef parent;
  if (!folder.GetFSRef(parent)) return kFileNotFound;
  fName = TextOf(name);
  const OSErr error = FSMakeFSRefUnicode(parent, fName, &fRef);
  if (!error) {
    fKnown = kItem;
  } else if (error == kErrNotFound) {
    fRef = parent;
    fKnown = kPlace;
  }
  return FileErrorFromOSError(error);
}

// When the item is missing, the same volume and directory with an empty name give the reference of
// the folder, and the name of the spec completes the place. After any other error nothing is
// known.
void VFileObject_Mac::SetFromFSSpec(const FSSpec& spec) {
  fKnown = kNothing;
  const OSErr error = FSpMakeFSRef(spec, &fRef);
  if (!error) {
    fKnown = kItem;
  } else if (error == kErrNotFound && FSpMakeFSRef({spec.vRefNum, spec.parID, {}}, &fRef) == 0) {
    fName = GetNameOfSpec(spec);
    fKnown = kPlace;
  }
}

void VFileObject_Mac::SetFromFSRef(const FSRef& ref) {
  fRef = ref;
  fKnown = kItem;
}

// A place whose item has appeared meanwhile turns into that item. An item that the catalog gives
// no answer for leaves nothing known, not even its old place. `isFolder` is written only when the
// answer is true.
bool VFileObject_Mac::Refresh(bool* isFolder) {
  FSRef item;
  if (fKnown == kPlace && FSMakeFSRefUnicode(fRef, fName, &item) == 0) SetFromFSRef(item);
  if (fKnown != kItem) return false;
  FSCatalogInfo info;
  if (FSGetCatalogInfo(fRef, kCatNodeFlags, &info) != 0) {
    fKnown = kNothing;
    return false;
  }
  if (isFolder) *isFolder = info.nodeFlags & kNodeFolder;
  return true;
}

bool VFileObject_Mac::CopyFSRef(FSRef* ref) const {
  if (fKnown == kItem) *ref = fRef;
  return fKnown == kItem;
}

int32_t VFileObject_Mac::Delete() {
  if (fKnown != kItem) return kFileNotFound;
  HFSUniStr255 name;
  FSRef parent;
  // Name and parent must be read before the deletion, as the reference leads nowhere afterwards;
  // they turn the object into a place.
  OSErr error = FSGetCatalogInfo(fRef, kCatNone, nullptr, &name, nullptr, &parent);
  if (!error) error = FSDeleteObject(fRef);
  if (!error) {
    fRef = parent;
    fName = ViewOf(name);
    fKnown = kPlace;
  }
  return FileErrorFromOSError(error);
}

int32_t VFileObject_Mac::Rename(const VString& newName) {
  if (fKnown != kItem) return kFileNotFound;
  // fRef is the output too, so later calls use the reference that the rename gives back.
  return FileErrorFromOSError(FSRenameUnicode(fRef, TextOf(newName), &fRef));
}

int32_t VFileObject_Mac::SetAccessMode(uint16_t mode, bool add) {
  if (fKnown != kItem) return kFileNotFound;
  FSCatalogInfo info;
  OSErr error = FSGetCatalogInfo(fRef, kCatPermissions, &info);
  if (!error) {
    // The permissions were read as a whole and go back as a whole, so only the mode changes.
    // Adding 0111 to 0644 gives 0755; without `add`, 0111 replaces the mode.
    info.permissions.mode = add ? info.permissions.mode | mode : mode;
    error = FSSetCatalogInfo(fRef, kCatPermissions, info);
  }
  return FileErrorFromOSError(error);
}

int32_t VFileObject_Mac::GetAccessMode(uint16_t* mode) const {
  *mode = 0;
  if (fKnown != kItem) return kFileNotFound;
  FSCatalogInfo info;
  const OSErr error = FSGetCatalogInfo(fRef, kCatPermissions, &info);
  if (!error) *mode = info.permissions.mode;
  return FileErrorFromOSError(error);
}

int32_t VFileObject_Mac::GetName(VString& name) const {
  if (fKnown == kNothing) return kFileNotFound;
  if (fKnown == kPlace) {
    name.SetUniChars(fName);
    return kFileOk;
  }
  HFSUniStr255 catalogName;
  const OSErr error = FSGetCatalogInfo(fRef, kCatNone, nullptr, &catalogName);
  if (!error) name.SetUniChars(ViewOf(catalogName));
  return FileErrorFromOSError(error);
}

bool VFileObject_Mac::GetHFSPath(VString& path) const {
  path.Empty();
  if (fKnown == kNothing || !FSRefToHFSPath(fRef, path)) return false;
  if (fKnown == kPlace) path.AppendUniChars(u':' + fName);
  return true;
}

bool VFileObject_Mac::GetPosixPath(VString& path) const {
  return fKnown == kItem ? FSRefToPosixPath(fRef, path) : GetHFSPath(path) && HFSToPosixPath(path);
}

std::unique_ptr<VFolder> VFileObject_Mac::GetParentFolder() const {
  FSRef parent = fRef;
  const bool isKnown = fKnown == kPlace ||
                       (fKnown == kItem &&
                        FSGetCatalogInfo(fRef, kCatNone, nullptr, nullptr, nullptr, &parent) == 0);
  return isKnown ? std::make_unique<VFolder>(parent) : nullptr;
}

int32_t VFileObject_Mac::GetFSSpec(FSSpec* spec) const {
  *spec = {};
  if (fKnown == kNothing) return kFileOk;
  FSCatalogInfo info;
  FSSpec found;
  const OSErr error =
      FSGetCatalogInfo(fRef, kCatNodeID | kCatVolume, &info, nullptr, &found, nullptr);
  if (error) return FileErrorFromOSError(error);
  if (fKnown == kPlace) {
    // fRef is the folder here, so its node ID becomes the directory of the spec; until now `found`
    // named the folder itself.
    found = {info.volume, info.nodeID, {}};
    if (!SetNameOfSpec(fName, found)) return kFileFailed;
  }
  *spec = found;
  return kFileOk;
}

int16_t VFileObject_Mac::GetVolume() const {
  FSCatalogInfo info;
  return fKnown != kNothing && FSGetCatalogInfo(fRef, kCatVolume, &info) == 0 ? info.volume : 0;
}

int32_t VFileObject_Mac::GetVolumeSpace(uint64_t* free, uint64_t* total) const {
  // Needs the qualifier, since inside the class the name finds this method first. An unknown
  // volume arrives there as 0 and is refused.
  return zv::GetVolumeSpace(GetVolume(), free, total);
}

int64_t VFileObject_Mac::GetModificationDate(DateRecord* date, int32_t* timeOfDay) const {
  if (date) *date = {};
  if (timeOfDay) *timeOfDay = 0;
  FSCatalogInfo info;
  if (fKnown != kItem || FSGetCatalogInfo(fRef, kCatContentModDate, &info) != 0) return 0;
  return UTCDateTimeToDateAndTime(info.contentModDate, date, timeOfDay, false);
}

int32_t VFolder_Mac::SetToSpecialFolder(SpecialFolder kind) {
  fKnown = kNothing;
  FSRef folder;
  OSErr error = 0;
  switch (kind) {
    case kUserDocumentsFolder: error = FSFindFolder(kUserDomain, "docs"_4, false, &folder); break;
    case kLocalSharedFolder: error = FSFindFolder(kLocalDomain, "empz"_4, true, &folder); break;
    default: return kFileOk;
  }
  if (!error) SetFromFSRef(folder);
  return FileErrorFromOSError(error);
}

int32_t VFolder_Mac::SetFromVolumeAndDirectory(int16_t volume, int32_t directory, PView name) {
  fKnown = kNothing;
  FSSpec spec{volume, directory, {}};
  // One byte of a Pascal string holds its length, so a field of 64 bytes takes up to 63
  // characters. A longer name is refused, not cut.
  if (name.size() >= sizeof spec.name) return kFileFailed;
  PBuffer(spec.name).Assign(name);
  SetFromFSSpec(spec);
  return kFileOk;
}

int32_t VFolder_Mac::Create() {
  bool isFolder = false;
  if (fKnown == kItem) return Refresh(&isFolder) && !isFolder ? kFileExists : kFileOk;
  if (fKnown == kNothing) return kFileNotFound;
  FSRef made;
  const OSErr error = FSCreateDirectoryUnicode(fRef, fName, kCatNone, nullptr, &made);
  if (!error) SetFromFSRef(made);
  return FileErrorFromOSError(error);
}

int32_t VFolder_Mac::GetVolumeAndNodeID(int32_t* nodeID, int16_t* volume, bool resolveAlias) const {
  if (nodeID) *nodeID = 0;
  if (volume) *volume = 0;
  if (fKnown != kItem) return kFileNotFound;
  // Resolving rewrites the reference, so it works on a copy and the object goes on naming the
  // alias file.
  FSRef folder = fRef;
  if (resolveAlias) {
    Boolean isFolder = false, wasAlias = false;
    const OSErr error = FSResolveAliasFile(&folder, true, &isFolder, &wasAlias);
    if (error) return FileErrorFromOSError(error);
    if (!isFolder) return kFileFailed;
  }
  FSCatalogInfo info;
  const OSErr error = FSGetCatalogInfo(folder, kCatNodeID | kCatVolume, &info);
  if (!error && nodeID) *nodeID = info.nodeID;
  if (!error && volume) *volume = info.volume;
  return FileErrorFromOSError(error);
}

int32_t GetVolumeSpace(int16_t volume, uint64_t* free, uint64_t* total) {
  if (free) *free = 0;
  if (total) *total = 0;
  if (volume == 0) return kFileNotFound;
  VolumeInfo info;
  const OSErr error = FSGetVolumeInfo(volume, 0, &info);
  if (!error && free) *free = info.freeBytes;
  if (!error && total) *total = info.totalBytes;
  return FileErrorFromOSError(error);
}

UTCDateTime LocalDateAndTimeToUTC(const DateRecord& date, int32_t timeOfDay) {
  LongDateRec parts;
  parts.day = date.day;
  parts.month = date.month;
  parts.year = date.year;
  int64_t local;
  LongDateToSeconds(parts, &local);
  local += timeOfDay;
  // LocalOffset wants universal time, which isn't known yet, so a first guess is corrected by a
  // second look. Say clocks go from one to two hours ahead at 01:00 universal time: local 01:30,
  // read as universal, gives 2 hours; the guess 23:30 of the day before gives 1 hour; the answer
  // is 00:30. One look alone would be an hour off.
  return SecondsToUTC(local - LocalOffset(local - LocalOffset(local)));
}

// The answer stays in universal time; `localTime` shifts only the date and the time of day.
// 01:02:03 comes out as (1 * 60 + 2) * 60 + 3 = 3723.
int64_t UTCDateTimeToDateAndTime(const UTCDateTime& when, DateRecord* date, int32_t* timeOfDay,
                                 bool localTime) {
  const int64_t seconds = UTCToSeconds(when);
  LongDateRec parts;
  LongSecondsToDate(seconds + (localTime ? LocalOffset(seconds) : 0), &parts);
  if (date) *date = {parts.day, parts.month, parts.year};
  if (timeOfDay) *timeOfDay = (parts.hour * 60 + parts.minute) * 60 + parts.second;
  return seconds;
}

int32_t NewAliasForPath(const VPath& target, OwnedHandle& alias, const VPath* relativeTo) {
  alias.reset();
  const auto folder = target.GetParentFolder();
  FSRef parent, start;
  if (!folder || !folder->GetFSRef(parent)) return kFileNotFound;
  // A start without a reference gives an alias that isn't relative, not an error.
  const bool isRelative = relativeTo && relativeTo->GetFSRef(start);
  VText name;
  target.GetName(name);
  Handle record = nullptr;
  const OSErr error = FSNewAliasUnicode(isRelative ? &start : nullptr, parent, name.GetView(),
                                        target.IsFolder(), &record);
  // The handle is taken over before the result is looked at, so it has an owner on failure too. A
  // missing target counts as success, because folder, name and kind are enough to describe it.
  alias.reset(record);
  return error == kErrNotFound ? int32_t{kFileOk} : FileErrorFromOSError(error);
}

}  // namespace zv
