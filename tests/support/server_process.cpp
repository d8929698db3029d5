/*
 * Builds a database from its text, starts the server on it as a child process and ends it by
 * signals. The database's path is the stem for trace, refusals and dumps, which lie beside it. A
 * pipe tells the starter when the server is ready and at which port. Process -1 means that none
 * runs, which lets Stop and the destructor follow Kill. Cases with equal text and files can share
 * one build, but each server works on a file of its own.
 */
#include "tests/support/server_process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>

#include "tests/support/case_processes.h"
#include "tests/support/child_process.h"
#include "tests/support/free_port.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

std::string ProgramFolder() {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().string() + "/";
}

// What the program writes to a descriptor goes into a file.
struct Capture {
  int descriptor = -1;  // none
  std::string path;
};

// Answers the child's process number, for the caller to wait for. A program that can't be executed
// ends with 127, as in a shell, so RunToEnd and Start notice it.
int Run(const char* name, const std::vector<std::string>& arguments, const Capture& capture = {}) {
  std::string program = ProgramFolder() + name;
  std::vector<char*> words{program.data()};
  for (const std::string& argument : arguments)
    words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  const int process = ForkChild();
  if (process != 0) return process;
  if (capture.descriptor >= 0)
    dup2(open(capture.path.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600), capture.descriptor);
  execv(program.c_str(), words.data());
  _exit(127);
}

void RunToEnd(const char* program, const std::vector<std::string>& arguments,
              const Capture& capture = {}) {
  int status = 0;
  waitpid(Run(program, arguments, capture), &status, 0);
  EXPECT_EQ(status, 0) << program << " " << arguments.front() << " has failed";
}

void BuildDatabase(std::string_view source, const std::string& base) {
  const std::string text = base + ".zvt";
  // The stream is a temporary, written out and closed at the end of this line, before the server
  // reads the file.
  std::ofstream(text, std::ios::binary) << source;
  if (source.find("\nplugin ") != source.npos)
    RunToEnd("zvpack",
             {TestModuleFolder() + "/SamplePlug.bundle", "-o", TestHomeFolder() + "/sample.pack"});
  RunToEnd("zvserver", {"--build", text, "-o", base + ".zvdb"});
}

// Of a text with all that it may name: the files in the test's home folder.
size_t KeyOf(std::string_view source) {
  // Sorted, since a folder lists its files in no fixed order and the key depends on the order.
  std::set<std::string> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(TestHomeFolder()))
    if (entry.is_regular_file()) files.insert(entry.path().string());
  size_t key = std::hash<std::string_view>{}(source);
  for (const std::string& file : files) {
    // Without the home folder, whose name differs from process to process. The databases made here
    // are left out, or the second one in a test would get another key than the first.
    const std::string place = file.substr(TestHomeFolder().size());
    if (place.starts_with("/served")) continue;
    key = key * 31 + std::hash<std::string>{}(place);
    key = key * 31 + std::hash<std::string>{}(ReadTestFile(file));
  }
  return key;
}

// Building takes longer than most tests: cases with the same text share what the first has built.
std::string MakeDatabase(std::string_view source) {
  static int count = 0;
  const std::string own = TestHomeFolder() + "/served" + std::to_string(++count);
  // Building with a plug-in also leaves sample.pack in the home folder, which a copied database
  // wouldn't bring along.
  const bool leavesFiles = source.find("\nplugin ") != source.npos;
  if (const std::string& folder = FolderOfAllCases(); folder.empty() || leavesFiles) {
    BuildDatabase(source, own);
  } else {
    const std::string common = folder + "/" + std::to_string(KeyOf(source));
    const int lock = open((common + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // Whoever waited here finds the finished file. The rename gives it its name when the copy is
    // complete, so a build cut short leaves no half database under it.
    flock(lock, LOCK_EX);
    if (!std::filesystem::exists(common + ".zvdb")) {
      BuildDatabase(source, own);
      std::filesystem::copy_file(own + ".zvdb", common + ".new");
      std::filesystem::rename(common + ".new", common + ".zvdb");
    } else {
      std::filesystem::copy_file(common + ".zvdb", own + ".zvdb");
    }
    close(lock);
  }
  return own + ".zvdb";
}

}  // namespace

ServerProcess::ServerProcess(std::string_view source, std::vector<std::string> options)
    : fDatabase(MakeDatabase(source)), fOptions(std::move(options)) {
  Start(FreePort());  // where it can be started again
}

void ServerProcess::Start(uint16_t port) {
  int ready[2];
  if (pipe(ready) != 0) std::abort();
  std::vector<std::string> arguments = {fDatabase,
                                        "--port",
                                        std::to_string(port),
                                        "--ready-fd",
                                        std::to_string(ready[1]),
                                        "--refuse",
                                        fDatabase + ".refusals"};
  arguments.insert(arguments.end(), fOptions.begin(), fOptions.end());
  // Opening the trace empties it, so after a restart it tells of the new process alone.
  fProcess = Run("zvserver", arguments, {STDERR_FILENO, fDatabase + ".trace"});
  // With this end closed, a server that dies before it is ready makes the read below answer 0;
  // otherwise it would wait for ever.
  close(ready[1]);
  char text[16] = {};
  EXPECT_GT(read(ready[0], text, sizeof text - 1), 0) << "the server doesn't start";
  close(ready[0]);
  fPort = static_cast<uint16_t>(std::atoi(text));
}

ServerProcess::~ServerProcess() { Stop(); }

void ServerProcess::Stop() {
  if (fProcess < 0) return;
  kill(fProcess, SIGTERM);
  kill(fProcess, SIGINT);  // the second request doesn't wait for clients
  int status = 0;
  waitpid(fProcess, &status, 0);
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "the server ended by itself";
  fProcess = -1;
  if (testing::Test::HasFailure()) std::fputs(Trace().c_str(), stderr);  // it may tell why
}

// A stopped process acts on SIGKILL but holds back SIGTERM and SIGINT, so it is Kill that ends it,
// not Stop.
void ServerProcess::Freeze() { kill(fProcess, SIGSTOP); }

void ServerProcess::Kill() {
  if (fProcess < 0) return;
  kill(fProcess, SIGKILL);
  waitpid(fProcess, nullptr, 0);
  fProcess = -1;
}

void ServerProcess::Refuse(const std::string& lines) const {
  const std::string file = fDatabase + ".refusals";
  // Replaced in one step, so a reader meets the old lines or the new ones, not a part.
  std::ofstream(file + ".new") << lines;
  std::filesystem::rename(file + ".new", file);
}

// The earlier process must have ended by Stop or Kill, for Start overwrites its number.
void ServerProcess::Restart() { Start(fPort); }

void ServerProcess::Update(std::string_view source) const {
  const std::string text = fDatabase + ".zvt";
  std::ofstream(text, std::ios::binary) << source;
  RunToEnd("zvserver", {"--update", text, "-o", fDatabase});
}

std::string ServerProcess::DumpForm(const std::string& name) const {
  const std::string resources = fDatabase + ".rsrc", text = fDatabase + ".forms";
  RunToEnd("zvserver", {"--dump", fDatabase, "--resources"}, {STDOUT_FILENO, resources});
  RunToEnd("formcomp",
           {"dump", "--language", ProgramFolder() + "../Resources/ZvClient.rsrc", resources, name},
           {STDOUT_FILENO, text});
  return ReadTestFile(text);
}

std::string ServerProcess::Dump() const {
  RunToEnd("zvserver", {"--dump", fDatabase}, {STDOUT_FILENO, fDatabase + ".dump"});
  return ReadTestFile(fDatabase + ".dump");
}

std::string ServerProcess::Trace() const { return ReadTestFile(fDatabase + ".trace"); }

}  // namespace zv
