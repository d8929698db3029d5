#include "platform/base/fiber.h"

#include <cxxabi.h>
#include <sanitizer/common_interface_defs.h>
#include <sanitizer/lsan_interface.h>
#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <boost/context/detail/fcontext.hpp>
#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <utility>

namespace zv {

using boost::context::detail::fcontext_t;
using boost::context::detail::jump_fcontext;
using boost::context::detail::make_fcontext;
using boost::context::detail::transfer_t;

namespace {

#ifdef __SANITIZE_ADDRESS__
constexpr bool kSanitized = true;
#else
constexpr bool kSanitized = false;
#endif

// Frames are larger than where the sizes come from, and larger still with the sanitizers' guards.
constexpr size_t kScale = kSanitized ? 4 : 2;
// Font look-up, encryption and XML libraries alone need more than the smallest processes ask for.
constexpr size_t kReserve = 1 << 20;
// More than a page, so that a large frame doesn't step over it.
constexpr size_t kGuard = 1 << 16;
constexpr size_t kMainBytes = 1 << 20;

// The C++ library's record of exceptions being handled belongs to the stack that handles them.
struct ExceptionState {
  void* caught;
  unsigned uncaught;
};

}  // namespace

// The stack, from its lowest address: guard, reserve, usable bytes times kScale.
struct Fiber {
  fcontext_t context = nullptr;
  void (*entry)() = nullptr;
  char* mapped = nullptr;  // null for the main fiber
  size_t usable = kMainBytes;
  ExceptionState exceptions = {};
  int process = 0;
  // For the address sanitizer: the whole stack but the guard, and its own record of the frames.
  const void* low = nullptr;
  size_t bytes = 0;
  void* fakeStack = nullptr;

  char* UsableBase() const { return mapped + kGuard + kReserve; }
  size_t MappedSize() const { return kGuard + kReserve + usable * kScale; }
};

namespace {

Fiber gMain;
Fiber* gCurrent = &gMain;

void ExchangeExceptions(Fiber* from, Fiber* to) {
  void* running = abi::__cxa_get_globals();
  std::memcpy(&from->exceptions, running, sizeof(ExceptionState));
  std::memcpy(running, &to->exceptions, sizeof(ExceptionState));
}

void TellSanitizerOfDeparture([[maybe_unused]] Fiber* from, [[maybe_unused]] const Fiber* to) {
#ifdef __SANITIZE_ADDRESS__
  __sanitizer_start_switch_fiber(&from->fakeStack, to->low, to->bytes);
#endif
}

void TellSanitizerOfArrival([[maybe_unused]] Fiber* from, [[maybe_unused]] void* fakeStack) {
#ifdef __SANITIZE_ADDRESS__
  const void* low;
  size_t bytes;
  __sanitizer_finish_switch_fiber(fakeStack, &low, &bytes);
  if (from == &gMain && !from->low) {
    from->low = low;
    from->bytes = bytes;
  }
#endif
}

// Runs on the new stack. `arrival` says where the fiber that was left resumes.
void Arrive(transfer_t arrival, void* fakeStack) {
  auto* from = static_cast<Fiber*>(arrival.data);
  from->context = arrival.fctx;
  TellSanitizerOfArrival(from, fakeStack);
}

[[noreturn]] void Start(transfer_t arrival) {
  Arrive(arrival, nullptr);
  try {
    gCurrent->entry();
    std::fprintf(stderr, "the entry of process %d returned\n", gCurrent->process);
  } catch (const std::exception& e) {
    std::fprintf(stderr, "process %d: %s\n", gCurrent->process, e.what());
  } catch (...) {
    std::fprintf(stderr, "process %d: unhandled exception\n", gCurrent->process);
  }
  std::abort();
}

struct sigaction gActionBefore;

// Only says what happened: the instruction then faults again, under the handler found.
void ReportOverflow(int, siginfo_t* info, void*) {
  const auto* address = static_cast<const char*>(info->si_addr);
  const char* guard = gCurrent->mapped;
  if (guard && address >= guard && address < guard + kGuard) {
    char text[64];
    const int length =
        std::snprintf(text, sizeof text, "stack overflow in process %d\n", gCurrent->process);
    [[maybe_unused]] const ssize_t written =
        write(STDERR_FILENO, text, static_cast<size_t>(length));
  }
  sigaction(SIGSEGV, &gActionBefore, nullptr);
}

void WatchForOverflows() {
  static char handlerStack[1 << 16];
  stack_t stack = {};
  sigaltstack(nullptr, &stack);
  if (stack.ss_flags & SS_DISABLE) {
    stack = {handlerStack, 0, sizeof handlerStack};
    sigaltstack(&stack, nullptr);
  }
  struct sigaction action = {};
  action.sa_sigaction = ReportOverflow;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigaction(SIGSEGV, &action, &gActionBefore);
}

}  // namespace

Fiber* FiberMake(size_t usableBytes, void (*entry)()) {
  [[maybe_unused]] static const bool watching = (WatchForOverflows(), true);
  const auto page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
  if (usableBytes > INT32_MAX - page) return nullptr;
  auto fiber = std::make_unique<Fiber>();
  fiber->usable = (usableBytes + page - 1) / page * page;
  fiber->entry = entry;
  const size_t size = fiber->MappedSize();
  void* mapped = mmap(nullptr, size, PROT_NONE,
                      MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_STACK, -1, 0);
  if (mapped == MAP_FAILED) return nullptr;
  char* low = static_cast<char*>(mapped) + kGuard;
  if (mprotect(low, size - kGuard, PROT_READ | PROT_WRITE) != 0) {
    munmap(mapped, size);
    return nullptr;
  }
  fiber->mapped = static_cast<char*>(mapped);
  fiber->low = low;
  fiber->bytes = size - kGuard;
  fiber->context = make_fcontext(low + fiber->bytes, fiber->bytes, Start);
#ifdef __SANITIZE_ADDRESS__
  __lsan_register_root_region(low, fiber->bytes);
#endif
  return fiber.release();
}

Fiber* FiberMain() { return &gMain; }

Fiber* FiberCurrent() { return gCurrent; }

void FiberSwitch(Fiber* target) {
  Fiber* const me = gCurrent;
  if (target == me) return;
  gCurrent = target;
  ExchangeExceptions(me, target);
  TellSanitizerOfDeparture(me, target);
  const transfer_t arrival = jump_fcontext(target->context, me);
  Arrive(arrival, me->fakeStack);
}

void FiberDelete(Fiber* fiber) {
  if (!fiber || fiber == &gMain) return;
  assert(fiber != gCurrent);
  // A killed process leaves its objects behind by design. The leak check goes on finding them
  // through the stack, which therefore stays.
  if (!kSanitized) munmap(fiber->mapped, fiber->MappedSize());
  delete fiber;
}

int32_t FiberFreeBytes() {
  if (!gCurrent->mapped) return kMainBytes;
  const auto* frame = static_cast<const char*>(__builtin_frame_address(0));
  const ptrdiff_t left = (frame - gCurrent->UsableBase()) / static_cast<ptrdiff_t>(kScale);
  return static_cast<int32_t>(std::max<ptrdiff_t>(left, 0));
}

void FiberSetProcess(Fiber* fiber, int process) { fiber->process = process; }

}  // namespace zv
