/*
 * Keeps a session's selections and sets usable while others delete records and processes create
 * new ones. TableWork::Keep tells ArrayPlaces what has moved, and Fit later judges by that whether
 * an array may be written back. NamedSet holds new records apart by process.
 */
#include "server/work.h"

#include <algorithm>

namespace zv::server {

void ArrayPlaces::Read(size_t begin, size_t end) {
  // What begins elsewhere may be pieced together with something from before.
  if (HaveMoved() && (begin <= fFirstMoved || fSizes.contains(begin)))
    fSizes.insert(end);
  else
    fOldSize = std::max(fOldSize, end);
}

void ArrayPlaces::MoveUp(size_t first) {
  fFirstMoved = std::min(fFirstMoved, first);
  if (!fSizes.empty()) fOldSize = std::max(fOldSize, *fSizes.rbegin());
  fSizes.clear();
}

// After reading 10 places and a move from place 4 on, sizes up to 4 fit, 5 to 10 don't, and 11
// does. Reading 0 to 9 anew makes 9 fit again.
bool ArrayPlaces::Fit(size_t size) const {
  return size <= fFirstMoved || size > fOldSize || fSizes.contains(size);
}

void TableWork::Keep(std::vector<int32_t> records) {
  if (records.size() != selection.size()) {
    // The records must be the old selection without the deleted ones, in the same order. Then
    // equal sizes mean no change, and the first difference is where places moved.
    const auto moved = std::ranges::mismatch(records, selection).in1;
    arrays.MoveUp(size_t(moved - records.begin()));
    selection = std::move(records);
    ++stamp;
  }
  // After MoveUp, which forgets the sizes read before it.
  arrays.Read(0, selection.size());
}

RecordSet NamedSet::SeenBy(int16_t process) const {
  const auto own = created.find(process);
  return own == created.end() ? records : Union(records, own->second);
}

void NamedSet::Fill(int16_t process, const RecordSet& seen) {
  // Needs sorted records: new ones have the highest numbers and form the tail.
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
