/*
 * Presents this program and a file manager as the only two processes, runs deferred work and
 * signal functions on the main fiber, and starts and reaps child programs. Signals and DeferToWait
 * leave their work in one shared DeferredWork and make its event descriptor readable; whoever
 * waits on that descriptor then calls RunDeferredWork. ChildStart prepares everything before it
 * forks and hands the parent's pipe ends to the caller, who polls ChildEnded for the result.
 */
#include "platform/files/process.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <tuple>

#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"

namespace zv {
namespace {

// Process numbers run from 1 to kFileManager without gaps, which GetNextProcess relies on.
constexpr uint32_t kThisProcess = 1;
constexpr uint32_t kFileManager = 2;
constexpr OSType kOwnSignature = "Zv06"_4;

std::string gTestProgramFile;  // empty: the real one

// What waits for the main fiber. The event descriptor is readable while there is something.
struct DeferredWork {
  // It has no lock, so adding and running work belong on one thread and not in a signal handler.
  std::vector<std::function<void()>> work;
  std::array<void (*)(int), NSIG> handlers = {};
  // Atomic because NoteSignal sets them while other code may be running.
  std::array<std::atomic<bool>, NSIG> arrived = {};
  const int event = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);

  // Wakes add up in the event's counter and a single read clears them, so three wakes cause one
  // round of work. write may be called from a signal handler.
  void Wake() const {
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = write(event, &one, sizeof one);
  }
};

DeferredWork& Deferred() {
  static DeferredWork work;
  return work;
}

// Runs in signal context, so it just sets a flag and wakes. The flag comes first, so that whoever
// is woken finds it. errno is restored because the interrupted code may be about to read it.
void NoteSignal(int signal) {
  const int savedErrno = errno;
  Deferred().arrived[signal] = true;
  Deferred().Wake();
  errno = savedErrno;
}

class Pipe {
 public:
  Pipe() = default;
  ~Pipe() {
    if (read >= 0) close(read);
    if (write >= 0) close(write);
  }
  Pipe(const Pipe&) = delete;
  Pipe& operator=(const Pipe&) = delete;

  // Both ends above the standard descriptors, so that the child can put them there in any order.
  bool Open() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    // Were an end itself 0, 1 or 2, one dup2 in the child could overwrite another end, or do
    // nothing and leave close-on-exec set. If one copy fails, the destructor closes the other.
    read = fcntl(ends[0], F_DUPFD_CLOEXEC, 3);
    write = fcntl(ends[1], F_DUPFD_CLOEXEC, 3);
    close(ends[0]);
    close(ends[1]);
    return read >= 0 && write >= 0;
  }

  int read = -1;
  int write = -1;
};

// Takes the end away from its Pipe, which then won't close it; -1 if the pipe was never opened.
// Not blocking applies to this end alone, and the child's end still blocks.
int TakeEnd(int* end) {
  if (*end >= 0) fcntl(*end, F_SETFL, O_NONBLOCK);
  return std::exchange(*end, -1);
}

// The pointers lead into `texts`, which must outlive them unchanged. The null at the end is what
// execve stops at.
std::vector<char*> PointersTo(const std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
  pointers.push_back(nullptr);
  return pointers;
}

// In the child. Other threads may have held any lock when it was made, so nothing here allocates or
// uses buffered output.
[[noreturn]] void FailChild(const char* path) {
  // Read before the writes below can change errno. This function returns fixed text, whereas
  // strerror may allocate.
  const char* reason = strerrordesc_np(errno);
  const std::array<const char*, 5> parts = {"Error: [", path, "] execv failed (",
                                            reason ? reason : "unknown error", ")\n"};
  for (const char* part : parts) {
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, part, strlen(part));
  }
  // Skips exit functions and buffers that were copied from the parent. The parent learns of the
  // failure through the exit status.
  _exit(1);
}

}  // namespace

OSErr GetCurrentProcess(ProcessSerialNumber* process) {
  *process = {0, kThisProcess};
  return 0;
}

// Starting from {0, 0} this gives 1, then 2, then kErrNoSuchProcess with the number unchanged.
OSErr GetNextProcess(ProcessSerialNumber* process) {
  if (process->high != 0 || process->low >= kFileManager) return kErrNoSuchProcess;
  ++process->low;
  return 0;
}

OSErr GetProcessInformation(const ProcessSerialNumber& process, ProcessInfo* info) {
  if (process.high != 0 || process.low == 0 || process.low > kFileManager) return kErrNoSuchProcess;
  *info = {};
  info->number = process;
  info->signature = process.low == kThisProcess ? kOwnSignature : kFileManagerSignature;
  // The file manager has no program file, so `file` stays empty.
  if (process.low == kFileManager) return 0;

  std::error_code failed;
  const std::string path = gTestProgramFile.empty()
                               ? std::filesystem::read_symlink("/proc/self/exe", failed).string()
                               : gTestProgramFile;
  if (failed) return kErrNotFound;
  FSRef ref;
  const OSErr error = FSPathMakeRef(path, &ref);
  return error ? error : FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &info->file);
}

void TestProgramFile(const std::string& path) { gTestProgramFile = path; }

// Checks that the process can be described and changes nothing.
OSErr SetFrontProcess(const ProcessSerialNumber& process) {
  ProcessInfo info;
  return GetProcessInformation(process, &info);
}

// Writes out stdio buffers, since _exit doesn't; exit functions and static destructors don't run.
void ExitToShell() {
  std::fflush(nullptr);
  _exit(0);
}

void DebugStr(ConstStr255Param message) {
  std::u16string text;
  std::string line;
  TextToUnicode({reinterpret_cast<const char*>(message) + 1, message[0]}, kTextEncodingMacRoman,
                text);
  TextFromUnicode(text, kTextEncodingUTF8, line);
  std::fprintf(stderr, "%s\n", line.c_str());
}

void DeferToWait(std::function<void()> work) {
  Deferred().work.push_back(std::move(work));
  Deferred().Wake();
}

void OnSignal(int signal, void (*function)(int signal)) {
  // Stored before the handler is installed, so a signal that comes at once finds its function, and
  // Deferred() has already been constructed outside signal context. A null function makes the
  // signal ignored.
  Deferred().handlers[signal] = function;
  struct sigaction action = {};
  action.sa_handler = function ? NoteSignal : SIG_IGN;
  action.sa_flags = SA_RESTART;
  sigaction(signal, &action, nullptr);
}

// True from the arrival until RunDeferredWork takes the signal; asking doesn't clear it.
bool IsSignalWaiting(int signal) { return Deferred().arrived[signal]; }

int DeferredWorkDescriptor() { return Deferred().event; }

void RunDeferredWork() {
  DeferredWork& deferred = Deferred();
  uint64_t count;
  // A forked process shares the event, and may have taken it.
  std::ignore = read(deferred.event, &count, sizeof count);
  // The event is emptied before the flags are read, so a signal arriving from now on makes it
  // readable again and isn't lost. Each flag is cleared before its function runs, for the same
  // reason. Repeated arrivals before this point give one call.
  for (int signal = 1; signal < NSIG; ++signal)
    if (deferred.arrived[signal].exchange(false) && deferred.handlers[signal])
      deferred.handlers[signal](signal);
  // What the work itself defers waits for the next time.
  for (const auto& work : std::exchange(deferred.work, {})) work();
}

// Returns the child's process number, or -1 if a pipe or the fork fails. A program that can't be
// executed still counts as started.
int32_t ChildStart(const ChildSpec& spec, ChildPipes* pipes) {
  Pipe input, output, errors;
  if ((spec.pipeInput && !input.Open()) || (spec.pipeOutput && (!output.Open() || !errors.Open())))
    return -1;
  // A named variable, as `arguments` points into it until execve. The lists are built before the
  // fork because the child mustn't allocate.
  const std::vector<std::string> ownName = {spec.path};
  const std::vector<char*> arguments =
      PointersTo(spec.arguments.empty() ? ownName : spec.arguments);
  std::vector<char*> environment;
  if (spec.environment) environment = PointersTo(*spec.environment);
  sigset_t noSignals;
  sigemptyset(&noSignals);

  const pid_t child = fork();
  if (child < 0) return -1;
  if (child == 0) {
    if (spec.pipeInput) dup2(input.read, STDIN_FILENO);
    if (spec.pipeOutput) {
      dup2(output.write, STDOUT_FILENO);
      dup2(errors.write, STDERR_FILENO);
    }
    // Closes everything from 3 up, including descriptors opened without close-on-exec. The pipe
    // ends have been copied by now.
    syscall(SYS_close_range, 3u, ~0u, 0u);
    // An ignored signal and the signal mask would both carry over into the new program.
    signal(SIGPIPE, SIG_DFL);
    sigprocmask(SIG_SETMASK, &noSignals, nullptr);
    // A relative `path` is looked up from this new folder.
    if (!spec.directory.empty() && chdir(spec.directory.c_str()) != 0) FailChild(spec.path.c_str());
    execve(spec.path.c_str(), arguments.data(), spec.environment ? environment.data() : environ);
    FailChild(spec.path.c_str());
  }
  // Ends that aren't taken close on return. The parent must not keep the child's write ends, or it
  // would never see the end of the output.
  if (pipes) *pipes = {TakeEnd(&input.write), TakeEnd(&output.read), TakeEnd(&errors.read)};
  return child;
}

// `status` is in waitpid's form, so exit code 3 arrives as 768. A child that can't be waited for,
// such as one already reaped, counts as ended with status 0.
bool ChildEnded(int32_t child, int* status) {
  int result = 0;
  const pid_t ended = waitpid(child, &result, WNOHANG);
  if (ended == 0) return false;
  *status = ended == child ? result : 0;
  return true;
}

std::string FindOnSearchPath(const std::string& program) {
  const char* variable = getenv("PATH");
  std::string_view folders = variable ? variable : "";
  while (!folders.empty()) {
    const std::string_view folder = folders.substr(0, folders.find(':'));
    // Removes the folder and its colon, or just the folder when it is last. In "/usr/bin::/bin"
    // the empty entry is passed over.
    folders.remove_prefix(std::min(folders.size(), folder.size() + 1));
    const std::string path = std::string(folder) + '/' + program;
    struct stat status;
    if (!folder.empty() && stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode)) return path;
  }
  return {};
}

// Turns Linux error numbers into those of BSD systems: EAGAIN, 11 on Linux, becomes 35. Numbers
// that aren't listed pass unchanged.
int OldErrno(int hostErrno) {
  struct Pair {
    int host, old;
  };
  constexpr Pair kPairs[] = {
      {EAGAIN, 35},       {EINPROGRESS, 36},   {EALREADY, 37},     {ENOTSOCK, 38},
      {EADDRINUSE, 48},   {EADDRNOTAVAIL, 49}, {ENETDOWN, 50},     {ENETUNREACH, 51},
      {ECONNABORTED, 53}, {ECONNRESET, 54},    {ENOBUFS, 55},      {EISCONN, 56},
      {ENOTCONN, 57},     {ETIMEDOUT, 60},     {ECONNREFUSED, 61}, {ENAMETOOLONG, 63},
      {EHOSTUNREACH, 65}, {ENOTEMPTY, 66},
  };
  for (const Pair& pair : kPairs)
    if (pair.host == hostErrno) return pair.old;
  return hostErrno;
}

}  // namespace zv
