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

}  // namespace zv::server
