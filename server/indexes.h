#pragma once

// Sorted keys of indexed and unique fields.

#include <optional>
#include <string>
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

  Indexes(Store& store, const Schema& schema) : fStore(store), fSchema(schema) {}

  void Forget() { fIsLoaded = false; }

  const std::vector<Index>& All();
  const Index* Find(int table, const FieldPath& path);
  const Index* Find(int16_t reference);

  // Inside a Change. Streams are empty for records that weren't there or are gone.
  void Update(int table, int32_t record, std::string_view before, std::string_view after);
  int16_t Add(int table, const FieldPath& path, FieldType type, bool isUnique);
  void AddKeys(const Index& index, int32_t record, std::string_view stream);
  void SetComplete(int16_t reference);
  void Drop(int16_t reference);

  // Other records that have one of the stream's values in a unique field.
  std::vector<int32_t> Duplicates(int table, int32_t record, std::string_view stream);

  // The records whose keys lie in a range, by key; either end may be open. Ends are included.
  std::vector<int32_t> Search(const Index& index, std::optional<std::string> from,
                              std::optional<std::string> to);

 private:
  std::vector<std::string> Keys(const Index& index, const LoadedRecord& record) const;

  Store& fStore;
  const Schema& fSchema;
  std::vector<Index> fIndexes;
  bool fIsLoaded = false;
};

}  // namespace zv::server
