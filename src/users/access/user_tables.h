// The users and groups of the database, as the server last told them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Groups are numbered 1, 2 ... and -1, -2 ... Members are users, or groups whose numbers lie 15000
// further from 0.
struct UserGroup {
  PStr<31> name;
  int16_t owner = 0;  // the user who created it
  std::vector<int16_t> members;
};

// The groups of one user.
struct GroupSet {
  std::vector<bool> first, second;  // group n and -n have entry n - 1
  bool Has(int16_t group) const;
};

// Never changes: whoever reads it may keep it while others load a newer one.
class UserTables {
 public:
  // Null: the reply is damaged.
  static std::shared_ptr<const UserTables> Read(ByteReader reply);

  int32_t Stamp() const { return fStamp; }  // of the server; another one: something changed
  bool IsEmpty() const { return fFirst.users.empty(); }
  // Everybody may do everything while the designer has no password.
  bool NeedsPasswords() const { return !IsEmpty() && !fFirst.users[0].password.IsEmpty(); }

  const UserRecord* User(int16_t id) const;  // null: there is none; also deleted ones
  int16_t FindIdByName(PView name) const;    // kNoUser: there is none
  bool IsUserNameUnique(PView name, int16_t exceptUser) const;
  std::vector<int16_t> LivingUsers() const;

  const UserGroup* Group(int16_t group) const;  // null: there is none
  const std::vector<UserGroup>& FirstGroups() const { return fFirst.groups; }
  const std::vector<UserGroup>& SecondGroups() const { return fSecond.groups; }
  GroupSet GroupsOf(int16_t user) const;

 private:
  struct Side {
    std::vector<UserRecord> users;
    std::vector<UserGroup> groups;
  };
  static bool ReadSide(ByteReader& reply, Side& side);
  bool IsMemberRecursive(int16_t user, int16_t member, GroupSet& visited) const;

  Side fFirst, fSecond;
  int32_t fStamp = 0;
};

// Null: no database is open, or its users could not be read, and nothing is allowed.
std::shared_ptr<const UserTables> CurrentUserTables();
bool IsUserOrGroupDeleted(int16_t user);  // also when there never was one

// False: the user has been told why, and the tables stay as they were.
bool ReloadPasswordTable();
// Asks the server whether something changed; unless forced, when it has told of changes in the
// structure, or ten minutes after the last time.
void RefreshPasswordTableIfStale(bool force = false);
// For who changes them: what is written is made of all that is known here. 0, or an error, after
// which they may be old.
[[nodiscard]] int16_t UpdateUserTables();
void ForgetUserTables();
// The two users that every database has, for one that has none.
void AllocateUserGroupTables();

// For a scope: no other process of this program changes what is stored of users and groups. The
// server only tells whole programs apart. No user should have to answer anything meanwhile.
class UsersTurn {
 public:
  UsersTurn();
  ~UsersTurn();
  UsersTurn(const UsersTurn&) = delete;
  UsersTurn& operator=(const UsersTurn&) = delete;

  bool IsHeld() const { return fIsHeld; }  // false: the process has been asked to stop

 private:
  const bool fIsHeld;
};

// Changes on the server, which everybody then reads anew.
bool ReadUserRecord(int16_t user, UserRecord& record);
// What is stored by then. False: `change` has answered that, or it couldn't be stored.
bool ChangeUserRecord(int16_t user, const std::function<bool(UserRecord&)>& change);
bool WriteUserRecord(int16_t user, const UserRecord& record);
bool WriteGroupTables(const std::vector<UserGroup>& first, const std::vector<UserGroup>& second);

}  // namespace zv
