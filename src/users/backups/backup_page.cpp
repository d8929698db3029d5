#include "users/backups/backup_page.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string>
#include <utility>

#include "lang/values/array_value.h"
#include "platform/base/text_encodings.h"
#include "resources/forms/shell/backups.h"
#include "resources/lang/errors.h"
#include "shell/base/folder_paths.h"
#include "shell/dialog_rows.h"
#include "shell/preferences/preference_pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_dialogs.h"
#include "users/access/access_tests.h"
#include "users/backups/backup_info.h"

namespace zv {
namespace {

constexpr char kFiles[] = "lst_JointedFile", kFolder[] = "txt_DestFolder",
               kDelayUnit[] = "pop_BkRetryUM", kDelay[] = "txt_BkRetry";

// While the dialog is open.
struct Page {
  BackupSettings settings, before;
  std::string database;  // its path; empty: the page only shows
  bool isKnown = false;  // the server has answered
};
Page gPage;

// --- Tables of what the objects show ---

constexpr DialogRange kAtLeastOne{1, INT32_MAX};
const DialogRow<BackupSettings> kNumbers[] = {
    NumberRow("txt_BkHours", &BackupSettings::everyHours, kAtLeastOne),
    NumberRow("txt_BkDays", &BackupSettings::everyDays, kAtLeastOne),
    NumberRow("txt_BkWeeks", &BackupSettings::everyWeeks, kAtLeastOne),
    NumberRow("txt_BkMonth", &BackupSettings::everyMonths, kAtLeastOne),
    NumberRow("txt_SetNumber", &BackupSettings::sets, kAtLeastOne),
    NumberRow("txt_NumberAttempts", &BackupSettings::failures, kAtLeastOne)};
const DialogRow<BackupSettings> kSwitches[] = {
    RadioRow("brd_NeverBackup", &BackupSettings::rhythm, BackupRhythm::kNever),
    RadioRow("brd_EveryXHoursBackup", &BackupSettings::rhythm, BackupRhythm::kHourly),
    RadioRow("brd_EveryDayBackup", &BackupSettings::rhythm, BackupRhythm::kDaily),
    RadioRow("brd_EveryWeekBackup", &BackupSettings::rhythm, BackupRhythm::kWeekly),
    RadioRow("brd_EveryMonthBackup", &BackupSettings::rhythm, BackupRhythm::kMonthly),
    FlagRow("chk_KeepLastBackup", &BackupSettings::keepsSets),
    FlagRow("chk_BackupIfDataChange", &BackupSettings::onlyIfChanged),
    FlagRow("chk_AbortAfter", &BackupSettings::givesUp),
    RadioRow("ard2_RetryToScheduled", &BackupSettings::retriesAsPlanned, true),
    RadioRow("ard2_RetryAfter", &BackupSettings::retriesAsPlanned, false)};

struct HourField {
  const char* name;
  int32_t BackupSettings::*value;
};
constexpr HourField kHourMenus[] = {{"pop_StartingTime", &BackupSettings::startTime},
                                    {"pop_DailySaveHour", &BackupSettings::dayTime},
                                    {"pop_MonthlySaveHour", &BackupSettings::monthTime}};

constexpr const char* kDays[] = {"Monday", "Tuesday",  "Wednesday", "Thursday",
                                 "Friday", "Saturday", "Sunday"};
std::string CheckOfDay(size_t day) { return std::string("chk_") + kDays[day]; }
std::string MenuOfDay(size_t day) { return std::string("pop_") + kDays[day] + "SaveHour"; }

constexpr int32_t kDelaySteps[] = {1, 60, 3600};
constexpr const char* kButtons[] = {"b_Choose_Bk", "b_Add", "b_AddFolder", "b_Remove"};

// --- Menus ---

void ShowMenu(DialogContext& dialog, PView name, TextList list, int32_t choice) {
  OwnedValue texts;
  InitTextArrayValue(texts);
  for (int16_t i = 1; !GetIndexedString(list[i]).IsEmpty(); ++i)
    AppendTextArrayElement(texts, GetIndexedString(list[i]));
  texts.array.current = choice;
  DefineDialogVariable(dialog, name, std::move(texts), true);
}

constexpr int32_t kHalfHour = 1800;
// A time that isn't in the menu stays until the user chooses another one.
void ShowHour(DialogContext& dialog, PView name, int32_t seconds) {
  ShowMenu(dialog, name, kBackupHourTexts, seconds / kHalfHour + 1);
}
void TakeHour(DialogContext& dialog, PView name, int32_t& seconds) {
  const int32_t choice = GetDialogNumVariable(dialog, name);
  if (choice >= 1 && choice != seconds / kHalfHour + 1) seconds = (choice - 1) * kHalfHour;
}

// --- Showing ---

void ShowMoment(DialogContext& dialog, const char* date, const char* time,
                const BackupMoment& moment) {
  PStr<255> day, hour;
  if (moment.IsSet()) {
    FormatDate(moment.date, day, kSystemShortDate);
    FormatTime(moment.time, hour, kHoursMinutes);
  }
  SetDialogTextVariable(dialog, date, day);
  SetDialogTextVariable(dialog, time, hour);
}

std::string NameOfPath(std::string path) {
  while (path.ends_with(':')) path.pop_back();
  return path.substr(path.rfind(':') + 1);
}

std::string SizeText(int64_t bytes) {
  constexpr int64_t kKilobyte = 1024, kMegabyte = kKilobyte * kKilobyte;
  if (bytes <= 0) return {};
  const bool isLarge = bytes >= 10 * kMegabyte;
  return std::to_string(bytes / (isLarge ? kMegabyte : kKilobyte)) +
         TextOf(isLarge ? kMegabytesText : kKilobytesText);
}

void ShowFolder(DialogContext& dialog) {
  const std::string& folder = gPage.settings.folder;
  SetDialogTextVariable(dialog, kFolder, GetShownPath(folder));
  const std::string room =
      gPage.database.empty() ? std::string() : SizeText(GetRoomForBackups(folder));
  SetDialogTextVariable(dialog, "txt_FreeSize",
                        room.empty() ? room : room + TextOf(kFreeOnDiskText));
}

void ShowFiles(DialogContext& dialog) {
  OwnedValue names;
  InitTextArrayValue(names);
  for (const std::string& file : gPage.settings.attachedFiles)
    AppendTextArrayElement(names, NameOfPath(file));
  DefineDialogVariable(dialog, kFiles, std::move(names), true);
}

void ShowPlan(DialogContext& dialog) {
  const BackupSettings& settings = gPage.settings;
  const bool isPlanned = gPage.isKnown && settings.rhythm != BackupRhythm::kNever;
  ShowMoment(dialog, "txt_NextSaveDate", "txt_NextSaveTime",
             isPlanned ? BackupNextDate(settings, CurrentMoment()) : BackupMoment());
}

// What belongs to a choice takes input only while it is chosen.
void EnableObjects(DialogContext& dialog) {
  const bool mayChange = !gPage.database.empty();
  const BackupSettings& settings = gPage.settings;
  const auto enable = [&](PView name, bool isPossible) {
    EnableDialogVariableObjects(dialog, name, mayChange && isPossible);
  };
  for (const auto& one : kSwitches) enable(one.variable, true);
  const auto is = [&](BackupRhythm rhythm) { return settings.rhythm == rhythm; };
  for (const char* name : {"txt_BkHours", "pop_StartingTime"})
    enable(name, is(BackupRhythm::kHourly));
  for (const char* name : {"txt_BkDays", "pop_DailySaveHour"})
    enable(name, is(BackupRhythm::kDaily));
  for (const char* name : {"txt_BkMonth", "pop_MonthlySaveDay", "pop_MonthlySaveHour"})
    enable(name, is(BackupRhythm::kMonthly));
  enable("txt_BkWeeks", is(BackupRhythm::kWeekly));
  for (size_t day = 0; day < std::size(kDays); ++day) {
    enable(CheckOfDay(day), is(BackupRhythm::kWeekly));
    enable(MenuOfDay(day), is(BackupRhythm::kWeekly) && settings.weekdays[day].isOn);
  }
  enable("txt_SetNumber", settings.keepsSets);
  enable("txt_NumberAttempts", settings.givesUp);
  for (const char* name : {kDelay, kDelayUnit}) enable(name, !settings.retriesAsPlanned);
  for (const char* name : kButtons) enable(name, true);
}

void ShowDelay(DialogContext& dialog) {
  const int32_t delay = gPage.settings.retryAfter;
  int32_t unit = 1;
  while (unit < std::ssize(kDelaySteps) && delay > 0 && delay % kDelaySteps[unit] == 0) ++unit;
  SetDialogNumVariable(dialog, kDelay, delay / kDelaySteps[unit - 1]);
  ShowMenu(dialog, kDelayUnit, kBackupDelayTexts, unit);
}

// What `zvserver` has nothing of: it only keeps the settings, so they are shown and take no input.
void ShowArchive(DialogContext& dialog) {
  const BackupSettings& settings = gPage.settings;
  BackupMoment restored;
  FetchRestoreSettings(restored);
  ShowMoment(dialog, "txt_LastRestoreDate", "txt_LastRestoreTime", restored);
  if (!restored.IsSet())
    SetDialogTextVariable(dialog, "txt_LastRestoreDate", TextOf(kNeverRestoredText));
  const auto showFlag = [&](const char* name, bool isOn) {
    SetDialogNumVariable(dialog, name, isOn);
    EnableDialogVariableObjects(dialog, name, false);
  };
  showFlag("chk_AltStructFile", settings.includesOtherStructure);
  showFlag("chk_UseLogFile", !settings.lastLogPath.empty());
  showFlag("brd1_AlwaysWait", settings.waitsForTransactions);
  showFlag("brd1_AbortAfterWait", !settings.waitsForTransactions);
  showFlag("chk_AutoRestore", settings.restoresItself);
  showFlag("chk_AutoLogIntegration", settings.integratesLog);
  showFlag("chk_AutoRestDBStart", settings.restartsItself);
  SetDialogTextVariable(dialog, "txt_LogFileName", NameOfPath(settings.lastLogPath));

  const bool isInMinutes = settings.transactionTimeout % 60 == 0;
  SetDialogNumVariable(dialog, "txt_BkTimeOut",
                       settings.transactionTimeout / (isInMinutes ? 60 : 1));
  EnableDialogVariableObjects(dialog, "txt_BkTimeOut", false);
  // The place of a value in a row that begins with "none".
  const auto placeOf = [](int32_t value, std::initializer_list<int32_t> row) {
    const auto* found = std::ranges::find(row, value);
    return found == row.end() ? 1 : static_cast<int32_t>(found - row.begin()) + 1;
  };
  const struct {
    const char* name;
    TextList list;
    int32_t choice;
  } menus[] = {
      {"pop_BkAbortUM", kBackupShortDelayTexts, isInMinutes ? 2 : 1},
      {"pop_DelOldBk", kBackupOldestTexts, settings.erasesFirst ? 2 : 1},
      {"pop_Segment", kBackupPartTexts, 1},
      {"pop_CompressionRate", kBackupCompressionTexts, std::clamp(settings.compression, 0, 2) + 1},
      {"pop_Redundancy", kBackupRedundancyTexts, placeOf(settings.redundancy, {0, 32, 16, 8})},
      {"pop_Interlacing", kBackupInterlacingTexts, placeOf(settings.interlacing, {0, 16, 32, 64})}};
  for (const auto& menu : menus) {
    ShowMenu(dialog, menu.name, menu.list, menu.choice);
    EnableDialogVariableObjects(dialog, menu.name, false);
  }
  if (settings.segmentSize <= 0) return;
  OwnedValue size;
  InitTextArrayValue(size);
  AppendTextArrayElement(size,
                         PView(std::to_string(settings.segmentSize) + TextOf(kMegabytesText)));
  size.array.current = 1;
  DefineDialogVariable(dialog, "pop_Segment", std::move(size), true);
}

void Load(DialogContext& dialog) {
  gPage = {};
  gPage.isKnown = FetchBackupSettings(gPage.settings, gPage.database);
  if (!gPage.isKnown || !HasDesignAccess()) gPage.database.clear();
  gPage.before = gPage.settings;
  BackupSettings& settings = gPage.settings;
  ShowRows(dialog, kNumbers, settings);
  ShowRows(dialog, kSwitches, settings);
  for (const HourField& hour : kHourMenus) ShowHour(dialog, hour.name, settings.*hour.value);
  for (size_t day = 0; day < std::size(kDays); ++day) {
    SetDialogNumVariable(dialog, CheckOfDay(day), settings.weekdays[day].isOn);
    ShowHour(dialog, MenuOfDay(day), settings.weekdays[day].time);
  }
  ShowMenu(dialog, "pop_MonthlySaveDay", kBackupDayTexts, settings.monthDay);
  ShowDelay(dialog);
  ShowFiles(dialog);

  const bool hasBackup = settings.currentSet > 0;
  ShowMoment(dialog, "txt_LastSaveDate", "txt_LastSaveTime",
             hasBackup ? settings.last : BackupMoment());
  SetDialogTextVariable(dialog, "txt_LastBkStatusExpl",
                        hasBackup || settings.status != kBackupIsWhole
                            ? BackupStatusText(settings.status)
                            : GetIndexedString(kNoBackupYetText));
  SetDialogTextVariable(dialog, "txt_LastBkName", NameOfPath(settings.lastPath));
  SetDialogTextVariable(dialog, "txt_DataFileName", NameOfPath(gPage.database));
  SetDialogTextVariable(dialog, "txt_DataFileSize", SizeText(GetDatabaseSize(gPage.database)));
  ShowFolder(dialog);
  ShowPlan(dialog);
  ShowArchive(dialog);
  EnableObjects(dialog);
}

// --- Changing ---

void Take(DialogContext& dialog) {
  BackupSettings& settings = gPage.settings;
  TakeRows(dialog, kNumbers, settings);
  TakeRows(dialog, kSwitches, settings);
  for (const HourField& hour : kHourMenus) TakeHour(dialog, hour.name, settings.*hour.value);
  for (size_t day = 0; day < std::size(kDays); ++day) {
    settings.weekdays[day].isOn = GetDialogNumVariable(dialog, CheckOfDay(day)) != 0;
    TakeHour(dialog, MenuOfDay(day), settings.weekdays[day].time);
  }
  settings.monthDay = std::clamp(GetDialogNumVariable(dialog, "pop_MonthlySaveDay"), 1,
                                 BackupSettings::kLastDayOfMonth);
  constexpr int32_t kDay = 24 * 3600;
  const int32_t unit =
      std::clamp<int32_t>(GetDialogNumVariable(dialog, kDelayUnit), 1, std::ssize(kDelaySteps));
  const int64_t delay = int64_t{GetDialogNumVariable(dialog, kDelay)} * kDelaySteps[unit - 1];
  settings.retryAfter = static_cast<int32_t>(std::clamp<int64_t>(delay, 0, kDay - 1));
}

// Empty: the settings can't name it, and the user was told.
std::string ColonPathOf(const VPath& item) {
  VText path;
  item.GetPath(path);
  std::string stored;
  if (TextFromUnicode(UniView(path), kTextEncodingMacRoman, stored)) return stored;
  Alert(kUnusableDocumentNameText);
  return {};
}

// `first`: where the dialog begins, if it is there.
std::string ChooseFolder(const std::string& first = {}) {
  VGetFolderDialogFilter filter;
  const VFolder begin{PView(first)};
  if (!first.empty() && begin.Exists()) filter.SetDefaultFolder(&begin);
  const std::unique_ptr<VFolder> folder = NavChooseFolder(filter);
  const std::string chosen = folder ? ColonPathOf(*folder) : std::string();
  return chosen.empty() || chosen.ends_with(':') ? chosen : chosen + ":";
}

std::string ChooseFile() {
  VGetFileDialogFilter filter;
  const std::unique_ptr<VFile> file = NavGetFile(filter);
  return file ? ColonPathOf(*file) : std::string();
}

void Attach(const std::string& path, bool isFolder) {
  if (path.empty()) return;
  std::vector<std::string>& files = gPage.settings.attachedFiles;
  const bool isKnown = std::ranges::find(files, path) != files.end();
  const std::string own = gPage.database.substr(0, gPage.database.rfind(':') + 1);
  if (isFolder && (own.starts_with(path) || path.starts_with(own + "Preferences:")))
    return Alert(kBackupFolderIsTakenText);
  if (!isFolder && (isKnown || path == gPage.database))
    return Alert(TextOf(kBackupFileIsTakenText) + "\r" + path);
  if (!isKnown) files.push_back(path);
}

void Hit(DialogContext& dialog, PView object) {
  const auto isHit = [&](const char* name) { return DialogNameEquals(object, name); };
  if (gPage.database.empty()) return;
  Take(dialog);
  if (isHit("b_Choose_Bk")) {
    const std::string folder = ChooseFolder(ReadBackupPathPreference());
    if (!folder.empty()) {
      gPage.settings.folder = folder;
      StoreBackupPathPreference(folder);
    }
    ShowFolder(dialog);
  }
  if (isHit("b_Add")) Attach(ChooseFile(), false);
  if (isHit("b_AddFolder")) Attach(ChooseFolder(), true);
  if (isHit("b_Remove")) {
    const int32_t row = GetDialogNumVariable(dialog, kFiles);
    std::vector<std::string>& files = gPage.settings.attachedFiles;
    if (row >= 1 && row <= std::ssize(files)) files.erase(files.begin() + row - 1);
  }
  if (isHit("b_Add") || isHit("b_AddFolder") || isHit("b_Remove")) ShowFiles(dialog);
  ShowPlan(dialog);
  EnableObjects(dialog);
}

void TellOfRefusal(const std::string& reason) {
  Alert(TextOf(kBackupPlanNotStoredText) + "\r" + FolderOfBackupSettings(gPage.database) +
        "Backup.xml\r" + reason);
}

bool Check(DialogContext& dialog) {
  if (gPage.database.empty()) return true;
  Take(dialog);
  const auto isOn = [](const BackupSettings::Weekday& day) { return day.isOn; };
  if (gPage.settings.rhythm == BackupRhythm::kWeekly &&
      std::ranges::none_of(gPage.settings.weekdays, isOn)) {
    Alert(kChooseBackupDayText);
    return false;
  }
  if (gPage.settings == gPage.before || MayStoreBackupSettings(gPage.database)) return true;
  TellOfRefusal({});
  return false;
}

void PutChangedRows(const auto& rows, BackupSettings& current) {
  for (const DialogRow<BackupSettings>& row : rows)
    if (const double value = row.get(gPage.settings); value != row.get(gPage.before))
      row.set(current, value);
}

// A backup may have been made while the dialog was open.
void PutChanges(BackupSettings& current) {
  const auto put = [&](auto BackupSettings::*value) {
    if (gPage.settings.*value != gPage.before.*value) current.*value = gPage.settings.*value;
  };
  PutChangedRows(kNumbers, current);
  PutChangedRows(kSwitches, current);
  for (const HourField& hour : kHourMenus) put(hour.value);
  put(&BackupSettings::monthDay);
  put(&BackupSettings::retryAfter);
  put(&BackupSettings::folder);
  put(&BackupSettings::attachedFiles);
  for (size_t day = 0; day < std::size(kDays); ++day)
    if (gPage.settings.weekdays[day] != gPage.before.weekdays[day])
      current.weekdays[day] = gPage.settings.weekdays[day];
}

// The server reads the document when it looks at the clock next.
void Store(DialogContext& dialog) {
  if (gPage.database.empty()) return;
  Take(dialog);
  if (gPage.settings == gPage.before) return;
  BackupSettings settings;
  std::string database;
  if (!FetchBackupSettings(settings, database)) settings = gPage.before;
  VText error;
  if (!ChangeBackupSettings(gPage.database, settings, PutChanges, error))
    TellOfRefusal(std::string(std::string_view(ByteView(error))));
}

}  // namespace

void InstallBackupPages() {
  RegisterPreferencePage(
      {.formPage = kBackupPreferences, .Load = Load, .Hit = Hit, .Check = Check, .Store = Store});
  for (const int16_t further : {kBackupFilePreferences, kBackupArchivePreferences})
    RegisterPreferencePage(
        {.formPage = further, .Load = [](DialogContext&) {}, .Store = [](DialogContext&) {}});
}

}  // namespace zv
