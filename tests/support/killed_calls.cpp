/*
 * Forks the work with a rising number of file calls let through, and kills it at the next one. A
 * seccomp filter in the child turns these calls into stops, and the parent counts them with
 * ptrace. The rounds end when a child has exited before its number was reached, or couldn't be
 * traced.
 */
#include "tests/support/killed_calls.h"

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstddef>
#include <vector>

#include "tests/support/child_process.h"

namespace zv {
namespace {

constexpr int kCalls[] = {
    SYS_openat,   SYS_write,    SYS_pwrite64,  SYS_writev,   SYS_ftruncate, SYS_renameat2,
    SYS_renameat, SYS_unlinkat, SYS_fsetxattr, SYS_setxattr, SYS_linkat,    SYS_fchmod,
#ifdef SYS_open
    SYS_open,     SYS_rename,   SYS_unlink,    SYS_link,     SYS_creat,     SYS_chmod,
#endif
};

// From here on each of them stops the process, for whoever follows it.
bool StopAtCalls() {
  std::vector<sock_filter> program = {
      BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
  for (const int call : kCalls) {
    // An equal number goes on to the return below, another one jumps over it to the next
    // comparison.
    program.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, static_cast<uint32_t>(call), 0, 1));
    program.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_TRACE));
  }
  program.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));
  const sock_fprog filter{static_cast<uint16_t>(program.size()), program.data()};
  return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
         prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}

enum class End { kKilled, kByItself, kCantBeFollowed };

End RunUntil(int call, const std::function<void()>& work) {
  constexpr int kCantBeTraced = 99;
  const pid_t child = ForkChild();
  if (child == 0) {
    if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) _exit(kCantBeTraced);
    // Waits until the parent has set its option: without a tracer that asks for these stops, the
    // filtered calls would fail with ENOSYS.
    raise(SIGSTOP);
    if (!StopAtCalls()) _exit(kCantBeTraced);
    work();
    _exit(0);
  }
  int state = 0;
  waitpid(child, &state, 0);
  if (WIFSTOPPED(state)) ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESECCOMP);
  // The first round goes from SIGSTOP to the first filtered call. With `call` 2 there are three
  // rounds: two calls are carried out, and the third is pending when the child is killed.
  for (int stop = 0; stop <= call && WIFSTOPPED(state); ++stop) {
    ptrace(PTRACE_CONT, child, nullptr, nullptr);
    waitpid(child, &state, 0);
  }
  if (WIFSTOPPED(state)) {
    kill(child, SIGKILL);
    waitpid(child, &state, 0);
    return End::kKilled;
  }
  return WIFEXITED(state) && WEXITSTATUS(state) == kCantBeTraced ? End::kCantBeFollowed
                                                                 : End::kByItself;
}

}  // namespace

int KillBeforeEachWrite(const std::function<void()>& work, const std::function<void()>& look) {
  for (int killed = 0;; ++killed) {
    const End end = RunUntil(killed, work);
    if (end == End::kCantBeFollowed) return -1;
    look();
    if (end == End::kByItself) return killed;
  }
}

}  // namespace zv
