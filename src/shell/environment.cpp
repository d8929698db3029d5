/*
 * Tells the running process's environment by the kind of its task user; without a user, both
 * answers are false.
 */
#include "shell/environment.h"

#include "lang/interp/process/task_user.h"

namespace zv {
namespace {

bool IsOfKind(int32_t kind) {
  const TaskUser* user = CurrentTaskUser();
  return user && user->kind == kind;
}

}  // namespace

bool IsDesignProcess() { return IsOfKind(kDesignProcess); }
bool IsApplicationProcess() { return IsOfKind(kApplicationProcess); }

}  // namespace zv
