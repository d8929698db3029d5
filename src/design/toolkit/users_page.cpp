#include <algorithm>
#include <tuple>
#include <utility>

#include "data/structure/chooser_names.h"
#include "data/structure/method_list.h"
#include "design/toolkit/members_list.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_pages.h"
#include "design/toolkit/user_edits.h"
#include "design/toolkit/users_watch.h"
#include "forms/model/runtime/form_events.h"
#include "lang/values/array_value.h"
#include "resources/design/toolkit.h"
#include "resources/net/link.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"
#include "users/access/owner_choice.h"

namespace zv {
namespace {

constexpr char kPassword[] = "bat_password", kPasswordAgain[] = "bat_password2",
               kSetPassword[] = "bat_bSetPassword", kStart[] = "bat_startup",
               kOwner[] = "bat_owner", kLogins[] = "bat_logins", kWarning[] = "bat_warning",
               kNew[] = "bat_bNew", kMembers[] = "bat_members", kUsers[] = "bat_lh_users",
               kReason[] = "bat_reason";

class UsersPage final : public NamedObjectsPage {
 public:
  UsersPage()
      : NamedObjectsPage({.page = kUsersPage,
                          .form = "BAT_Dialog_1",
                          .list = kUsers,
                          .name = "bat_user_name",
                          .longestName = 31,
                          .nameOfNew = kNewUserNameText}),
        fGroups(Context()) {}

 private:
  void InitObjects() override {
    NamedObjectsPage::InitObjects();
    SelectObject(GetCurrentUserId());  // who may change himself at least
  }
  bool HasNews() override { return fWatch.HasNews(); }

  std::vector<PageObject> ListObjects() override {
    std::vector<PageObject> objects;
    const auto tables = CurrentUserTables();
    if (!tables) return objects;
    for (const NamedNumber& user : ListUsers(*tables)) {
      if (!UserOrGroupExists(*tables, user.number)) continue;
      const bool isLasting = user.number == kDesignerUser || user.number == kAdministratorUser;
      const bool mayDelete =
          IsCurrentUserDesignerOrAdmin() && (user.number < 0 || IsCurrentUserDesigner());
      objects.push_back(
          {user.number, user.name, !MayChangeUser(user.number), isLasting || !mayDelete});
    }
    return objects;
  }

  bool MakeObject(PView name, const PageObject*, int32_t& id) override {
    int16_t user = IsCurrentUserDesigner() ? kNewUser : kNewAdministratorsUser;
    const bool isMade =
        EditUser(kAddUserStepText, user, [&](UserRecord& record) { record.name = name; });
    id = user;
    return isMade;
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return Edit(object, [&](UserRecord& record) { record.name = name; });
  }
  bool DeleteObject(const PageObject& object) override {
    return AlertDelete(GetWindow(), kAskDeleteUserText, {PView(object.name)}) &&
           DeleteDesignedUser(static_cast<int16_t>(object.id));
  }

  static bool Edit(const PageObject& object, const std::function<void(UserRecord&)>& change) {
    auto user = static_cast<int16_t>(object.id);
    return EditUser(kChangeUserStepText, user, change);
  }

  // --- Details ---

  void ShowDetails(const PageObject* object) override {
    const auto tables = CurrentUserTables();
    const UserRecord* found =
        object && tables ? tables->User(static_cast<int16_t>(object->id)) : nullptr;
    const UserRecord user = found ? *found : UserRecord{};
    ShowMethods(user.startupMethod);
    fOwners = MakeOwnerChoice(static_cast<int16_t>(user.defaultOwner));
    OwnedValue names;
    DuplicateValue(fOwners.names, names);
    DefineDialogVariable(Context(), kOwner, std::move(names), true);
    SetDialogTextVariable(Context(), kLogins, found ? DescribeLogins(user) : PStr<255>());
    fShown = object ? GroupsOfUser(static_cast<int16_t>(object->id)) : std::vector<int16_t>();
    fGroups.Show(tables ? ListGroups(*tables) : std::vector<NamedNumber>(), fShown);
    const bool mayChange = object && !object->isFixed;
    for (const char* part : {kPassword, kPasswordAgain, kSetPassword, kStart, kOwner, kMembers})
      EnableObject(part, mayChange);
    EnableObject(kNew, IsCurrentUserDesignerOrAdmin());
    if (const int32_t id = object ? object->id : 0; std::exchange(fPasswordOf, id) != id)
      ClearPassword();
    SetDialogTextVariable(Context(), kWarning, tables ? WarningFor(*tables) : PStr<255>());
  }

  static PStr<255> WarningFor(const UserTables& tables) {
    if (!tables.NeedsPasswords()) return TextOf(kEverybodyMayAllText);
    const UserRecord* administrator = tables.User(kAdministratorUser);
    const bool isOpen =
        administrator && !administrator->IsDeleted() && administrator->password.IsEmpty();
    return isOpen ? FormatIndexedString(kUserHasNoPasswordText, {PView(administrator->name)})
                  : PStr<255>();
  }

  void ShowMethods(PView chosen) {
    OwnedValue names;
    InitTextArrayValue(names);
    AppendTextArrayElement(names, TextOf(kNothingChosenText));
    names.array.current = 1;
    bool isThere = chosen.empty();
    for (const MethodRecord& method : ProjectMethods()) {
      AppendTextArrayElement(names, method.name);
      if (method.name.View() != chosen) continue;
      names.array.current = static_cast<int16_t>(GetArraySize(names));
      isThere = true;
    }
    if (!isThere) {  // it has gone
      AppendTextArrayElement(names, chosen);
      names.array.current = static_cast<int16_t>(GetArraySize(names));
    }
    DefineDialogVariable(Context(), kStart, std::move(names), true);
  }

  static PStr<255> DescribeLogins(const UserRecord& user) {
    if (user.loginCount == 0) return TextOf(kNoLoginYetText);
    PStr<255> day;
    FormatDate({user.lastLogin[0], user.lastLogin[1], user.lastLogin[2]}, day, kSystemShortDate);
    return FormatIndexedString(kCountLoginsText, {int32_t{user.loginCount}, PView(day)});
  }

  bool TakeDetail(const PageObject& object, PView variable) override {
    if (object.isFixed && !MembersList::IsFor(variable)) return true;
    if (MembersList::IsFor(variable)) {
      const std::vector<int16_t> marked = fGroups.GetMarked();
      if (marked == fShown) return true;
      const bool isStored = EditGroupsOfUser(static_cast<int16_t>(object.id), fShown, marked);
      ShowDetails(GetSelected());
      return isStored;
    }
    const EventRecord* key = Context().event;
    const bool isReturn =
        key && key->what == kKeyDown && static_cast<uint8_t>(key->message) == kReturnCharacter;
    if (DialogNameEquals(variable, kPasswordAgain)) return !isReturn || TakePassword();
    if (DialogNameEquals(variable, kStart)) {
      const bool hasMethod = GetDialogNumVariable(Context(), kStart) > 1;
      const PStr<31> method(hasMethod ? GetDialogTextVariable(Context(), kStart).View()
                                      : std::string_view());
      return Edit(object, [&](UserRecord& record) { record.startupMethod = method; });
    }
    if (DialogNameEquals(variable, kOwner)) {
      const auto place = static_cast<size_t>(GetDialogNumVariable(Context(), kOwner)) - 1;
      if (place >= fOwners.numbers.size()) return true;
      return Edit(object,
                  [&](UserRecord& record) { record.defaultOwner = fOwners.numbers[place]; });
    }
    return true;
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended && IsHitObject(kSetPassword)) std::ignore = SetPassword();
    return NamedObjectsPage::HandleHit(hit);
  }
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event == kEventSelectionChange && DialogNameEquals(object, kUsers) && !TakePassword())
      std::ignore = Refuse(kPasswordAgain, GetDialogTextVariable(Context(), kReason));
    NamedObjectsPage::HandleDialogEvent(object, event);
  }
  bool FinishTyping() override { return NamedObjectsPage::FinishTyping() && TakePassword(); }

  // Who has typed it twice wants to have it set, whatever he does next.
  bool TakePassword() {
    const auto isTyped = [this](const char* entry) {
      return !GetDialogTextVariable(Context(), entry).IsEmpty();
    };
    return !isTyped(kPassword) || !isTyped(kPasswordAgain) || SetPassword();
  }

  // It is nowhere else than in these two entries, and there only until it is stored. False: the
  // user sees why.
  bool SetPassword() {
    constexpr int32_t kLongest = 15;
    const PageObject* selected = GetSelected();
    if (!selected || selected->isFixed || !CommitDialogEntry(Context())) return false;
    const PStr<255> typed = GetDialogTextVariable(Context(), kPassword),
                    again = GetDialogTextVariable(Context(), kPasswordAgain);
    const TextId fault = typed.View() != again.View() ? kPasswordsNotAlikeText
                         : typed.Length() > kLongest  ? kPasswordHasTooManyText
                                                      : TextId();
    if (fault) return ShowReason(TextOf(fault)), false;
    const PageObject object = *selected;
    // A second click on "Set" finds both entries empty.
    if (typed.IsEmpty() && HasPassword(object) &&
        !AlertDelete(GetWindow(), kAskDeletePasswordText, {PView(object.name)}))
      return false;
    if (!SetPasswordOfUser(static_cast<int16_t>(object.id), typed)) return false;
    ClearPassword();
    Refill();
    ShowReason(TextOf(typed.IsEmpty() ? kPasswordRemovedText : kPasswordSetText));
    return true;
  }

  static bool HasPassword(const PageObject& object) {
    const auto tables = CurrentUserTables();
    const UserRecord* user = tables ? tables->User(static_cast<int16_t>(object.id)) : nullptr;
    return user && !user->password.IsEmpty();
  }

  void ClearPassword() {
    SetDialogTextVariable(Context(), kPassword, {});
    SetDialogTextVariable(Context(), kPasswordAgain, {});
  }

  MembersList fGroups;
  std::vector<int16_t> fShown;  // groups of the selected user
  int32_t fPasswordOf = 0;      // the user that one is being typed for
  NameChoice fOwners;
  UsersWatch fWatch;
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeUsersPage() { return std::make_unique<UsersPage>(); }

}  // namespace zv
