#pragma once

// Sorted keys of indexed and unique fields.

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/record_stream.h"
#include "server/schema.h"
#include "server/store.h"

namespace zv::server {

class Indexes {
 public:
  struct Index {
    int16_t reference;
    int table;
    FieldPath path;
    FieldType type;  // of the field when the keys were made
    bool isUnique;
    bool isComplete;  // otherwise it is still being built, and finds too little
  };

  // Texts are indexed by their beginning; whoever finds a record compares its value itself.
  static constexpr size_t kLongestKey = 240;

  Indexes(Store& store, const Schema& schema) : fStore(store), fSchema(schema) {}

  void Forget() { fIsLoaded = false; }

  const std::vector<Index>& All();
  const Index* Find(int table, const FieldPath& path);
  const Index* Find(int16_t reference);
  // Whether its keys tell all of the values: then nobody has to look at the records that it finds.
  bool IsExact(const Index& index) const;

  // Inside a Change. Streams are empty for records that weren't there or are gone.
  void Update(int table, int32_t record, std::string_view before, std::string_view after);
  int16_t Add(int table, const FieldPath& path, FieldType type, bool isUnique);
  void AddKeys(const Index& index, int32_t record, std::string_view stream);
  void SetComplete(int16_t reference);
  void SetUnique(int16_t reference, bool isUnique);
  // Its keys are void. It stays under the number by which clients ask, and is built again.
  void Renew(int16_t reference, FieldType type);
  void Drop(int16_t reference);

  // The values that no two records may share.
  struct UniqueValue {
    int16_t index;
    std::string key;  // the whole of it; what the index holds is cut
    auto operator<=>(const UniqueValue&) const = default;
  };
  std::vector<UniqueValue> UniqueValues(int table, std::string_view stream);
  // Of a record that had the number in each of its fields.
  std::vector<UniqueValue> UniqueValues(int table, int32_t number);
  // All that have the value. Others may be among them: whoever begins with a long one, and whoever
  // had it when an index was begun that isn't complete yet.
  std::vector<int32_t> Holders(const UniqueValue& value);
  // Of the table's first unique field that holds whole numbers; 0: there is none.
  int32_t HighestNumber(int table);

  // The records whose keys lie in a range, by key; either end may be open. Ends are included.
  std::vector<int32_t> Search(const Index& index, std::optional<std::string> from,
                              std::optional<std::string> to);
  // The place of each record, by its number, in the order of the keys; equal ones share it. -1: it
  // isn't there.
  std::vector<int32_t> Ranks(const Index& index);

 private:
  // What the records held when somebody first asked an incomplete index for a value, by its hash.
  // Those that change later have their keys in the index.
  using EarlyValues = std::unordered_multimap<size_t, int32_t>;

  std::vector<std::string> Keys(const Index& index, const LoadedRecord& record) const;
  std::vector<std::string> CutKeys(const Index& index, const LoadedRecord& record) const;
  const EarlyValues& EarlyValuesOf(const Index& index);

  Store& fStore;
  const Schema& fSchema;
  std::vector<Index> fIndexes;
  bool fIsLoaded = false;
  int16_t fLastReference = 0;
  std::map<int16_t, EarlyValues> fEarlyValues;
};

}  // namespace zv::server
