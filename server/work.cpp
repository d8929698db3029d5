#include "server/work.h"

#include <algorithm>

namespace zv::server {

RecordSet NamedSet::SeenBy(int16_t process) const {
  const auto own = created.find(process);
  return own == created.end() ? records : Union(records, own->second);
}

void NamedSet::Fill(int16_t process, const RecordSet& seen) {
  const auto firstNew = std::lower_bound(seen.begin(), seen.end(), kFirstTransactionRecord);
  records = {seen.begin(), firstNew};
  created.clear();
  if (firstNew != seen.end()) created[process] = {firstNew, seen.end()};
}

void NamedWork::ForgetNewRecordsOf(int16_t process) {
  for (auto& [key, set] : sets) set.created.erase(process);
  for (auto& [key, selection] : selections)
    if (selection.process == process) std::erase_if(selection.records, IsNewRecord);
}

size_t NamedWork::Bytes() {
  constexpr size_t kEach = 256;  // name, places in the map
  size_t records = 0, items = 0;
  for (auto& [key, set] : sets) {
    ++items;
    records += set.records.capacity();
    for (const auto& [process, created] : set.created) records += created.capacity();
  }
  for (auto& [key, selection] : selections) {
    ++items;
    records += selection.records.capacity();
  }
  return records * sizeof(int32_t) + items * kEach;
}

size_t Work::Bytes() {
  size_t records = 0;
  for (const auto& [table, work] : tables) records += work.selection.capacity();
  return records * sizeof(int32_t) + named.Bytes() + transaction.bytes;
}

}  // namespace zv::server
