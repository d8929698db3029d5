// Names that come from outside, as names of files and folders.
#pragma once

#include "toolbox/core/string.h"

namespace zv {

// One plain component of a path, whatever the text holds: separators and control characters become
// "_", and what a disk can't hold is cut, with a mark that keeps different names apart.
VText SafeFileName(const VString& name);

}  // namespace zv
