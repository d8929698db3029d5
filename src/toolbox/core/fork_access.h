#pragma once

#include "platform/files/forks.h"

namespace zv {

// Reads the first byte of a fork and writes it back. True when any step failed: the file can't be
// changed. An empty fork is left alone.
bool TouchFileFork(const FSSpec& file, bool resourceFork);

}  // namespace zv
