/*
 * Forks a child that Linux kills when the thread that forked it ends.
 */
#include "tests/support/child_process.h"

#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

namespace zv {

pid_t ForkChild() {
  const pid_t child = fork();
  if (child == 0) prctl(PR_SET_PDEATHSIG, SIGKILL);
  return child;
}

}  // namespace zv
