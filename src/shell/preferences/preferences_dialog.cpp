#include "shell/preferences/preferences_dialog.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/chooser_names.h"
#include "data/structure/structure_prefs.h"
#include "forms/look/look_manager.h"
#include "lang/interp/scheduler/table_edit_access.h"
#include "net/components/component_table.h"
#include "net/link/database_settings.h"
#include "shell/dialog_class.h"
#include "shell/preferences/page_list.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/settings_table.h"
#include "shell/tool_bar.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/views/lists/list_rows.h"
#include "users/access/access_tests.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

constexpr int16_t kChoiceTexts = 1016;
constexpr int16_t kNobody = 1, kEverybody = 2, kUserEnvironment = 4, kCustomMenus = 5;
constexpr char kPages[] = "ftab", kStart[] = "vStartup", kUser[] = "DftDBUser",
               kGroup[] = "xusermodepriv", kListsUsers[] = "blistuser";
constexpr OSType kUserSetting = "dusr"_4, kGroupSetting = "umod"_4;

class PreferencesDialog final : public ADialZv {
 public:
  PreferencesDialog(StructurePrefs& record, PView page)
      : ADialZv("Database Properties"), fRecord(record), fFirstPage(page) {}

 private:
  void BeforeOpen() override {
    BuildPreferencesPageList(*fPages, IsPageThere);
    const int16_t page = FindPreferencesPage(*fPages, fFirstPage);
    HListSelectItemByRef(*fPages, page ? page : int16_t{kStartPreferences}, 0, nullptr, true);
    SetDialogNumVariable(Context(), kPages, AddrToRef(fPages.get()));
    ShowSettings(Context(), fRecord);
    ShowStartModes();
    ShowUsers();
    ShowGroups();
  }

  static bool IsPageThere(int16_t formPage) {
    return formPage <= kAccessPreferences || formPage == kServerPreferences ||
           std::ranges::any_of(GetPreferencePages(), [formPage](const PreferencePage& page) {
             return page.formPage == formPage;
           });
  }

  void InitObjects() override {
    for (const PreferencePage& page : GetPreferencePages()) page.Load(Context());
    EnableObject("sortedusers", GetDialogNumVariable(Context(), kListsUsers) != 0);
    for (const char* variable : {kUser, kGroup, "bQueryFormulaDesigner", "bQueryFormula2003"})
      EnableObject(variable, IsCurrentUserDesignerOrAdmin());
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    if (hit.ended) {
      hit.ended = std::ranges::all_of(GetPreferencePages(), [this](const PreferencePage& page) {
        return !page.Check || page.Check(Context());
      });
      if (hit.ended) Store();
      return 1;
    }
    for (const PreferencePage& page : GetPreferencePages())
      if (page.Hit) page.Hit(Context(), hit.object);
    if (IsHitObject(kPages)) {
      if (const int16_t page = OpenSelectedPreferencesPage(*fPages))
        GotoDialogPage(Context(), page);
    } else if (IsHitObject(kListsUsers)) {
      EnableObject("sortedusers", GetDialogNumVariable(Context(), kListsUsers) != 0);
    }
    return 1;
  }

  void ShowStartModes() {
    for (const int16_t text : {kUserEnvironment, kCustomMenus})
      fStartModes.Add(GetIndexedString(kChoiceTexts, text), text);
    fStartModes.Select(fRecord.GetStartMode() == StartMode::kCustomMenus ? 2 : 1);
    ShowChoice(kStart, fStartModes);
  }

  // Who is taken without a question. Element 1 is nobody.
  void ShowUsers() {
    fUsers.Add(GetIndexedString(kChoiceTexts, kNobody), kNoUser);
    if (const std::shared_ptr<const UserTables> tables = CurrentUserTables())
      for (const int16_t user : tables->LivingUsers()) fUsers.Add(tables->User(user)->name, user);
    fUsers.SelectNumber(static_cast<int16_t>(ReadPrefLong(kUserSetting, kOfStructure, 0)));
    ShowChoice(kUser, fUsers);
  }

  void ShowGroups() {
    fGroups.Add(GetIndexedString(kChoiceTexts, kEverybody), 0);
    if (const std::shared_ptr<const UserTables> tables = CurrentUserTables()) {
      AddGroups(tables->FirstGroups(), 1);
      AddGroups(tables->SecondGroups(), -1);
    }
    fGroups.SelectNumber(static_cast<int16_t>(ReadPrefLong(kGroupSetting, kOfStructure, 0)));
    ShowChoice(kGroup, fGroups);
  }
  void AddGroups(const std::vector<UserGroup>& groups, int sign) {
    for (size_t i = 0; i < groups.size(); ++i)
      fGroups.Add(groups[i].name, static_cast<int16_t>(sign * static_cast<int>(i + 1)));
  }

  // The numbers stay here, the names go into the variable.
  void ShowChoice(const char* variable, NameChoice& choice) {
    DefineDialogVariable(Context(), variable, std::move(choice.names), true);
  }
  int16_t Chosen(const char* variable, const NameChoice& choice) {
    const int32_t element = GetDialogNumVariable(Context(), variable);
    const bool isOne = element >= 1 && element <= static_cast<int32_t>(choice.numbers.size());
    return isOne ? choice.numbers[static_cast<size_t>(element - 1)] : int16_t{0};
  }

  void Store() {
    StoreSettings(Context(), fRecord);
    for (const PreferencePage& page : GetPreferencePages()) page.Store(Context());
    const bool startsWithMenus = Chosen(kStart, fStartModes) == kCustomMenus;
    if (startsWithMenus != (fRecord.GetStartMode() == StartMode::kCustomMenus))
      SetStartMode(startsWithMenus ? StartMode::kCustomMenus : StartMode::kUserEnvironment);
    if (!IsCurrentUserDesignerOrAdmin()) return;
    StorePreference(kUserSetting, kOfStructure, Chosen(kUser, fUsers), 0);
    StorePreference(kGroupSetting, kOfStructure, Chosen(kGroup, fGroups), 0);
  }

  void SetStartMode(StartMode mode) {
    constexpr int kOthers = 0x3F;
    fRecord.options[0] =
        static_cast<uint8_t>((fRecord.options[0] & kOthers) | static_cast<int>(mode) << 6);
  }

  StructurePrefs& fRecord;
  const PView fFirstPage;
  const std::unique_ptr<HList> fPages = std::make_unique<HList>();
  NameChoice fStartModes, fUsers, fGroups;
};

}  // namespace

bool RunPreferencesDialog(PView page) {
  const EditLock lock("PRZv"_4, 0);
  if (lock.IsHeldByOther()) return ShowStructureBusyAlert(), false;
  const StructurePrefs* current = lock.IsHeld() ? GetStructurePrefs() : nullptr;
  if (!current) return false;
  StructurePrefs record = *current;
  if (!PreferencesDialog(record, page).DoModal()) return false;
  if (GetStructurePrefs() && std::memcmp(&record, *lock.Resource(), sizeof record) != 0) {
    std::memcpy(*lock.Resource(), &record, sizeof record);
    WritePseudoResource(lock.Resource());
  }
  ApplyDatabaseSettings();
  ApplyDatabaseLook();
  ApplyNetworkTimeout();
  UpdateToolBar();
  return true;
}

}  // namespace zv
