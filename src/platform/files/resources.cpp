/*
 * Keeps the open resource files and hands out their resources as handles. A search begins at the
 * current file and goes on to those opened before it; the first request for a resource copies its
 * stored bytes into a new handle, and gLoaded leads from that handle back to the resource. Changes
 * stay in memory until the file is updated or closed or a resource is written, and then the whole
 * fork is built anew. The calls share gFiles, gCurrent and gError without a lock, and ResError
 * tells the result of the latest call that set gError.
 */
#include "platform/files/resources.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <list>
#include <memory>
#include <set>
#include <unordered_map>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/base/unmet_needs.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/text_utils.h"

namespace zv {
namespace {

struct OpenFile;

// `data` is what the file holds; the handle, made at first use, is what the program works on.
struct OpenResource : Resource {
  OpenFile* file = nullptr;
  Handle handle = nullptr;
  bool changed = false;
  bool isNew = false;  // never written
};

struct OpenFile {
  int16_t number = 0;
  FSRef item;
  HFSUniStr255 forkName;
  bool writable = false;
  bool mapChanged = false;
  uint16_t attributes = 0;
  // A list, because gLoaded and byID point at its elements, which must not move when others are
  // added or removed.
  std::list<OpenResource> resources;
  // Must be cleared when an id changes or a resource goes, or it would lead to the wrong resource
  // or to a freed one.
  std::unordered_map<uint64_t, OpenResource*> byID;  // made when empty; see FindByID
};

constexpr int16_t kFirstFreeID = 128;

std::vector<std::unique_ptr<OpenFile>> gFiles;  // oldest first
// Holds a handle exactly as long as its resource has it in `handle`; Attach and Forget change both
// together.
std::unordered_map<Handle, OpenResource*> gLoaded;
int16_t gCurrent = kSystemResFile;
OSErr gError = 0;

// Records the error and passes it on, so that a call can be recorded and tested in one expression.
OSErr Result(OSErr error) { return gError = error; }

std::string Text(ConstStr255Param text) {
  return text ? std::string(reinterpret_cast<const char*>(text) + 1, text[0]) : std::string();
}

// Cuts at 255 bytes, the most that the length byte can tell. `to` needs room for that byte and the
// text.
void CopyText(std::string_view text, StringPtr to) {
  to[0] = uint8_t(std::min<size_t>(text.size(), 255));
  if (!text.empty()) std::memcpy(to + 1, text.data(), to[0]);
}

std::string WithoutCase(std::string_view name) {
  Str255 text;
  CopyText(name, text);
  UpperString(text, true);
  return Text(text);
}

OpenFile* FileOf(int16_t number) {
  const auto found = std::find_if(gFiles.begin(), gFiles.end(),
                                  [&](const auto& file) { return file->number == number; });
  return found == gFiles.end() ? nullptr : found->get();
}

// A null `forkName` accepts any fork of the file.
OpenFile* FileOf(const FSRef& item, const HFSUniStr255* forkName) {
  for (const auto& file : gFiles) {
    const bool sameFork =
        !forkName || std::u16string_view(file->forkName.unicode, file->forkName.length) ==
                         std::u16string_view(forkName->unicode, forkName->length);
    if (file->item == item && sameFork) return file.get();
  }
  return nullptr;
}

// Sets gError either way, so a caller that gets null can simply return.
OpenResource* ResourceOf(Handle handle) {
  const auto found = gLoaded.find(handle);
  gError = found == gLoaded.end() ? OSErr(kErrResNotFound) : OSErr(0);
  return found == gLoaded.end() ? nullptr : found->second;
}

// Cuts the tie on both sides. An unsaved change is given up with the handle, and the next Load
// starts again from the stored data. A handle that is no resource is ignored.
void Forget(Handle handle) {
  const auto found = gLoaded.find(handle);
  if (found == gLoaded.end()) return;
  found->second->handle = nullptr;
  found->second->changed = false;
  gLoaded.erase(found);
}

// Adds the resource and purgeable marks to the handle's state and leaves its other bits alone.
void Attach(OpenResource& resource, Handle handle) {
  resource.handle = handle;
  gLoaded[handle] = &resource;
  const int purgeable = resource.attributes & kResPurgeable ? kPurgeable : 0;
  HSetState(handle, int8_t(HGetState(handle) | kResource | purgeable));
}

// From here on the handle is the program's own.
Handle MakePlain(OpenResource& resource) {
  // Taken first, because Forget sets the resource's own copy to null.
  const Handle handle = resource.handle;
  Forget(handle);
  HSetState(handle, int8_t(HGetState(handle) & ~(kResource | kPurgeable)));
  return handle;
}

// Takes null for a search without result, so finders can pass on what they got. Repeated calls
// return the same handle while it stays attached.
Handle Load(OpenResource* resource) {
  if (!resource) {
    gError = kErrResNotFound;
    return nullptr;
  }
  gError = 0;
  if (resource->handle) return resource->handle;
  const Handle handle = NewHandle(Size(resource->data.size()));
  if (!handle) {
    gError = kErrNoMemory;
    return nullptr;
  }
  std::memcpy(*handle, resource->data.data(), resource->data.size());
  Attach(*resource, handle);
  return handle;
}

enum Scope { kChain, kCurrentFile };

// The files of a search, newest first.
std::vector<OpenFile*> FilesInScope(Scope scope) {
  // With files 5, 7 and 9 opened in that order and 7 current, the chain is 7, 5. File 9 is newer
  // than the current one and isn't searched.
  std::vector<OpenFile*> files;
  for (const auto& file : gFiles) {
    files.push_back(file.get());
    if (file->number != gCurrent) continue;
    if (scope == kCurrentFile) return {file.get()};
    std::reverse(files.begin(), files.end());
    return files;
  }
  return {};  // the system's file is current
}

// Stops at the first resource that passes. A test that returns false throughout visits the whole
// scope, which is how the counting and collecting functions below use it.
template <class Test>
OpenResource* FindResource(Scope scope, const Test& test) {
  for (OpenFile* file : FilesInScope(scope))
    for (OpenResource& resource : file->resources)
      if (test(resource)) return &resource;
  return nullptr;
}

// The cast keeps a negative id within the low 16 bits: -1 becomes 0xFFFF, where sign extension
// would overwrite the type.
uint64_t KeyOf(ResType type, int16_t id) { return uint64_t{type} << 16 | uint16_t(id); }

// Of twins the first.
OpenResource* FindByID(OpenFile& file, ResType type, int16_t id) {
  // try_emplace keeps the entry that is already there, so the earlier of two twins stays the one
  // found.
  if (file.byID.empty())
    for (OpenResource& resource : file.resources)
      file.byID.try_emplace(KeyOf(resource.type, resource.id), &resource);
  const auto found = file.byID.find(KeyOf(type, id));
  return found == file.byID.end() ? nullptr : found->second;
}

Handle ByID(Scope scope, ResType type, int16_t id) {
  for (OpenFile* file : FilesInScope(scope))
    if (OpenResource* resource = FindByID(*file, type, id)) return Load(resource);
  return Load(nullptr);
}

// Resources without a name are passed over, so an empty `name` finds nothing rather than the first
// unnamed one.
Handle ByName(Scope scope, ResType type, ConstStr255Param name) {
  const std::string wanted = WithoutCase(Text(name));
  return Load(FindResource(scope, [&](const OpenResource& resource) {
    return resource.type == type && !resource.name.empty() && WithoutCase(resource.name) == wanted;
  }));
}

std::string QuotedType(ResType type) {
  return {'\'', char(type >> 24), char(type >> 16), char(type >> 8), char(type), '\''};
}

// Counts from 1 and lowers `index` only at resources of the type: 2 becomes 1 at the first match
// and 0 at the second, which is returned. 0 becomes -1 and misses.
Handle ByIndex(Scope scope, ResType type, int16_t index) {
  return Load(FindResource(
      scope, [&](const OpenResource& resource) { return resource.type == type && --index == 0; }));
}

// Twins count separately, also across files. The result stops at 32767, the largest that fits.
int16_t CountOf(Scope scope, ResType type) {
  int count = 0;
  FindResource(scope, [&](const OpenResource& resource) {
    count += resource.type == type;
    return false;
  });
  gError = 0;
  return int16_t(std::min(count, 32767));
}

// Types come in the order in which the search first meets them, so TypeAt's indexes keep their
// meaning while the files, their resources and the current file stay as they are.
std::vector<ResType> TypesIn(Scope scope) {
  std::vector<ResType> types;
  std::set<ResType> seen;
  FindResource(scope, [&](const OpenResource& resource) {
    if (seen.insert(resource.type).second) types.push_back(resource.type);
    return false;
  });
  gError = 0;
  return types;
}

void TypeAt(Scope scope, ResType* type, int16_t index) {
  const std::vector<ResType> types = TypesIn(scope);
  *type = index >= 1 && size_t(index) <= types.size() ? types[size_t(index) - 1] : 0;
}

// The lowest free id from 128 up: with 128, 129 and 131 taken it is 130. In the chain, ids of
// older files count as taken too, so a new resource doesn't hide one of theirs.
int16_t FreeID(Scope scope, ResType type) {
  std::set<int16_t> taken;
  FindResource(scope, [&](const OpenResource& resource) {
    if (resource.type == type) taken.insert(resource.id);
    return false;
  });
  gError = 0;
  int16_t id = kFirstFreeID;
  while (taken.count(id)) ++id;
  return id;
}

std::string HandleBytes(Handle handle) { return {*handle, size_t(GetHandleSize(handle))}; }

bool MayChange(const OpenResource& resource) {
  return resource.file->writable && !(resource.attributes & kResProtected);
}

// Builds the file anew with the present data of the resources that `isWritten` names, and the
// stored data of all others.
OSErr Write(OpenFile& file, const std::function<bool(const OpenResource&)>& isWritten) {
  ResFile stored;
  stored.attributes = file.attributes;
  for (OpenResource& resource : file.resources) {
    stored.resources.push_back(resource);
    // A new resource has no stored data to fall back on, so its handle is read even when
    // `isWritten` doesn't name it.
    if (resource.handle && (resource.isNew || isWritten(resource)))
      stored.resources.back().data = HandleBytes(resource.handle);
  }
  std::string bytes;
  if (const OSErr error = WriteResFile(stored, bytes)) return error;
  if (const OSErr error = ReplaceWholeFork(file.number, bytes)) return error;

  // Memory is brought in line only after the fork was replaced; after a failure the marks remain
  // and a later update tries again. Both lists have the same order, so one iterator can follow the
  // other.
  auto now = stored.resources.begin();
  for (OpenResource& resource : file.resources) {
    resource.data = std::move((now++)->data);
    resource.isNew = false;
    // A new resource that was merely written along keeps its mark, and the next update writes it
    // again.
    if (isWritten(resource)) resource.changed = false;
  }
  file.mapChanged = false;
  return 0;
}

// Without a change the fork isn't touched. `mapChanged` covers what no resource's own mark shows,
// such as a removal or a new id.
OSErr Update(OpenFile& file) {
  const bool hasChanges =
      file.mapChanged || std::any_of(file.resources.begin(), file.resources.end(),
                                     [](const OpenResource& resource) { return resource.changed; });
  return hasChanges ? Write(file, [](const OpenResource& resource) { return resource.changed; })
                    : 0;
}

OSErr OpenMap(OpenFile& file) {
  std::string bytes;
  if (const OSErr error = ReadWholeFork(file.number, &bytes)) return error;
  ResFile stored;
  if (const OSErr error = ReadResFile(bytes, stored)) return error;
  file.attributes = stored.attributes;
  for (Resource& resource : stored.resources) {
    file.resources.emplace_back();
    // Assigns just the stored part; the handle and the marks keep their initial values.
    static_cast<Resource&>(file.resources.back()) = std::move(resource);
    file.resources.back().file = &file;
  }
  return 0;
}

OSErr OpenNew(const FSRef& item, const HFSUniStr255& forkName, int8_t permission, int16_t* number) {
  // On the heap from the start, because OpenMap stores the file's address in its resources and
  // that must outlast the move into gFiles.
  auto file = std::make_unique<OpenFile>();
  file->item = item;
  file->forkName = forkName;
  if (const OSErr error = FSOpenFork(item, forkName, permission, &file->number)) return error;
  OSErr error = GetForkInfo(file->number, nullptr, nullptr, &file->writable);
  if (!error) error = OpenMap(*file);
  // The file isn't in gFiles yet and the current file is unchanged, so closing the fork undoes the
  // open.
  if (error) {
    FSCloseFork(file->number);
    return error;
  }
  SetResourceForgetter(Forget);
  *number = gCurrent = file->number;
  gFiles.push_back(std::move(file));
  return 0;
}

}  // namespace

OSErr ResError() { return gError; }

int16_t OpenProgramResources() {
  std::error_code ignored;
  const auto program = std::filesystem::read_symlink("/proc/self/exe", ignored);
  // Found from the executable, not the working directory: /a/bin/program leads to
  // /a/Resources/ZvClient.rsrc. The map is read from that file's data fork.
  const auto path = program.parent_path().parent_path() / "Resources" / "ZvClient.rsrc";
  FSRef item;
  HFSUniStr255 dataFork;
  FSGetDataForkName(&dataFork);
  int16_t number = -1;
  Result(FSPathMakeRef(path.string(), &item));
  if (!gError) FSOpenResourceFile(item, dataFork, kPermRead, &number);
  return number;
}

OSErr FSOpenResourceFile(const FSRef& file, const HFSUniStr255& forkName, int8_t permission,
                         int16_t* number) {
  // Opening to read makes a separate entry with its own copies. With any other permission an entry
  // for the same fork is shared, so that two of them don't write over each other; the current file
  // then stays as it was.
  const OpenFile* open = permission == kPermRead ? nullptr : FileOf(file, &forkName);
  if (!open) return Result(OpenNew(file, forkName, permission, number));
  *number = open->number;
  return Result(0);
}

int16_t FSpOpenResFile(const FSSpec& file, int8_t permission) {
  FSRef item;
  HFSUniStr255 resourceFork;
  FSGetResourceForkName(&resourceFork);
  int16_t number = -1;
  if (Result(FSpMakeFSRef(file, &item))) return -1;
  return FSOpenResourceFile(item, resourceFork, permission, &number) ? int16_t(-1) : number;
}

// Looks for any fork of the file, and leaves `number` alone when none is open.
bool FSResourceFileAlreadyOpen(const FSRef& file, int16_t* number) {
  const OpenFile* open = FileOf(file, nullptr);
  if (open) *number = open->number;
  gError = 0;
  return open != nullptr;
}

OSErr FSCreateResourceFork(const FSRef& file, const HFSUniStr255& forkName) {
  int16_t fork = 0;
  if (Result(FSOpenFork(file, forkName, kPermReadWrite, &fork))) return gError;
  int64_t size = 0;
  Result(FSGetForkSize(fork, &size));
  // A fork that already holds bytes is left as it is.
  if (!gError && size > 0) Result(kErrExists);
  std::string emptyMap;
  // Even an empty resource file needs its header and map, 256 + 28 + 2 = 286 bytes, as ReadResFile
  // refuses a fork of no bytes.
  if (!gError && !Result(WriteResFile({}, emptyMap))) Result(ReplaceWholeFork(fork, emptyMap));
  FSCloseFork(fork);
  return gError;
}

void CloseResFile(int16_t number) {
  if (number == kSystemResFile) return;
  const auto found = std::find_if(gFiles.begin(), gFiles.end(),
                                  [&](const auto& file) { return file->number == number; });
  if (found == gFiles.end()) {
    gError = kErrResFileNotFound;
    return;
  }
  OpenFile& file = **found;
  // Must come before the handles go, since Write takes the changed data from them. An error is
  // recorded, but the file is closed all the same.
  Result(Update(file));
  for (OpenResource& resource : file.resources)
    if (resource.handle) DisposeHandle(MakePlain(resource));
  FSCloseFork(number);
  // The next older file becomes current: closing 7 of 5, 7, 9 while it is current makes it 5. This
  // has to be read before the erase.
  if (gCurrent == number) gCurrent = found == gFiles.begin() ? kSystemResFile : found[-1]->number;
  gFiles.erase(found);
}

void UpdateResFile(int16_t number) {
  OpenFile* file = FileOf(number);
  if (file)
    Result(Update(*file));
  else
    Result(number == kSystemResFile ? 0 : int(kErrResFileNotFound));
}

int16_t CurResFile() {
  gError = 0;
  return gCurrent;
}

// An unknown number leaves the current file as it was.
void UseResFile(int16_t number) {
  const bool isOpen = number == kSystemResFile || FileOf(number);
  if (isOpen) gCurrent = number;
  gError = isOpen ? OSErr(0) : OSErr(kErrResFileNotFound);
}

int16_t HomeResFile(Handle handle) {
  const OpenResource* resource = ResourceOf(handle);
  return resource ? resource->file->number : int16_t(-1);
}

Handle GetResource(ResType type, int16_t id) {
  const Handle resource = ByID(kChain, type, id);
  // A miss is noted here and in GetNamedResource; the Get1 variants return null without a note.
  if (!resource) NoteUnmetNeed(QuotedType(type), id);
  return resource;
}
Handle Get1Resource(ResType type, int16_t id) { return ByID(kCurrentFile, type, id); }
Handle GetNamedResource(ResType type, ConstStr255Param name) {
  const Handle resource = ByName(kChain, type, name);
  if (!resource) NoteUnmetNeed(QuotedType(type), Text(name));
  return resource;
}
Handle Get1NamedResource(ResType type, ConstStr255Param name) {
  return ByName(kCurrentFile, type, name);
}
Handle GetIndResource(ResType type, int16_t index) { return ByIndex(kChain, type, index); }
Handle Get1IndResource(ResType type, int16_t index) { return ByIndex(kCurrentFile, type, index); }
int16_t CountResources(ResType type) { return CountOf(kChain, type); }
int16_t Count1Resources(ResType type) { return CountOf(kCurrentFile, type); }
int16_t CountTypes() { return int16_t(TypesIn(kChain).size()); }
int16_t Count1Types() { return int16_t(TypesIn(kCurrentFile).size()); }
void GetIndType(ResType* type, int16_t index) { TypeAt(kChain, type, index); }
void Get1IndType(ResType* type, int16_t index) { TypeAt(kCurrentFile, type, index); }
int16_t UniqueID(ResType type) { return FreeID(kChain, type); }
int16_t Unique1ID(ResType type) { return FreeID(kCurrentFile, type); }

// Load fills a handle when it makes it, so there is nothing to fetch and just the handle is
// checked.
void LoadResource(Handle handle) { ResourceOf(handle); }

void ReleaseResource(Handle handle) {
  OpenResource* resource = ResourceOf(handle);
  // A changed resource keeps its handle, which holds the sole copy of the change until it is
  // written.
  if (resource && !resource->changed) DisposeHandle(MakePlain(*resource));
}

// The handle passes to the program with its content, and the next request for the resource makes
// another from the stored data.
void DetachResource(Handle handle) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource) return;
  if (resource->changed)
    gError = kErrResChanged;
  else
    MakePlain(*resource);
}

void GetResInfo(Handle handle, int16_t* id, ResType* type, StringPtr name) {
  const OpenResource* resource = ResourceOf(handle);
  if (!resource) return;
  if (id) *id = resource->id;
  if (type) *type = resource->type;
  if (name) CopyText(resource->name, name);
}

void SetResInfo(Handle handle, int16_t id, ConstStr255Param name) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource) return;
  if (!MayChange(*resource)) {
    gError = kErrReadOnly;
    return;
  }
  resource->id = id;
  resource->file->byID.clear();
  // A null or empty `name` keeps the old one, so a name can't be removed this way.
  if (name && name[0] > 0) resource->name = Text(name);
  resource->file->mapChanged = true;
}

int16_t GetResAttrs(Handle handle) {
  const OpenResource* resource = ResourceOf(handle);
  if (!resource) return 0;
  return int16_t(resource->attributes | (resource->changed ? kResChanged : 0));
}

void SetResAttrs(Handle handle, int16_t attributes) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource) return;
  // MayChange isn't asked here, because it would refuse a protected resource and the protection
  // could then never be lifted.
  if (!resource->file->writable) {
    gError = kErrReadOnly;
    return;
  }
  resource->attributes = uint8_t(attributes & ~kResChanged);
  resource->file->mapChanged = true;
}

// The size of the data as last read or written, not of the handle; 0 for an added resource until
// its file is written.
int32_t GetResourceSizeOnDisk(Handle handle) {
  const OpenResource* resource = ResourceOf(handle);
  return resource ? int32_t(resource->data.size()) : -1;
}

// The file takes over the handle, which must be valid and not yet belong to a resource. With the
// system's file current there is no file to add to, and the answer is kErrReadOnly.
void AddResource(Handle data, ResType type, int16_t id, ConstStr255Param name) {
  OpenFile* file = FileOf(gCurrent);
  if (!IsHandleValid(data) || gLoaded.count(data))
    gError = kErrAddResource;
  else if (!file || !file->writable)
    gError = kErrReadOnly;
  else {
    file->resources.emplace_back();
    OpenResource& resource = file->resources.back();
    static_cast<Resource&>(resource) = {type, id, 0, Text(name), {}};
    resource.file = file;
    resource.changed = resource.isNew = true;
    // An index not yet made must stay empty: with this one entry FindByID would take it for
    // complete and miss the other resources.
    if (!file->byID.empty()) file->byID.try_emplace(KeyOf(type, id), &resource);
    Attach(resource, data);
    file->mapChanged = true;
    gError = 0;
  }
}

void RemoveResource(Handle handle) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource || !MayChange(*resource)) {
    gError = kErrRemoveResource;
    return;
  }
  OpenFile& file = *resource->file;
  // Before the resource is destroyed, because Forget writes to it. The handle isn't disposed of;
  // it is the caller's from now on.
  MakePlain(*resource);
  file.byID.clear();
  file.resources.remove_if([&](const OpenResource& other) { return &other == resource; });
  file.mapChanged = true;
  gError = 0;
}

// Sets the mark and nothing else; the bytes are taken from the handle when the file is written, so
// later edits go along.
void ChangedResource(Handle handle) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource) return;
  if (MayChange(*resource))
    resource->changed = true;
  else
    gError = kErrReadOnly;
}

void WriteResource(Handle handle) {
  OpenResource* resource = ResourceOf(handle);
  if (!resource || !resource->changed) return;
  // The whole fork is written, but other changed resources go in with their stored data and stay
  // marked, apart from new ones, which have none.
  Result(Write(*resource->file, [&](const OpenResource& other) { return &other == resource; }));
}

Handle GetString(int16_t id) { return GetResource("STR "_4, id); }

void GetIndString(StringPtr text, int16_t id, int16_t index) {
  // Set first, so that a missing list or an index out of range leaves an empty string.
  text[0] = 0;
  const Handle list = GetResource("STR#"_4, id);
  if (!list) return;
  ByteReader strings(*list, size_t(GetHandleSize(list)));
  if (index < 1 || index > strings.U16()) return;
  // The list is a 16-bit count and then strings of varying length, so the way to one leads through
  // those before it: index 3 reads past two.
  for (int skipped = 1; skipped < index; ++skipped) strings.PString();
  CopyText(strings.PString(), text);
}

}  // namespace zv
