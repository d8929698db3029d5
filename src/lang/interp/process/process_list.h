// The records of all processes, for those that start and end them.
#pragma once

#include <memory>
#include <vector>

#include "lang/interp/process/task_user.h"

namespace zv {

// By number; that of the main program is 0. Null: the number was never used. Those that have not
// ended are TaskUsers.
std::vector<std::unique_ptr<TaskUserBasic>>& ProcessUserList();

}  // namespace zv
