#include "toolbox/system/files/design_resource_file.h"

#include <algorithm>
#include <cstring>

#include "platform/base/bytes.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// Services of the application.
enum HostResourceCall : int16_t {
  kHostAddResource = 310,
  kHostMakePurgeable = 314,
  kHostDetachResource = 315,
  kHostWriteResource = 316,
  kHostLockResource = 322,
  kHostGetTypes = 326,
  kHostGetStructureFile = 347,
  kHostUpdateFile = 348,
  kHostUseFile = 384,
  kHostUniqueID = 392,
  kHostGiveEditLockBack = 439,
};

// One call about the structure's resources. Its file becomes the current one meanwhile.
struct ResourceCall : StructureCall {
  explicit ResourceCall(int16_t inFile, ResType ofType = 0, int32_t withId = 0) {
    file = inFile;
    type = ofType;
    id = withId;
  }
  ResourceCall(int16_t inFile, Handle resource) : ResourceCall(inFile) { handle = resource; }

  bool Do(void (*routine)(StructureCall&)) {
    routine(*this);
    return error == 0;
  }

  bool Do(HostResourceCall selector) {
    HostCallBlock block{};
    block.shortArg1 = file;
    block.flag1 = flag;
    std::memcpy(block.text, name.bytes, sizeof name.bytes);
    block.handle = reinterpret_cast<intptr_t>(handle);
    block.long1 = static_cast<int32_t>(type);
    block.long2 = id;
    CallHost(static_cast<int16_t>(-selector), block);  // negative: called by the toolbox
    file = block.shortArg1;
    flag = block.flag1;
    handle = reinterpret_cast<Handle>(block.handle);
    id = static_cast<int32_t>(block.long2);
    error = block.error;
    return error == 0;
  }

  // What it answered is a list, which is the caller's.
  OwnedHandle TakeList() { return OwnedHandle(std::exchange(handle, nullptr)); }
};

constexpr int32_t kNameLength = 80;

ByteReader ReaderOf(const OwnedHandle& list) {
  return ByteReader(*list, GetHandleSize(list.get()));
}

}  // namespace

VDesignResFile::VDesignResFile() : fFile(kNone) {
  ResourceCall call(kNone);
  if (call.Do(kHostGetStructureFile)) fFile = call.file;
}

int16_t VDesignResFile::AddResource(ResType type, int16_t id, PView name, const void* data,
                                    int32_t length) {
  if (!IsOpen()) return -1;
  OwnedHandle resource(NewHandle(length));
  if (!resource) return -1;
  if (data) std::memcpy(*resource, data, length);
  ResourceCall call(fFile, type, id);
  call.flag = id == kNewResourceID;
  call.name = PStr<kNameLength>(name);
  call.handle = resource.get();
  if (!call.Do(kHostAddResource)) return -1;
  resource.release();  // the structure has it now
  return static_cast<int16_t>(call.id);
}

bool VDesignResFile::RemoveResource(ResType type, int16_t id) {
  return IsOpen() && ResourceCall(fFile, type, id).Do(gStructure.Remove);
}

bool VDesignResFile::RemoveResourceHandle(Handle resource) {
  if (!IsOpen() || !resource) return false;
  std::erase(fEdited, resource);
  return ResourceCall(fFile, resource).Do(gStructure.Remove);
}

bool VDesignResFile::RemoveAll(ResType type) {
  const auto ids = GetIDs(type);
  if (!IsOpen()) return false;
  for (int32_t i = 1; ids && i <= ids->GetCount(); ++i)
    if (!RemoveResource(type, ids->GetWord(i))) return false;
  return true;
}

bool VDesignResFile::IsEdited(Handle resource) const {
  return std::ranges::find(fEdited, resource) != fEdited.end();
}

Handle VDesignResFile::GetResource(ResType type, int16_t id, bool* heldByOther) {
  if (heldByOther) *heldByOther = false;
  if (!IsOpen()) return nullptr;
  ResourceCall call(fFile, type, id);
  call.flag = heldByOther != nullptr;
  call.Do(gStructure.Get);
  if (!heldByOther) return call.handle;
  *heldByOther = call.flag;
  if (call.handle && !call.flag && !IsEdited(call.handle)) fEdited.push_back(call.handle);
  return call.handle;
}

Handle VDesignResFile::GetResourceByPName(ResType type, PView name, bool* heldByOther) {
  const int16_t id = GetIDByPName(type, name);
  if (id != 0) return GetResource(type, id, heldByOther);
  if (heldByOther) *heldByOther = false;
  return nullptr;
}

Handle VDesignResFile::GetResourceByNameOrNumber(ResType type, const VString& name,
                                                 bool* heldByOther) {
  return GetResourceByPName(type, PView(ByteView(name)), heldByOther);
}

Handle VDesignResFile::GetIndResource(ResType type, int16_t index, bool* heldByOther) {
  if (heldByOther) *heldByOther = false;
  if (!IsOpen()) return nullptr;
  ResourceCall call(fFile, type, index);
  call.Do(gStructure.GetIndexed);
  return call.handle;
}

bool VDesignResFile::Exists(ResType type, int16_t id) {
  const Handle resource = GetResource(type, id);
  if (resource) DoneReading(resource);
  return resource != nullptr;
}

void VDesignResFile::DoneReading(Handle resource) {
  if (!IsEdited(resource)) ReleaseResource(resource);
}

void VDesignResFile::ReleaseResource(Handle resource) {
  if (!IsOpen() || !resource) return;
  if (std::erase(fEdited, resource)) ResourceCall(fFile, resource).Do(kHostGiveEditLockBack);
  ResourceCall(fFile, resource).Do(kHostMakePurgeable);
}

void VDesignResFile::ReleaseResourceByID(ResType type, int16_t id) {
  if (const Handle resource = GetResource(type, id)) ReleaseResource(resource);
}

OwnedHandle VDesignResFile::Detach(Handle resource) {
  const bool isDetached = IsOpen() && ResourceCall(fFile, resource).Do(kHostDetachResource);
  return OwnedHandle(isDetached ? resource : nullptr);
}

int16_t VDesignResFile::GetIDByPName(ResType type, PView name) {
  if (!IsOpen() || name.empty()) return 0;
  ResourceCall call(fFile, type);
  call.name = name;
  call.Do(gStructure.Info);
  return static_cast<int16_t>(call.id);
}

int16_t VDesignResFile::GetIDByIndex(ResType type, int16_t index) {
  const Handle resource = GetIndResource(type, index);
  return resource ? GetIDOfHandle(resource) : int16_t{0};
}

int16_t VDesignResFile::GetIDOfHandle(Handle resource) {
  if (!IsOpen()) return 0;
  ResourceCall call(fFile, resource);
  call.Do(gStructure.Info);
  return static_cast<int16_t>(call.id);
}

int16_t VDesignResFile::UniqueID(ResType type) {
  if (!IsOpen()) return 0;
  ResourceCall call(fFile, type);
  return call.Do(kHostUniqueID) ? static_cast<int16_t>(call.id) : int16_t{0};
}

int16_t VDesignResFile::Count(ResType type) {
  if (!IsOpen()) return 0;
  ResourceCall call(fFile, type);
  return call.Do(gStructure.Count) ? static_cast<int16_t>(call.result) : int16_t{0};
}

std::unique_ptr<VArrayLong> VDesignResFile::GetTypes() {
  if (!IsOpen()) return nullptr;
  ResourceCall call(fFile);
  const bool isDone = call.Do(kHostGetTypes);
  const OwnedHandle list = call.TakeList();
  if (!isDone || !list) return nullptr;
  ByteReader reader = ReaderOf(list);
  auto types = std::make_unique<VArrayLong>(static_cast<int32_t>(reader.Left() / 4));
  for (int32_t i = 1; i <= types->GetCount(); ++i) types->FromLong(reader.S32(), i);
  return types;
}

std::unique_ptr<VArrayWord> VDesignResFile::GetIDs(ResType type) {
  if (!IsOpen()) return nullptr;
  ResourceCall call(fFile, type);
  call.Do(gStructure.IdList);
  const OwnedHandle list = call.TakeList();
  if (!list) return nullptr;
  ByteReader reader = ReaderOf(list);
  auto ids = std::make_unique<VArrayWord>(static_cast<int32_t>(reader.Left() / 2));
  for (int32_t i = 1; i <= ids->GetCount(); ++i) ids->FromWord(reader.S16(), i);
  return ids;
}

std::unique_ptr<VArrayString> VDesignResFile::GetNames(ResType type) {
  constexpr size_t kSlot = 32;
  if (!IsOpen()) return nullptr;
  ResourceCall call(fFile, type);
  call.Do(gStructure.NameList);
  const OwnedHandle list = call.TakeList();
  if (!list) return nullptr;
  ByteReader reader = ReaderOf(list);
  auto names = std::make_unique<VArrayString>();
  while (reader.Left() >= kSlot) {
    const std::string_view name = reader.Block(kSlot).PString();  // none: it passes its slot
    names->AppendObject(std::make_unique<VStr<63>>(PView(name)));
  }
  return names;
}

void VDesignResFile::GetNameOfHandle(VString& name, Handle resource) {
  if (!IsOpen()) return;
  ResourceCall call(fFile, resource);
  call.Do(gStructure.Info);
  name.FromPString(call.name);
}

void VDesignResFile::GetName(VString& name, ResType type, int16_t id) {
  if (!IsOpen()) return;
  ResourceCall call(fFile, type, id);
  call.Do(gStructure.Info);
  name.FromPString(call.name);
}

void VDesignResFile::SetName(ResType type, int16_t id, PView name) {
  if (!IsOpen()) return;
  ResourceCall call(fFile, type, id);
  call.name = PStr<kNameLength>(name);
  call.Do(gStructure.SetName);
}

char* VDesignResFile::Lock(Handle resource) {
  if (!IsOpen() || !resource) return nullptr;
  ResourceCall call(fFile, resource);
  call.flag = true;
  call.Do(kHostLockResource);
  return *resource;
}

void VDesignResFile::Unlock(Handle resource) {
  if (IsOpen()) ResourceCall(fFile, resource).Do(kHostLockResource);
}

bool VDesignResFile::SetSize(Handle resource, int32_t size) {
  const int8_t state = HGetState(resource);
  HUnlock(resource);
  gMemoryMgr.SetHandleSize(resource, size);
  HSetState(resource, state);
  return GetHandleSize(resource) >= size;
}

int32_t VDesignResFile::GetSizeOnDisk(ResType type, int16_t id) {
  if (!IsOpen()) return 0;
  ResourceCall call(fFile, type, id);
  call.Do(gStructure.Info);
  return call.result;
}

void VDesignResFile::Write(Handle resource) {
  if (IsOpen()) ResourceCall(fFile, resource).Do(kHostWriteResource);
}

OSErr VDesignResFile::Update() {
  if (!IsOpen()) return kNoResourceFile;
  ResourceCall(fFile).Do(kHostUpdateFile);
  return 0;
}

void VDesignResFile::Use() {
  if (!IsOpen()) return;
  ResourceCall call(fFile);
  call.Do(kHostUseFile);
  fSavedFiles.push_back(call.file);
}

void VDesignResFile::Restore() {
  if (fSavedFiles.empty()) return;
  ResourceCall(fSavedFiles.back()).Do(kHostUseFile);
  fSavedFiles.pop_back();
}

}  // namespace zv
