/*
 * Gives one set of calls for resources, whether they lie in a local file or on a server. A map in
 * memory lists the entries, and the store, made by Open, Create or OpenOnServer, fetches and
 * writes their data. Most calls look an entry up, let the store do the work and leave the outcome
 * in PseudoResError through Finish. As the store works on the same map, keys are passed on and
 * entries looked up anew after a call to it. Close writes what is pending, then drops the store
 * and the map together.
 */
#include "data/pseudores/pseudo_res_file.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_custom.h"
#include "data/pseudores/pseudo_res_local.h"
#include "data/pseudores/pseudo_res_server.h"
#include "data/pseudores/written_resources.h"
#include "platform/base/clock.h"
#include "platform/base/text_memory.h"
#include "platform/files/forks.h"
#include "resources/data/records.h"
#include "toolbox/core/fork_access.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr ResType kNoType = "????"_4, kNoInfoType = "!!!!"_4;
constexpr int16_t kNoInfoID = -10000;
constexpr ResType kOldestSignature = "DDUU"_4;

// Sets the error of the running process even on success, so an earlier code is gone after each
// call.
bool Finish(OSErr error) {
  PseudoResError() = error;
  return error == 0;
}

PseudoResListing ListingOf(const PseudoResEntry& entry) {
  // The stored length counts 8 bytes more than the data: 108 is listed as 100, and 0 stays 0
  // instead of becoming -8.
  return {entry.key, std::max(entry.length - 8, 0), entry.offset, entry.date};
}

}  // namespace

uint32_t PseudoResNow() {
  uint32_t seconds;
  GetDateTime(&seconds);
  // Takes the offset to the server's clock off, so that dates set here can be compared with dates
  // from there.
  return seconds - static_cast<uint32_t>(gServerClockOffset);
}

CPseudoResFile::CPseudoResFile(const FSSpec& spec, bool isReadOnly)
    : fSpec(spec), fNumber(gPseudoResManager.NextPseudoResFileNumber()), fIsReadOnly(isReadOnly) {
  // The number was chosen among registered files only. From here on it is taken, and the file can
  // be found by it.
  gPseudoResManager.RegisterPseudoResFile(this);
}

CPseudoResFile::~CPseudoResFile() { gPseudoResManager.UnregisterPseudoResFile(this); }

// A file without a store counts as local too, so this doesn't promise that Local() has something
// to give.
bool CPseudoResFile::IsLocal() const { return !fStore || fStore->IsLocal(); }

bool CPseudoResFile::IsNative() const {
  return !Local() || Local()->Blocks().Order() == std::endian::big;
}

LocalPseudoResStore* CPseudoResFile::Local() const {
  return fStore && fStore->IsLocal() ? static_cast<LocalPseudoResStore*>(fStore.get()) : nullptr;
}

ServerPseudoResStore* CPseudoResFile::Server() const {
  return fStore && !fStore->IsLocal() ? static_cast<ServerPseudoResStore*>(fStore.get()) : nullptr;
}

void CPseudoResFile::SetCustomFile(std::unique_ptr<CPseudoCustResFile> file) {
  fCustomFile = std::move(file);
}

bool CPseudoResFile::Open(bool allowInUse) {
  const OSErr error = OpenLocal(allowInUse);
  if (error != 0) {
    // OpenLocal sets the store before it reads the map and checks the areas, so a late failure
    // would otherwise leave a file that is half open.
    fStore.reset();
    fMap.Clear();
  }
  return Finish(error);
}

OSErr CPseudoResFile::OpenLocal(bool allowInUse) {
  // A fork that can't be touched is opened for reading only, instead of failing here.
  const bool mayWrite = !fIsReadOnly && !TouchFileFork(fSpec, false);
  int16_t fork = 0;
  if (const OSErr error = FSpOpenDF(fSpec, mayWrite ? kPermReadWrite : kPermRead, &fork);
      error != 0)
    return error;
  // From here the blocks own the fork and close it on each early return.
  auto blocks = std::make_unique<PseudoResBlocks>(fork);
  OSErr error = blocks->Open();
  // The mark is set only if nobody had set it before, so that of an unfinished writer isn't taken
  // over as our own.
  const bool isMarked =
      error == 0 && !fIsReadOnly && !blocks->WasInUse() && blocks->MarkInUse(true) == 0;
  if (error != 0 || (blocks->WasInUse() && !allowInUse))
    return blocks->Signature() == kOldestSignature ? kPseudoResFileInUse : kNotAPseudoResFile;

  auto store = std::make_unique<LocalPseudoResStore>(fMap, std::move(blocks));
  error = store->ReadMap();
  fStore = std::move(store);
  if (error != 0) return error;
  // The question needs the store in place, because MayGoOnUnmarked reads a resource of this very
  // file.
  if (!isMarked && !fIsReadOnly && !Local()->Blocks().WasInUse() && !MayGoOnUnmarked())
    return kErrCancelled;
  // A file whose resources share blocks or lie in free ones is refused, since allocating in it
  // could overwrite data that is still in use.
  return CheckAllocation() ? OSErr{0} : OSErr{kNotAPseudoResFile};
}

// Some files want to be the only copy in use, which can't be seen to without a mark.
bool CPseudoResFile::MayGoOnUnmarked() {
  const Handle settings = GetResource({"RWDB"_4, -2});
  // Only a first byte of 0 leads to the question. A missing or empty resource lets the file open
  // without a mark.
  if (!settings || GetHandleSize(settings) == 0 || **settings != 0) return true;
  return AlertFormat(nullptr, kAskOpenUnmarkedText);
}

bool CPseudoResFile::Create(OSType creator, OSType fileType) {
  const OSErr error = CreateFileFromSpec(fSpec, creator, fileType);
  // An existing file is opened instead, even if it is marked as in use. If that fails, the caller
  // gets kErrExists and not the error of the opening.
  if (error == kErrExists) return Open(true) || Finish(kErrExists);
  int16_t fork = 0;
  if (error != 0 || FSpOpenDF(fSpec, kPermReadWrite, &fork) != 0)
    return Finish(error != 0 ? error : OSErr{kErrAccessDenied});
  auto blocks = std::make_unique<PseudoResBlocks>(fork);
  OSErr createError = blocks->Create();
  if (createError == 0) createError = blocks->MarkInUse(true);
  // The store is set only when the header and the mark are written; otherwise the blocks go out of
  // scope and close the fork.
  if (createError == 0) fStore = std::make_unique<LocalPseudoResStore>(fMap, std::move(blocks));
  return Finish(createError);
}

bool CPseudoResFile::OpenOnServer(int32_t serverReference) {
  auto store = std::make_unique<ServerPseudoResStore>(fMap, serverReference);
  // The new store becomes the file's only after the map has arrived, so a failed request leaves
  // fStore and the reference as they were.
  if (!Finish(store->LoadServerMap())) return false;
  store->OpenCache(fSpec, GetFileType());
  fServerReference = serverReference;
  fStore = std::move(store);
  return Finish(0);
}

void CPseudoResFile::Close(bool update) {
  // The custom file is always written, whatever the caller wants for this one.
  if (fCustomFile) fCustomFile->Close(true);
  fCustomFile.reset();
  if (Server()) Server()->CloseCache(update);
  if (Local()) {
    // Must come before the store is closed. A failure is not reported, as the file is given up in
    // any case.
    if (update) std::ignore = Update();
    if (!fIsReadOnly) std::ignore = Local()->Close();
  }
  fStore.reset();
  fMap.Clear();
}

// What every use of a resource notes. Null: it can't be had, and the error says why.
Handle CPseudoResFile::Use(PseudoResKey key) {
  const OSErr error = fStore->Load(key);
  // Looked up only after loading, which may have changed the map. A load without an error that
  // still brought no data counts as not found.
  PseudoResEntry* entry = fMap.Find(key);
  if (!Finish(error == 0 && !(entry && entry->Data()) ? OSErr{kPseudoResNotFound} : error))
    return nullptr;
  ++entry->uses;
  // The handle must stay in memory while the caller works with it, so it stops being purgeable
  // here. The former state is kept for ApplyToResource and WasPurgeable.
  entry->Set(kPseudoResWasPurgeable, entry->Is(kPseudoResPurgeable));
  entry->Set(kPseudoResPurgeable, false);
  return entry->Data();
}

Handle CPseudoResFile::GetResource(PseudoResKey key, bool includeProtected) {
  if (!IsOpen()) return nullptr;
  KeepPseudoResFresh();
  // The search comes after the refresh, so that it sees what the refresh brought or took away.
  if (FindEntry(key, includeProtected)) return Use(key);
  Finish(kPseudoResNotFound);
  return nullptr;
}

Handle CPseudoResFile::GetIndResource(ResType type, int32_t n) {
  if (!IsOpen()) return nullptr;
  KeepPseudoResFresh();
  if (const PseudoResEntry* entry = fMap.At(type, n)) return Use(entry->key);
  Finish(kPseudoResNotFound);
  return nullptr;
}

std::vector<IndexedPseudoResource> CPseudoResFile::GetAllIndResources(ResType type, int32_t count) {
  if (!IsOpen()) return {};
  KeepPseudoResFresh();
  OSErr error = 0;
  if (Server()) {
    // The server is asked for all of them together, instead of once for each resource.
    auto resources = Server()->LoadSeveral(type, count, error);
    Finish(error);
    return resources;
  }
  std::vector<IndexedPseudoResource> resources;
  for (int32_t n = 1; n <= count && fMap.At(type, n); ++n) {
    const PseudoResKey key = fMap.At(type, n)->key;
    // A resource that can't be loaded still gets its place in the list, with a null handle. The
    // error is set to 0 afterwards, so callers must test each handle.
    resources.push_back({Use(key), key.id, GetName(key)});
  }
  Finish(0);
  return resources;
}

void CPseudoResFile::LoadTogether(bool (*isWanted)(const PseudoResMap::TypeList&),
                                  std::vector<ServerRequest> others) {
  if (Server()) Server()->LoadTogether(isWanted, std::move(others));
}

bool CPseudoResFile::ApplyToResource(PseudoResKey key, bool includeProtected,
                                     const CPseudoResFunctor& functor) {
  if (!GetResource(key, includeProtected)) return false;
  functor(*fMap.Find(key));
  // The functor may have removed the resource, so the entry is looked up again. If it is still
  // there it becomes purgeable again, provided it was before.
  if (PseudoResEntry* entry = fMap.Find(key))
    entry->Set(kPseudoResPurgeable, entry->Is(kPseudoResWasPurgeable));
  return true;
}

Handle CPseudoResFile::Peek(PseudoResKey key) {
  if (!IsOpen()) return nullptr;
  const PseudoResEntry* entry = fMap.Find(key);
  // Nothing is loaded and no use is counted. Null with error 0 means that the resource exists but
  // its data is not in memory.
  Finish(entry ? OSErr{0} : OSErr{kPseudoResNotFound});
  return entry ? entry->Data() : nullptr;
}

bool CPseudoResFile::Load(Handle resource) {
  if (!IsOpen()) return false;
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  if (!entry) return Finish(kNoSuchPseudoRes);
  if (IsLocal()) return Finish(0);
  // Copied first, because the refresh may change the map and with it the entry.
  const PseudoResKey key = entry->key;
  KeepPseudoResFresh();
  return Finish(fStore->Load(key));
}

OwnedHandle CPseudoResFile::ReadCopy(PseudoResKey key, uint32_t& date) {
  date = 0;
  if (!Local()) return nullptr;
  // Stands if there is no such entry. The copy belongs to the caller, and no use is counted in the
  // map.
  OSErr error = kPseudoResNotFound;
  OwnedHandle copy;
  if (const PseudoResEntry* entry = fMap.Find(key)) {
    date = entry->date;
    copy = Local()->ReadCopy(*entry, error);
  }
  Finish(error);
  return copy;
}

Handle CPseudoResFile::GetForEdit(PseudoResKey key, bool& lockedByOther, bool includeProtected) {
  lockedByOther = false;
  if (!IsOpen()) return nullptr;
  if (!FindEntry(key, includeProtected)) {
    Finish(kPseudoResNotFound);
    return nullptr;
  }
  // Success here doesn't mean that the lock is ours: the handle can be given for reading while
  // lockedByOther is true. Callers must look at both.
  if (Server() && !Finish(Server()->LoadForEdit(key, lockedByOther))) return nullptr;
  return Use(key);
}

int16_t CPseudoResFile::WhoLocked(PseudoResKey key) {
  if (!IsOpen()) return 0;
  OSErr error = fMap.Find(key) ? OSErr{0} : OSErr{kPseudoResNotFound};
  // In a local file nobody holds locks, so the answer there is 0.
  const int16_t owner = Server() && error == 0 ? Server()->WhoLocked(key, error) : int16_t{0};
  Finish(error);
  return owner;
}

bool CPseudoResFile::Unload(PseudoResKey key) {
  if (!IsOpen()) return false;
  if (!fMap.Find(key)) return Finish(kPseudoResNotFound);
  return Finish(Server() ? Server()->GiveLockBack(key) : OSErr{0});
}

void CPseudoResFile::NoteChange(PseudoResEntry& entry, ResourceChange change) {
  entry.date = PseudoResNow();
  NotifyResourceListeners(entry.key.type, entry.key.id, change);
}

bool CPseudoResFile::AddResource(OwnedHandle&& data, PseudoResKey key, bool isOurs) {
  if (!IsOpen()) return false;
  // A null handle is taken as a failed allocation by the caller; an empty resource needs a handle
  // of size 0.
  if (!data) return Finish(kMemoryFull);
  if (!Finish(fStore->Add(key, data, isOurs))) return false;
  if (PseudoResEntry* entry = fMap.Find(key)) NoteChange(*entry, kResourceAdded);
  return true;
}

bool CPseudoResFile::AddResourceData(std::string_view data, PseudoResKey key, uint32_t date) {
  if (!IsOpen()) return false;
  if (!Local()) return Finish(kNoPseudoResFile);
  // A date of 0 stands for now. Unlike AddResource, this doesn't tell the listeners.
  return Finish(Local()->AddData(key, data, date != 0 ? date : PseudoResNow()));
}

bool CPseudoResFile::WriteResource(Handle resource) {
  if (!IsOpen()) return false;
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  if (!entry) return Finish(kNoSuchPseudoRes);
  // The key outlives the entry, which is looked up again after the write before it gets its new
  // date.
  const PseudoResKey key = entry->key;
  if (!Finish(fStore->Write(key))) return false;
  RecordWrittenResource(key);
  if (PseudoResEntry* written = fMap.Find(key)) NoteChange(*written, kResourceWritten);
  return true;
}

bool CPseudoResFile::RemoveByHandle(Handle resource) {
  if (!IsOpen()) return false;
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  return entry ? Remove(entry->key) : Finish(kNoSuchPseudoRes);
}

bool CPseudoResFile::Remove(PseudoResKey key, bool includeProtected) {
  if (!IsOpen()) return false;
  if (!FindEntry(key, includeProtected)) return Finish(kNoSuchPseudoRes);
  if (!Finish(fStore->Remove(key))) return false;
  NotifyResourceListeners(key.type, key.id, kResourceRemoved);
  return true;
}

bool CPseudoResFile::RemoveAllOfType(ResType type) {
  if (!IsOpen()) return false;
  Finish(0);
  while (const PseudoResMap::TypeList* list = fMap.FindType(type)) {
    // Goes from the last entry to the first. The loop needs the type to leave the map with its
    // last entry, as back() has no meaning on an empty list. A failure ends it with the rest still
    // there.
    if (!Remove(list->entries.back()->key)) return false;
  }
  return true;
}

bool CPseudoResFile::Forget(PseudoResKey key) {
  if (!Local()) return false;
  if (!fMap.Find(key)) return Finish(kPseudoResNotFound);
  Local()->Forget(key);
  return Finish(0);
}

bool CPseudoResFile::SetHandleState(Handle resource, HandleStateChange change) {
  if (!IsOpen()) return false;
  PseudoResEntry* entry = fMap.FindHandle(resource);
  if (!entry) return Finish(kNoSuchPseudoRes);
  const auto protect = [&](bool isProtected, bool isVariant) {
    entry->Set(kPseudoResProtected, isProtected);
    entry->Set(kPseudoResKeyVariant, isVariant);
    // Protection is part of what a local file stores, so it is written at once. Locking and
    // purging concern only the memory and are not.
    return Local() ? Local()->Write(entry->key) : OSErr{0};
  };
  OSErr error = 0;
  switch (change) {
    case HandleStateChange::kLock:
    case HandleStateChange::kUnlock:
      entry->Set(kPseudoResLocked, change == HandleStateChange::kLock);
      (change == HandleStateChange::kLock ? HLock : HUnlock)(resource);
      break;
    case HandleStateChange::kMakePurgeable: entry->Set(kPseudoResPurgeable); break;
    case HandleStateChange::kMakeNonPurgeable: entry->Set(kPseudoResPurgeable, false); break;
    case HandleStateChange::kProtectVariant: error = protect(true, true); break;
    case HandleStateChange::kProtect: error = protect(true, false); break;
    case HandleStateChange::kUnprotect: error = protect(false, false); break;
  }
  return Finish(error);
}

OwnedHandle CPseudoResFile::Detach(Handle resource) {
  if (!IsOpen()) return nullptr;
  PseudoResEntry* entry = fMap.FindHandle(resource);
  if (!entry) {
    Finish(kNoSuchPseudoRes);
    return nullptr;
  }
  // What the file has not got yet would be lost.
  if (Local() && !Finish(Local()->WriteChangedData())) return nullptr;
  HUnlock(resource);
  // The entry stays in the map without data, so the flags that described the handle must go. The
  // handle itself then belongs to the caller.
  entry->Set(kPseudoResLocked | kPseudoResPurgeable | kPseudoResChanged, false);
  Finish(0);
  return fMap.TakeData(*entry);
}

bool CPseudoResFile::WasPurgeable(Handle resource) const {
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  return entry && entry->Is(kPseudoResWasPurgeable);
}

PseudoResEntry* CPseudoResFile::FindEntry(PseudoResKey key, bool includeProtected) const {
  PseudoResEntry* entry = fMap.Find(key);
  // A protected entry looks like a missing one to callers that leave protected resources out.
  return entry && (includeProtected || !entry->Is(kPseudoResProtected)) ? entry : nullptr;
}

bool CPseudoResFile::GetInfo(Handle resource, PseudoResKey& key) {
  // Set first, so that the caller never goes on with an old key when the call fails.
  key = {kNoInfoType, kNoInfoID};
  if (!IsOpen()) return false;
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  if (!entry) return Finish(kPseudoResNotFound);
  key = entry->key;
  return Finish(0);
}

uint32_t CPseudoResFile::GetHandleDate(Handle resource) {
  if (!IsOpen()) return 0;
  const PseudoResEntry* entry = fMap.FindHandle(resource);
  Finish(entry ? OSErr{0} : OSErr{kPseudoResNotFound});
  return entry ? entry->date : 0;
}

uint32_t CPseudoResFile::GetDate(PseudoResKey key, bool includeProtected) {
  if (!IsOpen()) return 0;
  const PseudoResEntry* entry = FindEntry(key, includeProtected);
  Finish(entry ? OSErr{0} : OSErr{kPseudoResNotFound});
  return entry ? entry->date : 0;
}

int32_t CPseudoResFile::GetSize(PseudoResKey key) {
  if (!IsOpen()) return -1;
  const PseudoResEntry* entry = fMap.Find(key);
  // A local file knows the size from its map, without loading: a length of 108 means 100 bytes of
  // data.
  if (entry && Local() && entry->length > 0) {
    Finish(0);
    return entry->length - 8;
  }
  // Only the data itself tells how much there is on the server.
  if (!Finish(entry ? fStore->Load(key) : OSErr{kPseudoResNotFound})) return -1;
  entry = fMap.Find(key);
  return entry && entry->Data() ? GetHandleSize(entry->Data()) : -1;
}

PStr<31> CPseudoResFile::GetName(PseudoResKey key) {
  // The names are a resource of the file themselves, so asking for one may load them and replaces
  // PseudoResError. Without them each name is empty.
  const Handle names = GetResource(kPseudoResNames);
  return names ? PseudoResNames(BytesOfHandle(names)).Name(key) : PStr<31>();
}

bool CPseudoResFile::SetName(PseudoResKey key, PView name) {
  return IsOpen() && Finish(fStore->SetName(key, name));
}

int16_t CPseudoResFile::GetIDByName(ResType type, PView name) {
  if (!IsOpen()) return 0;
  const int16_t id = fStore->GetIDByName(type, name);
  // 0 can't be told apart from a real id here, so it stands for not found.
  Finish(id != 0 ? OSErr{0} : OSErr{kPseudoResNotFound});
  return id;
}

bool CPseudoResFile::GetIndAttributes(ResType type, int32_t n, uint16_t& attributes, int16_t& id) {
  attributes = 0;
  if (!IsOpen()) return false;
  const PseudoResEntry* entry = fMap.At(type, n);
  if (!entry) return Finish(-1);
  attributes = entry->attributes | entry->uses;
  id = entry->key.id;
  return Finish(0);
}

int16_t CPseudoResFile::UniqueID(ResType type) {
  if (!IsOpen()) return 1;
  const int16_t id = fStore->UniqueID(type);
  Finish(id != 0 ? OSErr{0} : OSErr{-1});
  return id;
}

std::vector<PStr<31>> CPseudoResFile::GetNames(ResType type) {
  const Handle stored = GetResource(kPseudoResNames);
  const PseudoResNames names(stored ? BytesOfHandle(stored) : std::string_view());
  std::vector<PStr<31>> list;
  for (const int16_t id : GetIDs(type)) list.push_back(names.Name({type, id}));
  return list;
}

std::vector<int16_t> CPseudoResFile::GetIDs(ResType type) const {
  std::vector<int16_t> ids;
  if (const PseudoResMap::TypeList* list = fMap.FindType(type))
    for (const auto& entry : list->entries) ids.push_back(entry->key.id);
  return ids;
}

std::vector<ResType> CPseudoResFile::GetTypes() const {
  std::vector<ResType> types;
  for (const PseudoResMap::TypeList& list : fMap.Types()) types.push_back(list.type);
  return types;
}

ResType CPseudoResFile::GetIndType(int32_t n) const {
  // Types are counted from 1: n = 1 gives the first, and 0 or anything above CountTypes() gives
  // kNoType.
  return n >= 1 && n <= CountTypes() ? fMap.Types()[n - 1].type : kNoType;
}

int32_t CPseudoResFile::Count(ResType type, bool includeProtected) {
  if (!IsOpen()) return 0;
  const PseudoResMap::TypeList* list = fMap.FindType(type);
  Finish(list ? OSErr{0} : OSErr{kPseudoResNotFound});
  if (!list) return 0;
  return static_cast<int32_t>(std::ranges::count_if(list->entries, [&](const auto& entry) {
    return includeProtected || !entry->Is(kPseudoResProtected);
  }));
}

std::vector<PseudoResListing> CPseudoResFile::ListResources() const {
  std::vector<PseudoResListing> listings;
  for (const PseudoResMap::TypeList& list : fMap.Types())
    for (const auto& entry : list.entries) listings.push_back(ListingOf(*entry));
  return listings;
}

std::vector<PseudoResListing> CPseudoResFile::FindDuplicates(const PseudoResProgress& progress) {
  std::vector<PseudoResListing> duplicates;
  int32_t step = 0;
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    // Stopping early still answers the duplicates found so far.
    if (progress && !progress(++step, CountTypes())) break;
    std::map<int16_t, const PseudoResEntry*> seen;
    for (const auto& entry : list.entries) {
      const auto [earlier, isNew] = seen.emplace(entry->key.id, entry.get());
      if (isNew) continue;
      PseudoResListing duplicate = ListingOf(*earlier->second);
      // A listing has the place and date of the earlier entry but the size of the later one.
      duplicate.size = ListingOf(*entry).size;
      duplicates.push_back(duplicate);
      // The next one is compared with this entry, so three entries of one id give two listings:
      // the first with the size of the second, and the second with the size of the third.
      earlier->second = entry.get();
    }
  }
  return duplicates;
}

bool CPseudoResFile::CheckAllocation(const PseudoResProgress& progress) {
  if (!Local()) return true;
  // One check serves all types, since it finds shared blocks only among the areas it has been
  // shown.
  PseudoResBlocks::AreaCheck areas(Local()->Blocks());
  int32_t total = 0, step = 0;
  for (const PseudoResMap::TypeList& list : fMap.Types())
    total += static_cast<int32_t>(list.entries.size());
  const auto goesOn = [&](int32_t done) { return !progress || progress(done, total); };
  if (!goesOn(0)) return Finish(kErrCancelled);
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    if (!goesOn(++step)) return Finish(kErrCancelled);
    for (const auto& entry : list.entries)
      if (!areas.ClearCheckBlocks(entry->offset, entry->length))
        return Finish(kPseudoResBlocksLost);
  }
  // Reports the end. The answer no longer matters, as all the work is done.
  goesOn(total);
  return Finish(0);
}

bool CPseudoResFile::Update() {
  if (!IsOpen()) return false;
  return Finish(Local() ? Local()->Update() : OSErr{0});
}

void CPseudoResFile::ServerChanged(PseudoResKey key, int16_t kind) {
  if (!Server()) return;
  // The store learns of the change first, so that listeners who ask for the resource don't get the
  // old state.
  Server()->TakeNotice(key, kind);
  NotifyResourceListeners(key.type, key.id, kind);
}

int32_t CPseudoResFile::PurgePseudoResFile(int32_t wanted, int32_t mostUses) {
  int32_t freed = 0;
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    for (const auto& entry : list.entries) {
      // Stops only above the wanted amount: with 1000 wanted, entries of 600 and 400 bytes are not
      // enough, and a third one goes too.
      if (freed > wanted) return freed;
      // Kept are handles that are in use, the one that the memory manager is working on, and local
      // changes that are not in the file yet. Purging those would lose data or pull a handle from
      // under its user.
      const bool isNeeded = !entry->Is(kPseudoResPurgeable) || entry->Data() == GZSaveHnd() ||
                            (IsLocal() && entry->Is(kPseudoResChanged));
      // With mostUses at 0 only resources that nobody has asked for yet may go; a higher limit
      // gives up more.
      if (!entry->Data() || isNeeded || entry->uses > mostUses) continue;
      freed += GetHandleSize(entry->Data());
      fMap.SetData(*entry, nullptr);
    }
  }
  return freed;
}

}  // namespace zv
