/*
 * Runs the client as a child process and gathers how it ended and what it wrote. Each run gets
 * files of its own, written before the fork: the connection, the script, and those that collect
 * errors and unmet needs. The child turns into the client through environment variables and exec,
 * or calls another main function instead. The functions at the end differ in what the test does
 * meanwhile: nothing, something at each pause, or something once a condition holds. All of them
 * wait for the child before they return its run.
 */
#include "tests/app/client_process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "tests/support/child_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

// The client works in this folder, so relative names in a script lead to where ScriptFile looks
// for them.
std::string ScriptFolder() {
  const char* shots = std::getenv("ZV_SHOTS");
  return shots ? shots : TestHomeFolder();
}

// Address, user, password and the kind of the network component, in fields of fixed width.
void WriteConnectionFile(const std::string& path, const ServerProcess& server) {
  const PStr<81> address = server.Address();
  const PStr<31> user, password = "**************";
  std::ofstream file(path, std::ios::binary);
  const auto write = [&](const auto& field) {
    // The whole field is written, its unused end included, so that the next one begins at a fixed
    // place.
    file.write(reinterpret_cast<const char*>(field.bytes), sizeof field.bytes);
  };
  write(address);
  write(user);
  write(password);
  // The length is given because the first byte is zero, which would end a C string.
  file.write("\0\x1D", 2);
}

using MainFunction = int (*)(int count, char** arguments);

class Client {
 public:
  Client(const ServerProcess& server, std::string_view script, MainFunction main = nullptr) {
    static int count = 0;
    fFiles = TestHomeFolder() + "/client" + std::to_string(++count);
    WriteConnectionFile(fFiles + ".zvlink", server);
    std::ofstream(fFiles + ".script") << script;
    std::ofstream(fFiles + ".leaks") << "leak:libfontconfig.so\n";  // as in the tests themselves
    fProcess = ForkChild();
    // Only the child goes in here, and it does not come back to the test.
    if (fProcess == 0) BecomeProgram(main);
  }

  pid_t Process() const { return fProcess; }

  // WNOWAIT leaves the ended child in place, so that Wait can still collect its status. With
  // WNOHANG a running child leaves si_pid at the zero set above.
  bool HasEnded() const {
    siginfo_t end{};
    waitid(P_PID, fProcess, &end, WEXITED | WNOHANG | WNOWAIT);
    return end.si_pid != 0;
  }

  // Call it once, since it removes the child. An end by a signal gives the status -1.
  ClientRun Wait() const {
    int result = 0;
    waitpid(fProcess, &result, 0);
    return {WIFEXITED(result) ? WEXITSTATUS(result) : -1, ReadTestFile(fFiles + ".errors"),
            ReadTestFile(fFiles + ".unmet")};
  }

 private:
  [[noreturn]] void BecomeProgram(MainFunction main) const {
    constexpr unsigned kLongestRun = 240;  // seconds
    const auto set = [](const char* name, const std::string& value) {
      setenv(name, value.c_str(), true);
    };
    set("LSAN_OPTIONS", "print_suppressions=0:suppressions=" + fFiles + ".leaks");
    set("ZV_SCREEN", "1000x700,headless");
    set("ZV_UISCRIPT", fFiles + ".script");
    set("ZV_PATIENCE", "120");  // long enough for a machine that does much else
    set("ZV_UNMET_LOG", fFiles + ".unmet");
    dup2(open((fFiles + ".errors").c_str(), O_WRONLY | O_CREAT, 0600), STDERR_FILENO);
    const std::string program =
        std::filesystem::read_symlink("/proc/self/exe").parent_path() / "ZvClient";
    std::filesystem::current_path(ScriptFolder());
    // The alarm survives execl, so a client that hangs is killed by the signal and reported with
    // -1.
    alarm(kLongestRun);
    std::string link = fFiles + ".zvlink";
    if (main) {
      char* arguments[] = {const_cast<char*>(program.c_str()), link.data(), nullptr};
      // Leaving here keeps the child from going on with the tests of its parent.
      std::exit(main(2, arguments));
    }
    // It returns only when the program could not be started; 127 then tells so.
    execl(program.c_str(), program.c_str(), link.c_str(), nullptr);
    _exit(127);
  }

  std::string fFiles;  // the beginning of their paths
  pid_t fProcess = -1;
};

}  // namespace

ClientRun RunClient(const ServerProcess& server, std::string_view script) {
  return Client(server, script).Wait();
}

ClientRun RunClientAs(MainFunction main, const ServerProcess& server, std::string_view script) {
  return Client(server, script, main).Wait();
}

ClientRun RunClientWithPause(const ServerProcess& server, std::string_view script,
                             const std::function<void(pid_t)>& meanwhile) {
  // The client writes a file, and then into a pipe, where it waits until somebody opens that.
  static std::atomic<int> pauses;  // several may wait side by side
  const std::string number = std::to_string(++pauses);
  const std::string arrived = TestHomeFolder() + "/arrived" + number,
                    goOn = TestHomeFolder() + "/go-on" + number + "-";
  std::string steps(script);
  constexpr std::string_view kPause = "pause\n";
  std::vector<std::string> pipes;
  for (size_t at; (at = steps.find(kPause)) != std::string::npos;) {
    // Each pause needs a pipe of its own, as one that is open already would not stop the client
    // again. With the number 1, two pauses get go-on1-0 and go-on1-1.
    pipes.push_back(goOn + std::to_string(pipes.size()));
    mkfifo(pipes.back().c_str(), 0600);
    steps.replace(at, kPause.size(), "tree " + arrived + "\ntree " + pipes.back() + "\n");
  }

  const Client client(server, steps);
  std::vector<int> opened;
  for (const std::string& pipe : pipes) {
    // Removing the file both notices the arrival and clears the name for the next pause. A client
    // that ended early must not be waited for.
    while (!std::filesystem::remove(arrived) && !client.HasEnded())
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    if (client.HasEnded()) break;
    meanwhile(client.Process());
    // Without blocking, this succeeds even if the client has not reached the pipe yet. The pipe
    // stays open until the client ends, as writing to a pipe without a reader would kill it.
    opened.push_back(open(pipe.c_str(), O_RDONLY | O_NONBLOCK));
  }
  const ClientRun run = client.Wait();
  for (const int pipe : opened) close(pipe);
  return run;
}

ClientRun RunRefusedClient(const ServerProcess& server, std::string_view script,
                           const std::vector<std::string>& refusals) {
  size_t next = 0;
  // More pauses than refusals make at() throw.
  return RunClientWithPause(server, script, [&](pid_t) { server.Refuse(refusals.at(next++)); });
}

ClientRun RunClientWhile(const ServerProcess& server, std::string_view script,
                         const std::function<bool()>& isReady,
                         const std::function<void(pid_t)>& meanwhile) {
  const Client client(server, script);
  while (!isReady()) {
    // A client that ends before the condition holds is returned as it is, and `meanwhile` does not
    // run.
    if (client.HasEnded()) return client.Wait();
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  meanwhile(client.Process());
  kill(client.Process(), SIGTERM);
  return client.Wait();
}

void ExpectCleanRun(const ClientRun& run) {
  EXPECT_EQ(run.status, 0);
  EXPECT_TRUE(run.errors.empty()) << run.errors;
}

std::string ReadScriptFile(std::string_view name) { return ReadTestFile(ScriptFile(name)); }
std::string ScriptFile(std::string_view name) { return ScriptFolder() + "/" + std::string(name); }

}  // namespace zv
