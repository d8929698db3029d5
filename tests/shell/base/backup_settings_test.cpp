#include "shell/base/backup_settings.h"

#include <functional>

#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/stream.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

constexpr int32_t kHour = 3600;
constexpr int16_t kYear = 2025;  // 6 January is a Monday

BackupMoment At(int16_t month, int16_t day, double hour, int16_t year = kYear) {
  return {{day, month, year}, static_cast<int32_t>(hour * kHour)};
}

TEST(BackupSettings, FindTheNextDate) {
  const auto hourly = [](BackupSettings& plan, int32_t every) {
    plan.rhythm = BackupRhythm::kHourly;
    plan.everyHours = every;
    plan.startTime = 8 * kHour;
  };
  const auto weekly = [](BackupSettings& plan, int32_t every, std::initializer_list<size_t> days) {
    plan.rhythm = BackupRhythm::kWeekly;
    plan.everyWeeks = every;
    for (const size_t day : days) plan.weekdays[day] = {true, day == 0 ? 20 * kHour : 9 * kHour};
  };
  const auto monthly = [](BackupSettings& plan, int32_t every, int32_t day) {
    plan.rhythm = BackupRhythm::kMonthly;
    plan.everyMonths = every;
    plan.monthDay = day;
  };
  const struct {
    const char* what;
    std::function<void(BackupSettings&)> plan;
    BackupMoment from, next;
  } cases[] = {
      {"later today", [&](auto& plan) { hourly(plan, 3); }, At(1, 7, 10.5), At(1, 7, 11)},
      {"tomorrow", [&](auto& plan) { hourly(plan, 3); }, At(1, 7, 22.5), At(1, 8, 8)},
      {"no hours", [&](auto& plan) { hourly(plan, 0); }, At(1, 7, 10.5), At(1, 7, 11)},
      {"daily", [](auto&) {}, At(12, 31, 23), At(1, 1, 12, kYear + 1)},
      {"no days", [](auto& plan) { plan.everyDays = 0; }, At(1, 7, 23), At(1, 8, 12)},
      {"this week",
       [&](auto& plan) {
         weekly(plan, 1, {0, 3});
       },
       At(1, 7, 12), At(1, 9, 9)},
      {"next week",
       [&](auto& plan) {
         weekly(plan, 1, {0, 3});
       },
       At(1, 10, 12), At(1, 13, 20)},
      {"two weeks on", [&](auto& plan) { weekly(plan, 2, {2}); }, At(1, 9, 12), At(1, 22, 9)},
      {"no weekday", [&](auto& plan) { weekly(plan, 1, {}); }, At(1, 9, 12), At(1, 13, 12)},
      {"last of February", [&](auto& plan) { monthly(plan, 1, 29); }, At(1, 31, 9), At(2, 28, 12)},
      {"in a leap year", [&](auto& plan) { monthly(plan, 1, 29); }, At(1, 15, 9, 2024),
       At(2, 29, 12, 2024)},
      {"the 12th", [&](auto& plan) { monthly(plan, 1, 12); }, At(1, 15, 9), At(2, 12, 12)},
      {"over the year", [&](auto& plan) { monthly(plan, 3, 1); }, At(11, 30, 9),
       At(2, 1, 12, kYear + 1)},
      {"never", [](auto& plan) { plan.rhythm = BackupRhythm::kNever; }, At(1, 7, 9), {}},
  };
  for (const auto& [what, plan, from, next] : cases) {
    SCOPED_TRACE(what);
    BackupSettings settings;
    plan(settings);
    settings.last = from;
    const BackupMoment found = BackupNextDate(settings, from);
    EXPECT_EQ(found.date.year, next.date.year);
    EXPECT_EQ(found.date.month, next.date.month);
    EXPECT_EQ(found.date.day, next.date.day);
    EXPECT_EQ(found.time, next.time);
  }
  EXPECT_TRUE(BackupNextDate({}, At(1, 7, 9)) == At(1, 7, 9)) << "there was none yet";
}

BackupSettings UnusualSettings() {
  BackupSettings settings;
  settings.last = At(1, 7, 12.5);
  settings.lastPath = "Disk:Data:contacts 0012.zvdb";
  settings.currentSet = 12;
  settings.attachedFiles = {"Disk:Letters:", "Disk:caf\x8E.txt"};
  settings.folder = "Disk:Data:Backups:";
  settings.sets = 5;
  settings.onlyIfChanged = true;
  settings.retriesAsPlanned = false;
  settings.retryAfter = 90;
  settings.rhythm = BackupRhythm::kWeekly;
  settings.weekdays[4] = {true, 18 * kHour + 1800};
  settings.monthDay = BackupSettings::kLastDayOfMonth;
  return settings;
}

class BackupDocument : public FilesTest {
 protected:
  BackupDocument() { OpenTestResources(); }
};

TEST_F(BackupDocument, KeepsAllSettings) {
  constexpr char kDatabase[] = "Disk:Data:contacts.zvdb";
  VFile file(Path("Backup.xml"));
  VText error;
  const BackupSettings settings = UnusualSettings();
  ASSERT_TRUE(WriteBackupSettings(file, "Disk:Other:other.zvdb", {}, error)) << Utf8(error);
  ASSERT_TRUE(WriteBackupSettings(file, kDatabase, settings, error)) << Utf8(error);
  BackupSettings read;
  ASSERT_TRUE(ReadBackupSettings(file, kDatabase, read, error)) << Utf8(error);
  read.last = settings.last;  // the server tells of the last one
  read.lastPath = settings.lastPath;
  read.currentSet = settings.currentSet;
  EXPECT_TRUE(read == settings);
  ASSERT_TRUE(ReadBackupSettings(file, "Disk:Moved:contacts.zvdb", read, error));
  EXPECT_EQ(read.folder, "Disk:Moved:Backups:");
}

TEST_F(BackupDocument, ChangesNothingWhenItIsDamaged) {
  for (const char* text : {"<PreferencesZv><Backup>", "no document"}) {
    SCOPED_TRACE(text);
    Write("Backup.xml", text);
    VFile file(Path("Backup.xml"));
    VText error;
    BackupSettings read = UnusualSettings();
    EXPECT_FALSE(ReadBackupSettings(file, "Disk:contacts.zvdb", read, error));
    EXPECT_FALSE(error.IsEmpty());
    EXPECT_TRUE(read == UnusualSettings());
  }
}

TEST_F(BackupDocument, TravelsToClients) {
  VHandleStream stream;
  ASSERT_EQ(stream.DoOpenWriting(), 0);
  WriteBackupReply(stream, UnusualSettings(), "Disk:Data:contacts.zvdb");
  stream.DoCloseWriting(true);
  const OwnedHandle bytes = stream.TakeHandle();
  for (const bool isWhole : {true, false}) {
    VPtrStream reply(*bytes.get(), isWhole ? GetHandleSize(bytes.get()) : 100);
    ASSERT_EQ(reply.DoOpenReading(), 0);
    BackupSettings read;
    std::string database;
    ReadBackupReply(reply, read, database);
    EXPECT_EQ(read == UnusualSettings(), isWhole);
    EXPECT_EQ(read.lastPath, UnusualSettings().lastPath);
    EXPECT_EQ(database, isWhole ? "Disk:Data:contacts.zvdb" : "");
  }
}

}  // namespace
}  // namespace zv
