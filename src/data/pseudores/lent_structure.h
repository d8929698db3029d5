// A file of resources that stands for the structure: a library of form objects has styles, tips,
// lists and pictures as a database has.
#pragma once

#include <cstdint>

namespace zv {

// Whatever the running process reads or changes in the structure meanwhile lies in that open file,
// and nowhere else. Other processes keep the database's own.
class StLentStructure {
 public:
  explicit StLentStructure(int16_t file);
  ~StLentStructure();
  StLentStructure(const StLentStructure&) = delete;
  StLentStructure& operator=(const StLentStructure&) = delete;

 private:
  const int16_t fBefore;
};
bool IsStructureLent();

}  // namespace zv
