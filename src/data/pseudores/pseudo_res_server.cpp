/*
 * Keeps a map of the resources that lie on the server, and brings in their data when it is wanted.
 * Load looks in memory, then in a local cache file, and last asks the server through Fetch; Take
 * then checks the reply and puts it into the cache and the map. Changes are sent first and enter
 * the map once the server has accepted them. Notices from the server mark entries as changed,
 * which makes the next Load fetch them again. The map must be loaded before the cache is opened,
 * because their dates are compared.
 */
#include "data/pseudores/pseudo_res_server.h"

#include <algorithm>
#include <cstring>
#include <tuple>

#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_names.h"
#include "net/link/keep_alive.h"
#include "net/link/request_link.h"
#include "net/link/server_download.h"
#include "net/protocol/resource_order.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "platform/base/clock.h"
#include "platform/base/text_memory.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"
#include "zvnet.h"

namespace zv {
namespace {

// The reply error for a resource that another client is editing. Fetch doesn't treat it as a
// failure, since the data can come with it.
constexpr int16_t kHeldElsewhere = -4444;
constexpr int32_t kPieceSize = 10240;

constexpr PseudoResKey kCacheVersion{"pvsr"_4, 0};
// A cache with a version in this range is kept; any other is deleted and made anew with kVersion.
constexpr int32_t kOldestVersion = 2053, kVersion = 2055;

// Most requests name a resource in this way; some mean an index or a count by the id.
struct ResourceBody {
  be32 file;
  beu32 type;
  be16 id;
  // Set by LoadSeveral alone. Send leaves both bytes out, as its data follows right after the id.
  uint8_t wantsIDs = 0, wantsNames = 0;

  ResourceBody(int32_t inFile, PseudoResKey key) : file(inFile), type(key.type), id(key.id) {}
};
static_assert(sizeof(ResourceBody) == 12);

// Sent whole, so the name takes its full 32 bytes however short it is: 4 + 2 + 32 = 38.
struct NameBody {
  beu32 type;
  be16 id;
  PStr<31> name;

  NameBody(PseudoResKey key, PView ofName) : type(key.type), id(key.id), name(ofName) {}
};
static_assert(sizeof(NameBody) == 38);

// Passwords and keys must not lie about on disk.
bool MayBeCached(ResType type) { return type != kUsersType && type != "PKEY"_4; }

// Resources on their way from the server. Who wants one of them too waits until it is there, unless
// he asks for it himself: when the server is lost, that is told in the middle of a request.
class Fetches final : public ProcessClaim {
 public:
  struct Fetch {
    int32_t file;
    PseudoResKey key;
    ProcessNumber process;
  };

  bool IsRunning(int32_t file, PseudoResKey key, ProcessNumber otherThan) const {
    return std::ranges::any_of(fRunning, [&](const Fetch& fetch) {
      return fetch.file == file && fetch.key == key && fetch.process != otherThan;
    });
  }
  // False: the process has been asked to stop.
  bool WaitFor(int32_t file, PseudoResKey key) const {
    const ProcessNumber process = gProcesses.Current();
    // With nothing on its way this returns true at once, without yielding.
    return fRunning.empty() || WaitYielding([=, this] { return !IsRunning(file, key, process); });
  }
  // A process counts as a holder from its first row until End finds no row of it left.
  void Begin(const Fetch& fetch) {
    fRunning.push_back(fetch);
    NoteHeldBy(fetch.process);
  }
  void End(int32_t file, PseudoResKey key) {
    std::erase_if(fRunning,
                  [&](const Fetch& fetch) { return fetch.file == file && fetch.key == key; });
    const ProcessNumber process = gProcesses.Current();
    // The process may still have another fetch running, and then must go on counting as a holder.
    if (std::ranges::find(fRunning, process, &Fetch::process) == fRunning.end())
      NoteFreedBy(process);
  }
  void ReleaseAllOf(ProcessNumber process) override {
    std::erase_if(fRunning, [&](const Fetch& fetch) { return fetch.process == process; });
  }

 private:
  std::vector<Fetch> fRunning;
};
Fetches gFetches;

// A reply of up to four bytes is all data.
uint32_t TakeTrailingDate(Handle data) {
  const std::string_view bytes = BytesOfHandle(data);
  if (bytes.size() <= 4) return 0;
  const uint32_t date = ByteReader(bytes.substr(bytes.size() - 4), ServerByteOrder()).U32();
  SetHandleSize(data, static_cast<Size>(bytes.size() - 4));
  return date;
}

// Who has the handle keeps it, with the new bytes. False: it is locked and too small for them.
bool Refill(Handle handle, Handle data) {
  const Size size = GetHandleSize(data);
  const bool isLocked = HGetState(handle) & kLocked;
  // Growing could move the block, which a locked handle forbids. Shrinking is allowed.
  if (isLocked && size > GetHandleSize(handle)) return false;
  if (SetHandleSizeErr(handle, size) != 0) return false;
  // Both handles are dereferenced after the resize, which may have moved memory.
  std::memcpy(*handle, *data, static_cast<size_t>(size));
  return true;
}

void MakePrivate(const FSSpec& file) {
  FSRef ref;
  FSCatalogInfo info;
  // Read and write for the owner, nothing for others.
  info.permissions.mode = 0600;
  if (FSpMakeFSRef(file, &ref) == 0) FSSetCatalogInfo(ref, kCatPermissions, info);
}

}  // namespace

ServerPseudoResStore::~ServerPseudoResStore() = default;

// Replaces the map with the server's list. The reply begins with the number of bytes still to
// come, which are then received piece by piece and read only when all are there.
OSErr ServerPseudoResStore::LoadServerMap() {
  const ResourceBody body(fFile, {});
  ServerDownload download;
  const ServerReply reply = download.Begin({req_getresmap, BytesOf(body)});
  if (reply.Error() != 0) return reply.Error();
  std::string bytes(reply.Bytes());
  for (int32_t left = ByteReader(bytes, ServerByteOrder()).S32(); left > 0;) {
    char piece[kPieceSize];
    // 25000 bytes come as 10240, 10240 and 4520.
    const int32_t count = std::min(left, kPieceSize);
    if (const OSErr error = download.ReceiveServerBytes(piece, count); error != 0) return error;
    bytes.append(piece, static_cast<size_t>(count));
    left -= count;
  }
  download.Finish();

  // Built apart from fMap, so that a damaged list leaves the old map untouched.
  PseudoResMap map;
  ByteReader reader(bytes, ServerByteOrder());
  reader.Skip(4);
  for (int32_t types = reader.U16(); types > 0 && reader.Ok(); --types) {
    const int32_t count = reader.U16();
    const ResType type = reader.U32();
    // Six bytes for each resource: first all the ids at two bytes, then all the dates at four. For
    // 3 resources that is 6 bytes of ids and 12 of dates, read side by side through two readers.
    if (!reader.Expect(count, 6)) break;
    ByteReader ids = reader.Block(static_cast<size_t>(count) * 2);
    for (int32_t n = 0; n < count; ++n) map.Add({type, ids.S16()}).date = reader.U32();
  }
  if (!reader.Ok()) return kDamagedPseudoResMap;
  fMap = std::move(map);
  return 0;
}

void ServerPseudoResStore::OpenCache(const FSSpec& spec, OSType fileType) {
  const auto versionOf = [](CPseudoResFile& cache) {
    uint32_t date;
    const OwnedHandle version = cache.ReadCopy(kCacheVersion, date);
    // A missing version gives 0, as does a file that can't be opened below. Both lie under
    // kOldestVersion and so lead to a new cache.
    return version ? ByteReader(BytesOfHandle(version.get())).S32() & 0xFFFF : 0;
  };
  fCache = std::make_unique<CPseudoResFile>(spec, false);
  const int32_t version = fCache->Open(false) ? versionOf(*fCache) : 0;
  if (version < kOldestVersion || version > kVersion) {
    fCache->Close(false);
    FSpDelete(spec);
    fCache = std::make_unique<CPseudoResFile>(spec, false);
    if (!fCache->Create(gSettings.applicationCreator, fileType)) return;
    MakePrivate(spec);
    const be32 newVersion(kVersion);
    std::ignore = fCache->AddResourceData(BytesOf(newVersion), kCacheVersion, 0);
    return;
  }
  // Cached data whose date differs from the server's is dropped here. TakeFromCache relies on this
  // and compares no dates itself.
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    for (const auto& entry : list.entries) {
      const PseudoResEntry* cached = fCache->FindEntry(entry->key);
      if (cached && entry->date != cached->date) fCache->Forget(entry->key);
    }
  }
}

void ServerPseudoResStore::CloseCache(bool update) {
  if (fCache) fCache->Close(update);
  fCache.reset();
}

void ServerPseudoResStore::ForgetInCache(PseudoResKey key) {
  if (fCache) fCache->Forget(key);
}

bool ServerPseudoResStore::TakeFromCache(PseudoResEntry& entry) {
  uint32_t date;
  OwnedHandle data = fCache ? fCache->ReadCopy(entry.key, date) : nullptr;
  if (!data) return false;
  fMap.SetData(entry, std::move(data));
  return true;
}

// Returns 0 when the entry has its current data in memory. Waiting comes first, because another
// process may be fetching the same resource, and its result then saves a request.
OSErr ServerPseudoResStore::Load(PseudoResKey key) {
  if (!gFetches.WaitFor(fFile, key)) return kZvNetConnectionLost;
  // Looked up after the wait, during which the entry may have been removed.
  PseudoResEntry* entry = fMap.Find(key);
  if (!entry) return kPseudoResNotFound;
  // The changed mark overrides both memory and cache, so the server is asked even though old data
  // is there.
  if (!entry->Is(kPseudoResChanged) && (entry->Data() || TakeFromCache(*entry))) return 0;
  bool lockedByOther;
  return Fetch(key, false, lockedByOther);
}

// Always asks the server, even with the data in memory, because the lock is granted there.
OSErr ServerPseudoResStore::LoadForEdit(PseudoResKey key, bool& lockedByOther) {
  if (!gFetches.WaitFor(fFile, key)) return kZvNetConnectionLost;
  return Fetch(key, true, lockedByOther);
}

// The request is listed in gFetches while it runs, so that other processes wait for it and don't
// send their own. It works with the key and holds no entry, since the map may change before the
// reply is in.
OSErr ServerPseudoResStore::Fetch(PseudoResKey key, bool forEdit, bool& lockedByOther) {
  gFetches.Begin({fFile, key, gProcesses.Current()});
  const ResourceBody body(fFile, key);
  ServerReply reply = sendxrequest(forEdit ? req_getreslock : req_getres, BytesOf(body));
  gFetches.End(fFile, key);

  lockedByOther = forEdit && reply.Error() == kHeldElsewhere;
  if (reply.Error() != 0 && !lockedByOther) return reply.Error();
  if (!reply.HasBody()) return kPseudoResNotFound;
  OwnedHandle data = reply.TakeBody();
  const uint32_t date = TakeTrailingDate(data.get());
  return Take(key, std::move(data), date);
}

// What came from the server, with the date that it has there.
OSErr ServerPseudoResStore::Take(PseudoResKey key, OwnedHandle data, uint32_t date) {
  if (!data) return kMemoryFull;
  const std::span<char> bytes(*data, static_cast<size_t>(GetHandleSize(data.get())));
  // Whoever works with a table has its definition itself, which is filled anew below.
  const bool isDamaged = (ServerByteOrder() != std::endian::big &&
                          SwapResourceData(key.type, bytes) == SwapResult::kDamaged) ||
                         (key.type == kTableType && !IsWholeTable({bytes.data(), bytes.size()}));
  if (isDamaged) {
    ForgetInCache(key);
    return kDamagedPseudoRes;
  }
  PseudoResEntry* entry = fMap.Find(key);
  if (!entry) return kPseudoResNotFound;
  if (fCache && MayBeCached(key.type))
    std::ignore = fCache->AddResourceData({*data, bytes.size()}, key, date);
  if (!entry->Data())
    fMap.SetData(*entry, std::move(data));
  else if (!Refill(entry->Data(), data.get())) {
    // The locked handle keeps its old bytes and the entry its old date. The mark makes a later
    // Load try again, and this is no error for the caller.
    entry->Set(kPseudoResChanged);
    return 0;
  }
  entry->Set(kPseudoResChanged, false);
  entry->date = date;
  return 0;
}

std::vector<IndexedPseudoResource> ServerPseudoResStore::LoadSeveral(ResType type, int32_t count,
                                                                     OSErr& error) {
  // The count travels in the 16-bit id field, so a wish for 40000 is sent as 32767.
  ResourceBody body(fFile, {type, static_cast<int16_t>(std::min(count, INT16_MAX))});
  body.wantsIDs = body.wantsNames = 1;
  const ServerReply reply = sendxrequest(req_getallindres, BytesOf(body));
  ByteReader reader = reply.Reader(ServerByteOrder());
  std::vector<IndexedPseudoResource> found;
  for (; count > 0 && reader.Left() > 0; --count) {
    // Each item is a length and its bytes, the id, then the name's length and characters. A
    // negative length is read as 0.
    const std::string_view bytes = reader.Bytes(static_cast<size_t>(std::max(reader.S32(), 0)));
    const int16_t id = reader.S16();
    const PStr<31> name(reader.Bytes(reader.U16()));
    if (!reader.Ok()) break;
    PseudoResEntry* entry = fMap.Find({type, id});
    if (!entry) continue;  // new, and not yet told of
    if (!bytes.empty())
      std::ignore =
          Take(entry->key, OwnedHandle(NewHandleOf(bytes.data(), bytes.size())), entry->date);
    // Read after Take, so this is the handle that the map holds. It is null if there is no data,
    // or if Take refused it for an entry that had none.
    found.push_back({entry->Data(), id, name});
  }
  // The server's own error goes first; a reply that breaks off in the middle gives kNoReplyError.
  error = reply.Error() != 0 ? reply.Error() : reader.Ok() ? OSErr{0} : OSErr{kNoReplyError};
  return found;
}

// While the structure is open, definitions of tables hold addresses of this program.
void RemoveAddresses(std::span<char> definition) {
  if (definition.size() < sizeof(TableRecord)) return;
  reinterpret_cast<TableRecord*>(definition.data())->forms = nullptr;
  // Only whole field records after the table's head are counted; a remainder is left alone.
  const size_t fields = (definition.size() - sizeof(TableRecord)) / sizeof(FieldRecord);
  auto* field = reinterpret_cast<FieldRecord*>(definition.data() + sizeof(TableRecord));
  for (const FieldRecord* end = field + fields; field != end; ++field)
    if (field->IsSubtable()) field->subtable = nullptr;
}

// Sends the 10 bytes of file, type and id, then the data. isOurs means that the data is in this
// machine's form, so it is converted; otherwise it goes out as it is.
OSErr ServerPseudoResStore::Send(int16_t request, PseudoResKey key, std::string_view data,
                                 bool isOurs) {
  const ResourceBody head(fFile, key);
  constexpr size_t kHeadSize = 10;
  std::string body(BytesOf(head).substr(0, kHeadSize));
  body.append(data);
  // This works on the copy in body, so the open structure keeps its pointers. It comes before the
  // swap, while the records can still be read here.
  if (isOurs && key.type == kTableType) RemoveAddresses(std::span(body).subspan(kHeadSize));
  if (isOurs && ServerByteOrder() != std::endian::big)
    SwapResourceDataOut(key.type, std::span(body).subspan(kHeadSize));
  // Dropped before the request is sent, so the cache can't offer the old bytes afterwards,
  // whatever the answer.
  ForgetInCache(key);
  return sendxrequest(static_cast<RequestCode>(request), body).Error();
}

// What fails is asked for again by whoever wants it.
void ServerPseudoResStore::LoadTogether(bool (*isWanted)(const PseudoResMap::TypeList&),
                                        std::vector<ServerRequest> others) {
  constexpr size_t kMostTogether = 400;
  std::vector<ResourceBody> bodies;
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    if (!MayBeCached(list.type) || !isWanted(list)) continue;
    // What is in memory or in the cache needs no request.
    for (const auto& entry : list.entries)
      if (!entry->Data() && !(fCache && fCache->FindEntry(entry->key)))
        bodies.emplace_back(fFile, entry->key);
  }
  // At most 400 are asked for ahead. The rest are loaded when somebody wants them.
  if (bodies.size() > kMostTogether) bodies.erase(bodies.begin() + kMostTogether, bodies.end());
  // The requests point into bodies, so this waits until the vector has its final size; growing
  // would move its elements.
  for (const ResourceBody& body : bodies) others.push_back({req_getres, BytesOf(body)});
  AskServerAhead(others);
  for (const ResourceBody& body : bodies) std::ignore = Load({body.type, body.id});
}

OSErr ServerPseudoResStore::Add(PseudoResKey key, OwnedHandle& data, bool isOurs) {
  const OSErr error = Send(req_addres, key, BytesOfHandle(data.get()), isOurs);
  // Moved only after the server has accepted it, so on an error the caller still has the data.
  if (error == 0) fMap.SetData(FindOrAdd(key), std::move(data));
  return error;
}

OSErr ServerPseudoResStore::Write(PseudoResKey key) {
  // Writing needs the data in memory, because those bytes are what is sent.
  const PseudoResEntry* entry = fMap.Find(key);
  if (!entry || !entry->Data()) return kPseudoResNotFound;
  return Send(req_writeres, key, BytesOfHandle(entry->Data()), true);
}

OSErr ServerPseudoResStore::Remove(PseudoResKey key) {
  const ResourceBody body(fFile, key);
  const OSErr error = sendxrequest(req_rmveres, BytesOf(body)).Error();
  if (error != 0) return error;
  ForgetInCache(key);
  // Looked up only after the request, since a notice may have removed the entry in the meantime.
  if (PseudoResEntry* entry = fMap.Find(key)) fMap.Remove(*entry);
  return 0;
}

// The server answers for its structure, whichever file asks.
OSErr ServerPseudoResStore::SetName(PseudoResKey key, PView name) {
  const NameBody body(key, name);
  const OSErr error = sendxrequest(req_xsetresname, BytesOf(body)).Error();
  // The names are a resource too, and the copy here is now old. The kind kResourceAdded also
  // covers a file that had no names yet: an entry is made for them.
  if (error == 0) TakeNotice(kPseudoResNames, kResourceAdded);
  return error;
}

int16_t ServerPseudoResStore::GetIDByName(ResType type, PView name) {
  const NameBody body({type, 0}, name);
  const ServerReply reply = sendxrequest(req_xgetresid, BytesOf(body));
  ByteReader reader = reply.Reader();
  reader.Skip(4);
  return reply.Error() == 0 ? reader.S16() : int16_t{0};
}

int16_t ServerPseudoResStore::UniqueID(ResType type) {
  const ResourceBody body(fFile, {type, 0});
  return sendxrequest(req_uniqid, BytesOf(body)).Reader().S16();
}

int16_t ServerPseudoResStore::WhoLocked(PseudoResKey key, OSErr& error) {
  const ResourceBody body(fFile, key);
  const ServerReply reply = sendxrequest(req_wholockedres, BytesOf(body));
  // A result of 0 with no error means that nobody holds it; with an error the owner is unknown.
  error = reply.Error();
  return error == 0 ? reply.Reader().S16() : int16_t{0};
}

OSErr ServerPseudoResStore::GiveLockBack(PseudoResKey key) {
  const ResourceBody body(fFile, key);
  return sendxrequest(req_unloadres, BytesOf(body)).Error();
}

// Comes in the middle of a reply: nothing may be sent.
void ServerPseudoResStore::TakeNotice(PseudoResKey key, int16_t kind) {
  ForgetInCache(key);
  PseudoResEntry* entry = fMap.Find(key);
  if (!entry && kind == kResourceAdded) {
    // A provisional date from this side, replaced by the server's when the data is fetched.
    fMap.Add(key).date = PseudoResNow();
  } else if (entry && kind == kResourceRemoved && !entry->Data()) {
    fMap.Remove(*entry);
  } else if (entry) {
    entry->Set(kPseudoResChanged);  // somebody may still use the old data
  }
}

// Exchanges a short request with the server so that waiting notices come in; a local structure
// needs none. After more than 480 ticks without an exchange, about 8 seconds, a plain one is sent,
// and about once a minute one with a body.
void KeepPseudoResFresh() {
  constexpr uint32_t kIdleTicks = 480, kLongestTicks = 3601;
  static uint32_t lastFullHello = 0;
  const CPseudoResFile* structure = gPseudoResManager.StructureFile();
  if (!structure || structure->IsLocal()) return;
  if (TickCount() - lastFullHello >= kLongestTicks) {
    // Set before sending, so that a call made while the request is under way doesn't start a
    // second one.
    lastFullHello = TickCount();
    const be16 one(1);
    std::ignore = sendxrequest(req_hello, BytesOf(one));  // only its notices count
  } else if (TicksSinceServerExchange() > kIdleTicks) {
    std::ignore = sendxrequest(req_hello);
  }
}

}  // namespace zv
