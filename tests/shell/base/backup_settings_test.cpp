/*
 * Checks when backups are due and that their settings survive storage and transport. Single dates
 * are looked up first; then a year is played through in half hours, with the planner's answers
 * compared to a separate statement of each plan. The document tests write settings to a file or a
 * stream and read them back. They share one set of settings, so a field that gets lost shows up
 * when the whole is compared.
 */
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

// The hour may have a fraction: 10.5 becomes 37800 seconds after midnight.
BackupMoment At(int16_t month, int16_t day, double hour, int16_t year = kYear) {
  return {{day, month, year}, static_cast<int32_t>(hour * kHour)};
}

TEST(BackupSettings, FindTheNextDate) {
  // Hours count on from the start at 8:00, not from the last backup: with every 3 hours, a backup
  // at 10:30 is followed by one at 11:00.
  const auto hourly = [](BackupSettings& plan, int32_t every) {
    plan.rhythm = BackupRhythm::kHourly;
    plan.everyHours = every;
    plan.startTime = 8 * kHour;
  };
  const auto weekly = [](BackupSettings& plan, int32_t every, std::initializer_list<size_t> days) {
    plan.rhythm = BackupRhythm::kWeekly;
    plan.everyWeeks = every;
    // Day 0 is Monday. It gets a time of its own, so a test can tell whether the time was taken
    // from the right day.
    for (const size_t day : days) plan.weekdays[day] = {true, day == 0 ? 20 * kHour : 9 * kHour};
  };
  // A day the month doesn't have falls back to its last one: 29 gives 28 February in 2025, but 29
  // February in 2024.
  const auto monthly = [](BackupSettings& plan, int32_t every, int32_t day) {
    plan.rhythm = BackupRhythm::kMonthly;
    plan.everyMonths = every;
    plan.monthDay = day;
  };
  // Counts of 0 act like 1, and a weekly plan without a weekday falls on Monday at 12:00. Longer
  // steps count from the week or month of the last backup: every 2 weeks on Wednesday, from
  // Thursday 9 January, leads to the 22nd, not the 15th.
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
  // Without a last backup there is nothing to count from, so the backup is due at the moment asked
  // about.
  EXPECT_TRUE(BackupNextDate({}, At(1, 7, 9)) == At(1, 7, 9)) << "there was none yet";
}

// A year of half hours, as the server looks at its plan. Each date has a copy, at once or when the
// server is on again, and there are no others.
TEST(BackupSettings, LeaveNoDateOfThePlanOut) {
  struct Time {
    int day, month, monthDay, hour, half;  // from a Monday on
    bool isLastOfMonth;
    int Weekday() const { return day % 7; }
    // Takes hours with a fraction, so 18 matches only the first half hour after 18:00, and 18.5
    // the second.
    bool Is(double time) const { return hour + half / 2.0 == time; }
  };
  const auto plan = [](BackupRhythm rhythm, int32_t every, int32_t monthDay = 1) {
    BackupSettings settings;
    settings.rhythm = rhythm;
    // The same count goes into the field of each rhythm; the rhythm decides which of them matters.
    settings.everyHours = settings.everyDays = settings.everyWeeks = settings.everyMonths = every;
    settings.startTime = 8 * kHour;
    settings.dayTime = settings.monthTime = 18 * kHour;
    settings.monthDay = monthDay;
    settings.weekdays[1] = {true, 18 * kHour};
    settings.weekdays[6] = {true, 12 * kHour};
    return settings;
  };
  using enum BackupRhythm;
  const struct {
    const char* what;
    BackupSettings settings;
    // States the plan anew from the calendar, without the planner's own calculation, so that the
    // two can be compared.
    std::function<bool(const Time&)> isDate;
  } plans[] = {
      {"every hour", plan(kHourly, 1), [](auto& t) { return t.hour >= 8 && t.half == 0; }},
      {"every 12 hours", plan(kHourly, 12), [](auto& t) { return t.Is(8) || t.Is(20); }},
      {"daily", plan(kDaily, 1), [](auto& t) { return t.Is(18); }},
      {"every 7 days", plan(kDaily, 7), [](auto& t) { return t.Weekday() == 6 && t.Is(18); }},
      {"weekly", plan(kWeekly, 1),
       [](auto& t) { return t.Weekday() == 1 ? t.Is(18) : t.Weekday() == 6 && t.Is(12); }},
      {"every 2 weeks", plan(kWeekly, 2),
       [](auto& t) {
         // The year begins on a Monday, before that week's first date. The copy made then stands
         // for the Sunday before, so two weeks on are the weeks 1, 3, 5 and so on, counted from 0.
         return t.day / 7 % 2 == 1 && (t.Weekday() == 1 ? t.Is(18) : t.Weekday() == 6 && t.Is(12));
       }},
      {"monthly", plan(kMonthly, 1, 12), [](auto& t) { return t.monthDay == 12 && t.Is(18); }},
      {"at the end of each month", plan(kMonthly, 1, BackupSettings::kLastDayOfMonth),
       [](auto& t) { return t.isLastOfMonth && t.Is(18); }},
      {"every 3 months", plan(kMonthly, 3, 12),
       [](auto& t) { return t.month % 3 == 0 && t.monthDay == 12 && t.Is(18); }},
  };
  const struct {
    const char* what;
    std::function<bool(const Time&)> isOn;
  } servers[] = {
      {"always", [](auto&) { return true; }},
      {"from 8 to 17", [](auto& t) { return t.hour >= 8 && t.hour < 17; }},
      {"on workdays", [](auto& t) { return t.Weekday() < 5 && t.hour >= 8 && t.hour < 19; }},
  };
  for (const auto& [server, isOn] : servers)
    for (const auto& [what, settings, isDate] : plans) {
      SCOPED_TRACE(std::string(what) + ", on " + server);
      const double first = DateRecordToDays({30, 12, 2024});
      BackupMoment last;
      bool isMissing = true;  // there was none yet
      int wrong = 0;
      for (int i = 0; i < 365 * 48; ++i) {
        const DateRecord date = DaysToDateRecord(first + i / 48);
        // For example, i = 85 is day 1, a Tuesday, and half hour 37 of it: hour 18, half 1, so
        // 18:30.
        const Time time{i / 48,     date.month, date.day,
                        i % 48 / 2, i % 2,      date.day == DaysInMonth(date.month, date.year)};
        // Noted before asking whether the server is on, so a date that passes while it is off
        // stays missing until it is on again.
        isMissing |= isDate(time);
        if (!isOn(time)) continue;
        // The look comes 20 seconds after the half hour, so a date at that very half hour already
        // lies behind it.
        const BackupMoment now{date, i % 48 * kHour / 2 + 20};
        const bool isDue = !(now < BackupDateBehind(settings, last, now));
        // Counts errors both ways: a copy that is due without a date, and a date that brings no
        // copy.
        wrong += isDue != isMissing;
        // The moment of the copy is kept, not the planned date. A late copy must still not shift
        // the dates after it.
        if (isDue) last = now;
        isMissing = false;
      }
      EXPECT_EQ(wrong, 0);
    }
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
  // The plan is weekly, so this day is not in use, but it has to be kept as well.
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
  // The file already holds the settings of another database when the real ones are written, and
  // these must be what is read afterwards.
  ASSERT_TRUE(WriteBackupSettings(file, "Disk:Other:other.zvdb", {}, error)) << Utf8(error);
  ASSERT_TRUE(WriteBackupSettings(file, kDatabase, settings, error)) << Utf8(error);
  BackupSettings read;
  ASSERT_TRUE(ReadBackupSettings(file, kDatabase, read, error)) << Utf8(error);
  read.last = settings.last;  // the server tells of the last one
  read.lastPath = settings.lastPath;
  read.currentSet = settings.currentSet;
  EXPECT_TRUE(read == settings);
  ASSERT_TRUE(ReadBackupSettings(file, "Disk:Moved:contacts.zvdb", read, error));
  // A folder beside the database follows it: with the database moved from Data to Moved, the
  // backups folder moves along.
  EXPECT_EQ(read.folder, "Disk:Moved:Backups:");
}

TEST_F(BackupDocument, ChangesNothingWhenItIsDamaged) {
  for (const char* text : {"<PreferencesZv><Backup>", "no document"}) {
    SCOPED_TRACE(text);
    Write("Backup.xml", text);
    VFile file(Path("Backup.xml"));
    VText error;
    // Reading starts from settings that differ from the defaults, so a reset or a half-read
    // document would be noticed.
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
    // The second round ends the reply after 100 bytes. The path of the last backup comes early
    // enough to be read; the database is left empty.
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
