// What forms have saved in a transaction that they have begun by themselves. The user takes it for
// stored; should the server be lost before the transaction ends, he has it nowhere else.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "data/records/record_buffer.h"
#include "toolbox/core/processes.h"

namespace zv {

struct SavedRecord {
  int16_t table = 0;
  int32_t record = 0;
  std::unique_ptr<RecordBuffer> values;
};
// Of each process; empty outside of such a transaction.
inline PerProcess<std::vector<SavedRecord>> gSavedByForms;

}  // namespace zv
