#pragma once

// The resources of the structure and of the custom file: forms, methods, definitions, settings.

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "platform/base/types.h"
#include "server/store.h"

namespace zv::server {

// By these clients name the two files.
constexpr int32_t kStructureFile = 1;
constexpr int32_t kCustomFile = 2;

// Holds the names of the structure's resources.
constexpr ResType kNamesType = "NAM#"_4;
constexpr int16_t kNamesID = 128;

// Empty data is stored so: clients can't tell none from missing.
constexpr std::string_view kNoData("\0\0", 2);

struct StoredResource {
  int16_t id = 0;
  uint32_t date = 0;  // seconds since 1904
  std::string name;
  std::string data;
};

class DatabaseResources {
 public:
  explicit DatabaseResources(Store& store) : fStore(store) {}

  // Types and ids in the order in which they were added.
  struct TypeEntry {
    ResType type;
    std::vector<std::pair<int16_t, uint32_t>> ids;  // with their dates
  };
  std::vector<TypeEntry> Map(int32_t file);

  std::optional<StoredResource> Get(int32_t file, ResType type, int16_t id);
  std::string DataOf(ResType type, int16_t id);  // in the structure; empty: it is missing
  // The n-th of its type, from 1.
  std::optional<StoredResource> GetByIndex(int32_t file, ResType type, int index);
  std::vector<StoredResource> GetFirst(int32_t file, ResType type, int count);
  bool Has(int32_t file, ResType type, int16_t id);
  std::optional<int16_t> FindByName(ResType type, std::string_view name);  // in the structure

  // Inside a Change.
  void Put(int32_t file, ResType type, int16_t id, std::string_view data, uint32_t date);
  void Remove(int32_t file, ResType type, int16_t id);
  void SetName(ResType type, int16_t id, std::string_view name);
  // Clients read names from a resource of their own, which must follow each change of a name.
  void PutNames(uint32_t date);

  // One that no resource of the type has ever had, and nobody else was given since the start.
  // Definitions and lists of forms get one for a subtable: the lower ones are the numbers of
  // tables. Empty when none is left.
  std::optional<int16_t> FreeID(int32_t file, ResType type);

 private:
  int16_t LastID(int32_t file, ResType type);  // the highest one of those that are gone

  Store& fStore;
  std::set<std::tuple<int32_t, ResType, int16_t>> fGivenIDs;
};

// Who edits which resource. A client has one claim, however often it asks.
class EditLocks {
 public:
  using Key = std::tuple<int32_t, ResType, int16_t>;

  // False: another client has it.
  bool Take(const Key& key, int client, int16_t process);
  void Release(const Key& key, int client);
  void Remove(const Key& key) { fHolders.erase(key); }
  void ReleaseAll(int client);
  int16_t Holder(const Key& key) const;  // its process; 0: nobody
  bool IsHeldByOther(const Key& key, int client) const;

 private:
  struct Claim {
    int client;
    int16_t process;
  };
  std::map<Key, Claim> fHolders;
};

}  // namespace zv::server
