/*
 * Runs the preferences dialog over a copy of the structure's record and stores what was changed.
 * RunPreferencesDialog admits one dialog at a time; ChangePreferences locks the structure, copies
 * the record and opens PreferencesDialog, which shows its own settings and has the registered
 * pages load, handle hits, check and store theirs. When the user accepts, the pages store first,
 * while the record changes only in memory and is merged into the stored table after the dialog.
 * Failures are gathered on the way and told once, at the end.
 */
#include "shell/preferences/preferences_dialog.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_error.h"
#include "data/pseudores/stored_table.h"
#include "data/structure/structure_prefs.h"
#include "forms/look/look_manager.h"
#include "lang/interp/scheduler/table_edit_access.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/components/component_table.h"
#include "net/link/database_settings.h"
#include "net/link/patient_link.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/form_wizard.h"
#include "resources/forms/shell/preferences.h"
#include "resources/shell/unread_preferences.h"
#include "resources/users/access.h"
#include "shell/app_window.h"
#include "shell/dialog_class.h"
#include "shell/preferences/default_forms_setting.h"
#include "shell/preferences/page_list.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/setting_choice.h"
#include "shell/preferences/setting_rights.h"
#include "shell/preferences/settings_table.h"
#include "shell/tool_bar.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_rows.h"
#include "users/access/access_tests.h"
#include "users/access/owner_choice.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

constexpr char kPages[] = "ftab", kUser[] = "DftDBUser", kUserModeGroup[] = "xusermodepriv",
               kDesignGroup[] = "xstructpriv", kListsUsers[] = "blistuser";

// Outlives the dialog, so the next one opens at the page last seen.
int16_t gShownPage = kStartPreferences;  // or that is to show first

class PreferencesDialog final : public ADialZv {
 public:
  PreferencesDialog(StructurePrefs& record, PView page, std::optional<PatientLink>& link)
      : ADialZv("Database Properties"),
        fRecord(record),
        fFirstPage(page),
        fTables(ReadTables()),
        fLink(link) {}

 private:
  void BeforeOpen() override {
    BuildPreferencesPageList(*fPages, IsPageThere);
    // An unknown title gives 0 and keeps the page shown last; a page that isn't there falls back
    // to the first.
    if (const int16_t page = FindPreferencesPage(*fPages, fFirstPage)) gShownPage = page;
    if (!IsPageThere(gShownPage)) gShownPage = kStartPreferences;
    HListSelectItemByRef(*fPages, gShownPage, 0, nullptr, true);
    // The form gets the list as a number made from its address, so fPages has to live as long as
    // the dialog uses it.
    SetDialogNumVariable(Context(), kPages, AddrToRef(fPages.get()));
    ShowPageName();
    ShowSettings(Context(), fRecord);
    ShowStartModes();
    ShowDefaultForms();
    ShowUsers();
    ShowGroups();
  }

  void ShowPageName() {
    if (const HListItem* page = HListFindItemByRef(*fPages, gShownPage))
      SetDialogTextVariable(Context(), "vPageName", page->text);
  }

  // The dialog itself fills pages 1 to 5 and the server page; another is there only once it is
  // registered, as page 8 is by the font settings.
  static bool IsPageThere(int16_t formPage) {
    return formPage <= kAccessPreferences || formPage == kServerPreferences ||
           std::ranges::any_of(GetPreferencePages(), [formPage](const PreferencePage& page) {
             return page.formPage == formPage;
           });
  }

  void InitObjects() override {
    // If the count changes while the pages load, what they show may not be what is stored, and
    // CanStore refuses to write it back.
    const int32_t unread = CountUnreadPreferences();
    for (const PreferencePage& page : GetPreferencePages()) page.Load(Context());
    fIsWhole = CountUnreadPreferences() == unread;
    EnableObject("sortedusers", GetDialogNumVariable(Context(), kListsUsers) != 0);
    // Comes after the pages, which enable objects of their own in Load and Hit.
    DimOthersSettings(Context());
    fLink.emplace();
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    if (hit.ended) {
      // Clearing `ended` keeps the dialog open. The pages are asked only if storing is possible,
      // and the first that refuses ends the round, so the user isn't met by a row of alerts.
      hit.ended = CanStore() &&
                  std::ranges::all_of(GetPreferencePages(), [this](const PreferencePage& page) {
                    return !page.Check || page.Check(Context());
                  });
      if (hit.ended) Store();
      return 1;
    }
    for (const PreferencePage& page : GetPreferencePages())
      if (page.Hit) page.Hit(Context(), hit.object);
    if (IsHitObject(kPages)) {
      if (const int16_t page = OpenSelectedPreferencesPage(*fPages)) {
        gShownPage = page;
        ShowPageName();
        GotoDialogPage(Context(), page);
      }
    } else if (IsHitObject(kListsUsers)) {
      EnableObject("sortedusers", GetDialogNumVariable(Context(), kListsUsers) != 0);
    }
    DimOthersSettings(Context());
    return 1;
  }

  // Which tables the database has, and their names: another one has others.
  static std::string ReadTables() {
    const EditLock tables(kStructureType, 0), names(kTableNamesType, 0);
    const auto bytesOf = [](const EditLock& lock) {
      return lock.Resource() ? BytesOfHandle(lock.Resource()) : std::string_view();
    };
    const std::string_view entries = bytesOf(tables);
    // The entry starts with the preferences, which can change while the database stays the same,
    // so only what follows them is compared. The minimum is for a short or missing entry: substr
    // would throw if it began past the end.
    return std::string(entries.substr(std::min(sizeof(StructurePrefs), entries.size()))) +
           std::string(bytesOf(names));
  }

  // All that was entered stays, until the server is back or the user gives up.
  bool CanStore() {
    if (!fIsWhole) return Alert(kSettingsNotReadText), false;
    const bool hasServer = fLink->HasServer();
    // The tables are compared only if the connection was lost in between: the server that came
    // back may have another database.
    const bool canStore = hasServer && (!fLink->WasLost() || ReadTables() == fTables);
    if (!canStore) Alert(hasServer ? kIsOtherDatabaseText : kSettingsNotStoredText);
    return canStore;
  }

  void ShowStartModes() {
    NameChoice modes;
    for (const StartMode mode :
         {StartMode::kDesign, StartMode::kUserEnvironment, StartMode::kCustomMenus}) {
      const auto number = static_cast<int16_t>(mode);
      modes.Add(GetIndexedString(kFirstStartModeText + number), number);
    }
    modes.SelectNumber(static_cast<int16_t>(fRecord.GetStartMode()));
    fStartMode.Show(Context(), std::move(modes));
  }

  void ShowDefaultForms() {
    NameChoice modes;
    modes.Add(GetIndexedString(kNeverMakeFormsText), kNeverMakeDefaultForms);
    modes.Add(GetIndexedString(kAskToMakeFormsText), kAskForDefaultForms);
    modes.Add(GetIndexedString(kAlwaysMakeFormsText), kAlwaysMakeDefaultForms);
    modes.SelectNumber(static_cast<int16_t>(kDefaultFormsSetting.Read()));
    fDefaultForms.Show(Context(), std::move(modes));
  }

  // Who is taken without a question. Element 1 is nobody.
  void ShowUsers() {
    NameChoice users;
    users.Add(GetIndexedString(kNobodyText), kNoUser);
    if (const std::shared_ptr<const UserTables> tables = CurrentUserTables())
      for (const int16_t user : tables->LivingUsers()) users.Add(tables->User(user)->name, user);
    users.SelectNumber(static_cast<int16_t>(kProposedUserSetting.Read()));
    fUser.Show(Context(), std::move(users));
  }

  void ShowGroups() {
    const int32_t group = kUserModeGroupSetting.Read();
    fUserModeGroup.Show(Context(), MakeOwnerChoice(static_cast<int16_t>(group)));
    NameChoice designers = MakeOwnerChoice(kChiefsGroup);
    designers.SelectNumber(static_cast<int16_t>(fRecord.designGroup));
    fDesignGroup.Show(Context(), std::move(designers));
  }

  void Store() {
    // This changes the record only in memory; the pages and the separate settings below are
    // written right away.
    StoreSettings(Context(), fRecord);
    for (const PreferencePage& page : GetPreferencePages()) page.Store(Context());
    if (const auto mode = fStartMode.Changed(Context()))
      SetStartMode(static_cast<StartMode>(*mode));
    if (const auto group = fDesignGroup.Changed(Context())) fRecord.designGroup = *group;
    if (const auto mode = fDefaultForms.Changed(Context())) kDefaultFormsSetting.Write(*mode);
    if (const auto user = fUser.Changed(Context())) kProposedUserSetting.Write(*user);
    if (const auto group = fUserModeGroup.Changed(Context())) kUserModeGroupSetting.Write(*group);
  }

  void SetStartMode(StartMode mode) {
    constexpr int kOthers = 0x3F;
    // The mode takes the top two bits and the other six stay: 0x45 with mode 2 becomes 0x05 |
    // 0x80, that is 0x85.
    fRecord.options[0] =
        static_cast<uint8_t>((fRecord.options[0] & kOthers) | static_cast<int>(mode) << 6);
  }

  StructurePrefs& fRecord;
  const PView fFirstPage;
  const std::string fTables;
  bool fIsWhole = true;  // the server has told all settings
  // Held by the caller, so it is still there after the dialog is gone, while StoreChanges runs.
  std::optional<PatientLink>& fLink;
  const std::unique_ptr<HList> fPages = std::make_unique<HList>();
  SettingChoice fStartMode{"vStartup"}, fDefaultForms{"afgenmode"}, fUser{kUser},
      fUserModeGroup{kUserModeGroup}, fDesignGroup{kDesignGroup};
};

// What others have changed meanwhile stays.
void StoreChanges(const StructurePrefs& before, const StructurePrefs& after) {
  const std::string_view old = BytesOf(before), changed = BytesOf(after);
  if (changed == old) return;
  const OSErr error = ChangeStoredTable(kStructureType, 0, [&](std::string& stored) -> OSErr {
    // A table shorter than the record can't take the changes; a longer one keeps its tail, as only
    // the record's bytes are touched.
    if (stored.size() < changed.size()) return kPseudoResNotFound;
    // Goes byte by byte: if 5 became 7 here while another client stored 9, the 7 wins; where this
    // dialog changed nothing, the 9 stays.
    for (size_t i = 0; i < changed.size(); ++i)
      if (changed[i] != old[i]) stored[i] = changed[i];
    return 0;
  });
  // ChangePreferences picks this up together with the failures of the pages.
  if (error != 0) NotePreferenceFailure(error);
}

// The server lets one client change the preferences, and this one of its processes.
ProcessLock gPreferencesAreOpen;

void RedrawWindows() {
  ForEachWindowEntry([](const WindowEntry& entry) {
    InvalWindowBounds(entry.window);
    return false;
  });
}

bool ChangePreferences(PView page) {
  const EditLock lock(kStructureType, 0);
  // Whoever may not change the structure gets the dialog even while another holds the lock.
  if (lock.IsHeldByOther() && MayChangeResource(kStructureType))
    return ShowStructureBusyAlert(), false;
  const StructurePrefs* current = lock.Resource() ? GetStructurePrefs() : nullptr;
  if (!current) return false;
  // A copy, since the table behind the pointer can change while the dialog is open. StoreChanges
  // needs it to tell which bytes this user changed.
  const StructurePrefs before = *current;
  StructurePrefs record = before;
  // Drops an older failure, so that the test after the storing tells only of this dialog.
  TakePreferenceFailure();
  std::optional<PatientLink> link;
  if (!PreferencesDialog(record, page, link).DoModal()) return false;
  StoreChanges(before, record);
  const bool isStored = TakePreferenceFailure() == 0;
  // What could be stored takes effect even if another part failed; the result says that the dialog
  // was accepted, not that everything was stored.
  ApplyDatabaseSettings();
  ApplyDatabaseLook();
  ApplyNetworkTimeout();
  UpdateToolBar();
  RedrawWindows();
  if (!isStored) Alert(kNotAllSettingsStoredText);
  return true;
}

}  // namespace

bool RunPreferencesDialog(PView page) {
  if (!gPreferencesAreOpen.Take(0)) {
    Alert(kPreferencesAreOpenText);
    return false;
  }
  const bool isChanged = ChangePreferences(page);
  // ChangePreferences returns from several places; giving the lock back here serves them all.
  gPreferencesAreOpen.Give();
  return isChanged;
}

bool RunPreferencesDialog(PreferenceFormPage page) {
  // BeforeOpen starts from this page when no title picks another.
  gShownPage = page;
  return RunPreferencesDialog();
}

}  // namespace zv
