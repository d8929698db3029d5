/*
 * Gives access to the resources of one file through the Resource Manager, which works on whatever
 * file is current. Lookups therefore check that a file is open and make it current with StResFile
 * before they call. fSearchChain decides whether they stop at this file or go on to those opened
 * before it. The single lookups, by ID, name or index, feed the methods that give IDs, names and
 * lists.
 */
#include "toolbox/system/files/mac_resource_file.h"

#include "toolbox/core/scopes.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

// -1: the fork holds no resources.
int16_t OpenFork(const FSRef& file, bool resourceFork) {
  int16_t number = -1;
  const int16_t current = CurResFile();
  if (FSOpenResourceFile(file, GetForkName(resourceFork), kPermReadWrite, &number) != 0) return -1;
  UseResFile(current);  // opening made the file the current one
  return number;
}

// Resources already in the resource fork win, even when new ones are meant for the data fork. The
// result of the creation isn't looked at: the opening after it decides.
int16_t OpenOrCreate(const FSRef& file, ResourceForkCreation creation) {
  int16_t number = OpenFork(file, true);
  if (number != -1 || creation == kMustHaveResources) return number;
  const bool resourceFork = creation != kResourcesInDataFork;
  FSCreateResourceFork(file, GetForkName(resourceFork));
  return OpenFork(file, resourceFork);
}

int16_t IDOf(Handle resource, int16_t missing) {
  int16_t id = missing;
  if (resource) GetResInfo(resource, &id, nullptr, nullptr);
  return id;
}

PStr<255> NameOf(Handle resource) {
  PStr<255> name;
  if (resource) GetResInfo(resource, nullptr, nullptr, name.bytes);
  return name;
}

}  // namespace

VMacResFile::VMacResFile(const FSRef& file, ResourceForkCreation creation)
    : fFile(OpenOrCreate(file, creation)), fOwnsFile(true) {}

VMacResFile::VMacResFile(const VPath& file, bool create) : fFile(kNone), fOwnsFile(true) {
  FSRef ref;
  if (!file.GetFSRef(ref)) {
    // fFile stays kNone, so IsOpen tells the caller that there is nothing to work with.
    if (!create) return;
    VFile made(file.GetPathText(), kAnyFileType, kAnyFileType);
    if (made.Create() != 0) return;
    made.Close();
    made.GetFSRef(ref);
  }
  // Without create, a file that has no resources is left as it is and this object stays closed.
  fFile = OpenOrCreate(ref, create ? kResourcesInResourceFork : kMustHaveResources);
}

VMacResFile::~VMacResFile() { Close(); }

void VMacResFile::Close() {
  if (fFile == kNone) return;
  // Changes are written even to somebody else's file, which then stays open.
  Update();
  if (fOwnsFile) CloseResFile(fFile);
  fFile = kNone;
}

void VMacResFile::SetFileReference(int16_t fileReference) {
  // Going on with the same number would close an own file and then keep its dead reference.
  if (fileReference == fFile) return;
  Close();
  fFile = fileReference;
  fOwnsFile = false;
}

// Null when closed or not found. With the search chain on, the handle may belong to another file,
// and SetName and ReleaseResourceByID then act on that one.
Handle VMacResFile::Find(ResType type, int16_t id) const {
  if (!IsOpen()) return nullptr;
  const StResFile current(fFile);
  return fSearchChain ? zv::GetResource(type, id) : Get1Resource(type, id);
}

// Answers the ID used, 0 when no file is open, and -1 when memory, the removal of an old resource
// or the adding fails. Without data the content is undefined.
int16_t VMacResFile::AddResource(ResType type, int16_t id, PView name, const void* data,
                                 int32_t length) {
  if (!IsOpen()) return 0;
  const StResFile current(fFile);
  OwnedHandle resource(NewHandle(length));
  if (!resource) return -1;
  if (data) std::memcpy(*resource, data, length);
  // A given ID replaces the resource that has it in this file; an equal one in another file stays.
  // For a new ID the search chain decides which files it must be free in.
  if (id == kNewResourceID) {
    id = fSearchChain ? zv::UniqueID(type) : Unique1ID(type);
  } else if (const Handle old = Get1Resource(type, id); old && !RemoveResourceHandle(old)) {
    return -1;
  }
  zv::AddResource(resource.get(), type, id, PStr<255>(name));
  if (ResError() != 0) return -1;
  resource.release();  // the file has it now
  return id;
}

bool VMacResFile::RemoveResource(ResType type, int16_t id) {
  if (!IsOpen()) return false;
  const StResFile current(fFile);
  return RemoveResourceHandle(Get1Resource(type, id));  // never one of another file
}

bool VMacResFile::RemoveResourceHandle(Handle resource) {
  if (!IsOpen() || !resource) return false;
  zv::RemoveResource(resource);
  if (ResError() != 0) return false;
  // RemoveResource only takes the resource out of the file's map; its memory is left to us.
  DisposeHandle(resource);
  return true;
}

bool VMacResFile::RemoveAll(ResType type) {
  if (!IsOpen()) return false;
  const StResFile current(fFile);
  // Removal moves the others down, so index 1 is asked for again: three resources take three
  // rounds. A refusal has to end the loop, or it would meet the same resource forever.
  while (const Handle resource = Get1IndResource(type, 1))
    if (!RemoveResourceHandle(resource)) return false;
  return true;
}

Handle VMacResFile::GetResource(ResType type, int16_t id, bool* heldByOther) {
  if (heldByOther) *heldByOther = false;
  return Find(type, id);
}

Handle VMacResFile::GetResourceByPName(ResType type, PView name, bool* heldByOther) {
  if (heldByOther) *heldByOther = false;
  if (!IsOpen()) return nullptr;
  const StResFile current(fFile);
  const PStr<255> text(name);
  return fSearchChain ? GetNamedResource(type, text) : Get1NamedResource(type, text);
}

Handle VMacResFile::GetResourceByNameOrNumber(ResType type, const VString& name,
                                              bool* heldByOther) {
  // A name counts as a number only when the number written back gives the same text: "128" is
  // looked up as ID 128, "0128" and "12a" as names.
  VStr<15> number;
  number.FromLong(name.GetLong());
  return name.CompareNoWildcard(number, true) == 0
             ? GetResource(type, static_cast<int16_t>(name.GetLong()), heldByOther)
             : GetResourceByPName(type, PView(ByteView(name)), heldByOther);
}

Handle VMacResFile::GetIndResource(ResType type, int16_t index, bool* heldByOther) {
  if (heldByOther) *heldByOther = false;
  if (!IsOpen()) return nullptr;
  const StResFile current(fFile);
  return fSearchChain ? zv::GetIndResource(type, index) : Get1IndResource(type, index);
}

bool VMacResFile::Exists(ResType type, int16_t id) { return Find(type, id) != nullptr; }

void VMacResFile::ReleaseResource(Handle resource) { zv::ReleaseResource(resource); }

void VMacResFile::ReleaseResourceByID(ResType type, int16_t id) {
  if (const Handle resource = Find(type, id)) zv::ReleaseResource(resource);
}

OwnedHandle VMacResFile::Detach(Handle resource) {
  if (!IsOpen()) return nullptr;
  // After this the Resource Manager no longer knows the handle, so closing the file leaves it
  // alone and the caller must own it.
  DetachResource(resource);
  return OwnedHandle(ResError() == 0 ? resource : nullptr);
}

// 0 means that no file is open, -1 that nothing has the name.
int16_t VMacResFile::GetIDByPName(ResType type, PView name) {
  return IsOpen() ? IDOf(GetResourceByPName(type, name), -1) : 0;
}

int16_t VMacResFile::GetIDByIndex(ResType type, int16_t index) {
  return IsOpen() ? IDOf(GetIndResource(type, index), -1) : 0;
}

int16_t VMacResFile::GetIDOfHandle(Handle resource) { return IsOpen() ? IDOf(resource, 0) : 0; }

int16_t VMacResFile::UniqueID(ResType type) {
  if (!IsOpen()) return 0;
  const StResFile current(fFile);
  return zv::UniqueID(type);
}

int16_t VMacResFile::Count(ResType type) {
  if (!IsOpen()) return 0;
  const StResFile current(fFile);
  return fSearchChain ? CountResources(type) : Count1Resources(type);
}

std::unique_ptr<VArrayLong> VMacResFile::GetTypes() {
  if (!IsOpen()) return nullptr;
  const StResFile current(fFile);
  const int16_t count = fSearchChain ? CountTypes() : Count1Types();
  auto types = std::make_unique<VArrayLong>(count);
  for (int16_t i = 1; i <= count; ++i) {
    ResType type;
    fSearchChain ? GetIndType(&type, i) : Get1IndType(&type, i);
    types->FromLong(static_cast<int32_t>(type), i);
  }
  return types;
}

std::unique_ptr<VArrayWord> VMacResFile::GetIDs(ResType type) {
  if (!IsOpen()) return nullptr;
  // Count and GetIDByIndex follow the same search chain setting, so the indexes fit the count.
  const int16_t count = Count(type);
  auto ids = std::make_unique<VArrayWord>(count);
  for (int16_t i = 1; i <= count; ++i) ids->FromWord(GetIDByIndex(type, i), i);
  return ids;
}

std::unique_ptr<VArrayString> VMacResFile::GetNames(ResType type) {
  if (!IsOpen()) return nullptr;
  const int16_t count = Count(type);
  auto names = std::make_unique<VArrayString>(count);
  for (int16_t i = 1; i <= count; ++i)
    names->SetAt(std::make_unique<VStr<255>>(PView(NameOf(GetIndResource(type, i)))), i);
  return names;
}

void VMacResFile::GetNameOfHandle(VString& name, Handle resource) {
  name.FromPString(IsOpen() ? NameOf(resource) : PStr<255>());
}

void VMacResFile::GetName(VString& name, ResType type, int16_t id) {
  name.FromPString(NameOf(Find(type, id)));
}

void VMacResFile::SetName(ResType type, int16_t id, PView name) {
  // SetResInfo sets ID and name together, so the old ID is passed again.
  if (const Handle resource = Find(type, id)) SetResInfo(resource, id, PStr<255>(name));
}

char* VMacResFile::Lock(Handle resource) { return gMemoryMgr.LockHandle(resource); }

void VMacResFile::Unlock(Handle resource) { gMemoryMgr.UnlockHandle(resource); }

bool VMacResFile::SetSize(Handle resource, int32_t size) {
  if (!IsOpen()) return false;
  gMemoryMgr.SetHandleSize(resource, size);
  ChangedResource(resource);
  // A handle that couldn't grow keeps its size: asked for 500 bytes and still at 200, the answer
  // is false.
  return GetHandleSize(resource) >= size;
}

int32_t VMacResFile::GetSizeOnDisk(ResType type, int16_t id) {
  const Handle resource = Find(type, id);
  return resource ? GetResourceSizeOnDisk(resource) : 0;
}

void VMacResFile::Write(Handle resource) {
  if (!IsOpen()) return;
  // WriteResource writes only what is marked as changed, so the mark comes first; when it is
  // refused, nothing is written.
  ChangedResource(resource);
  if (ResError() == 0) WriteResource(resource);
}

OSErr VMacResFile::Update() {
  if (!IsOpen()) return kNoResourceFile;
  UpdateResFile(fFile);
  return ResError();
}

void VMacResFile::Use() {
  // Saved even when no file is open, so that each Restore finds the entry of its own Use and
  // nested pairs unwind in turn.
  fSavedFiles.push_back(CurResFile());
  if (IsOpen()) UseResFile(fFile);
}

void VMacResFile::Restore() {
  if (fSavedFiles.empty()) return;
  UseResFile(fSavedFiles.back());
  fSavedFiles.pop_back();
}

}  // namespace zv
