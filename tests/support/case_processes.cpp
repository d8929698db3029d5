/*
 * Runs each case of a test program in a child process, several at once, and prints the output of a
 * case in one piece when it ends. OnTestProgramStart does all this before the framework runs a
 * test itself: Start forks a child, AwaitOne collects whichever ends first, and failed cases get a
 * second run, one by one. The parent then exits with the result, so it never runs the cases
 * itself.
 */
#include "tests/support/case_processes.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <thread>
#include <utility>

#include "tests/support/child_process.h"

namespace zv {
namespace {

// Reports on the case alone, without a head and a sum for each process.
class CasePrinter final : public testing::EmptyTestEventListener {
 public:
  explicit CasePrinter(testing::TestEventListener* printer) : fPrinter(printer) {}
  void OnTestStart(const testing::TestInfo& test) override { fPrinter->OnTestStart(test); }
  void OnTestPartResult(const testing::TestPartResult& part) override {
    fPrinter->OnTestPartResult(part);
  }
  void OnTestEnd(const testing::TestInfo& test) override { fPrinter->OnTestEnd(test); }

 private:
  const std::unique_ptr<testing::TestEventListener> fPrinter;
};

int Run(const std::string& name) {
  constexpr unsigned kLongestRun = 600;  // seconds
  // A case that hangs is ended by the alarm's signal, which AwaitOne counts as a failure.
  alarm(kLongestRun);
  testing::TestEventListeners& listeners = testing::UnitTest::GetInstance()->listeners();
  // Release hands over the printer, which the new listener then owns and deletes.
  listeners.Append(new CasePrinter(listeners.Release(listeners.default_result_printer())));
  GTEST_FLAG_SET(filter, name);
  return RUN_ALL_TESTS();
}

size_t MostAtOnce() {
  const char* wanted = std::getenv("CMAKE_BUILD_PARALLEL_LEVEL");
  // At least 1, also for a text that is no number or an unknown processor count: with 0,
  // OnTestProgramStart would wait for a child before it had started one.
  return std::max(
      wanted ? std::atoi(wanted) : static_cast<int>(std::thread::hardware_concurrency()), 1);
}

void PrintAndClose(FILE* file) {
  // The child wrote through the same open file, so the position stands at the end.
  std::rewind(file);
  std::array<char, 4096> piece;
  while (const size_t size = std::fread(piece.data(), 1, piece.size(), file))
    std::fwrite(piece.data(), 1, size, stdout);
  std::fclose(file);
}

std::string gFolderOfAllCases;

}  // namespace

const std::string& FolderOfAllCases() { return gFolderOfAllCases; }

void CaseProcesses::OnTestProgramStart(const testing::UnitTest& program) {
  // A single case runs right here, and the folder's name stays empty.
  if (fIsCase || program.test_to_run_count() < 2) return;
  std::string folder = std::filesystem::temp_directory_path() / "zvtests-XXXXXX";
  if (!mkdtemp(folder.data())) std::abort();
  gFolderOfAllCases = folder;
  const size_t most = MostAtOnce();
  for (int i = 0; i < program.total_test_suite_count(); ++i) {
    const testing::TestSuite& suite = *program.GetTestSuite(i);
    for (int j = 0; j < suite.total_test_count(); ++j) {
      if (!suite.GetTestInfo(j)->should_run()) continue;
      if (fRunning.size() == most) AwaitOne();
      Start(std::string(suite.name()) + "." + suite.GetTestInfo(j)->name());
    }
  }
  while (!fRunning.empty()) AwaitOne();
  // The list is emptied first, so that it ends up with only the cases that fail twice.
  for (const std::string& name : std::exchange(fFailed, {})) RunAgain(name);
  std::filesystem::remove_all(folder);

  std::printf("%d tests, %zu failed\n", program.test_to_run_count(), fFailed.size());
  for (const std::string& name : fFailed) std::printf("  %s\n", name.c_str());
  std::exit(fFailed.empty() ? EXIT_SUCCESS : EXIT_FAILURE);
}

void CaseProcesses::Start(const std::string& name) {
  FILE* output = std::tmpfile();
  if (!output) std::abort();
  // Text still in the buffers would be copied into the child and printed twice.
  std::fflush(nullptr);
  const pid_t child = ForkChild();
  if (child == 0) {
    fIsCase = true;
    for (const int descriptor : {STDOUT_FILENO, STDERR_FILENO}) dup2(fileno(output), descriptor);
    // Output to a file would otherwise be held back in a large buffer and lost when a signal ends
    // the child.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::exit(Run(name));
  }
  fRunning[child] = {name, output};
}

void CaseProcesses::AwaitOne() {
  int status = 0;
  // If wait fails it returns -1, which is no key of the map, so nothing is extracted.
  const auto ended = fRunning.extract(wait(&status));
  if (!ended) std::abort();
  const auto& [name, output] = ended.mapped();
  PrintAndClose(output);
  if (WIFSIGNALED(status)) std::printf("%s: %s\n", name.c_str(), strsignal(WTERMSIG(status)));
  if (status != 0) fFailed.push_back(name);
}

// As a program of its own, whose sanitizers name the places in the sources again.
void CaseProcesses::RunAgain(const std::string& name) {
  std::printf("Once more: %s\n", name.c_str());
  std::fflush(nullptr);
  const pid_t child = ForkChild();
  if (child == 0) {
    unsetenv("ASAN_OPTIONS");
    const std::string filter = "--gtest_filter=" + name;
    // The filter leaves one case, so the new program runs it itself and starts no children.
    execl("/proc/self/exe", "test", filter.c_str(), nullptr);
    // Reached only if execl fails; the status then counts as a failure.
    _exit(127);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (status != 0) fFailed.push_back(name);
}

}  // namespace zv
