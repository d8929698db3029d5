/*
 * Works out the next backup date from a plan, and carries backup settings between the struct, an
 * XML document and the server's stream. DateAfter takes one step in the plan; BackupNextDate and
 * BackupDateBehind choose where it starts and how often it is repeated. For the document and for
 * the stream, one template lists the fields while a reader or a writer object decides the
 * direction, so both directions stay in step. Readers change a field only when its value could be
 * read. A document must load before the settings or its lists are touched, and Save comes last.
 */
#include "shell/base/backup_settings.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <string_view>

#include "shell/base/xml_prefs.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

constexpr int32_t kDay = 24 * 3600, kHour = 3600, kWeek = 7;

// Goes through a plain count of days, so a step over the end of a month or year needs no care. The
// number may be negative, as in BackupDateBehind.
DateRecord DaysAfter(const DateRecord& date, int64_t days) {
  return DaysToDateRecord(DateRecordToDays(date) + static_cast<double>(days));
}

// 0 is Monday.
int WeekdayOf(const DateRecord& date) {
  constexpr int kOfFirstDay = 4;  // 1 January 1904 was a Friday
  // 4 January 1904 has the count 3, and (3 + 4) % 7 is 0, a Monday.
  return static_cast<int>((static_cast<int64_t>(DateRecordToDays(date)) + kOfFirstDay) % kWeek);
}

BackupMoment HoursLater(const BackupSettings& settings, const BackupMoment& from) {
  // ReplyReader sets no limits to the numbers it takes, so everyHours may be 0 or huge here. At
  // least one hour keeps the walk below moving, and 64 bits hold the product.
  const int64_t step = int64_t{std::max(settings.everyHours, 1)} * kHour;
  const int64_t next = from.time + step;
  // Past midnight the plan begins anew at startTime. Every 5 hours from 2:00, with from at 22:00:
  // next is 27 hours, which gives tomorrow at 2:00.
  if (next >= kDay) return {DaysAfter(from.date, next / kDay), settings.startTime};
  // Walks the times of the plan instead of adding a step to from, so a late backup doesn't shift
  // those after it. With the same plan and from at 8:30 it passes 2:00 and 7:00 and gives 12:00.
  // After 24 steps of whole hours the times only repeat.
  for (int64_t time = settings.startTime, i = 0; i < kDay / kHour; time = (time + step) % kDay, ++i)
    if (time > from.time) return {from.date, static_cast<int32_t>(time)};
  return {DaysAfter(from.date, 1), settings.startTime};
}

BackupMoment WeeksLater(const BackupSettings& settings, const BackupMoment& from,
                        const BackupMoment& now) {
  const auto& days = settings.weekdays;
  const int today = WeekdayOf(from.date);
  const auto at = [&](int day) { return days[static_cast<size_t>(day)]; };
  // A later time on the same day counts only if from lies on the date of now. BackupDateBehind
  // passes one moment for both, and so gets this for any day.
  if (from.date == now.date && at(today).isOn && at(today).time > from.time)
    return {from.date, at(today).time};
  // The rest of the week, up to Sunday, comes before everyWeeks counts. A plan for Tuesday and
  // Friday every 2 weeks uses both days of its week.
  for (int day = today + 1; day < kWeek; ++day)
    if (at(day).isOn) return {DaysAfter(from.date, day - today), at(day).time};
  // The Monday of the next week in turn. From a Wednesday, where today is 2, with everyWeeks 2 it
  // lies 14 - 2 = 12 days on.
  const DateRecord monday =
      DaysAfter(from.date, int64_t{kWeek} * std::max(settings.everyWeeks, 1) - today);
  for (int day = 0; day < kWeek; ++day)
    if (at(day).isOn) return {DaysAfter(monday, day), at(day).time};
  // No weekday is on. There is still a date then: that Monday, at the time of from.
  return {monday, from.time};
}

// From the first of the month: not every month has its 31st.
BackupMoment MonthsLater(const BackupSettings& settings, const BackupMoment& from) {
  // Counted in months, the step carries over into the next year by itself. November 2000 with
  // everyMonths 3: 2000 * 12 + 10 + 3 = 24013, which is year 2001, remainder 1, so February.
  const int64_t months =
      int64_t{from.date.year} * 12 + from.date.month - 1 + std::max(settings.everyMonths, 1);
  // Limited before the cast, since the year from a huge everyMonths would not fit into 16 bits.
  const auto year = static_cast<int16_t>(std::min<int64_t>(months / 12, kLastYear));
  const auto month = static_cast<int16_t>(months % 12 + 1);
  const int32_t last = DaysInMonth(month, year);
  // From 29 on the last day is meant, however long the month is. Days up to 28 exist in every
  // month, so the clamp matters only for 0 and below.
  const int32_t day = settings.monthDay >= BackupSettings::kLastDayOfMonth
                          ? last
                          : std::clamp(settings.monthDay, 1, last);
  return {{static_cast<int16_t>(day), month, year}, settings.monthTime};
}

BackupMoment DateAfter(const BackupSettings& settings, const BackupMoment& from,
                       const BackupMoment& now) {
  // Asked first: without a plan even a database that was never backed up has no date. With a plan,
  // an unset from means that the backup is due now.
  if (settings.rhythm == BackupRhythm::kNever) return {};
  if (!from.IsSet()) return now;
  switch (settings.rhythm) {
    case BackupRhythm::kHourly: return HoursLater(settings, from);
    case BackupRhythm::kDaily:
      return {DaysAfter(from.date, std::max(settings.everyDays, 1)), settings.dayTime};
    case BackupRhythm::kWeekly: return WeeksLater(settings, from, now);
    case BackupRhythm::kMonthly: return MonthsLater(settings, from);
    default: return {};
  }
}

}  // namespace

// One that comes before the first date of its day, week or month stands for the period before.
BackupMoment BackupDateBehind(const BackupSettings& settings, const BackupMoment& copy,
                              const BackupMoment& now) {
  if (!copy.IsSet()) return DateAfter(settings, copy, now);
  // Days back to the end of the period before: the Sunday before, the last day of the previous
  // month, or yesterday. For a weekly plan a copy made on a Wednesday goes back 2 + 1 = 3 days.
  const int days = settings.rhythm == BackupRhythm::kWeekly    ? WeekdayOf(copy.date) + 1
                   : settings.rhythm == BackupRhythm::kMonthly ? copy.date.day
                                                               : 1;
  // The last second of that day, so that an hourly step from it crosses midnight and no time of a
  // weekday plan can still follow on the same day.
  const BackupMoment before{DaysAfter(copy.date, -days), kDay - 1};
  BackupSettings each = settings;
  // With intervals of one, a step from before reaches the first date in the copy's own period and
  // not one several periods on.
  each.everyHours = each.everyDays = each.everyWeeks = each.everyMonths = 1;
  // Daily at 12:00, with a copy made on the 10th at 8:00: before is the 9th at 23:59:59 and the
  // first date is the 10th at 12:00. The copy is earlier, so that noon is still to come.
  if (copy < DateAfter(each, before, before)) return DateAfter(settings, before, before);
  BackupMoment from = copy;
  // Moves the copy back to the time of the plan it belongs to. Every 5 hours from 2:00, a copy
  // made at 20:00 is 18 % 5 = 3 hours off, so from is 17:00 and the next date 22:00. From 20:00
  // itself the step would cross midnight and miss it. The check above has already returned for
  // copies before startTime, so the remainder isn't negative.
  if (settings.rhythm == BackupRhythm::kHourly)
    from.time -= (copy.time - settings.startTime) % (std::max(settings.everyHours, 1) * kHour);
  return DateAfter(settings, from, from);
}

BackupMoment BackupNextDate(const BackupSettings& settings, const BackupMoment& now) {
  constexpr int32_t kMostSteps = 1000;
  // Without an advance the plan goes on from the last backup, so a missed date stays in the past
  // and is due. Otherwise the steps are counted from now.
  if (settings.advance <= 0) return DateAfter(settings, settings.last, now);
  const bool isHourlyToday =
      settings.rhythm == BackupRhythm::kHourly && settings.last.date == now.date;
  BackupMoment from = now;
  // The return below makes one more step. So an advance of 3 means 3 steps from now, but 4 in an
  // hourly plan whose last backup was today. The limit bounds the work when the server sends a
  // huge number.
  for (int32_t i = isHourlyToday ? 0 : 1; i < std::min(settings.advance, kMostSteps); ++i)
    from = DateAfter(settings, from, now);
  return DateAfter(settings, from, now);
}

// --- The document ---

namespace {

constexpr std::string_view kNamespace = "/reserved/2004/backup";
constexpr char kRoot[] = "/PreferencesZv/Backup/Settings/";

struct Word {
  std::string_view text;
  int32_t value;
};
// The first word of a list is what PrefsWriter::Choice writes for a value that isn't in the list,
// so the order matters. Here that is "Fast" and not the word for 0.
constexpr Word kCompressions[] = {{"Fast", 1}, {"None", 0}, {"Compact", 2}};
constexpr Word kRedundancies[] = {{"None", 0}, {"High", 8}, {"Medium", 16}, {"Low", 32}};
constexpr Word kInterlacings[] = {{"None", 0}, {"Low", 16}, {"Medium", 32}, {"High", 64}};
// The numbers must be those of BackupRhythm, as TransferPlan casts between the two.
constexpr Word kRhythms[] = {
    {"Never", 0}, {"Hourly", 1}, {"Daily", 2}, {"Weekly", 3}, {"Monthly", 4}};
// In the order of BackupSettings::weekdays, which TransferPlan goes through by the same index. The
// names are also part of the keys.
constexpr std::string_view kWeekdays[] = {"Monday", "Tuesday",  "Wednesday", "Thursday",
                                          "Friday", "Saturday", "Sunday"};
constexpr std::string_view kLastDay = "Last day of month";

VText PathOf(std::string_view key) { return VText(PView(std::string(kRoot) + std::string(key))); }
std::string BytesOf(const VString& text) { return std::string(std::string_view(ByteView(text))); }

// Both go through the same list of values. What a document lacks stays as it is.
class PrefsReader {
 public:
  explicit PrefsReader(const VXmlPrefs& prefs) : fPrefs(prefs) {}

  void Flag(std::string_view key, bool& flag) {
    bool read = false;
    if (fPrefs.GetBoolean(PathOf(key), read)) flag = read;
  }
  // A value out of range moves to the nearest limit and isn't refused: for "Every", 0 becomes 1
  // and 5000 becomes 1000.
  void Number(std::string_view key, int32_t& number, int32_t least, int32_t most) {
    int32_t read = 0;
    if (fPrefs.GetLong(PathOf(key), read)) number = std::clamp(read, least, most);
  }
  void Text(std::string_view key, std::string& text) {
    VText read;
    if (fPrefs.GetString(PathOf(key), read)) text = BytesOf(read);
  }
  // Held within one day. This also limits retryAfter and transactionTimeout, which are read here
  // too, to 23:59:59.
  void Time(std::string_view key, int32_t& seconds) {
    VText read;
    if (!fPrefs.GetString(PathOf(key), read)) return;
    VHour time;
    time.FromISOText(read);
    seconds = std::clamp(time.GetLong(), 0, kDay - 1);
  }
  template <size_t N>
  void Choice(std::string_view key, int32_t& value, const Word (&words)[N]) {
    // Stays empty when the key is missing. No list has an empty word, so the value is then kept,
    // just as it is for an unknown word.
    std::string text;
    Text(key, text);
    for (const Word& word : words)
      if (word.text == text) value = word.value;
  }
  void Texts(std::string_view key, std::vector<std::string>& texts) {
    VArrayString read;
    if (!fPrefs.GetStringList(PathOf(key), read)) return;
    texts.clear();
    for (int32_t i = 1; i <= read.GetCount(); ++i) {
      VText text;
      read.CopyTo(text, i);
      texts.push_back(BytesOf(text));
    }
  }

 private:
  const VXmlPrefs& fPrefs;
};

// Has the methods of PrefsReader with the same parameters, so that the Transfer templates fit
// both. It changes none of the values it is given.
class PrefsWriter {
 public:
  explicit PrefsWriter(VXmlPrefs& prefs) : fPrefs(prefs) {}

  void Flag(std::string_view key, bool& flag) { fPrefs.SetBoolean(PathOf(key), flag); }
  // The limits hold for reading only; the number is written as it is.
  void Number(std::string_view key, int32_t& number, int32_t, int32_t) {
    fPrefs.SetLong(PathOf(key), number);
  }
  void Text(std::string_view key, std::string& text) {
    fPrefs.SetString(PathOf(key), VText(PView(text)));
  }
  void Time(std::string_view key, int32_t& seconds) {
    fPrefs.SetTimeValue(PathOf(key), VHour(seconds));
  }
  template <size_t N>
  void Choice(std::string_view key, int32_t& value, const Word (&words)[N]) {
    const auto word = std::ranges::find(words, value, &Word::value);
    std::string text(word == std::end(words) ? words[0].text : word->text);
    Text(key, text);
  }
  void Texts(std::string_view key, std::vector<std::string>& texts) {
    VArrayString written;
    for (const std::string& text : texts) written.AppendString(VText(PView(text)));
    fPrefs.SetStringList(PathOf(key), written);
  }

 private:
  VXmlPrefs& fPrefs;
};

// The rhythm and the day of the month have another form in the document. Each is turned into a
// local value, passed through prefs and turned back. In writing, the way back only touches the
// caller's copy.
template <class Prefs>
void TransferPlan(Prefs& prefs, BackupSettings& settings) {
  constexpr int32_t kMost = 1000;
  auto rhythm = static_cast<int32_t>(settings.rhythm);
  prefs.Choice("Scheduler/Frequency", rhythm, kRhythms);
  settings.rhythm = static_cast<BackupRhythm>(rhythm);
  prefs.Number("Scheduler/Hourly/Every", settings.everyHours, 1, kMost);
  prefs.Time("Scheduler/Hourly/StartingAt", settings.startTime);
  prefs.Number("Scheduler/Daily/Every", settings.everyDays, 1, kMost);
  prefs.Time("Scheduler/Daily/Hour", settings.dayTime);
  prefs.Number("Scheduler/Weekly/Every", settings.everyWeeks, 1, kMost);
  for (size_t day = 0; day < std::size(kWeekdays); ++day) {
    const std::string key = "Scheduler/Weekly/" + std::string(kWeekdays[day]);
    prefs.Flag(key + "/Save", settings.weekdays[day].isOn);
    prefs.Time(key + "/Hour", settings.weekdays[day].time);
  }
  prefs.Number("Scheduler/Monthly/Every", settings.everyMonths, 1, kMost);
  prefs.Time("Scheduler/Monthly/Hour", settings.monthTime);
  // In reading, day starts out as the present value, so a missing key keeps it. A number is held
  // within 1 to 28, as 29 is the mark for the last day: "31" gives 28, and only the words give the
  // last day.
  std::string day = settings.monthDay >= BackupSettings::kLastDayOfMonth
                        ? std::string(kLastDay)
                        : std::to_string(settings.monthDay);
  prefs.Text("Scheduler/Monthly/Day", day);
  settings.monthDay = day == kLastDay
                          ? BackupSettings::kLastDayOfMonth
                          : std::clamp(PStringToLong(day), 1, BackupSettings::kLastDayOfMonth - 1);
}

// Leaves out the destination folder, which can't be converted without the path of the database;
// ReadBackupSettings and WriteBackupSettings pass it through themselves. A field added here is
// both read and written.
template <class Prefs>
void TransferSettings(Prefs& prefs, BackupSettings& settings) {
  constexpr int32_t kMostSets = 1000, kMostFailures = 1000;
  prefs.Flag("General/IncludeStructureFile", settings.includesStructure);
  prefs.Flag("General/IncludeDataFile", settings.includesData);
  prefs.Flag("General/IncludeAltStructFile", settings.includesOtherStructure);
  prefs.Texts("General/IncludesFiles", settings.attachedFiles);
  prefs.Flag("Advanced/SetNumber/Enable", settings.keepsSets);
  prefs.Number("Advanced/SetNumber/Value", settings.sets, 1, kMostSets);
  prefs.Flag("Advanced/BackupIfDataChange", settings.onlyIfChanged);
  prefs.Flag("Advanced/EraseOldBackupBefore", settings.erasesFirst);
  prefs.Number("Advanced/FileSegmentation/DefaultSize", settings.segmentSize, 0, INT32_MAX);
  prefs.Flag("Advanced/Transaction/WaitForEndOfTransaction", settings.waitsForTransactions);
  prefs.Time("Advanced/Transaction/Timeout", settings.transactionTimeout);
  prefs.Flag("Advanced/BackupFailure/TryBackupAtTheNextScheduledDate", settings.retriesAsPlanned);
  prefs.Time("Advanced/BackupFailure/TryToBackupAfter", settings.retryAfter);
  prefs.Flag("Advanced/BackupFailure/AbortIfBackupFail", settings.givesUp);
  prefs.Number("Advanced/BackupFailure/RetryCountBeforeAbort", settings.failures, 1, kMostFailures);
  prefs.Choice("Advanced/CompressionRate", settings.compression, kCompressions);
  prefs.Choice("Advanced/Redundancy", settings.redundancy, kRedundancies);
  prefs.Choice("Advanced/Interlacing", settings.interlacing, kInterlacings);
  prefs.Flag("Advanced/AutomaticRestore", settings.restoresItself);
  prefs.Flag("Advanced/AutomaticLogIntegration", settings.integratesLog);
  prefs.Flag("Advanced/AutomaticRestart", settings.restartsItself);
  prefs.Flag("Advanced/CheckArchiveFileDuringBackup", settings.checksArchive);
  prefs.Flag("Advanced/BackupJournalVerboseMode", settings.hasLongJournal);
  TransferPlan(prefs, settings);
}

// --- The folder ---

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind(':') + 1); }

// Inside the database's folder it is written from there: "/Backup/". So both can move together.
std::string StoredFolder(const std::string& folder, const std::string& database) {
  // Empty when the path has no colon: rfind gives npos, and npos + 1 is 0.
  const std::string own = FolderOf(database);
  if (own.empty() || !folder.starts_with(own)) return folder;
  // Keeps the colon that ends own, as it becomes the leading slash. For the database
  // "Disk:Data:Base", the folder "Disk:Data:Backup:" is cut to ":Backup:" and stored as
  // "/Backup/". The database's own folder becomes "/".
  std::string inside = folder.substr(own.size() - 1);
  std::ranges::replace(inside, ':', '/');
  return inside;
}

// The way back from StoredFolder. Only a leading slash marks a folder inside the database's;
// others, and an empty one, pass unchanged. "/Backup/" becomes ":Backup:" and, without its first
// colon, goes behind "Disk:Data:".
std::string RealFolder(std::string stored, const std::string& database) {
  if (!stored.starts_with('/')) return stored;
  std::ranges::replace(stored, '/', ':');
  return FolderOf(database) + stored.substr(1);
}

// --- The last backup of each database ---

struct History {
  // The same position in all six lists belongs to the same database, so an entry must be added to
  // each of them or to none.
  VArrayString databases, paths, logs;
  VArrayLong sets;
  VArrayDate dates;
  VArrayHour times;

  static VText Path(const char* name) {
    return VText(PView("/PreferencesZv/Backup/DataBase/" + std::string(name)));
  }
  // False: there is none, or its lists don't belong together.
  bool Read(const VXmlPrefs& prefs) {
    const bool isRead = prefs.GetStringList(Path("DatabaseName"), databases) &&
                        prefs.GetStringList(Path("LastBackupPath"), paths) &&
                        prefs.GetStringList(Path("LastBackupLogPath"), logs) &&
                        prefs.GetLongList(Path("CurrentBackupSet"), sets) &&
                        prefs.GetDate(Path("LastBackupDate"), dates) &&
                        prefs.GetTime(Path("LastBackupTime"), times);
    // Lists of unequal length could pair a database with the date or path of another, so they
    // count as not read.
    const int32_t count = databases.GetCount();
    return isRead && paths.GetCount() == count && logs.GetCount() == count &&
           sets.GetCount() == count && dates.GetCount() == count && times.GetCount() == count;
  }
  void Write(VXmlPrefs& prefs) const {
    prefs.SetStringList(Path("DatabaseName"), databases);
    prefs.SetStringList(Path("LastBackupPath"), paths);
    prefs.SetStringList(Path("LastBackupLogPath"), logs);
    prefs.SetLongList(Path("CurrentBackupSet"), sets);
    prefs.SetDate(Path("LastBackupDate"), dates);
    prefs.SetTime(Path("LastBackupTime"), times);
  }
};

}  // namespace

// Doesn't look at the history: last, currentSet and the paths of the last backup stay as the
// caller has them.
bool ReadBackupSettings(VFile& file, const std::string& database, BackupSettings& settings,
                        VString& error) {
  VXmlPrefsFile prefs(file, kNamespace);
  if (!prefs.Load()) {
    error = prefs.GetErrorText();
    return false;
  }
  PrefsReader reader(prefs);
  TransferSettings(reader, settings);
  // The present folder goes in as it would be stored. If the key is missing, RealFolder turns it
  // back into the same folder.
  std::string folder = StoredFolder(settings.folder, database);
  reader.Text("General/DestinationFolder", folder);
  settings.folder = RealFolder(folder, database);
  return true;
}

bool WriteBackupSettings(VFile& file, const std::string& database, const BackupSettings& settings,
                         VString& error) {
  VXmlPrefsFile prefs(file, kNamespace);
  if (!prefs.Load()) {
    error = prefs.GetErrorText();
    return false;
  }
  auto read = std::make_unique<History>();
  // A failed Read may have filled some of the lists, so a new object with six empty ones takes its
  // place.
  if (!read->Read(prefs)) read = std::make_unique<History>();
  History& history = *read;
  const VText name{PView(database)};
  int32_t own = history.databases.Find(name);
  // Positions count from 1. A new database first gets a blank entry in each list, so that they
  // stay equally long and the lines below can fill its place whether it is new or not.
  if (own < 1) {
    own = history.databases.AppendString(name);
    history.paths.AppendString(VText());
    history.logs.AppendString(VText());
    history.sets.AppendLong(0);
    history.dates.AppendDate({});
    history.times.AppendTime(0);
  }
  history.paths.FromString(VText(PView(settings.lastPath)), own);
  history.logs.FromString(VText(PView(settings.lastLogPath)), own);
  history.sets.FromLong(settings.currentSet, own);
  history.dates.FromDate(settings.last.date, own);
  history.times.FromTime(settings.last.time, own);
  history.Write(prefs);

  // The Transfer templates take references they may write to, so they get a copy.
  BackupSettings written = settings;
  PrefsWriter writer(prefs);
  TransferSettings(writer, written);
  std::string folder = StoredFolder(settings.folder, database);
  writer.Text("General/DestinationFolder", folder);
  return prefs.Save();
}

// --- What the server tells ---

namespace {

// Both go through the same list of values.
class ReplyReader {
 public:
  explicit ReplyReader(VStream& stream) : fStream(stream) {}
  // The type of a field picks the overload and with it the form in the stream: a bool goes as a
  // byte, an int16_t as a short, an int32_t as a long. Another type for a field of BackupSettings
  // would thus change the reply.
  void operator()(bool& flag) { Take(flag, fStream.GetByte() != 0); }
  void operator()(int32_t& number) { Take(number, fStream.GetLong()); }
  void operator()(int16_t& number) { Take(number, fStream.GetShort()); }
  void operator()(std::string& text) {
    VText read;
    fStream.ReadObject(read);
    Take(text, BytesOf(read));
  }
  void Time(int32_t& seconds) {
    VHour read;
    fStream.ReadObject(read);
    Take(seconds, read.GetLong());
  }
  void Date(DateRecord& date) {
    VDate read;
    fStream.ReadObject(read);
    Take(date, read.GetDate());
  }
  void Texts(std::vector<std::string>& texts) {
    VArrayString read;
    fStream.ReadObject(read);
    if (fStream.GetError() != 0) return;
    texts.clear();
    for (int32_t i = 1; i <= read.GetCount(); ++i) texts.push_back(BytesOf(*read.GetAt(i)));
  }

 private:
  template <class T>
  void Take(T& value, const T& read) {
    // Checked after the read, so a failed one leaves the field alone. That is how a shorter reply
    // is taken: the fields behind its end keep their values.
    if (fStream.GetError() == 0) value = read;
  }
  VStream& fStream;
};

class ReplyWriter {
 public:
  explicit ReplyWriter(VStream& stream) : fStream(stream) {}
  void operator()(bool& flag) { fStream.PutByte(flag); }
  void operator()(int32_t& number) { fStream.PutLong(number); }
  void operator()(int16_t& number) { fStream.PutShort(number); }
  void operator()(std::string& text) { fStream.WriteObject(VText(PView(text))); }
  void Time(int32_t& seconds) { fStream.WriteObject(VHour(seconds)); }
  void Date(DateRecord& date) { fStream.WriteObject(VDate(date)); }
  void Texts(std::vector<std::string>& texts) {
    VArrayString written;
    for (const std::string& text : texts) written.AppendString(VText(PView(text)));
    fStream.WriteObject(written);
  }

 private:
  VStream& fStream;
};

// The order of the calls is the format. There are no keys, so a value added or moved here shifts
// those that follow, and both ends must agree. Compression, redundancy, interlacing and the
// switches for restoring, log integration, restart, archive check and long journal aren't told;
// reading leaves them as they are.
template <class Reply>
void TransferReply(Reply& reply, BackupSettings& settings, std::string& database) {
  reply(settings.lastPath);
  reply(settings.lastLogPath);
  reply.Date(settings.last.date);
  reply.Time(settings.last.time);
  reply(settings.currentSet);
  reply(settings.includesStructure);
  reply(settings.includesData);
  reply(settings.includesOtherStructure);
  reply.Texts(settings.attachedFiles);
  reply(settings.folder);
  reply(settings.keepsSets);
  reply(settings.sets);
  reply(settings.onlyIfChanged);
  reply(settings.erasesFirst);
  reply(settings.segmentSize);
  reply(settings.waitsForTransactions);
  reply.Time(settings.transactionTimeout);
  reply(settings.retriesAsPlanned);
  reply.Time(settings.retryAfter);
  auto rhythm = static_cast<int32_t>(settings.rhythm);
  reply(rhythm);
  constexpr int32_t kLast = static_cast<int32_t>(BackupRhythm::kMonthly);
  // A number that is no rhythm, such as 7, becomes kNever, so nothing is planned by a value the
  // enum doesn't have.
  settings.rhythm =
      rhythm < 0 || rhythm > kLast ? BackupRhythm::kNever : static_cast<BackupRhythm>(rhythm);
  reply(settings.everyHours);
  reply.Time(settings.startTime);
  reply(settings.everyDays);
  reply.Time(settings.dayTime);
  reply(settings.everyWeeks);
  // All seven times come before the seven flags, unlike in the document, where each day has its
  // two together.
  for (BackupSettings::Weekday& day : settings.weekdays) reply.Time(day.time);
  for (BackupSettings::Weekday& day : settings.weekdays) reply(day.isOn);
  reply(settings.everyMonths);
  reply.Time(settings.monthTime);
  reply(settings.monthDay);
  reply(settings.status);
  reply(settings.givesUp);
  reply(settings.failures);
  reply(settings.advance);
  reply(database);
}

}  // namespace

void WriteBackupReply(VStream& stream, const BackupSettings& settings,
                      const std::string& database) {
  BackupSettings told = settings;
  std::string path = database;
  ReplyWriter writer(stream);
  TransferReply(writer, told, path);
}

void ReadBackupReply(VStream& stream, BackupSettings& settings, std::string& database) {
  ReplyReader reader(stream);
  // These are the last values of the reply. If it ends before them, Take leaves them alone, and
  // without the reset those of an earlier reply would pass for new ones.
  settings.givesUp = false;
  settings.failures = settings.advance = 0;
  database.clear();
  TransferReply(reader, settings, database);
}

void WriteBackupMoment(VStream& stream, const BackupMoment& moment) {
  BackupMoment told = moment;
  ReplyWriter writer(stream);
  // Date before time, the order in which ReadBackupMoment takes them.
  writer.Date(told.date);
  writer.Time(told.time);
}

void ReadBackupMoment(VStream& stream, BackupMoment& moment) {
  ReplyReader reader(stream);
  reader.Date(moment.date);
  reader.Time(moment.time);
}

}  // namespace zv
