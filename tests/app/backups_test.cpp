// Backups, as methods ask for them, and as the server makes them over the weeks.

#include <glob.h>
#include <gtest/gtest.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

// The method can't report to the test directly, so it saves a record with its findings, and the
// test looks for that in the dump. If a condition fails there is no record. Yesterday is accepted
// as the day of the backup too, for a run over midnight.
TEST(Backups, AreMadeAndDescribedForMethods) {
  std::ofstream(TestHomeFolder() + "/startup.txt") << R"(Back up
$done:=OK
Backup info(0;$day;$hour)
Backup info(2;$state;$text)
Backup info(4;$next;$nextHour)
Restore info(0;$restored;$hour)
$isToday:=($day=Current date) | ($day=(Current date-1))
If ($isToday & ($next>$day) & ($restored=!00/00/0000!))
Create record([Notes])
[Notes]Text:=Number to text($done)+" "+Number to text($state)+" "+$text
Save record([Notes])
End if
)";
  ServerProcess server(R"(database "Notes"
table 1 "Notes"
  field 1 "Text" alpha 80
method "Startup" from startup.txt
user 1 "Designer"
user 2 "Administrator"
)");
  ExpectCleanRun(server, "wait \"Tables\"\nkey cmd+q\n");
  server.Stop();
  // The method joins $done, $state and $text with spaces: 1, 0 and "The copy is whole.".
  EXPECT_NE(server.Dump().find("(\"1 0 The copy is whole.\")"), std::string::npos) << server.Dump();
}

// A library that lets a program live at another time. Empty: it isn't installed.
std::string TimeLibrary() {
  // The folder between "lib" and "faketime" differs from one architecture to another, hence the
  // pattern. The list of paths may only be read if glob returned 0.
  glob_t found{};
  const bool isThere = glob("/usr/lib/*/faketime/libfaketime.so.1", 0, nullptr, &found) == 0;
  const std::string path = isThere ? found.gl_pathv[0] : "";
  globfree(&found);
  return path;
}

// Servers that start while it stands live some days after that one, at eleven in the evening. With
// a speed such as " x1000" their time flies.
class LaterDay {
 public:
  // All of this is done through the environment, which programs inherit when they start. A server
  // that already runs, and the test itself, keep the real time.
  LaterDay(std::tm day, int days, const std::string& speed = {}) {
    // mktime carries days over the end of a month: 30 January plus 5 is day 35, which becomes 4
    // February.
    day.tm_mday += days;
    std::mktime(&day);
    char evening[32];
    // The "@" lets the clock run on from that moment; without it, time would stand still.
    std::strftime(evening, sizeof evening, "@%Y-%m-%d 23:00:00", &day);
    const char* const own = std::getenv("ASAN_OPTIONS");
    // Copied at once, since the setenv below may make the pointer invalid. It is null if the
    // variable isn't set.
    fOwnOptions = own ? own : "";
    // The address sanitizer refuses to start when another library is loaded before its own, as a
    // preloaded one is. The option is added to those that are set already.
    setenv("ASAN_OPTIONS", (fOwnOptions + ":verify_asan_link_order=0").c_str(), true);
    setenv("FAKETIME", (evening + speed).c_str(), true);
    // At normal speed the monotonic clock stays real. When time flies it has to fly too, or waits
    // measured by it would take their full length.
    setenv("DONT_FAKE_MONOTONIC", speed.empty() ? "1" : "0", true);
    // Times of files are then reported as the file system has them.
    setenv("NO_FAKE_STAT", "1", true);
    setenv("LD_PRELOAD", TimeLibrary().c_str(), true);
  }
  ~LaterDay() {
    // Without the preloaded library the other variables have no effect, so they may stay.
    unsetenv("LD_PRELOAD");
    setenv("ASAN_OPTIONS", fOwnOptions.c_str(), true);
  }
  LaterDay(const LaterDay&) = delete;
  LaterDay& operator=(const LaterDay&) = delete;

 private:
  std::string fOwnOptions;
};

// Names of the backups in the home folder, which are told from other ".zvdb" files by the space in
// them. Being sorted, two results can be compared whatever the order of the folder.
std::set<std::string> Sets() {
  std::set<std::string> sets;
  for (const auto& entry : std::filesystem::directory_iterator(TestHomeFolder())) {
    const std::string name = entry.path().filename().string();
    if (name.ends_with(".zvdb") && name.find(' ') != name.npos) sets.insert(name);
  }
  return sets;
}

// First a user plans weekly backups for Fridays in the preferences; then servers that live on
// later days must keep to the plan.
TEST(Backups, AreMadeAsTheUserHasPlanned) {
  SampleServer server;
  const std::string unnamed = TestHomeFolder() + "/Документы";
  std::filesystem::create_directories(unnamed);
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Database"
    click obj "ftab" "Backup Files"
    file ")" + unnamed + R"("
    click obj "b_Choose_Bk"         # settings lack its letters
    key return
    click obj "ftab" "Backup"
    click obj "brd_EveryWeekBackup"
    png plan.png
    click obj "bOK"
    png question.png
    key enter
    click obj "chk_Friday"
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  const std::string settings = ReadTestFile(TestHomeFolder() + "/Preferences/Backup/Backup.xml");
  EXPECT_NE(settings.find("<Frequency>Weekly</Frequency>"), std::string::npos);
  // Skipped only here, so that the dialog and the saved settings are tested without the library as
  // well.
  if (TimeLibrary().empty())
    GTEST_SKIP() << "libfaketime isn't installed: see tools/test_packages.txt";

  constexpr int kFriday = 5, kWeek = 7, kWeeks = 5;
  const std::time_t now = std::time(nullptr);
  const std::tm today = *std::localtime(&now);  // also when midnight comes meanwhile
  // The days to a Friday in the week after this one, from 7 to 13. On a Wednesday it is (5 - 3 +
  // 7) % 7 + 7 = 9, on a Friday 0 + 7 = 7, so it is never today.
  const int first = (kFriday - today.tm_wday + kWeek) % kWeek + kWeek;
  std::set<std::string> sets = Sets();
  // Each week is tried twice, on its Friday and three days later, on Monday. The server only
  // starts and stops, which must be enough to make a backup that is due.
  for (int i = 0; i < kWeeks; ++i)
    for (const int day : {first + i * kWeek, first + i * kWeek + 3}) {
      const LaterDay later(today, day);
      server.Restart();
      server.Stop();
      const bool isFriday = (day - first) % kWeek == 0;
      // The names are compared and not their number, which stays the same when a new backup
      // replaces an old one.
      EXPECT_EQ(isFriday, Sets() != sets) << day << " days later";
      sets = Sets();
    }
  // Of the backups of five Fridays three are left.
  EXPECT_EQ(3, sets.size()) << "the newest ones";
}

// As when their disk was off over the holidays, and nobody starts the server again.
TEST(Backups, GoOnAsPlannedAfterTheyWereGivenUp) {
  if (TimeLibrary().empty())
    GTEST_SKIP() << "libfaketime isn't installed: see tools/test_packages.txt";
  const std::filesystem::path home = TestHomeFolder(), folder = home / "copies";
  std::filesystem::create_directories(home / "Preferences/Backup");
  // The destination doesn't exist yet, so backups fail at first, and by these settings they are
  // given up after one more attempt.
  std::ofstream(home / "Preferences/Backup/Backup.xml") << R"(<?xml version="1.0"?>
<PreferencesZv xmlns="http://zvclient/reserved/2004/backup"><Backup><Settings>
<General><DestinationFolder>/copies/</DestinationFolder></General>
<Advanced><BackupFailure>
<TryBackupAtTheNextScheduledDate>False</TryBackupAtTheNextScheduledDate>
<AbortIfBackupFail>True</AbortIfBackupFail><RetryCountBeforeAbort>1</RetryCountBeforeAbort>
</BackupFailure></Advanced>
</Settings></Backup></PreferencesZv>
)";
  ServerProcess server;
  server.Stop();
  const std::time_t now = std::time(nullptr);
  // At this speed a second lasts nearly 14 hours and a minute about 35 days, so the next planned
  // backup comes within the time that the test waits.
  const LaterDay later(*std::localtime(&now), 1, " x50000");
  server.Restart();
  // Made only after the server has started, so that what it tries before this fails.
  std::filesystem::create_directory(folder);
  // The test's own clock is the real one, since the changed environment reaches only programs
  // started later.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (std::filesystem::is_empty(folder) && std::chrono::steady_clock::now() < end)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_FALSE(std::filesystem::is_empty(folder)) << server.Trace();
}

TEST(Backups, APlanOutlivesALostServer) {
  SampleServer server;
  // The script pauses twice: at the first the server is killed, at the second it comes back. So
  // the first "bOK" meets no server and the second one a new one.
  bool isGone = false;
  const ClientRun run = RunClientWithPause(server, R"(
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Database"
    click obj "ftab" "Backup"
    click obj "brd_EveryWeekBackup"
    click obj "chk_Friday"
    click obj "ftab" "Server"
    pause
    click obj "bOK"
    png gone.png
    key enter
    pause
    click obj "bOK"
    gone "Preferences"
    click obj "bretry"
    wait "Companies: 120 of 120"
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Database"
    click obj "ftab" "Server"
    png back.png
    click obj "bCancel"
    key cmd+q
  )",
                                           [&](pid_t) {
                                             isGone ? server.Restart() : server.Kill();
                                             isGone = !isGone;
                                           });
  ExpectCleanRun(run);
  server.Stop();
  const std::string settings = ReadTestFile(TestHomeFolder() + "/Preferences/Backup/Backup.xml");
  // The plan was chosen before the server went and is saved only by the second "bOK", so it must
  // have been kept in the dialog meanwhile.
  EXPECT_NE(settings.find("<Frequency>Weekly</Frequency>"), std::string::npos) << settings;
}

// The alert needs what the preferences were just asking for.
TEST(Backups, PreferencesDontOpenWithoutTheServer) {
  SampleServer server;
  ExpectCleanRun(RunClientWithPause(server, R"(
    wait "Companies: 120 of 120"
    pause
    key "cmd+,"
    idle 5
    click obj "bquit"
  )",
                                    [&](pid_t) { server.Kill(); }));
}

}  // namespace
}  // namespace zv
