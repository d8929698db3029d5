/*
 * Starts a program as a child and moves bytes through its pipes while our other processes run.
 * Launch hands the child's number and our pipe ends to a Child, whose reads and writes try once a
 * tick and yield in between. Both outputs are emptied into memory together, so a child that fills
 * one of them doesn't stall while we wait for the other or for its input. Wait closes the pipes
 * before it waits, so output has to be read before; Launch and the destructor call Wait too.
 */
#include "toolbox/system/host/process_launcher.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <string_view>
#include <utility>

#include "platform/files/process.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr int32_t kReadTicks = 15;

// Looks once a tick, so that the program can sleep meanwhile.
bool WaitSleeping(const Condition& condition, int32_t ticks = kNoLimit) {
  return WaitYielding(
      [&] {
        // The delay comes only after a look that failed, so a condition that already holds costs
        // no tick.
        if (condition()) return true;
        gProcesses.Delay(gProcesses.Current(), 1);
        return false;
      },
      ticks);
}

void ClosePipe(int& pipe) {
  // The -1 left behind makes a second close harmless; the number itself may belong to another file
  // by then.
  if (pipe >= 0) close(std::exchange(pipe, -1));
}

// What a child writes into one of its pipes. It is taken out at once, or a child that writes much
// into one pipe would never come to the other.
class ChildOutput {
 public:
  // fExists remembers that there was a pipe, since fPipe becomes -1 as well once the output has
  // ended.
  explicit ChildOutput(int pipe) : fPipe(pipe), fExists(pipe >= 0) {}
  ~ChildOutput() { Close(); }
  ChildOutput(const ChildOutput&) = delete;
  ChildOutput& operator=(const ChildOutput&) = delete;

  // Some children never stop writing.
  void Fill() {
    constexpr ssize_t kMostAtOnce = 1 << 20;
    char bytes[16384];
    // The limit is tested before each read: 64 full reads of 16384 bytes make 1048576 and end the
    // loop. What is left stays in the pipe for the next call.
    for (ssize_t total = 0; fPipe >= 0 && total < kMostAtOnce;) {
      const ssize_t count = read(fPipe, bytes, sizeof bytes);
      if (count > 0) {
        fHeld.append(bytes, static_cast<size_t>(count));
        // 0 is the end of the output, and a lasting error counts as the end too. EAGAIN means
        // nothing more for now; after EINTR the loop simply reads again.
        total += count;
      } else if (count == 0 || (errno != EAGAIN && errno != EINTR)) {
        Close();
      } else if (errno == EAGAIN) {
        return;
      }
    }
  }

  int32_t Take(void* bytes, int32_t count) {
    // With 10 bytes held and 4 taken, a call for 20 gets the other 6; a negative count gets none.
    const size_t taken = std::min<size_t>(std::max(count, 0), fHeld.size() - fTaken);
    std::memcpy(bytes, fHeld.data() + fTaken, taken);
    fTaken += taken;
    // The text is dropped only when all of it is taken. IsEmpty relies on this, as it looks at
    // fHeld and not at fTaken.
    if (fTaken == fHeld.size()) {
      fHeld.clear();
      fTaken = 0;
    }
    return static_cast<int32_t>(taken);
  }

  bool Exists() const { return fExists; }
  bool IsEmpty() const { return fHeld.empty(); }
  // The closed pipe alone isn't enough: bytes still held have to be taken first.
  bool HasEnded() const { return fPipe < 0 && IsEmpty(); }
  void Close() { ClosePipe(fPipe); }

 private:
  int fPipe;
  bool fExists;
  std::string fHeld;
  size_t fTaken = 0;  // of what is held
};

// Children that nobody waits for any more. Their ends are taken note of, or they would stay in the
// system's list.
void NoteAbandonedChild(int32_t child) {
  static std::vector<int32_t> abandoned;
  abandoned.push_back(child);
  // The list is gone through only when a child is added, so one that ends later stays in it until
  // the next is abandoned.
  std::erase_if(abandoned, [](int32_t id) {
    int status;
    return ChildEnded(id, &status);
  });
}

// Programs of the working directory come last: one that somebody put there can't take the place of
// an installed one.
std::string FindProgram(const std::string& program) {
  if (program.empty() || program.find('/') != std::string::npos) return program;
  const std::string installed = FindOnSearchPath(program);
  if (!installed.empty()) return installed;
  std::error_code error;
  const std::filesystem::path local = std::filesystem::current_path(error) / program;
  // When neither place has it, the bare name goes on, and the failure shows up in the child.
  return std::filesystem::is_regular_file(local, error) ? local.string() : program;
}

std::string HostPathOf(const VString& folder) {
  if (folder.IsEmpty()) return {};
  constexpr char kNoFolder[] = "/dev/null";  // the child then says that it can't work there
  VText path;
  return VFolder(folder).GetPosixPath(path)
             ? std::string(std::string_view(ByteView(path, kUtf8CharSet)))
             : kNoFolder;
}

}  // namespace

// Our ends of the pipes. They are closed when the process that made the child ends before it.
class VProcessLauncher::Child final : public ProcessClaim {
 public:
  Child(int32_t id, const ChildPipes& pipes)
      : fInput(pipes.input), fOutput(pipes.output), fErrors(pipes.errors), fID(id) {
    NoteHeldBy(gProcesses.Current());
  }
  ~Child() override { Abandon(); }

  bool TakesInput() const { return fInput >= 0; }
  int32_t Write(std::string_view bytes, int32_t ticks);
  void CloseInput() { ClosePipe(fInput); }

  int32_t Read(ChildOutput& output, void* bytes, int32_t count);
  ChildOutput& Output() { return fOutput; }
  ChildOutput& Errors() { return fErrors; }

  void ClosePipes() {
    CloseInput();
    fOutput.Close();
    fErrors.Close();
  }
  int32_t WaitForEnd();
  void Kill() const {
    // The test matters: kill with 0 would reach every process of our own group.
    if (fID > 0) kill(fID, SIGKILL);
  }

  void ReleaseAllOf(ProcessNumber) override { Abandon(); }

 private:
  void FillOutputs() {
    fOutput.Fill();
    fErrors.Fill();
  }
  void Abandon() {
    ClosePipes();
    // This can run twice, at the end of the process and in the destructor; the exchange lets the
    // child be noted only once. After WaitForEnd has seen the end, fID is 0 and nothing is noted.
    if (const int32_t id = std::exchange(fID, 0)) NoteAbandonedChild(id);
  }

  int fInput;
  ChildOutput fOutput, fErrors;
  int32_t fID;  // 0: it has ended, or nobody waits for it
};

int32_t VProcessLauncher::Child::Write(std::string_view bytes, int32_t ticks) {
  size_t written = 0;
  // Answers true when there is no point in going on: all is written, or the pipe gave a lasting
  // error. `written` lies outside, so each try continues where the last one stopped, and a wait
  // that runs out still knows the part that was taken.
  const auto writeAll = [&] {
    while (written < bytes.size()) {
      const ssize_t count = write(fInput, bytes.data() + written, bytes.size() - written);
      if (count >= 0) {
        written += static_cast<size_t>(count);
        continue;
      }
      if (errno == EINTR) continue;
      if (errno != EAGAIN) return true;
      // The pipe is full, perhaps because the child itself is stuck writing to us. Without
      // emptying its outputs here, each side would wait for the other.
      FillOutputs();
      return false;
    }
    return true;
  };
  WaitSleeping(writeAll, ticks);
  return static_cast<int32_t>(written);
}

int32_t VProcessLauncher::Child::Read(ChildOutput& output, void* bytes, int32_t count) {
  if (!output.Exists()) return -1;
  const auto hasNews = [&] {
    // Bytes already held are enough; the pipes are looked at only when there are none.
    if (output.IsEmpty()) FillOutputs();
    return !output.IsEmpty() || output.HasEnded();
  };
  WaitSleeping(hasNews, kReadTicks);
  // After 15 ticks without news, Take answers 0 and the caller may ask again. A process that must
  // stop gets -1 instead, which ends a loop that reads until then.
  if (output.HasEnded() || (output.IsEmpty() && gProcesses.MustStop())) return -1;
  return output.Take(bytes, count);
}

int32_t VProcessLauncher::Child::WaitForEnd() {
  int status = 0;
  // If the wait is broken off, fID stays set, so that the destructor still passes the child on to
  // the abandoned ones.
  if (!fID || !WaitSleeping([&] { return ChildEnded(fID, &status); })) return -1;
  fID = 0;
  return status == 0 ? 0 : -1;
}

VProcessLauncher::VProcessLauncher() = default;
VProcessLauncher::~VProcessLauncher() { Wait(); }

void VProcessLauncher::SetProgramPath(const VString& path) {
  fProgram = std::string_view(ByteView(path, kUtf8CharSet));
}

void VProcessLauncher::AddArgument(const VString& argument) {
  fArguments.emplace_back(std::string_view(ByteView(argument, kUtf8CharSet)));
}

void VProcessLauncher::SetEnvironment(const VArrayString* names, const VArrayString* values,
                                      CharSet charSet) {
  fEnvironment.reset();
  if (!names || !values || names->GetCount() != values->GetCount()) return;
  std::vector<std::string> variables;
  for (int32_t i = 1; i <= names->GetCount(); ++i) {
    const VString* name = names->GetAt(i);
    const VString* value = values->GetAt(i);
    if (!name || !value || name->IsEmpty()) continue;
    std::string variable(std::string_view(ByteView(*name, charSet)));
    variable += '=';
    variable += std::string_view(ByteView(*value, charSet));
    variables.push_back(std::move(variable));
  }
  if (!variables.empty()) fEnvironment = std::move(variables);
}

int32_t VProcessLauncher::Launch() {
  // A launcher has one child at a time, so the former one is finished first, and its unread output
  // is lost.
  Wait();
  const ChildSpec spec{.path = FindProgram(fProgram),
                       .arguments = fArguments,
                       .environment = fEnvironment,
                       .directory = HostPathOf(fDirectory),
                       .pipeInput = fPipeInput,
                       .pipeOutput = fPipeOutput};
  ChildPipes pipes;
  const int32_t child = ChildStart(spec, &pipes);
  if (child < 0) return -1;
  fChild = std::make_unique<Child>(child, pipes);
  return 0;
}

int32_t VProcessLauncher::WriteToChild(const void* bytes, int32_t count, int32_t ticks) {
  if (!fChild || !fChild->TakesInput()) return -1;
  return fChild->Write({static_cast<const char*>(bytes), static_cast<size_t>(std::max(count, 0))},
                       ticks);
}

void VProcessLauncher::CloseChildInput() {
  if (fChild) fChild->CloseInput();
}

int32_t VProcessLauncher::ReadFromChild(void* bytes, int32_t count) {
  return fChild ? fChild->Read(fChild->Output(), bytes, count) : -1;
}

int32_t VProcessLauncher::ReadErrorsFromChild(void* bytes, int32_t count) {
  return fChild ? fChild->Read(fChild->Errors(), bytes, count) : -1;
}

void VProcessLauncher::KillChild() {
  if (fChild) fChild->Kill();
}

int32_t VProcessLauncher::Wait() {
  if (!fChild) return 0;
  // A child that reads its input to the end finishes only once we close our side, so waiting first
  // could last forever.
  fChild->ClosePipes();
  // Without waiting, the result is 0 whatever becomes of the child, and the reset below leaves it
  // among the abandoned ones.
  const int32_t result = fWaitForExit ? fChild->WaitForEnd() : 0;
  fChild.reset();
  return result;
}

}  // namespace zv
