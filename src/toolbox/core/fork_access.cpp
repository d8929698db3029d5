#include "toolbox/core/fork_access.h"

#include "toolbox/core/last_error.h"

namespace zv {

bool TouchFileFork(const FSSpec& file, bool resourceFork) {
  int16_t fork;
  LastError = resourceFork ? FSpOpenRF(file, kPermReadWrite, &fork)
                           : FSpOpenDF(file, kPermReadWrite, &fork);
  if (LastError) return true;
  int64_t size = 0;
  OSErr error = GetEOF(fork, &size);
  if (!error && size > 0) {
    char first;
    error = ReadFileTimed(&first, 1, fork);
    if (!error) error = SetFPosErr(0, fork);
    if (!error) error = WriteFileTimed(&first, 1, fork);
  }
  const OSErr closing = FSCloseErr(fork);
  if (!error) error = closing;
  LastError = error;
  return error != 0;
}

}  // namespace zv
