#include "tests/app/client_process.h"

#include <sys/stat.h>
#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>

#include "tests/support/test_places.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

std::string ReadAll(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Address, user, password and the kind of the network component, in fields of fixed width.
void WriteConnectionFile(const std::string& path, const ServerProcess& server) {
  const PStr<81> address = server.Address();
  const PStr<31> user, password = "**************";
  std::ofstream file(path, std::ios::binary);
  const auto write = [&](const auto& field) {
    file.write(reinterpret_cast<const char*>(field.bytes), sizeof field.bytes);
  };
  write(address);
  write(user);
  write(password);
  file.write("\0\x1D", 2);
}

}  // namespace

ClientRun RunClient(const ServerProcess& server, std::string_view script) {
  const std::string home = TestHomeFolder();
  const std::string connection = home + "/test.zvlink", steps = home + "/script.txt",
                    errors = home + "/errors.txt";
  WriteConnectionFile(connection, server);
  std::ofstream(steps) << script;
  const std::string program =
      std::filesystem::read_symlink("/proc/self/exe").parent_path() / "ZvClient";
  const std::string leaks = home + "/leaks.txt";
  std::ofstream(leaks) << "leak:libfontconfig.so\n";  // as in the tests themselves
  const std::string command = "LSAN_OPTIONS='suppressions=" + leaks +
                              "':print_suppressions=0 ZV_SCREEN=1000x700,headless ZV_UISCRIPT='" +
                              steps + "' '" + program + "' '" + connection + "' 2>'" + errors + "'";
  const int result = std::system(command.c_str());
  return {WIFEXITED(result) ? WEXITSTATUS(result) : -1, ReadAll(errors)};
}

ClientRun RunClientWithPause(const ServerProcess& server, std::string_view script,
                             const std::function<void()>& meanwhile) {
  // The client writes into two pipes, and waits at each until somebody reads it.
  const std::string arrived = TestHomeFolder() + "/arrived", goOn = TestHomeFolder() + "/go-on";
  for (const std::string& pipe : {arrived, goOn}) mkfifo(pipe.c_str(), 0600);
  std::string steps(script);
  constexpr std::string_view kPause = "pause\n";
  steps.replace(steps.find(kPause), kPause.size(), "tree " + arrived + "\ntree " + goOn + "\n");

  std::future<ClientRun> run =
      std::async(std::launch::async, [&] { return RunClient(server, steps); });
  ReadAll(arrived);
  meanwhile();
  ReadAll(goOn);
  return run.get();
}

}  // namespace zv
