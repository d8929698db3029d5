// The structure's resources: clients read, edit and add them; some define tables.

#include "net/protocol/object_names.h"
#include "net/protocol/resource_order.h"
#include "net/protocol/resource_rights.h"
#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "server/index_building.h"
#include "server/logins.h"
#include "server/requests.h"
#include "server/resource_access.h"
#include "server/server.h"
#include "server/server_settings.h"
#include "server/structure_check.h"
#include "server/text_settings.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr OSType kStructureKind = "BAS5"_4;
constexpr OSType kCustomKind = "AlDB"_4;
// Names travel and are stored in slots of this width. With a type of 4 bytes and an id of 2 in
// front, a request about a name has the 38 bytes that kRequests gives for it.
constexpr size_t kNameWidth = 32;

// Takes 4 + 4 + 2 bytes off the body in the order file, type, id. What else a request holds stands
// behind them, so a handler reads the key once and before anything else.
ResourceKey ReadKey(Call& call) {
  const int32_t file = call.body.S32();
  const ResType type = call.body.U32();
  return {file, type, call.body.S16()};
}

uint32_t Now() {
  uint32_t seconds;
  GetDateTime(&seconds);
  return seconds;
}

// Clients know a change by another date.
uint32_t DateOfUsers(const Server& server) {
  // A step of the stamp moves the date by a minute: stamp 5 gives 3'000'000'300.
  constexpr uint32_t kStart = 3'000'000'000;
  return kStart + 60 * uint32_t(server.users.Stamp());
}

// The users live in tables of their own and appear as two resources.
bool IsUsers(const ResourceKey& key) {
  // Other ids of this type, or the same ids in the custom file, are ordinary resources and go to
  // the store.
  return key.file == kStructureFile && key.type == kUsersType && (key.id == 0 || key.id == 1);
}

// Each read makes the users' block anew from server.users, and its name stays empty. PutResource
// runs what it gets through the same Scramble, so one function serves both directions.
std::optional<StoredResource> Find(Server& server, const ResourceKey& key) {
  if (!IsUsers(key)) return server.resources.Get(key.file, key.type, key.id);
  return StoredResource{key.id,
                        DateOfUsers(server),
                        {},
                        server.users.Scramble(server.users.Block(Users::Side(key.id)))};
}

// The client that made the request goes along as the second argument. AddTable, whose resources
// the server puts together itself, gives nullptr there instead.
void Notify(Call& call, const ResourceKey& key, ResourceNotice::Kind kind) {
  call.server.NotifyClients({key.type, key.id, key.file, kind}, &call.session.GetClient());
}

// Clients of the other byte order get and send resources in it.
std::string ForClient(const Call& call, ResType type, std::string data) {
  // Resources are kept big-endian, so only little-endian sessions need the swap. The data came by
  // value: it is swapped in the copy, and the caller's stays as it was.
  if (call.session.Order() == std::endian::little) SwapResourceDataOut(type, data);
  return data;
}
// Takes all that is left of the body, so the key must have been read before. From here on the data
// has the byte order of the store.
std::string FromClient(Call& call, ResType type) {
  std::string data(call.body.Rest());
  if (call.session.Order() == std::endian::little) SwapResourceData(type, data);
  return data;
}

// The reply is the count 2, then for each file its number, its kind, a zero and its name.
Result ListFiles(Call& call) {
  const auto put = [&](int32_t file, OSType kind, std::string_view name) {
    call.reply.U32(uint32_t(file));
    call.reply.U32(kind);
    call.reply.U16(0);
    call.reply.PString(name);
  };
  call.reply.U16(2);
  put(kStructureFile, kStructureKind, call.server.DatabaseName());
  put(kCustomFile, kCustomKind, "Custom");
  return kDone;
}

Result SendMap(Call& call) {
  const int32_t file = call.body.S32();
  auto types = call.server.resources.Map(file);
  // The users' resources have no rows in the store, so they are put in by hand, before the types
  // are counted for the reply. The custom file has none.
  if (file == kStructureFile) {
    const uint32_t date = DateOfUsers(call.server);
    types.push_back({kUsersType, {{0, date}, {1, date}}});
  }
  call.reply.U32(0);  // nothing follows the reply
  call.reply.U16(uint16_t(types.size()));
  for (const auto& [type, ids] : types) {
    call.reply.U16(uint16_t(ids.size()));
    call.reply.U32(type);
    // Two arrays, not pairs: for ids 3 and 7 the reply has 3, 7, then the date of 3 and the date
    // of 7.
    for (const auto& [id, date] : ids) call.reply.U16(uint16_t(id));
    for (const auto& [id, date] : ids) call.reply.U32(date);
  }
  call.session.GetClient().StartNotices();
  return kDone;
}

// Reads nothing and adds nothing to the reply: the result alone is the answer.
Result Accept(Call&) { return kDone; }

Result SendResource(Call& call, const ResourceKey& key) {
  // The rights are asked before the lookup, so a stranger gets kNotAllowed whether or not the
  // resource is there.
  const bool isStranger = !HasRight(call.session, Right::kLogin);
  if (isStranger && !MayReadBeforeLogin(key.type)) return kNotAllowed;
  // Not const, since the data is moved out of it below. The date is still good after that, as only
  // the string is moved.
  auto resource = Find(call.server, key);
  if (!resource) return kNoSuchResource;
  call.reply.Bytes(ForClient(call, key.type, std::move(resource->data)));
  call.reply.U32(resource->date);
  return kDone;
}

Result GetResource(Call& call) { return SendResource(call, ReadKey(call)); }

// Release passes over a claim of another client and a missing one, so this is done in either case.
Result EndEdit(Call& call) {
  call.server.editLocks.Release(ReadKey(call), call.session.GetClient().ID());
  return kDone;
}

// The number is the process that the holder's session had when GetForEdit took the claim, not the
// id of its client.
Result WhoEdits(Call& call) {
  call.reply.U16(uint16_t(call.server.editLocks.Holder(ReadKey(call))));
  return kDone;
}

// Here the key's id is a place in the order of adding, from 1. The store alone is asked, so the
// users' resources don't turn up, and the reply has no date.
Result GetByIndex(Call& call) {
  const ResourceKey key = ReadKey(call);
  const auto resource = call.server.resources.GetByIndex(key.file, key.type, key.id);
  if (!resource) return kNoSuchResource;
  call.reply.Bytes(ForClient(call, key.type, resource->data));
  return kDone;
}

// Here the key's id is a count: the first so many resources of the type. The two flags behind it
// make the request 12 bytes long.
Result GetSeveral(Call& call) {
  const ResourceKey key = ReadKey(call);
  // Both bytes are taken whatever they hold, the one for ids first: declarators in one line are
  // evaluated from left to right.
  const bool wantsIDs = call.body.U8() != 0, wantsNames = call.body.U8() != 0;
  for (const StoredResource& resource :
       call.server.resources.GetFirst(key.file, key.type, key.id)) {
    // The size is that of the stored data, so swapping it for the client must keep its length.
    call.reply.U32(uint32_t(resource.data.size()));
    call.reply.Bytes(ForClient(call, key.type, resource.data));
    if (wantsIDs) call.reply.U16(uint16_t(resource.id));
    if (!wantsNames) continue;
    call.reply.U16(uint16_t(resource.name.size()));
    call.reply.Bytes(resource.name);
  }
  return kDone;
}

// A change to one of these needs CheckStructure before it is stored and ReadSchema afterwards. The
// same types in the custom file mean nothing to the schema.
bool DefinesTables(const ResourceKey& key) {
  return key.file == kStructureFile &&
         (key.type == kStructureType || key.type == kTableNamesType || key.type == kTableType);
}

// The structure as it would be with the new data must make sense, and the records must fit into it.
Result CheckStructure(Server& server, const ResourceKey& key, std::string_view data) {
  // The new schema is read as if the change were made: the changed resource comes from `data`, the
  // others from the store. RemoveResource passes empty data, which is also what a missing resource
  // gives here. Nothing is stored yet, so a refusal leaves nothing to undo.
  Schema after;
  const bool makesSense = after.Read([&](ResType type, int16_t id) {
    if (type == key.type && id == key.id) return std::string(data);
    const auto resource = server.resources.Get(kStructureFile, type, id);
    return resource ? resource->data : std::string();
  });
  if (!makesSense) return kMalformed;
  return CheckRecordsFit(server.records, server.schema, after).result;
}

// A resource without a claim counts as free, so writing doesn't require a GetForEdit before it.
bool IsEditedByOther(Call& call, const ResourceKey& key) {
  return call.server.editLocks.IsHeldByOther(key, call.session.GetClient().ID());
}

Result GetForEdit(Call& call) {
  const ResourceKey key = ReadKey(call);
  // Puts the data into the reply before the claim is tried, so it is already there when the result
  // is kHeldElsewhere.
  const Result result = SendResource(call, key);
  if (result != kDone) return result;
  // Stands before Take, so that a user outside the group leaves no claim behind.
  if (BelongsToOthers(call.session, key)) return kHeldElsewhere;
  const int client = call.session.GetClient().ID();
  EditLocks& locks = call.server.editLocks;
  // Who may not change it looks at it, and is in nobody's way.
  const bool isFree = IsUsers(key) || MayWriteSome(call.session, key)
                          ? locks.Take(key, client, call.session.Process())
                          : !locks.IsHeldByOther(key, client);
  return isFree ? kDone : kHeldElsewhere;
}

// What the server itself knows of the structure follows.
void AfterChange(Call& call, const ResourceKey& key) {
  // Both callers come here after their Commit, for all of this reads the stored resources again.
  // The order counts: the index builder runs last, when text settings and schema are the new ones.
  const bool isTextSetting = key.file == kStructureFile && IsTextSetting(key.type, key.id);
  if (isTextSetting) ReadTextSettings(call.server.resources);
  if (key.file == kStructureFile && IsServerSetting(key.type)) call.server.UseServerSettings();
  if (DefinesTables(key)) call.server.ReadSchema();
  if (isTextSetting || DefinesTables(key)) call.server.indexBuilder.Run(call.session);
}

// Adding and writing differ only in the echo below: writing a missing resource adds it, and adding
// an existing one with data replaces it. The checks all come before the Change. The users'
// resources take a way of their own and return before it.
Result PutResource(Call& call, bool isAdded) {
  const ResourceKey key = ReadKey(call);
  const std::string data = FromClient(call, key.type);
  Server& server = call.server;
  // A client that hears of a new resource may echo it without its data.
  const bool isNew = !server.resources.Has(key.file, key.type, key.id);
  // Without this the echo would replace the data just stored by nothing. An empty write through
  // WriteResource is meant and goes on.
  if (isAdded && !isNew && data.empty()) return kDone;
  if (IsEditedByOther(call, key)) return kHeldElsewhere;
  if (IsUsers(key)) {
    if (!MayChangeUsers(call.session)) return kNotAllowed;
    const std::string block = server.users.Scramble(data);
    // Who may change users without being a designer gets through only with a block that
    // KeepsDesigner accepts. It is asked before SetBlock, so a refused block changes nothing.
    if (!IsDesigner(call.session) && !server.users.KeepsDesigner(Users::Side(key.id), block))
      return kNotAllowed;
    const bool isSound = server.users.SetBlock(Users::Side(key.id), block);
    return isSound ? kDone : kMalformed;
  }
  if (!MayWrite(call.session, key, data)) return kNotAllowed;
  if (DefinesTables(key))
    if (const Result result = CheckStructure(server, key, data); result != kDone) return result;

  Change change(server.store);
  // Clients know a change by another date, also within a second.
  const auto before = server.resources.Get(key.file, key.type, key.id);
  // With a stored date of 1000, a write at 1000 gets 1001, and so does one at 900 after the clock
  // was set back. A write at 1500 gets 1500.
  const uint32_t date = before ? std::max(Now(), before->date + 1) : Now();
  server.resources.Put(key.file, key.type, key.id, data, date);
  // Comes before the notice: a client that hears of the change may ask at once and must find the
  // new data.
  change.Commit();
  Notify(call, key, isNew ? ResourceNotice::kAdded : ResourceNotice::kChanged);
  AfterChange(call, key);
  return kDone;
}

Result AddResource(Call& call) { return PutResource(call, true); }
Result WriteResource(Call& call) { return PutResource(call, false); }

// Has asks the store alone, and PutResource never puts the users' two resources there, so a
// request to remove one of them ends at kNoSuchResource.
Result RemoveResource(Call& call) {
  const ResourceKey key = ReadKey(call);
  Server& server = call.server;
  if (!server.resources.Has(key.file, key.type, key.id)) return kNoSuchResource;
  if (IsEditedByOther(call, key)) return kHeldElsewhere;
  if (!MayWrite(call.session, key, std::nullopt)) return kNotAllowed;
  if (DefinesTables(key))
    if (const Result result = CheckStructure(server, key, {}); result != kDone) return result;
  Change change(server.store);
  server.resources.Remove(key.file, key.type, key.id);
  change.Commit();
  // By now the claim is the asker's own or there is none. Left behind, it would hold up others if
  // a resource with this key were added again.
  server.editLocks.Remove(key);
  Notify(call, key, ResourceNotice::kRemoved);
  AfterChange(call, key);
  return kDone;
}

// The key's id matters only for the question of rights. FreeID remembers what it gave, so asking
// twice gives two different ids, even if the first is never used.
Result FindFreeID(Call& call) {
  const ResourceKey key = ReadKey(call);
  if (!MayWriteSome(call.session, key)) return kNotAllowed;
  const auto id = call.server.resources.FreeID(key.file, key.type);
  if (!id) return kTooLarge;
  call.reply.U16(uint16_t(*id));
  return kDone;
}

Result FindByName(Call& call) {
  const ResType type = call.body.U32();
  // The place of the id, which is what the client wants to know. The reply has the same layout
  // with the id filled in.
  call.body.Skip(2);
  const std::string_view name = call.body.PStringSlot(kNameWidth);
  const auto id = call.server.resources.FindByName(type, name);
  if (!id) return kNoSuchResource;
  call.reply.U32(type);
  call.reply.U16(uint16_t(*id));
  // This is the name as asked for. The stored one may be spelled otherwise where the comparison
  // takes both as equal.
  call.reply.PStringSlot(name, kNameWidth);
  return kDone;
}

Result SetName(Call& call) {
  const ResType type = call.body.U32();
  const int16_t id = call.body.S16();
  const std::string_view name = call.body.PStringSlot(kNameWidth);
  if (!call.body.Ok()) return kMalformed;
  DatabaseResources& resources = call.server.resources;
  // A resource of a type that anybody may write can be named by anybody with the right to this
  // request, if it exists. All else takes a designer.
  const bool isForAll =
      RightToResource(type) == ResourceRight::kWrite && resources.Has(kStructureFile, type, id);
  if (!isForAll && !MayDesign(call.session)) return kNotAllowed;
  const ResourceKey names{kStructureFile, kNamesType, kNamesID};
  // Asked before PutNames, which makes the list of names if there is none yet.
  const bool isNew = !resources.Has(names.file, names.type, names.id);
  Change change(call.server.store);
  // The row's name goes first, for PutNames gathers the list from the rows. One Change holds both,
  // so list and rows agree.
  resources.SetName(type, id, name);
  resources.PutNames(Now());
  change.Commit();
  // The notice is about the list: its date is new, while the named resource keeps its own.
  Notify(call, names, isNew ? ResourceNotice::kAdded : ResourceNotice::kChanged);
  return kDone;
}

// A new last table. Its definition comes without a place for its forms. Its name stands in 32 bytes
// behind the last field; without one it is "Table" and its number.
Result AddTable(Call& call) {
  Server& server = call.server;
  const std::string given = FromClient(call, kTableType);
  auto table = ReadTable(given);
  const auto structure = server.resources.Get(kStructureFile, kStructureType, 0);
  const auto names = server.resources.Get(kStructureFile, kTableNamesType, 0);
  // Tables are numbered from 1 without gaps: with 3 of them the new one is 4.
  const int number = server.schema.TableCount() + 1;
  if (!table || !structure || !names) return kMalformed;
  if (number > kMaxTables) return kTooLarge;
  if (IsEditedByOther(call, {kStructureFile, kStructureType, 0})) return kHeldElsewhere;
  // Rows may be there under this number though the structure doesn't count them. Put would
  // overwrite them.
  for (const ResType type : {kTableType, kTableFormsType})
    if (server.resources.Has(kStructureFile, type, int16_t(number))) return kDuplicateValue;
  ByteReader behindFields(given);
  // The name's place depends on the number of fields: with 3 of them it stands behind the table's
  // record and 3 field records.
  behindFields.Skip(sizeof(TableRecord) + table->fields.size() * sizeof(FieldRecord));
  const std::string_view name = behindFields.PStringSlot(kNameWidth);
  if (!name.empty() && !IsPlainObjectName(name)) return kMalformed;
  for (int other = 1; other < number; ++other)
    if (AreTextsEqual(server.schema.Table(other).name, name)) return kDuplicateValue;

  const auto definition = int16_t(number);
  // Whatever number the client sent is replaced: the definition and the list of forms both go
  // under the table's own number.
  table->number = table->forms = definition;
  zv::TableEntry entry{};
  entry.definition = definition;
  std::string newStructure = structure->data;
  // Cuts off what follows the known entries, or fills up with zeros, so that the appended entry
  // lands in its place: table 4 goes behind the head and 3 entries. It also makes sure that the
  // head written to next is there in full.
  newStructure.resize(sizeof(StructurePrefs) + size_t(number - 1) * sizeof entry);
  reinterpret_cast<StructurePrefs*>(newStructure.data())->tableCount = definition;
  newStructure.append(reinterpret_cast<const char*>(&entry), sizeof entry);
  ByteWriter newNames;
  // For table 4 the first 96 bytes stay, and the new name begins at byte 96.
  newNames.Bytes(std::string_view(names->data).substr(0, size_t(number - 1) * kNameWidth));
  newNames.PStringSlot(name.empty() ? "Table" + std::to_string(number) : std::string(name),
                       kNameWidth);

  // The structure, which counts the new table, comes last. The notices go out in this order too,
  // so clients hear of the definition before they hear of the table.
  const std::pair<ResourceKey, std::string> written[] = {
      {{kStructureFile, kTableType, definition}, WriteTable(*table)},
      {{kStructureFile, kTableFormsType, definition}, std::string(6, '\0')},
      {{kStructureFile, kTableNamesType, 0}, std::string(newNames.View())},
      {{kStructureFile, kStructureType, 0}, newStructure},
  };
  Change change(server.store);
  for (const auto& [key, data] : written)
    server.resources.Put(key.file, key.type, key.id, data, Now());
  change.Commit();
  // Id 0 marks the two resources that were there before, while new ones have the table's number,
  // at least 1.
  for (const auto& [key, data] : written)
    server.NotifyClients({key.type, key.id, key.file,
                          key.id == 0 ? ResourceNotice::kChanged : ResourceNotice::kAdded},
                         nullptr);
  // The index builder needs the schema with the new table in it, so this comes first.
  server.ReadSchema();
  server.indexBuilder.Run(call.session);
  return kDone;
}

constexpr int32_t kKeySize = 10;
// The third column is the least size of the body, not the exact one: data may follow a key, and
// fields a TableRecord. Reading a resource needs no login here, since SendResource looks at the
// type itself.
constexpr Request kRequests[] = {
    {req_getres, Right::kIdentity, kKeySize, GetResource},
    {req_addres, Right::kObject, kKeySize, AddResource},
    {req_writeres, Right::kObject, kKeySize, WriteResource},
    {req_rmveres, Right::kObject, kKeySize, RemoveResource},
    {req_getindres, Right::kLogin, kKeySize, GetByIndex},
    {req_getresmap, Right::kIdentity, 4, SendMap},
    {req_uniqid, Right::kLogin, kKeySize, FindFreeID},
    {req_getresfilenum, Right::kIdentity, 0, Accept},
    {req_getreslock, Right::kObject, kKeySize, GetForEdit},
    {req_unloadres, Right::kLogin, kKeySize, EndEdit},
    {req_wholockedres, Right::kLogin, kKeySize, WhoEdits},
    {req_AddFile, Right::kDesign, sizeof(TableRecord), AddTable},
    {req_xgetresid, Right::kLogin, 38, FindByName},
    {req_xsetresname, Right::kObject, 38, SetName},
    {req_ListPseudoResFiles, Right::kIdentity, 0, ListFiles},
    {req_getallindres, Right::kLogin, 12, GetSeveral},
};

}  // namespace

std::span<const Request> ResourceRequests() { return kRequests; }

}  // namespace zv::server
