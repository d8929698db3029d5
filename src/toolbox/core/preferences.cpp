#include "toolbox/core/preferences.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <utility>

#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"
#include "resources/app/startup.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// Several processes may use the file at once.
struct FileUse {
  int depth = 0;
  int16_t before = 0;  // the process's current resource file
};
PerProcess<FileUse> gUse;
PerProcess<OSErr> gFailure;
PerProcess<int32_t> gUnread;
SharedCounter gUsers;
int16_t gFile = -1;

std::map<std::pair<ResType, int16_t>, OwnedHandle> gChosen;  // and not stored

// Found or made once in a run.
bool FindPreferencesFile(FSSpec& file) {
  const PStr<255> name = GetIndexedString(kPreferencesFileText);
  int16_t volume;
  int32_t folder;
  if (name.IsEmpty() || FindFolder(kUserDomain, "pref"_4, true, &volume, &folder) != 0)
    return false;
  const OSErr error = FSMakeFSSpec(volume, folder, name, &file);
  if (error != kErrNotFound) return error == 0;
  FSRef made;
  HFSUniStr255 fork;
  FSGetResourceForkName(&fork);
  return FSpCreate(file, gSettings.applicationCreator, "pref"_4) == 0 &&
         FSpMakeFSRef(file, &made) == 0 && FSCreateResourceFork(made, fork) == 0;
}

// Writing replaces the whole file, so other programs of the user wait from its opening on. One that
// keeps it open for long is not waited for.
class PreferencesLock {
 public:
  void Take(const FSSpec& file) {
    constexpr int kTries = 1000;
    FSRef item, folder;
    std::string path;
    const bool isFound =
        FSpMakeFSRef(file, &item) == 0 &&
        FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, nullptr, &folder) == 0 &&
        FSRefMakePath(folder, &path) == 0;
    fFolder = isFound ? open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
    for (int i = 0; fFolder >= 0 && i < kTries && flock(fFolder, LOCK_EX | LOCK_NB) != 0; ++i)
      usleep(1000);
  }
  void Release() {
    if (fFolder >= 0) close(std::exchange(fFolder, -1));
  }

 private:
  int fFolder = -1;
};
PreferencesLock gLock;

class StPrefsFile {
 public:
  StPrefsFile() : fIsOpen(OpenPrefsResFile()) {}
  ~StPrefsFile() {
    if (fIsOpen) ClosePrefsResFile();
  }
  StPrefsFile(const StPrefsFile&) = delete;
  StPrefsFile& operator=(const StPrefsFile&) = delete;
  explicit operator bool() const { return fIsOpen; }

 private:
  bool fIsOpen;
};

// `read` gets the resource, which is borrowed.
template <class Read>
OSErr WithResource(ResType type, int16_t id, PreferencePlace place, Read read) {
  if (place == kStructurePreferences) {
    if (!gStructure.IsOpen()) return kNoPreferences;
    const auto chosen = gChosen.find({type, id});
    const Handle resource =
        chosen == gChosen.end() ? gStructure.GetResource(type, id) : chosen->second.get();
    const OSErr error = resource ? OSErr{0} : gStructure.ReadingError();
    if (error != 0 && error != kDamagedResource) ++*gUnread;
    if (!resource) return kPreferenceMissing;
    return read(resource);
  }
  const StPrefsFile file;
  if (!file) return kNoPreferences;
  const Handle resource = Get1Resource(type, id);
  if (!resource) return kPreferenceMissing;
  return read(resource);
}

OSErr ReplaceResource(Handle resource, const void* bytes, int32_t length) {
  if (const OSErr error = SetHandleSizeErr(resource, length)) return error;
  std::memcpy(*resource, bytes, length);
  ChangedResource(resource);
  return ResError();
}

OSErr AddNewResource(ResType type, int16_t id, const void* bytes, int32_t length) {
  OwnedHandle made = NewHandleErr(length);
  if (!made) return LastError;
  std::memcpy(*made, bytes, length);
  AddResource(made.get(), type, id, nullptr);
  const OSErr error = ResError();
  if (!error) made.release();
  return error;
}

OSErr WriteResourceBytes(ResType type, int16_t id, const void* bytes, int32_t length,
                         PreferencePlace place) {
  if (length < 0) return kPreferenceTooShort;
  if (place == kStructurePreferences) {
    if (!gStructure.IsOpen()) return kNoPreferences;
    const OSErr error = gStructure.PutResource(
        type, id, {static_cast<const char*>(bytes), static_cast<size_t>(length)});
    if (!error) gChosen.erase({type, id});
    return error;
  }
  const StPrefsFile file;
  if (!file) return kNoPreferences;
  const Handle resource = Get1Resource(type, id);
  const OSErr error =
      resource ? ReplaceResource(resource, bytes, length) : AddNewResource(type, id, bytes, length);
  if (error) return error;
  UpdateResFile(gFile);
  return ResError();
}

PreferencePlace PlaceOf(int16_t id) { return id < 0 ? kStructurePreferences : kPreferencesFile; }

template <class T>
T ReadNumber(ResType type, int16_t id, T otherwise) {
  Field<T, std::endian::big> stored;
  return ReadPrefResource(type, id, &stored, sizeof stored, PlaceOf(id)) ? otherwise : T{stored};
}
template <class T>
OSErr WriteNumber(ResType type, int16_t id, T value) {
  const Field<T, std::endian::big> stored(value);
  return WritePrefResource(type, id, &stored, sizeof stored, PlaceOf(id));
}

int16_t IdOfUser() { return static_cast<int16_t>(-std::max<int16_t>(gStructure.CurrentUser(), 1)); }

}  // namespace

const FSSpec* PreferencesFile() {
  static FSSpec file;
  static bool isFound = false;
  if (!isFound) isFound = FindPreferencesFile(file);
  return isFound ? &file : nullptr;
}

bool OpenPreferencesFile() { return PreferencesFile() != nullptr; }

bool OpenPrefsResFile() {
  if (gUse->depth == 0) {
    const FSSpec* spec = PreferencesFile();
    const int16_t before = CurResFile();
    if (spec && gUsers.Value() == 0) gLock.Take(*spec);
    const int16_t file = spec ? FSpOpenResFile(*spec, kPermCurrent) : -1;
    if (file == -1) {
      if (gUsers.Value() == 0) gLock.Release();
      return false;
    }
    gFile = file;
    gUse->before = before;
    UseResFile(file);
    gUsers.Raise();
  }
  ++gUse->depth;
  return true;
}

void ClosePrefsResFile() {
  if (gUse->depth == 0 || --gUse->depth > 0) return;
  UseResFile(gUse->before);
  gUsers.Lower();
  if (gUsers.Value() > 0) return;
  CloseResFile(std::exchange(gFile, -1));
  gLock.Release();
}

OSErr ReadPrefResource(ResType type, int16_t id, void* bytes, int32_t length,
                       PreferencePlace place) {
  return WithResource(type, id, place, [=](Handle resource) -> OSErr {
    if (length < 0 || GetHandleSize(resource) < length) return kPreferenceTooShort;
    std::memcpy(bytes, *resource, length);
    return 0;
  });
}

OwnedHandle ReadPrefResourceHandle(ResType type, int16_t id, PreferencePlace place) {
  OwnedHandle copy;
  WithResource(type, id, place, [&](Handle resource) -> OSErr {
    copy = CopyHandleErr(resource);
    return 0;
  });
  return copy;
}

OSErr WritePrefResource(ResType type, int16_t id, const void* bytes, int32_t length,
                        PreferencePlace place) {
  const OSErr error = WriteResourceBytes(type, id, bytes, length, place);
  NotePreferenceFailure(error);
  return error;
}

OSErr WritePrefResourceHandle(ResType type, int16_t id, Handle bytes, PreferencePlace place) {
  return WritePrefResource(type, id, *bytes, GetHandleSize(bytes), place);
}

OSErr RemovePrefResource(ResType type, int16_t id, PreferencePlace place) {
  if (place == kStructurePreferences)
    return gStructure.IsOpen() ? gStructure.RemoveResource(type, id) : OSErr{0};
  const OSErr error = WithResource(type, id, place, [](Handle resource) -> OSErr {
    RemoveResource(resource);
    const OSErr refused = ResError();
    if (refused) return refused;
    DisposeHandle(resource);
    UpdateResFile(gFile);
    return ResError();
  });
  return error == kPreferenceMissing ? OSErr{0} : error;
}

OSErr TakePreferenceFailure() { return std::exchange(*gFailure, OSErr{0}); }

int32_t CountUnreadPreferences() { return *gUnread; }

void NotePreferenceFailure(OSErr error) {
  if (*gFailure == 0) *gFailure = error;
}

int32_t ReadPrefLong(ResType type, int16_t id, int32_t otherwise) {
  return ReadNumber(type, id, otherwise);
}
int16_t ReadPrefShort(ResType type, int16_t id, int16_t otherwise) {
  return ReadNumber(type, id, otherwise);
}
int8_t ReadPrefByte(ResType type, int16_t id, int8_t otherwise) {
  return ReadNumber(type, id, otherwise);
}
OSErr WritePrefLong(ResType type, int16_t id, int32_t value) {
  return WriteNumber(type, id, value);
}
OSErr WritePrefShort(ResType type, int16_t id, int16_t value) {
  return WriteNumber(type, id, value);
}
OSErr WritePrefByte(ResType type, int16_t id, int8_t value) { return WriteNumber(type, id, value); }

OSErr ReadPrefPString(ResType type, int16_t id, PBuffer text) {
  PStr<255> stored;
  OSErr error = ReadPrefResource(type, id, stored.bytes, 1, PlaceOf(id));
  if (!error) error = ReadPrefResource(type, id, stored.bytes, stored.Length() + 1, PlaceOf(id));
  text.Assign(error ? PView() : PView(stored));
  return error;
}

OSErr WritePrefPString(ResType type, int16_t id, PView text) {
  const PStr<255> stored(text);
  return WritePrefResource(type, id, stored.bytes, stored.Length() + 1, PlaceOf(id));
}

void ChoosePrefResource(ResType type, int16_t id, const void* bytes, int32_t length) {
  if (WriteResourceBytes(type, id, bytes, length, kStructurePreferences) == 0) return;
  OwnedHandle chosen = NewHandleErr(length);
  if (!chosen) return;
  std::memcpy(*chosen, bytes, length);
  gChosen[{type, id}] = std::move(chosen);
}

void ChoosePrefLong(ResType type, int16_t id, int32_t value) {
  const be32 stored(value);
  ChoosePrefResource(type, id, &stored, sizeof stored);
}

void ForgetChosenPrefs() { gChosen.clear(); }

OSErr GetPrefRect(ResType type, Rect& bounds) {
  beRect stored;
  const OSErr error =
      ReadPrefResource(type, IdOfUser(), &stored, sizeof stored, kStructurePreferences);
  bounds = error ? gSettings.defaultWindow : Rect(stored);
  return error;
}

OSErr SetPrefRect(ResType type, WindowRef window) {
  Rect bounds{};
  GetWindowBounds(window, kWindowContentRgn, &bounds);
  beRect stored;
  stored = bounds;
  return WritePrefResource(type, IdOfUser(), &stored, sizeof stored, kStructurePreferences);
}

}  // namespace zv
