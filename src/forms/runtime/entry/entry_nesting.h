#pragma once

#include <cstdint>

namespace zv {

class saisierec;

// Counts what is under way, while it lives.
class EntryNesting {
 public:
  explicit EntryNesting(saisierec& entry);  // an event, or a dialog that it has opened
  explicit EntryNesting(int32_t& count) : fCount(count) { ++fCount; }
  ~EntryNesting() { --fCount; }
  EntryNesting(const EntryNesting&) = delete;
  EntryNesting& operator=(const EntryNesting&) = delete;

 private:
  int32_t& fCount;
};

}  // namespace zv
