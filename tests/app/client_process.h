#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/server_process.h"

namespace zv {

// The whole program on a screen that nobody sees, with a script that plays its user (ui_test.h).
struct ClientRun {
  int status = -1;
  std::string errors;      // what it wrote there
  std::string unmetNeeds;  // see unmet_needs.h
};
// It opens the server's database; the user is the designer, unless he has a password.
ClientRun RunClient(const ServerProcess& server, std::string_view script);
// The same with another main function, in place of the program's own.
ClientRun RunClientAs(int (*main)(int count, char** arguments), const ServerProcess& server,
                      std::string_view script);
// The client stops wherever the script says "pause", until `meanwhile` has returned.
ClientRun RunClientWithPause(const ServerProcess& server, std::string_view script,
                             const std::function<void(pid_t client)>& meanwhile);
// At each "pause" the server goes over to the next of these refusals, see ServerProcess::Refuse.
ClientRun RunRefusedClient(const ServerProcess& server, std::string_view script,
                           const std::vector<std::string>& refusals);

// The client goes on behind its script. Once `isReady` answers True, `meanwhile` runs, and then the
// client is told to end.
ClientRun RunClientWhile(const ServerProcess& server, std::string_view script,
                         const std::function<bool()>& isReady,
                         const std::function<void(pid_t client)>& meanwhile);

// Fails the test unless the client ends in order, and without a word.
void ExpectCleanRun(const ClientRun& run);
inline void ExpectCleanRun(const ServerProcess& server, std::string_view script) {
  ExpectCleanRun(RunClient(server, script));
}

// Steps that run a method of the database by the menu.
inline std::string ExecuteMethod(const std::string& name) {
  return "menu 1703 3\nwait \"Execute Method\"\nclick obj \"listeProc\" \"" + name +
         "\"\nclick obj \"bex\"\ngone \"Execute Method\"\n";
}

// From then on every record is entered in a transaction.
inline constexpr char kAutomaticTransactions[] = R"(
    key cmd+,
    wait "Preferences"
    click obj "ftab" "Program"
    click obj "ftab" "Entry"
    click obj "bautotrans"
    click obj "bOK"
    gone "Preferences"
)";

// What a script has written under this name, and where. Its files lie in ZV_SHOTS, or else in the
// test's home.
std::string ReadScriptFile(std::string_view name);
std::string ScriptFile(std::string_view name);

}  // namespace zv
