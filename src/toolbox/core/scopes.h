// What is put back as it was at the end of a scope. Each process has its own current port and
// resource file, so both may live across a yield.
#pragma once

#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"

namespace zv {

// The resource file where searches begin.
class StResFile {
 public:
  explicit StResFile(int16_t file) : fBefore(CurResFile()) { UseResFile(file); }
  ~StResFile() { UseResFile(fBefore); }
  StResFile(const StResFile&) = delete;
  StResFile& operator=(const StResFile&) = delete;

 private:
  int16_t fBefore;
};

}  // namespace zv
