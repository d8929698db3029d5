/*
 * Keeps resources as rows of the table res, found by file, type and id and listed by ord, and
 * holds in memory who edits which of them. Writes open no Change themselves: the caller opens one
 * around them and commits it. After SetName the caller must run PutNames, which gathers the names
 * from the rows into one resource. FreeID looks at the rows, at the highest removed id that Remove
 * notes in the store, and at fGivenIDs, which lasts only as long as the object. Put and Remove
 * don't ask EditLocks, so callers must.
 */
#include "server/resources.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "server/schema.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

// Goes by position: a query read through here must select id, date, name and data in this order.
StoredResource ReadRow(const Rows& row) {
  return {int16_t(row.Int(0)), uint32_t(row.Int(1)), std::string(row.Bytes(2)),
          std::string(row.Bytes(3))};
}

std::optional<StoredResource> FirstRow(Rows rows) {
  if (!rows.Next()) return {};
  return ReadRow(rows);
}

// The type goes in as a decimal number: file 1 and type 100 give "last id 1 100". Notes already
// stored are found by this text, so its form must stay.
std::string NameOfLastID(int32_t file, ResType type) {
  return "last id " + std::to_string(file) + ' ' + std::to_string(type);
}

}  // namespace

std::vector<DatabaseResources::TypeEntry> DatabaseResources::Map(int32_t file) {
  std::vector<TypeEntry> types;
  // Tells where each type stands in `types`, which keeps the order of first appearance: rows of
  // types A, B, A give A with two ids, then B. Places stay right while the vector grows, as
  // pointers would not.
  std::map<ResType, size_t> places;
  Rows rows = fStore.Query("SELECT type, id, date FROM res WHERE file = ? ORDER BY ord", file);
  while (rows.Next()) {
    const auto type = ResType(rows.Int(0));
    const auto [place, isNew] = places.emplace(type, types.size());
    if (isNew) types.push_back({type, {}});
    types[place->second].ids.push_back({int16_t(rows.Int(1)), uint32_t(rows.Int(2))});
  }
  return types;
}

std::optional<StoredResource> DatabaseResources::Get(int32_t file, ResType type, int16_t id) {
  return FirstRow(
      fStore.Query("SELECT id, date, name, data FROM res WHERE file = ? AND type = ? AND id = ?",
                   file, type, id));
}

std::string DatabaseResources::DataOf(ResType type, int16_t id) {
  const auto resource = Get(kStructureFile, type, id);
  return resource ? resource->data : std::string();
}

std::optional<StoredResource> DatabaseResources::GetByIndex(int32_t file, ResType type, int index) {
  // Index 1 is offset 0. Anything lower would become a negative offset in the query.
  if (index < 1) return {};
  return FirstRow(
      fStore.Query("SELECT id, date, name, data FROM res WHERE file = ? AND type = ? "
                   "ORDER BY ord LIMIT 1 OFFSET ?",
                   file, type, index - 1));
}

// A count below 0 becomes LIMIT 0 and gives nothing.
std::vector<StoredResource> DatabaseResources::GetFirst(int32_t file, ResType type, int count) {
  std::vector<StoredResource> resources;
  Rows rows = fStore.Query(
      "SELECT id, date, name, data FROM res WHERE file = ? AND type = ? ORDER BY ord LIMIT ?", file,
      type, std::max(count, 0));
  while (rows.Next()) resources.push_back(ReadRow(rows));
  return resources;
}

bool DatabaseResources::Has(int32_t file, ResType type, int16_t id) {
  return fStore.Number("SELECT 1 FROM res WHERE file = ? AND type = ? AND id = ?", 0, file, type,
                       id) != 0;
}

std::optional<int16_t> DatabaseResources::FindByName(ResType type, std::string_view name) {
  // The names are compared here and not in the query, so that the rules of TextKey decide. Of
  // several that match, the one added first wins.
  const std::string wanted = TextKey(name);
  Rows rows = fStore.Query(
      "SELECT id, name FROM res WHERE file = ? AND type = ? AND length(name) > 0 ORDER BY ord",
      kStructureFile, type);
  while (rows.Next())
    if (TextKey(rows.Bytes(1)) == wanted) return int16_t(rows.Int(0));
  return {};
}

void DatabaseResources::Put(int32_t file, ResType type, int16_t id, std::string_view data,
                            uint32_t date) {
  // A new row starts without a name. For an existing one only date and data change, so it keeps
  // its name and its place in the order.
  fStore.Run(
      "INSERT INTO res(file, type, id, name, date, data) VALUES(?, ?, ?, x'', ?, ?) "
      "ON CONFLICT(file, type, id) DO UPDATE SET date = excluded.date, data = excluded.data",
      file, type, id, date, data.empty() ? kNoData : data);
}

// Forms go on naming what is gone, so its number never goes to another one.
void DatabaseResources::Remove(int32_t file, ResType type, int16_t id) {
  // Only the highest is noted: after 7 is removed, removing 5 leaves the note at 7.
  if (id > LastID(file, type)) fStore.SetMeta(NameOfLastID(file, type).c_str(), std::to_string(id));
  fStore.Run("DELETE FROM res WHERE file = ? AND type = ? AND id = ?", file, type, id);
}

// Changes nothing if the resource is missing. The row's date stays as it is.
void DatabaseResources::SetName(ResType type, int16_t id, std::string_view name) {
  fStore.Run("UPDATE res SET name = ? WHERE file = ? AND type = ? AND id = ?", name, kStructureFile,
             type, id);
}

void DatabaseResources::PutNames(uint32_t date) {
  constexpr size_t kNameWidth = 32;
  // The map sorts by type, while ids within a type stay in the order of adding. Each type takes 8
  // bytes and each name 34, behind a count of 4: two names of one type make 80 bytes.
  std::map<ResType, std::vector<std::pair<int16_t, std::string>>> types;
  Rows rows = fStore.Query(
      "SELECT type, id, name FROM res WHERE file = ? AND length(name) > 0 ORDER BY ord",
      kStructureFile);
  while (rows.Next()) types[ResType(rows.Int(0))].emplace_back(int16_t(rows.Int(1)), rows.Bytes(2));
  ByteWriter names;
  names.U32(uint32_t(types.size()));
  for (const auto& [type, named] : types) {
    names.U32(type);
    names.U32(uint32_t(named.size()));
    for (const auto& [id, name] : named) {
      names.U16(uint16_t(id));
      names.PStringSlot(name, kNameWidth);
    }
  }
  Put(kStructureFile, kNamesType, kNamesID, names.View(), date);
}

int16_t DatabaseResources::LastID(int32_t file, ResType type) {
  return int16_t(std::stoi(fStore.Meta(NameOfLastID(file, type).c_str(), "0")));
}

std::optional<int16_t> DatabaseResources::FreeID(int32_t file, ResType type) {
  constexpr int kFirstOfSubtables = 10001;
  const bool isOfTable = file == kStructureFile && (type == kTableType || type == kTableFormsType);
  const int first = isOfTable ? kFirstOfSubtables : 1;
  const auto isTaken = [&](int id) {
    // Both loops compare the id with INT16_MAX before they ask this, so the casts don't change it.
    return fGivenIDs.count({file, type, int16_t(id)}) > 0 || Has(file, type, int16_t(id));
  };
  const auto highest = int(fStore.Number(
      "SELECT coalesce(max(id), 0) FROM res WHERE file = ? AND type = ?", 0, file, type));
  // With 10 as the highest row and 12 as the last one removed, the search starts at 13, and goes
  // to 14 if 13 was given out already. As an int the id can pass INT16_MAX without overflow.
  int id = std::max({first, highest + 1, LastID(file, type) + 1});
  while (id <= INT16_MAX && isTaken(id)) ++id;
  // The second round starts from the bottom and may give ids of removed resources again, but none
  // that is in use or was given out by this object.
  if (id > INT16_MAX)  // all have had their turn
    for (id = first; id <= INT16_MAX && isTaken(id);) ++id;
  if (id > INT16_MAX) return {};
  fGivenIDs.insert({file, type, int16_t(id)});
  return int16_t(id);
}

bool EditLocks::Take(const Key& key, int client, int16_t process) {
  // emplace leaves an existing claim alone. The holder who asks again gets true, and the process
  // noted at first stays.
  const auto [claim, isNew] = fHolders.emplace(key, Claim{client, process});
  return isNew || claim->second.client == client;
}

void EditLocks::Release(const Key& key, int client) {
  const auto claim = fHolders.find(key);
  // A claim of another client stays, so a late or mistaken release does no harm to its holder.
  if (claim != fHolders.end() && claim->second.client == client) fHolders.erase(claim);
}

void EditLocks::ReleaseAll(int client) {
  std::erase_if(fHolders, [&](const auto& claim) { return claim.second.client == client; });
}

int16_t EditLocks::Holder(const Key& key) const {
  const auto claim = fHolders.find(key);
  return claim == fHolders.end() ? int16_t(0) : claim->second.process;
}

bool EditLocks::IsHeldByOther(const Key& key, int client) const {
  const auto claim = fHolders.find(key);
  return claim != fHolders.end() && claim->second.client != client;
}

}  // namespace zv::server
