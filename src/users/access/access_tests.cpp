/*
 * Decides what a user may do by asking the security token of his process. Where there is no token,
 * the answer mostly hangs on whether the database needs passwords. InstallAccessTests has to run
 * before a database opens: it puts these functions into gUserHost and gStructure and registers the
 * steps that set gIsInForce, read the users and drop them again. While gIsInForce is false,
 * everybody belongs to every group.
 */
#include "users/access/access_tests.h"

#include "data/records/current_record.h"
#include "data/structure/structure_prefs.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/database_steps.h"
#include "net/link/user_host.h"
#include "net/protocol/resource_rights.h"
#include "resources/users/access.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/screen/alerts.h"
#include "users/access/security_token.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

bool gIsInForce = false;  // from the moment when a database opens until it has closed

// The user at the screen stands in for processes without one of their own. Who visits the web
// server is a guest.
VSecurityToken* CurrentToken() {
  const TaskUser* process = CurrentTaskUser();
  // A web process returns its token even if that is null; going on to the application process
  // would give a visitor the rights of the user at the screen.
  if (process && (process->userToken || process->isWeb))
    return static_cast<VSecurityToken*>(process->userToken.get());
  return GetProcessUserToken(kApplicationProcessNumber);
}

// True as long as no database is in force. Once one is, missing tables count as passwords being
// on.
bool ArePasswordsOff() {
  if (!gIsInForce) return true;
  const auto tables = CurrentUserTables();
  return tables && !tables->NeedsPasswords();
}

bool BelongsToGroup(int16_t group, VSecurityToken* user) {
  if (!gIsInForce) return true;
  // Without tables nobody belongs to anything, not even to group 0.
  if (!CurrentUserTables()) return false;
  return user ? user->BelongsToGroup(group) : group == 0 || ArePasswordsOff();
}

bool IsInDesignGroup() {
  const StructurePrefs* prefs = GetStructurePrefs();
  return prefs && UserBelongsToGroup(static_cast<int16_t>(prefs->designGroup));
}

void ShowRefusal(TextId reason) {
  PStr<255> text;
  AppendPascalString(text, GetIndexedString(kNoRightToText), GetIndexedString(reason));
  Alert(text);
}

PStr<31> StartupMethodOfUser() {
  // The shared pointer keeps the record alive until its field is copied.
  const auto tables = CurrentUserTables();
  const UserRecord* user = tables ? tables->User(GetCurrentUserId()) : nullptr;
  return user ? user->startupMethod : PStr<31>();
}

PStr<31> NameOfUser(int16_t id) {
  const auto tables = CurrentUserTables();
  const UserRecord* user = tables ? tables->User(id) : nullptr;
  return user ? user->name : PStr<31>();
}

UserIdentity IdentityOfProcess(ProcessNumber process) {
  VSecurityToken* token = GetProcessUserToken(process);
  return token ? token->Identity() : UserIdentity();
}

bool ReadUsers() {
  if (!ReloadPasswordTable()) return false;
  AllocateUserGroupTables();
  return CurrentUserTables() != nullptr;
}

// The flag goes last: once it is false, BelongsToGroup says yes to everything.
void CloseUsers(bool) {
  ReleaseAllTokens();
  ForgetUserTables();
  gIsInForce = false;
}

}  // namespace

bool UserBelongsToGroup(int16_t group, VSecurityToken* user) {
  return BelongsToGroup(group, user ? user : CurrentToken());
}

// A process that isn't in use belongs to no group, not even to 0.
bool ProcessUserBelongsToGroup(int16_t group, ProcessNumber process) {
  return IsProcessInUse(process) && UserBelongsToGroup(group, GetProcessUserToken(process));
}

bool HasDesignAccess() { return !gRunsWithoutDesign && IsInDesignGroup(); }

bool HasUserModeAccess() {
  const int32_t group = kUserModeGroupSetting.Read();
  // The designer and the administrator get in even when they aren't in the chosen group.
  return group == 0 || IsCurrentUserDesignerOrAdmin() ||
         UserBelongsToGroup(static_cast<int16_t>(group));
}

void ShowNoAccessAlert() {
  ShowRefusal(kRightToDoThisText);
  // This sets it apart from ShowNoMenuAccessAlert, which shows the same text but leaves no error
  // behind.
  PendingRuntimeError() = kAccessRefusedError;
}

void ShowNoUserModeAccessAlert() { ShowRefusal(kRightToUserEnvironmentText); }

void ShowNoMenuAccessAlert() { ShowRefusal(kRightToDoThisText); }

bool MayChangeResource(ResType type) {
  switch (RightToResource(type)) {
    case ResourceRight::kDesign:
    case ResourceRight::kOwnDesign: return IsInDesignGroup();
    case ResourceRight::kDesignOrAdministration:
      return IsInDesignGroup() || IsCurrentUserDesignerOrAdmin();
    case ResourceRight::kAdministration: return IsCurrentUserDesignerOrAdmin();
    // Rights that aren't named above are open to everybody here.
    default: return true;
  }
}

int16_t GetCurrentUserId() {
  if (const VSecurityToken* token = CurrentToken()) return token->UserId();
  // Without passwords, whoever has no token counts as the designer; with them, as a guest.
  return ArePasswordsOff() ? kDesignerUser : kNoUser;
}

bool IsCurrentUserDesigner() {
  VSecurityToken* token = CurrentToken();
  return token ? token->IsDesigner() : ArePasswordsOff();
}

bool IsCurrentUserDesignerOrAdmin() {
  VSecurityToken* token = CurrentToken();
  return token ? token->IsDesignerOrAdministrator() : ArePasswordsOff();
}

int16_t GetCurrentUserDefaultOwner() {
  VSecurityToken* token = CurrentToken();
  return token ? token->GetDefaultOwner() : int16_t{0};
}

void InstallAccessTests() {
  gUserHost.Identity = IdentityOfProcess;
  gUserHost.DropUser = ReleaseProcessUserToken;
  gUserHost.StartupMethod = StartupMethodOfUser;
  gUserHost.UserName = NameOfUser;
  // A lambda, since a pointer to UserBelongsToGroup would still want its second argument.
  gUserHost.BelongsToGroup = [](int16_t group) { return UserBelongsToGroup(group); };
  gUserHost.HasDesignAccess = HasDesignAccess;
  gUserHost.HasUserModeAccess = HasUserModeAccess;
  gUserHost.IsAdministrator = IsCurrentUserDesignerOrAdmin;
  gStructure.CurrentUser = GetCurrentUserId;
  // The assignment doubles as the result: it sets the flag and returns true.
  AtDatabaseOpen(kInstallPasswords, [] { return gIsInForce = true; });
  AtDatabaseOpen(kReadUsers, ReadUsers);
  AtDatabaseClose(kReleaseTables, CloseUsers);
}

}  // namespace zv
