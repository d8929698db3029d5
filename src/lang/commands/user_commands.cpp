/*
 * Answers the language's commands on users, groups, passwords and logins from the shared user
 * tables, and sends changes back through the store functions. Plain questions refresh the tables
 * if they are stale, while reading a user's or group's properties updates them first, since a
 * method may write them back. Setting properties runs through one template, which checks the array
 * argument and then lets a callback fill in the record. Failures are mostly reported with a
 * message number and the error behind it, and changing the user or exchanging all users also sets
 * OK.
 */
#include "lang/commands/user_commands.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <vector>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "resources/lang/user_commands.h"
#include "shell/design_host.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"
#include "users/access/security_token.h"
#include "users/access/user_changes.h"
#include "users/access/users_document.h"
#include "users/login.h"

namespace zv {
namespace {

constexpr int16_t kUsersNotChanged = 106, kUserNotRead = 107, kGroupNotRead = 108;
constexpr int16_t kNotAdministratorError = -9949;

// --- Reading ---

void SetNumbers(const CommandParams& params, int n, const std::vector<int16_t>& numbers) {
  const auto count = static_cast<int32_t>(numbers.size());
  // Without a usable array argument this is null and nothing is written. Vector positions count
  // from 0 and array elements from 1, hence the i + 1.
  TypedValue* array = PrepareNumericArrayArgument(params, n, count);
  for (int32_t i = 0; array && i < count; ++i)
    SetNumericArrayElement(*array, i + 1, numbers[static_cast<size_t>(i)]);
}

// The lister is a template argument, so that users and groups each get a plain function that can
// be registered. Names go into argument 1 and numbers into argument 2, and element i of both
// belongs to the same entry.
template <std::vector<NamedNumber> (*kAll)(const UserTables&)>
void List(CommandParams& params) {
  RefreshPasswordTableIfStale(true);
  const auto tables = CurrentUserTables();
  std::vector<int16_t> numbers;
  TypedValue* names = BeginResultTextArray(params, 1);
  if (names && tables) {
    for (const NamedNumber& entry : kAll(*tables)) {
      // Leaves before the numbers are written, as there would be more of them than names.
      if (!AppendResultArrayElement(*names, entry.name)) return;
      numbers.push_back(entry.number);
    }
  }
  SetNumbers(params, 2, numbers);
}

// Methods write back what they have read, so it must be what the server has now.
std::shared_ptr<const UserTables> ReadToBeChanged(int16_t& error) {
  // Sets `error` on every path, so callers may pass it uninitialized. A null result can also come
  // with error 0, when the update went well but there are no tables.
  error = UpdateUserTables();
  return error == 0 ? CurrentUserTables() : nullptr;
}

void GetUser(CommandParams& params) {
  int16_t error;
  const auto tables = ReadToBeChanged(error);
  const int16_t number = ArgInteger(params, 1);
  const UserRecord* found = tables ? tables->User(number) : nullptr;
  // A deleted user counts as missing. The arguments are then filled from an empty record, so the
  // method finds no values left over from an earlier call, and the error is reported at the end.
  const bool exists = found && !found->IsDeleted();
  const UserRecord user = exists ? *found : UserRecord{};
  SetVariableArgumentString(params, 2, user.name.View());
  SetVariableArgumentString(params, 3, user.startupMethod.View());
  // This is the place of the password in SetUser. It is always handed out empty.
  SetVariableArgumentString(params, 4, {});
  SetArgumentLongint(params, 5, user.loginCount);
  SetArgumentDate(params, 6, {user.lastLogin[0], user.lastLogin[1], user.lastLogin[2]});
  if (HasArg(params, 7)) {
    std::vector<int16_t> groups;
    for (const NamedNumber& entry :
         tables&& exists ? ListGroups(*tables) : std::vector<NamedNumber>()) {
      // Goes through the groups' own member lists, as the number is looked for there and not in
      // the user's record.
      const std::vector<int16_t>& members = tables->Group(GroupOfNumber(entry.number))->members;
      if (std::ranges::find(members, number) != members.end()) groups.push_back(entry.number);
    }
    SetNumbers(params, 7, groups);
  }
  if (HasArg(params, 8)) SetArgumentLongint(params, 8, user.defaultOwner);
  // An error from the update comes first, since it explains why nothing was found. With error 0
  // the number itself is unknown or deleted.
  if (!exists) ReportError(kUserNotRead, error != 0 ? error : kNoSuchUserError);
}

void GetGroup(CommandParams& params) {
  int16_t error;
  const auto tables = ReadToBeChanged(error);
  const int16_t id = GroupOfNumber(ArgInteger(params, 1));
  // Id 0 stands for a number that belongs to no group, so it is never looked up.
  const UserGroup* found = tables && id != 0 ? tables->Group(id) : nullptr;
  const UserGroup group = found ? *found : UserGroup();
  SetVariableArgumentString(params, 2, group.name.View());
  SetArgumentLongint(params, 3, group.owner);
  if (HasArg(params, 4)) {
    std::vector<int16_t> members = group.members;
    // Hides deleted members from the method; SetMembers puts them back when the group is stored.
    // If there are no tables, `members` is empty and the lambda never dereferences the null
    // pointer.
    std::erase_if(members, [&](int16_t member) { return !UserOrGroupExists(*tables, member); });
    SetNumbers(params, 4, members);
  }
  if (!found) ReportError(kGroupNotRead, error != 0 ? error : kNoSuchUserError);
}

void IsInGroup(CommandParams& params) {
  SetResultBoolean(params, false);
  RefreshPasswordTableIfStale();
  const auto tables = CurrentUserTables();
  // Names are held in at most 31 characters, so a longer argument is cut before it is compared.
  // Missing tables give kNoUser as well, so one test covers both and `tables` may be used freely
  // below it.
  const int16_t user = tables ? tables->FindIdByName(ArgText(params, 1).substr(0, 31)) : kNoUser;
  if (user == kNoUser) return;
  const std::string_view name = ArgText(params, 2).substr(0, 31);
  const GroupSet groups = tables->GroupsOf(user);
  for (const NamedNumber& group : ListGroups(*tables))
    if (AreTextsEqual(group.name.View(), name))
      SetResultBoolean(params, groups.Has(GroupOfNumber(group.number)));
}

void IsDeleted(CommandParams& params) {
  RefreshPasswordTableIfStale();
  const auto tables = CurrentUserTables();
  // Says true for a number that UserOrGroupExists doesn't find, and false when there are no tables
  // to ask.
  SetResultBoolean(params, tables && !UserOrGroupExists(*tables, ArgInteger(params, 1)));
}

void DefaultUserNumber(CommandParams& params) { SetResultNumber(params, ProposedUser()); }

// --- Changing ---

std::vector<int16_t> NumbersOfArray(const CommandParams& params, int n) {
  std::vector<int16_t> numbers;
  // An argument that isn't a numeric array gives an empty list here, the same as an array without
  // elements. Store therefore checks the argument beforehand.
  const TypedValue* array = GetNumericArrayArgument(params, n);
  for (int32_t i = 1; array && i <= GetArraySize(*array); ++i)
    numbers.push_back(static_cast<int16_t>(GetArrayElementAsLong(*array, i)));
  return numbers;
}

int16_t SetUser(const CommandParams& params, int16_t& number) {
  // Fills in the record that StoreUser hands over. It reads the arguments through references, so
  // it can't be kept beyond this call.
  const auto change = [&](UserRecord& record) {
    record.name = PStr<31>(ArgText(params, 2));
    record.startupMethod = PStr<31>(ArgText(params, 3));
    // A star in place of the password keeps the one in the record. This matters because GetUser
    // returns an empty text, which would otherwise be stored as the new password.
    if (!HasStar(params, 4)) record.password = ScramblePasswordText(ArgText(params, 4));
    record.loginCount = ArgInteger(params, 5);
    const ZvDate& date = ArgValue(params, 6).date;
    const int16_t parts[] = {date.day, date.month, date.year};
    std::ranges::copy(parts, record.lastLogin);
    if (HasArg(params, 8)) record.defaultOwner = ArgLongint(params, 8);
  };
  // No argument 7 means that nothing is said about the groups; an empty array says that the user
  // is in none.
  return StoreUser(number, change,
                   HasArg(params, 7) ? std::optional(NumbersOfArray(params, 7)) : std::nullopt);
}

// Deleted users stay: methods don't see them, and their deletion may be taken back.
void SetMembers(UserGroup& group, std::vector<int16_t> members) {
  // If the group holds 3, 5 and 9, user 5 is deleted and the method passes 3 and 7, the result is
  // 3, 7, 5. User 9 still exists, so leaving him out removes him. The count keeps a number from
  // being added twice.
  for (const auto tables = CurrentUserTables(); const int16_t member : group.members)
    if (!UserOrGroupExists(*tables, member) && std::ranges::count(members, member) == 0)
      members.push_back(member);
  group.members = std::move(members);
}

int16_t SetGroup(const CommandParams& params, int16_t& number) {
  return StoreGroup(number, [&](UserGroup& group) {
    group.name = PStr<31>(ArgText(params, 2));
    group.owner = ArgInteger(params, 3);
    if (HasArg(params, 4)) SetMembers(group, NumbersOfArray(params, 4));
  });
}

// With an array of numbers as its last argument. Without that a group would lose its members, or a
// user his groups.
template <int16_t (*kStore)(const CommandParams&, int16_t& number), int kNumbers>
void Store(CommandParams& params) {
  // Checked before anything is stored, because NumbersOfArray would turn a wrong argument into an
  // empty list.
  if (HasArg(params, kNumbers) && !GetNumericArrayArgument(params, kNumbers)) {
    SetResultNumber(params, 0);
    return RaiseError(params, kNotAnArrayError);
  }
  int16_t number = ArgInteger(params, 1);
  // `number` goes in by reference, and the command's result is what the store function leaves in
  // it, or 0 after an error.
  const int16_t error = kStore(params, number);
  SetResultNumber(params, error == 0 ? number : 0);
  if (error != 0) ReportError(kUsersNotChanged, error);
}

void Delete(CommandParams& params) {
  const int16_t user = ArgInteger(params, 1);
  // The designer and the administrator can't be deleted: the error is given without asking for the
  // deletion.
  const bool isLasting = user == kDesignerUser || user == kAdministratorUser;
  if (const int16_t error = isLasting ? kUsersAreEditedError : DeleteUserAndToken(user))
    ReportError(kUsersNotChanged, error);
}

void EditAll(CommandParams&) { gDesignHost.EditUsers(); }

// --- Passwords ---

void ChangePassword(CommandParams& params) {
  const Counted<VSecurityToken> token = FindUserToken(GetCurrentUserId(), std::nullopt);
  if (token && token->ChangePassword(ArgText(params, 1).substr(0, 255))) return;
  // Read straight after the failed change, before another request can replace it. It is 0 when no
  // request failed, as when the user has no token.
  const int16_t error = GetLastRequestError();
  ReportError(kUsersNotChanged, error != 0 ? error : kNoSuchUserError);
}

void CheckPassword(CommandParams& params) {
  // A token is found only if number and password fit together, so getting one is the whole test
  // and it is not kept.
  const bool isRight = static_cast<bool>(
      FindUserToken(ArgInteger(params, 1), ScramblePasswordText(ArgText(params, 2))));
  if (!isRight) NoteWrongPassword();
  SetResultBoolean(params, isRight);
}

int16_t LogInAs(const CommandParams& params) {
  const TypedValue& user = ArgValue(params, 1);
  const ScrambledPassword password = ScramblePasswordText(ArgText(params, 2));
  // The user may be given as a number or as a name. A real counts as a number too; other types are
  // read as a name.
  const bool isNumber = user.type == kZvLongint || user.type == kZvReal;
  const Counted<VSecurityToken> token =
      isNumber ? FindUserToken(ArgInteger(params, 1), password)
               : GetTokenForUserName(ArgText(params, 1).substr(0, 31), password);
  if (token && SetProcessUserToken(token, TokenUse::kForAll)) return kLoggedIn;
  NoteWrongPassword();
  return kLoginRefused;
}

void ChangeUser(CommandParams& params) {
  // Leaves before OK is touched, so in a web process the method finds OK as it was.
  if (CurrentTaskUser()->isWeb) return;
  SetOK(false);
  if (!sendxrequest(req_doisdialogpass).HasBody()) return;  // there are no passwords
  const int16_t result =
      HasArg(params, 2) ? LogInAs(params) : int16_t{Login(DefaultUser::kIgnored)};
  // Cancelling the dialog is no error, so LastError keeps its value; OK is false in both cases.
  if (result != kLoggedIn && result != kLoginCancelled) LastError = result;
  // The new user may have fewer rights than the one before, so the design environment is left if
  // he has no access to it.
  if (result == kLoggedIn && !HasDesignAccess()) std::ignore = gDesignHost.LeaveDesign();
  SetOK(result == kLoggedIn);
}

// --- All of them ---

bool MayExchangeUsers() {
  // Clears OK for both exchange commands, so they can simply return when this says no or when a
  // later step fails.
  SetOK(false);
  const bool mayExchange = IsCurrentUserDesignerOrAdmin();
  if (!mayExchange) ReportError(kGroupNotRead, kNotAdministratorError);
  return mayExchange;
}

void UsersToBlob(CommandParams& params) {
  if (!MayExchangeUsers()) return;
  OwnedHandle block = SaveUsersAndGroups();
  if (!block) return;
  AssignBlobToArgument(params, 1, std::move(block));
  SetOK(true);
}

void BlobToUsers(CommandParams& params) {
  constexpr int16_t kUsersNotLoaded = 74;
  if (!MayExchangeUsers()) return;
  const Handle blob = GetArgumentBlob(params, 1);
  // Works on a copy of the bytes, independent of the method's variable while the users are loaded.
  // A missing blob is passed on as an empty block.
  const std::string block(blob ? std::string_view(*blob, size_t(GetHandleSize(blob)))
                               : std::string_view());
  const int16_t error = LoadUsersAndGroups(block);
  if (error != 0) ReportError(kUsersNotLoaded, error);
  SetOK(error == 0);
}

}  // namespace

void InstallUserCommands() {
  RegisterCommand(kUserListCommand, List<ListUsers>);
  RegisterCommand(kGroupListCommand, List<ListGroups>);
  RegisterCommand(kGetUserPropertiesCommand, GetUser);
  // The 7 here and the 4 for groups are the positions of the array argument. They must match those
  // that SetUser and SetGroup read, or the check in Store looks at the wrong argument.
  RegisterCommand(kSetUserPropertiesCommand, Store<SetUser, 7>);
  RegisterCommand(kGetGroupPropertiesCommand, GetGroup);
  RegisterCommand(kSetGroupPropertiesCommand, Store<SetGroup, 4>);
  RegisterCommand(kDeleteUserCommand, Delete);
  RegisterCommand(kIsUserDeletedCommand, IsDeleted);
  RegisterCommand(kUserInGroupCommand, IsInGroup);
  RegisterCommand(kDefaultUserCommand, DefaultUserNumber);
  RegisterCommand(kEditUsersCommand, EditAll);
  RegisterCommand(kChangePasswordCommand, ChangePassword);
  RegisterCommand(kCheckPasswordCommand, CheckPassword);
  RegisterCommand(kChangeUserCommand, ChangeUser);
  RegisterCommand(kUsersToBLOBCommand, UsersToBlob);
  RegisterCommand(kBLOBToUsersCommand, BlobToUsers);
}

}  // namespace zv
