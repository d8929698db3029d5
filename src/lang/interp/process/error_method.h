// The method that takes the errors of a process, in place of dialogs.
#pragma once

namespace zv {

// One is set, exists and may be run. It gets the code in the variable ERROR.
bool HasErrorMethod();
// An error in it doesn't call it again.
bool RunsErrorMethod();

}  // namespace zv
