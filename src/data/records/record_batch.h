// Changing many records of a table, one after the other. Several travel together, and are stored
// together: either way takes one answer of the server for all of them.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "data/records/table_state.h"
#include "platform/base/bytes.h"

namespace zv {

class RecordBatch {
 public:
  // kAlone: for changes that look at other records, or at what the process does.
  enum class Travel : uint8_t { kAlone, kTogether };
  RecordBatch(int16_t table, std::span<const int32_t> records, Travel travel);
  ~RecordBatch();  // what Save hasn't stored is dropped
  RecordBatch(const RecordBatch&) = delete;
  RecordBatch& operator=(const RecordBatch&) = delete;

  // Makes a record the current one, in the order in which they were given.
  void Load(size_t index);
  // It is changed, or stays as it was, and the next one can be loaded. False as for Save.
  [[nodiscard]] bool Leave(bool isChanged);
  // Everything is stored afterwards, and free for others. False: one of the records was refused,
  // which has been reported while it was the current one. Those before it are stored, all others
  // stay as they were.
  [[nodiscard]] bool Save();
  size_t Refused() const { return fRefused; }

 private:
  struct Changed {
    size_t index;
    std::vector<char> request;
    CurrentRecord record;  // as it was to be stored, in case it is refused
    std::string_view Body() const { return {request.data(), request.size()}; }
  };

  void Ask(size_t first);
  void Release();
  bool SaveTogether(const std::vector<Changed>& changed) const;
  bool SaveOneByOne(std::vector<Changed>& changed);
  void Refuse(Changed& changed, int16_t error);
  bool SaveCurrent();

  const int16_t fTable;
  const std::span<const int32_t> fRecords;
  size_t fMost = 1, fCount = 0;  // that travel together
  size_t fIndex = 0, fEnd = 0;   // of those that were asked for
  std::vector<int32_t> fLocked;  // by them
  std::vector<Changed> fChanged;
  size_t fRefused = 0;
};

}  // namespace zv
