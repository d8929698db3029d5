/*
 * Turns user names and numbers into tokens, checks passwords and ties tokens to the processes that
 * work for those users. FindUserToken files a token in gTokens once the password, if one is given,
 * has been accepted; SetProcessUserToken then presents the token's identity to the server and, if
 * that is accepted, puts it into the TaskUser of one or more processes. The tokens of the
 * database's own users ask the current user tables for rights at each call, so a reload of the
 * tables reaches users who are already logged in.
 */
#include "users/access/security_token.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "platform/base/clock.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/core/preferences.h"
#include "users/access/access_tests.h"
#include "users/access/external_token.h"
#include "users/access/password_module.h"
#include "users/access/user_changes.h"

namespace zv {
namespace {

// The list holds a reference of its own, so a token and the password it has accepted outlive the
// processes that used it. Entries leave through DeleteUserAndToken and ReleaseAllTokens alone.
std::vector<Counted<VSecurityToken>> gTokens;  // each user has one

// Which work for the user at the screen.
bool SharesApplicationUser(const TaskUser& process) {
  constexpr int32_t kKinds[] = {2, 3, 4, -1, -2, -6, -7, -8, -9};
  return std::ranges::find(kKinds, process.kind) != std::end(kKinds);
}

// Empty: nobody has logged in as this user.
Counted<VSecurityToken> FindKnownToken(int16_t user) {
  const auto known = std::ranges::find_if(
      gTokens, [=](const Counted<VSecurityToken>& token) { return token->UserId() == user; });
  return known == gTokens.end() ? Counted<VSecurityToken>() : *known;
}

// The kind is settled at this moment: a token that is already in the list keeps its kind.
Counted<VSecurityToken> NewToken(int16_t user) {
  return IsPasswordModuleActive() ? Counted<VSecurityToken>(new VSecurityToken_External(user))
                                  : Counted<VSecurityToken>(new VSecurityToken_Zv(user));
}

// The reference loses its type here and GetProcessUserToken casts it back without a test, so
// userToken may hold nothing but a VSecurityToken.
void InstallToken(TaskUser& process, const Counted<VSecurityToken>& token) {
  process.userToken = Counted<IRefCountable>::Share(token.get());
}

}  // namespace

// Scrambles in place behind the length byte, hence the + 1, so the length itself stays readable.
ScrambledPassword ScramblePasswordText(PView typed) {
  ScrambledPassword password(typed);
  ScramblePasswordBlock(
      {reinterpret_cast<char*>(password.bytes) + 1, static_cast<size_t>(password.Length())});
  return password;
}

bool VSecurityToken_Zv::IsDesigner() {
  const auto tables = CurrentUserTables();
  // Without a user, the designer's rights depend on the tables: they must be loaded and need no
  // passwords.
  if (UserId() == kNoUser) return tables && !tables->NeedsPasswords();
  return UserId() == kDesignerUser;
}

bool VSecurityToken_Zv::IsDesignerOrAdministrator() {
  return IsDesigner() || (UserId() == kAdministratorUser && !IsUserOrGroupDeleted(UserId()));
}

bool VSecurityToken_Zv::BelongsToGroup(int16_t group) {
  if (group == 0) return true;
  // A refresh may replace the tables, so it has to come before they are fetched below.
  RefreshPasswordTableIfStale();
  const std::shared_ptr<const UserTables> tables = CurrentUserTables();
  if (!tables) return false;
  if (tables->IsEmpty() || IsDesigner()) return true;
  if (IsUserOrGroupDeleted(UserId())) return false;
  if (group == kChiefsGroup) return IsDesignerOrAdministrator();
  // Working out the memberships walks through nested groups, so they are kept with the tables they
  // came from. A reload makes a new UserTables object, so comparing pointers is enough; since
  // fTables keeps the old object alive, its address can't be reused for the new one.
  if (fTables != tables) {
    fGroups = tables->GroupsOf(UserId());
    fTables = tables;
  }
  return fGroups.Has(group);
}

int16_t VSecurityToken_Zv::GetDefaultOwner() {
  const auto tables = CurrentUserTables();
  const UserRecord* record = tables ? tables->User(UserId()) : nullptr;
  return record ? static_cast<int16_t>(record->defaultOwner) : int16_t{0};
}

// The server does the test, and a reply with a body means yes. The password is kept only then,
// since Identity later presents it as this user's.
bool VSecurityToken_Zv::CheckPassword(const ScrambledPassword& password) {
  const struct {
    ScrambledPassword password;
    be16 user;
  } body{password, be16(UserId())};
  if (!sendxrequest(req_testpass, BytesOf(body)).HasBody()) return false;
  fPassword = password;
  return true;
}

bool VSecurityToken_Zv::ChangePassword(PView typed) {
  const ScrambledPassword password = ScramblePasswordText(typed);
  constexpr size_t kLongest = 15;
  const auto change = [&password](UserRecord& record) {
    record.password = password;
    return true;
  };
  // A longer text would be cut to 15 characters and the rest silently lost, so 15 are accepted and
  // 16 refused. The token's own copy changes only after the server has stored the new one.
  if (typed.size() > kLongest || !ChangeUserRecord(UserId(), change)) return false;
  fPassword = password;
  return true;
}

UserIdentity VSecurityToken_Zv::Identity() {
  const auto tables = CurrentUserTables();
  const UserRecord* record = tables ? tables->User(UserId()) : nullptr;
  return record ? UserIdentity{record->name, fPassword} : UserIdentity();
}

// A given password is tested even when the token is known already. The list is searched again
// after the test, because the request may let other processes run; that second search keeps it at
// one entry for a user.
Counted<VSecurityToken> FindUserToken(int16_t user,
                                      const std::optional<ScrambledPassword>& password) {
  if (IsUserOrGroupDeleted(user)) return {};
  Counted<VSecurityToken> token = FindKnownToken(user);
  if (!token) token = NewToken(user);
  if (password && !token->CheckPassword(*password)) return {};
  // Another process may have logged in meanwhile.
  if (Counted<VSecurityToken> known = FindKnownToken(user)) return known;
  gTokens.push_back(token);
  return token;
}

Counted<VSecurityToken> GetTokenForUserName(PView name,
                                            const std::optional<ScrambledPassword>& password) {
  // Fetches the tables at each call, since the second call has to see those that the reload below
  // has brought in.
  const auto find = [name] {
    const auto tables = CurrentUserTables();
    return tables ? tables->FindIdByName(name) : kNoUser;
  };
  int16_t user = find();
  // A server that doesn't list its users tells who they are once somebody has logged in.
  const bool mayBeHidden =
      user == kNoUser && password && !GetProcessUserToken(kApplicationProcessNumber);
  if (mayBeHidden && SendUserIdentity({name, *password}) == 0 && ReloadPasswordTable())
    user = find();
  return user == kNoUser ? Counted<VSecurityToken>() : FindUserToken(user, password);
}

int16_t GetWebDefaultUser() {
  const auto tables = CurrentUserTables();
  const int16_t user = !tables || tables->NeedsPasswords() ? kNoUser : kDesignerUser;
  // The user found above counts only when the settings name none.
  return static_cast<int16_t>(ReadPrefLong("wgen"_4, -101, user));
}

Counted<VSecurityToken> GetWebDefaultUserToken() {
  const int16_t user = GetWebDefaultUser();
  Counted<VSecurityToken> token = FindUserToken(user, std::nullopt);
  // His password is still known when he has left the program to somebody else.
  const bool isChief = user == kDesignerUser || user == kAdministratorUser;
  if (isChief && token && !token->Identity().password.IsEmpty() &&
      token.get() != GetProcessUserToken(kApplicationProcessNumber))
    token = {};
  // The guest's token is made anew for each call and is never filed in gTokens.
  return token ? token : Counted<VSecurityToken>(new VSecurityToken_Zv(kNoUser));
}

void ReleaseAllTokens() { gTokens.clear(); }

bool SetProcessUserToken(const Counted<VSecurityToken>& token, TokenUse use) {
  TaskUser* const current = CurrentTaskUser();
  // The server is asked before anything changes here, so after a refusal all processes keep the
  // users they had.
  if (!token || !current || SendUserIdentity(token->Identity()) != 0) return false;

  const TaskUser* application = GetTaskUser(kApplicationProcessNumber);
  // This has to be known before the new token is installed below, which would make the current
  // process differ from the application.
  const bool isShared = application && SharesApplicationUser(*current) &&
                        current->userToken.get() == application->userToken.get();
  InstallToken(*current, token);
  if (use == TokenUse::kForProcess || !isShared) return true;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    TaskUser* other = GetTaskUser(process);
    if (other && SharesApplicationUser(*other)) InstallToken(*other, token);
  }
  // What is being designed can still be saved by whom it was.
  NoteNewUser([](ProcessNumber process) {
    const TaskUser* user = GetTaskUser(process);
    return user && user->kind != kDesignProcess && SharesApplicationUser(*user);
  });
  return true;
}

VSecurityToken* GetProcessUserToken(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  return user ? static_cast<VSecurityToken*>(user->userToken.get()) : nullptr;
}

void ReleaseProcessUserToken(ProcessNumber process) {
  if (TaskUser* user = GetTaskUser(process)) user->userToken = {};
}

int16_t DeleteUserAndToken(int16_t user) {
  // Numbers above 0 are the first table's, and only the designer may delete from it; an
  // administrator is left with the negative ones.
  const bool isOfDesigner = user > 0;
  if (!IsCurrentUserDesignerOrAdmin() || (isOfDesigner && !IsCurrentUserDesigner()))
    return kAccessRefusedError;
  const int16_t error = ChangeUsers([user](const UserTables& tables) -> int16_t {
    const UserRecord* found = tables.User(user);
    if (!found) return kNoSuchUserError;
    // The whole record goes back with nothing but its state changed, so name and settings remain
    // for a later PutUserBack.
    UserRecord record = *found;
    record.state = UserRecord::kDeleted;
    return WriteUserRecord(user, record) ? int16_t{0} : GetLastRequestError();
  });
  if (error != 0) return error;
  // Comes after the server has stored the change, so an error leaves the token usable. Processes
  // that hold the token keep their own references.
  std::erase_if(gTokens, [=](const auto& token) { return token->UserId() == user; });
  return 0;
}

void NoteWrongPassword() {
  constexpr int kMostTries = 3;
  constexpr int32_t kPeriod = 600;  // ticks
  static int tries = 0;
  static uint32_t firstTry = 0;
  if (tries == 0) firstTry = TickCount();
  if (++tries < kMostTries) return;
  tries = 0;
  // The period runs from the first of the three tries. With wrong passwords at ticks 0, 200 and
  // 500, the third finds 500 passed and waits 600 ticks; the condition never comes true, so the
  // wait lasts its full time. Unsigned subtraction keeps the difference right when the tick
  // counter wraps.
  if (TickCount() - firstTry <= kPeriod) WaitYielding([] { return false; }, kPeriod);
}

}  // namespace zv
