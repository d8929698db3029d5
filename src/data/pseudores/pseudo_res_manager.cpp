/*
 * Forwards calls about resources to the open file that should answer them. A call finds that file
 * through gPseudoResManager in one of four ways: the current file, a file number, a handle, or a
 * key searched for along the chain. The small helpers at the top do this and put a code in
 * PseudoResError when no file is found; the public functions then return null, 0, false or an
 * empty list. Edit locks are noted in gEditClaims, from getting a resource for editing until it is
 * unloaded. Two functions at the end save local files and free memory across all files.
 */
#include "data/pseudores/pseudo_res_manager.h"

#include <cstring>

#include "data/pseudores/edit_claims.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_local.h"
#include "platform/base/clock.h"
#include "toolbox/core/last_error.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

// GetPseudoResInfo starts its key with this id, so the caller reads it when no file is there to
// fill in the real one.
constexpr int16_t kNoInfoID = -10000;

// Leaves the error when there is no such file.
CPseudoResFile* Found(CPseudoResFile* file, OSErr error) {
  // Success leaves PseudoResError as it was, so a code from an earlier call can still stand there
  // after a file was found.
  if (!file) PseudoResError() = error;
  return file;
}
CPseudoResFile* CurrentFile(OSErr error = kNoPseudoResFile) {
  return Found(gPseudoResManager.Current(), error);
}
CPseudoResFile* FileNumbered(int16_t number) {
  return Found(gPseudoResManager.GetPseudoResFileObject(number), kNoPseudoResFile);
}
// A handle that no file holds gives kNoSuchPseudoRes, while a key that isn't found gives
// kPseudoResNotFound unless the caller of FileWith names another code.
CPseudoResFile* FileOf(Handle resource) {
  return Found(gPseudoResManager.FileOf(resource), kNoSuchPseudoRes);
}
CPseudoResFile* FileWith(PseudoResKey key, bool includeProtected = true,
                         OSErr error = kPseudoResNotFound) {
  return Found(gPseudoResManager.FileWith(key, includeProtected), error);
}

bool ChangeState(Handle resource, HandleStateChange change) {
  CPseudoResFile* file = FileOf(resource);
  return file && file->SetHandleState(resource, change);
}

// 0 means no file here, but UsePseudoResFile takes 0 for the structure's file. A saved 0 that is
// put back therefore selects the structure's file.
int16_t NumberOf(const CPseudoResFile* file) { return file ? file->Number() : int16_t{0}; }

}  // namespace

// The flag goes both to the search and to the file, so that both apply the same rule to protected
// resources.
Handle GetPseudoResource(ResType type, int16_t id, bool includeProtected) {
  CPseudoResFile* file = FileWith({type, id}, includeProtected);
  return file ? file->GetResource({type, id}, includeProtected) : nullptr;
}

Handle Get1PseudoResource(ResType type, int16_t id) {
  CPseudoResFile* file = CurrentFile();
  return file ? file->GetResource({type, id}) : nullptr;
}

Handle Get1IndPseudoResource(ResType type, int32_t n) {
  CPseudoResFile* file = CurrentFile();
  return file ? file->GetIndResource(type, n) : nullptr;
}

Handle PeekPseudoResource(ResType type, int16_t id) {
  CPseudoResFile* file = FileWith({type, id});
  return file ? file->Peek({type, id}) : nullptr;
}

bool LoadPseudoResource(Handle resource) {
  CPseudoResFile* file = FileOf(resource);
  return file && file->Load(resource);
}

std::vector<IndexedPseudoResource> GetAllIndPseudoResources(ResType type, int32_t count) {
  CPseudoResFile* file = CurrentFile();
  return file ? file->GetAllIndResources(type, count) : std::vector<IndexedPseudoResource>();
}

// The flag is cleared first, so it has a defined value even when no file has the resource.
Handle GetPseudoResourceForEdit(ResType type, int16_t id, bool& lockedByOther,
                                bool includeProtected) {
  lockedByOther = false;
  CPseudoResFile* file = FileWith({type, id}, includeProtected);
  if (!file) return nullptr;
  const Handle resource = file->GetForEdit({type, id}, lockedByOther, includeProtected);
  // A resource that another client holds is still returned, for reading, but gets no claim. The
  // claim includes the file number, so equal keys in two files are separate claims.
  if (resource && !lockedByOther) gEditClaims.Add({file->Number(), {type, id}}, EditClaims::kOpen);
  return resource;
}

// The handle is turned into a type and id once, and the loop goes on with these. Each round asks
// for the resource for editing, so success also leaves the claim that UnloadPseudoResource gives
// back. If the third try succeeds, two delays of 60 ticks have passed, about two seconds.
bool WaitForPseudoResourceLock(Handle resource) {
  constexpr int32_t kRetryTicks = 60;
  int16_t id;
  ResType type;
  bool lockedByOther = true;
  // Nothing in the loop changes isKnown: an unknown handle skips the loop, and a known one leaves
  // it by a return.
  for (bool isKnown = GetPseudoResInfo(resource, id, type); isKnown;) {
    if (!GetPseudoResourceForEdit(type, id, lockedByOther)) return false;
    if (!lockedByOther) return true;
    if (gProcesses.MustStop()) return false;
    gProcesses.Delay(gProcesses.Current(), kRetryTicks);
    gProcesses.Yield();
  }
  return false;
}

int16_t GetPseudoResourceLockOwner(ResType type, int16_t id) {
  CPseudoResFile* file = FileWith({type, id});
  return file ? file->WhoLocked({type, id}) : int16_t{0};
}

// The claim was added under the file's number, so the file must be found before it can be removed.
// The result of Remove goes into PseudoResError even when it is 0, which clears an older error.
bool UnloadPseudoResource(ResType type, int16_t id) {
  const PseudoResKey key{type, id};
  const CPseudoResFile* file = Found(gPseudoResManager.FindInChain([&](const CPseudoResFile& open) {
    return open.FindEntry(key);
  }),
                                     kPseudoResNotFound);
  if (!file) return false;
  PseudoResError() = gEditClaims.Remove({file->Number(), key}, EditClaims::kOpen);
  return PseudoResError() == 0;
}

bool UnloadPseudoResourceOfHandle(Handle resource) {
  int16_t id;
  ResType type;
  // The order matters: the first call fills in the id and type that the second one uses.
  return GetPseudoResInfo(resource, id, type) && UnloadPseudoResource(type, id);
}

bool PutPseudoResource(OwnedHandle&& data, ResType type, int16_t id) {
  CPseudoResFile* file = CurrentFile();
  // std::move only passes the reference on. Without a current file AddResource is not reached, and
  // the caller still owns the data.
  return file && file->AddResource(std::move(data), {type, id});
}

// Who has the handle of an existing resource keeps it.
bool PutPseudoResource(std::string_view bytes, ResType type, int16_t id) {
  CPseudoResFile* file = CurrentFile();
  if (!file) return false;
  const auto size = static_cast<Size>(bytes.size());
  // FindEntry comes first, so that GetResource is asked only for a key that the file has. A new
  // resource goes straight to AddResource.
  const Handle existing = file->FindEntry({type, id}) ? file->GetResource({type, id}) : nullptr;
  std::string before;
  // A copy of the old bytes, to be put back if the write is refused. With 10 bytes before and 25
  // new ones, the handle grows to 25, and after a refusal shrinks to 10 and gets its old content
  // again.
  if (existing) before.assign(*existing, static_cast<size_t>(GetHandleSize(existing)));
  // When the old data can't be had or its handle can't take the new size, the bytes are stored
  // through a new handle instead.
  if (!existing || SetHandleSizeErr(existing, size) != 0)
    return file->AddResource(OwnedHandle(NewHandleOf(bytes.data(), bytes.size())), {type, id});
  // The handle is dereferenced only after the resize, because resizing may move its block.
  std::memcpy(*existing, bytes.data(), bytes.size());
  if (file->WriteResource(existing)) return true;
  // What was refused is not what others see.
  if (SetHandleSizeErr(existing, static_cast<Size>(before.size())) == 0)
    std::memcpy(*existing, before.data(), before.size());
  return false;
}

bool PutPseudoResourceNoSwap(OwnedHandle&& data, ResType type, int16_t id) {
  CPseudoResFile* file = CurrentFile();
  return file && file->AddResource(std::move(data), {type, id}, false);
}

bool PutPseudoResourceNoReplace(OwnedHandle&& data, ResType type, int16_t id) {
  CPseudoResFile* file = CurrentFile();
  if (!file) return false;
  // Cleared so that an existing resource, which returns true without a call to AddResource,
  // doesn't show an older error. In that case the data stays with the caller.
  PseudoResError() = 0;
  return file->FindEntry({type, id}) || file->AddResource(std::move(data), {type, id});
}

bool AddPseudoResourceData(std::string_view data, ResType type, int16_t id, uint32_t date) {
  CPseudoResFile* file = CurrentFile();
  return file && file->AddResourceData(data, {type, id}, date);
}

bool WritePseudoResource(Handle resource) {
  // The file is the one that holds the handle, which need not be the current one.
  CPseudoResFile* file = FileOf(resource);
  return file && file->WriteResource(resource);
}

bool RemovePseudoResource(Handle resource) {
  CPseudoResFile* file = FileOf(resource);
  return file && file->RemoveByHandle(resource);
}

bool RemovePseudoResourceById(ResType type, int16_t id, bool includeProtected) {
  CPseudoResFile* file = FileWith({type, id}, includeProtected);
  return file && file->Remove({type, id}, includeProtected);
}

bool LockPseudoResource(Handle resource) { return ChangeState(resource, HandleStateChange::kLock); }
bool UnlockPseudoResource(Handle resource) {
  return ChangeState(resource, HandleStateChange::kUnlock);
}
bool MakePseudoResourcePurgeable(Handle resource) {
  return ChangeState(resource, HandleStateChange::kMakePurgeable);
}
bool MakePseudoResourceNonPurgeable(Handle resource) {
  return ChangeState(resource, HandleStateChange::kMakeNonPurgeable);
}

OwnedHandle DetachPseudoResource(Handle resource) {
  CPseudoResFile* file = FileOf(resource);
  return file ? file->Detach(resource) : nullptr;
}

// Both outputs are set on every path: from the file when it knows the handle, otherwise from the
// starting values of the key. Callers may thus read them after a false result.
bool GetPseudoResInfo(Handle resource, int16_t& id, ResType& type) {
  PseudoResKey key{"!!!!"_4, kNoInfoID};
  CPseudoResFile* file = Found(gPseudoResManager.FileOf(resource), kPseudoResNotFound);
  const bool isKnown = file && file->GetInfo(resource, key);
  id = key.id;
  type = key.type;
  return isKnown;
}

uint32_t GetPseudoResourceHandleDate(Handle resource) {
  CPseudoResFile* file = FileOf(resource);
  return file ? file->GetHandleDate(resource) : 0;
}

uint32_t GetPseudoResourceDate(ResType type, int16_t id, bool includeProtected) {
  CPseudoResFile* file = FileWith({type, id}, includeProtected, kNoSuchPseudoRes);
  return file ? file->GetDate({type, id}, includeProtected) : 0;
}

int32_t GetPseudoResourceSize(ResType type, int16_t id) {
  // Asked first so that a missing current file is reported as kNoPseudoResFile, and not as a
  // resource that wasn't found.
  if (!CurrentFile()) return 0;
  CPseudoResFile* file = FileWith({type, id});
  // A negative size from the file becomes 0.
  return file ? std::max(file->GetSize({type, id}), 0) : 0;
}

// The files are asked for a name, not for the resource. One that has the resource but no name for
// it is passed over, and an older file may supply the name. Finding none sets no error here.
PStr<31> GetPseudoResourceName(ResType type, int16_t id) {
  PStr<31> name;
  gPseudoResManager.FindFromCurrent([&](CPseudoResFile& file) {
    name = file.GetName({type, id});
    return !name.IsEmpty();
  });
  return name;
}

bool SetPseudoResourceName(ResType type, int16_t id, PView name) {
  CPseudoResFile* file = FileWith({type, id});
  return file && file->SetName({type, id}, name);
}

int16_t GetPseudoResIDByName(ResType type, PView name) {
  int16_t id = 0;
  gPseudoResManager.FindFromCurrent([&](CPseudoResFile& file) {
    id = file.GetIDByName(type, name);
    // An id of 0 counts as no match, so the search goes on to the next file.
    return id != 0;
  });
  return id;
}

std::vector<PStr<31>> GetPseudoResourceNames(ResType type) {
  CPseudoResFile* file = CurrentFile();
  return file ? file->GetNames(type) : std::vector<PStr<31>>();
}

std::vector<int16_t> GetPseudoResourceIDs(ResType type) {
  const CPseudoResFile* file = CurrentFile();
  return file ? file->GetIDs(type) : std::vector<int16_t>();
}

std::vector<ResType> GetPseudoResourceTypes() {
  const CPseudoResFile* file = CurrentFile();
  return file ? file->GetTypes() : std::vector<ResType>();
}

int32_t CountPseudoResourceTypes() {
  const CPseudoResFile* file = CurrentFile();
  return file ? file->CountTypes() : 0;
}

ResType GetIndPseudoResourceType(int32_t n) {
  const CPseudoResFile* file = CurrentFile();
  return file ? file->GetIndType(n) : "????"_4;
}

int32_t CountPseudoResources(ResType type, bool includeProtected) {
  // Without a current file this and UniquePseudoResID report kNoSuchPseudoRes, where the other
  // listing calls report kNoPseudoResFile.
  CPseudoResFile* file = CurrentFile(kNoSuchPseudoRes);
  return file ? file->Count(type, includeProtected) : 0;
}

int16_t UniquePseudoResID(ResType type) {
  CPseudoResFile* file = CurrentFile(kNoSuchPseudoRes);
  return file ? file->UniqueID(type) : int16_t{0};
}

int16_t CurPseudoResFile() { return NumberOf(CurrentFile()); }

// An unknown number leaves the current file as it was and sets the error. Success clears the
// error, and as StPseudoResFile switches back through here, an error from inside its scope must be
// read before that scope ends.
void UsePseudoResFile(int16_t file) {
  const CPseudoResFile* used = file == 0 ? gPseudoResManager.StructureFile() : FileNumbered(file);
  if (!used) return;
  gPseudoResManager.Use(*used);
  PseudoResError() = 0;
}

int16_t StructurePseudoResFile() { return NumberOf(gPseudoResManager.StructureFile()); }

int16_t FindPseudoResFileOfHandle(Handle resource) { return NumberOf(FileOf(resource)); }

int16_t FindPseudoResFileOfResource(ResType type, int16_t id) {
  return NumberOf(FileWith({type, id}, true, kNoSuchPseudoRes));
}

int16_t CreatePseudoResFileFromSpec(const FSSpec& spec, OSType creator, OSType type) {
  auto file = std::make_unique<CPseudoResFile>(spec, false);
  // The file joins the chain only once Create has succeeded; otherwise the unique_ptr frees it.
  // The number comes from what Link returns, since the pointer has been moved from.
  return file->Create(creator, type) ? gPseudoResManager.Link(std::move(file)).Number()
                                     : int16_t{0};
}

int16_t OpenPseudoResFileByPath(PView path) {
  FSSpec spec;
  if (VFile(path).GetFSSpec(spec) != 0) return -1;
  auto file = std::make_unique<CPseudoResFile>(spec, false);
  return file->Open(true) ? gPseudoResManager.Link(std::move(file)).Number() : int16_t{0};
}

bool IsLocalPseudoResFile(int16_t file) {
  const CPseudoResFile* asked = FileNumbered(file);
  return asked && asked->IsLocal();
}

bool IsPseudoResFileNative(int16_t file) {
  const CPseudoResFile* asked = FileNumbered(file);
  return asked && asked->IsNative();
}

bool UpdatePseudoResFile(int16_t file) {
  CPseudoResFile* updated = FileNumbered(file);
  return updated && updated->Update();
}

bool ClosePseudoResFile(int16_t file, bool update) {
  CPseudoResFile* closed = FileNumbered(file);
  if (closed) gPseudoResManager.Close(*closed, update);
  // True says that the number belonged to an open file. How the update went is not part of it.
  return closed != nullptr;
}

void FlushLocalPseudoResFiles() {
  // Cleared before the writing, so that a change which sets it meanwhile is kept for the next
  // round.
  gLocalPseudoResChanged = false;
  gPseudoResManager.FindAmongAll([](CPseudoResFile& file) {
    // The volume is flushed only for a file whose update succeeded. Returning false below makes
    // the search go on through all files.
    if (file.IsOpen() && file.IsLocal() && file.Update()) FlushVolumeAsync(file.Spec().vRefNum);
    return false;
  });
}

void FlushLocalPseudoResFilesIfDue() {
  constexpr uint32_t kFlushTicks = 600;
  static uint32_t lastFlush = 0;
  // The unsigned difference stays right when the tick counter wraps. With lastFlush at 1000, a
  // call at 1599 returns and one at 1600 writes.
  if (!gLocalPseudoResChanged || TickCount() - lastFlush < kFlushTicks) return;
  // Taken before the writing, so the interval runs from the start of one flush to the start of the
  // next.
  lastFlush = TickCount();
  FlushLocalPseudoResFiles();
}

int32_t PurgePseudoResourcesForMemory(int32_t wanted) {
  int32_t freed = 0;
  // The limit on uses rises with each pass. An entry counts its uses in one byte, so 32000 is
  // above any count.
  for (const int32_t mostUses : {1, 2, 32000}) {
    if (freed / 4 >= wanted) break;
    gPseudoResManager.FindAmongAll([&](CPseudoResFile& file) {
      // Each file is asked for what is still lacking: with 5000 wanted and 3000 freed by the first
      // file, the second is asked for 2000. The pass ends once more than the wanted amount is
      // freed.
      freed += file.PurgePseudoResFile(wanted - freed, mostUses);
      return freed > wanted;
    });
  }
  return freed;
}

}  // namespace zv
