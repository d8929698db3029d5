/*
 * Stores changes to users and groups on the server, one at a time. A change is a function handed
 * to ChangeUsers, which takes this program's turn and the edit lock, updates the tables, runs the
 * function and then brings the tables up to date again. StoreUser, StoreGroup and PutUserBack put
 * their checks of names and numbers inside such functions, because the tables may differ from what
 * the caller saw before the turn came. Group changes are made on copies in a GroupEdit, which
 * writes both group tables whole.
 */
#include "users/access/user_changes.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/files/file_types.h"
#include "toolbox/core/text_compare.h"
#include "users/access/access_tests.h"
#include "users/access/security_token.h"

namespace zv {
namespace {

constexpr int16_t kSecondTableBase = 10;  // user -(n + 10) is the n-th of the second table

// Groups, to be changed and stored together.
class GroupEdit {
 public:
  explicit GroupEdit(const UserTables& tables)
      : fSides{tables.FirstGroups(), tables.SecondGroups()} {}

  // Group 3 is fSides[0][2] and group -1 is fSides[1][0]; 0 has place 0 and finds nothing. The
  // pointer leads into the vector, so a later Add can make it invalid.
  UserGroup* Find(int16_t group) {  // null: there is none
    std::vector<UserGroup>& groups = fSides[group < 0];
    const auto place = static_cast<size_t>(std::abs(int{group}));
    return place > 0 && place <= groups.size() ? &groups[place - 1] : nullptr;
  }
  // The number is the place in the table: with four groups in the second one, the new group is -5.
  // It exists only in this copy until Store.
  int16_t Add(bool isSecond) {
    fSides[isSecond].push_back({.name = {}, .owner = GetCurrentUserId(), .members = {}});
    const auto number = static_cast<int16_t>(fSides[isSecond].size());
    return isSecond ? static_cast<int16_t>(-number) : number;
  }
  // The user becomes a member of these groups alone. False: one that would change is not the
  // current user's to change.
  bool SetGroupsOf(int16_t user, const std::vector<int16_t>& numbers) {
    // Groups where nothing changes are passed over before rights are tested, so a user may be
    // stored along with groups that the current user couldn't change. After false some groups may
    // be altered already, so the edit must be dropped, not stored.
    for (std::vector<UserGroup>& side : fSides) {
      for (size_t i = 0; i < side.size(); ++i) {
        UserGroup& group = side[i];
        // Index 2 of the second side is group -3, which stands as -15003 in `numbers`.
        const auto id = static_cast<int16_t>(&side == &fSides[1] ? -int(i) - 1 : int(i) + 1);
        const bool was = std::ranges::find(group.members, user) != group.members.end();
        const bool will = std::ranges::find(numbers, NumberOfGroup(id)) != numbers.end();
        if (was == will) continue;
        if (!MayChangeGroup(group)) return false;
        fIsChanged = true;
        will ? group.members.push_back(user) : (void)std::erase(group.members, user);
      }
    }
    return true;
  }

  bool IsChanged() const { return fIsChanged; }
  int16_t Store() const {
    return WriteGroupTables(fSides[0], fSides[1]) ? int16_t{0} : GetLastRequestError();
  }

 private:
  std::vector<UserGroup> fSides[2];
  bool fIsChanged = false;
};

bool IsNew(int16_t number) { return number == kNewUser || number == kNewAdministratorsUser; }

// Deleted users count, too, as they keep their places. With five users in the first table and two
// in the second, the new number is 6 or -2 - 10 - 1 = -13.
int16_t NumberOfNewUser(const UserTables& tables, int16_t kind) {
  const std::vector<NamedNumber> users = ListUsers(tables);
  const auto isFirst = [](const NamedNumber& user) { return user.number > 0; };
  const auto first = static_cast<int16_t>(std::ranges::count_if(users, isFirst));
  const auto second = static_cast<int16_t>(std::ssize(users) - first);
  return kind == kNewUser ? static_cast<int16_t>(first + 1)
                          : static_cast<int16_t>(-second - kSecondTableBase - 1);
}

int16_t ChangeInTurn(const UsersChange& change) {
  constexpr int kMostSeconds = 10;  // others hold it only while they store what they have changed
  // The turn keeps out other processes of this program, the lock in the structure file other
  // programs. Both last until the function returns, so they cover the update of the tables as well
  // as the change.
  const UsersTurn turn;
  const StPseudoResFile structure(StructurePseudoResFile());
  EditLock lock(kUsersType, 0);
  std::ignore = lock.Wait(kMostSeconds);  // the next lines tell
  if (!turn.IsHeld()) return kUsersAreEditedError;
  if (const OSErr error = lock.Refusal(kUsersAreEditedError); error != 0) return error;
  // Must follow the lock: tables read earlier could miss what the last holder stored.
  if (const int16_t error = UpdateUserTables(); error != 0) return error;
  const auto tables = CurrentUserTables();
  // UpdateUserTables also answers 0 when no tables were ever loaded, so that case is caught here.
  return tables ? change(*tables) : kNoSuchUserError;
}

}  // namespace

// Group 3 becomes 15003 and group -2 becomes -15002, which GroupOfNumber turns back.
int16_t NumberOfGroup(int16_t group) {
  return static_cast<int16_t>(group > 0 ? group + kGroupMemberBase : group - kGroupMemberBase);
}

int16_t GroupOfNumber(int16_t number) {
  if (std::abs(int{number}) <= kGroupMemberBase) return 0;
  return static_cast<int16_t>(number > 0 ? number - kGroupMemberBase : number + kGroupMemberBase);
}

std::vector<NamedNumber> ListUsers(const UserTables& tables) {
  std::vector<NamedNumber> users;
  // The numbers have no gaps, as deleted users stay in place, so the first missing one ends each
  // table. The second table starts at -11.
  for (int16_t id = 1; const UserRecord* user = tables.User(id); ++id)
    users.push_back({user->name, id});
  for (int16_t id = -kSecondTableBase - 1; const UserRecord* user = tables.User(id); --id)
    users.push_back({user->name, id});
  return users;
}

std::vector<NamedNumber> ListGroups(const UserTables& tables) {
  std::vector<NamedNumber> groups;
  for (int16_t id = 1; const UserGroup* group = tables.Group(id); ++id)
    groups.push_back({group->name, NumberOfGroup(id)});
  for (int16_t id = -1; const UserGroup* group = tables.Group(id); --id)
    groups.push_back({group->name, NumberOfGroup(id)});
  return groups;
}

bool UserOrGroupExists(const UserTables& tables, int16_t number) {
  // Any number beyond 15000 either way is looked up as a group, and never as a user.
  if (const int16_t group = GroupOfNumber(number)) return tables.Group(group) != nullptr;
  const UserRecord* user = tables.User(number);
  return user && !user->IsDeleted();
}

bool MayChangeUser(int16_t user) {
  if (user == kDesignerUser) return IsCurrentUserDesigner();
  return IsCurrentUserDesignerOrAdmin() || user == GetCurrentUserId();
}

bool MayChangeGroup(const UserGroup& group) {
  return IsCurrentUserDesignerOrAdmin() || group.owner == GetCurrentUserId();
}

std::vector<NamedNumber> ListManageableGroups(const UserTables& tables) {
  std::vector<NamedNumber> groups = ListGroups(tables);
  std::erase_if(groups, [&](const NamedNumber& group) {
    // The numbers come from these same tables, so the group is found and the pointer isn't null.
    return !MayChangeGroup(*tables.Group(GroupOfNumber(group.number)));
  });
  return groups;
}

int16_t ChangeUsers(const UsersChange& change) {
  // The turn and the lock are given back when this returns, before the tables are read anew. A
  // failure of that reload is reported by ReloadPasswordTable itself; the change is stored, so the
  // answer stays 0.
  const int16_t error = ChangeInTurn(change);
  if (error == 0)
    ReloadPasswordTable();
  else
    std::ignore = UpdateUserTables();  // a part may be stored, and the caller has an error to tell
  return error;
}

int16_t StoreUser(int16_t& user, const std::function<void(UserRecord&)>& change,
                  const std::optional<std::vector<int16_t>>& groups) {
  if (!MayChangeUser(user)) return kUsersAreEditedError;
  return ChangeUsers([&](const UserTables& tables) -> int16_t {
    // `user` is overwritten with the number worked out below, while the server has to see the
    // request for a new one.
    const int16_t stored = user;  // as the server is told
    UserRecord record{};
    record.mainWindow = record.tableWindow = Rect{-1, -1, -1, -1};
    if (IsNew(stored))
      user = NumberOfNewUser(tables, stored);
    else if (!UserOrGroupExists(tables, user) || !ReadUserRecord(user, record))
      return kNoSuchUserError;
    // Kept from before the change, to tell below whether the password has become another one.
    const ScrambledPassword password = record.password;
    change(record);
    if (!tables.IsUserNameUnique(record.name, user)) return kNoSuchUserError;

    GroupEdit edit(tables);
    // Rights to the groups are tested before the user is written, so a refusal here leaves the
    // server untouched.
    if (groups && !edit.SetGroupsOf(user, *groups)) return kUsersAreEditedError;
    if (!WriteUserRecord(stored, record)) return GetLastRequestError();
    // New processes log in with it.
    if (user == GetCurrentUserId() && record.password != password)
      std::ignore = FindUserToken(user, record.password);
    // The user is stored by now. If the groups fail, the error goes back all the same, and
    // ChangeUsers updates the tables to show the part that was stored.
    return edit.IsChanged() ? edit.Store() : int16_t{0};
  });
}

int16_t PutUserBack(int16_t user, const UserRecord& now, const UserRecord& wanted) {
  if (!MayChangeUser(user)) return kUsersAreEditedError;
  return ChangeUsers([&](const UserTables& tables) -> int16_t {
    UserRecord stored;
    if (!ReadUserRecord(user, stored)) return kNoSuchUserError;
    // His logins go on meanwhile.
    UserRecord expected = now, record = wanted;
    // Both copies take over the stored login data: with a count of 4 in `now` and 5 on the server,
    // both get 5, the comparison below doesn't fail over it, and the write doesn't turn it back.
    for (UserRecord* other : {&expected, &record}) {
      other->loginCount = stored.loginCount;
      std::ranges::copy(stored.lastLogin, other->lastLogin);
    }
    if (BytesOf(stored) != BytesOf(expected)) return kChangedSinceError;
    // A record put back as deleted needs no free name, since deleted users don't take part in the
    // test.
    if (!record.IsDeleted() && !tables.IsUserNameUnique(record.name, user)) return kErrExists;
    return WriteUserRecord(user, record) ? int16_t{0} : GetLastRequestError();
  });
}

int16_t StoreGroup(int16_t& number, const std::function<void(UserGroup&)>& change) {
  return ChangeUsers([&](const UserTables& tables) -> int16_t {
    GroupEdit groups(tables);
    if (IsNew(number)) number = NumberOfGroup(groups.Add(number == kNewAdministratorsUser));
    const int16_t id = GroupOfNumber(number);
    // A user's number gives 0 here and is refused like a missing group.
    UserGroup* group = id != 0 ? groups.Find(id) : nullptr;
    if (!group) return kNoSuchUserError;
    if (!MayChangeGroup(*group)) return kUsersAreEditedError;

    // `change` works on the group in place, so what the tests below compare with has to be copied
    // first.
    const PStr<31> name = group->name;
    const int16_t owner = group->owner;
    const std::vector<int16_t> members = group->members;
    change(*group);
    // Methods ask for groups by their names.
    const bool isTaken = std::ranges::any_of(ListGroups(tables), [&](const NamedNumber& other) {
      return other.number != number && AreTextsEqual(other.name.View(), group->name.View());
    });
    // A name that was taken before is let through if it stays the same, so such a group can still
    // get other members or another owner.
    if (isTaken && group->name.View() != name.View()) return kNoSuchUserError;
    // An owner who doesn't exist or is deleted is replaced by the one before.
    if (!UserOrGroupExists(tables, group->owner)) group->owner = owner;
    // Deleted users stay, since they may come back.
    std::erase_if(group->members, [&](int16_t member) {
      return !UserOrGroupExists(tables, member) && std::ranges::count(members, member) == 0;
    });
    return groups.Store();
  });
}

}  // namespace zv
