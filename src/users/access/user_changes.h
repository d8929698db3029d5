// Who may change what of the users and groups, and how that is stored. Methods and the toolkit go
// by the same rules: the designer changes everybody; administrators all but him; everybody himself,
// and the groups that belong to him.
//
// Users have the numbers of their records. Those of groups lie 15000 further from 0, as they do
// among members.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "users/access/user_tables.h"

namespace zv {

int16_t NumberOfGroup(int16_t group);
int16_t GroupOfNumber(int16_t number);  // 0: it is a user

struct NamedNumber {
  PStr<31> name;
  int16_t number;
};
std::vector<NamedNumber> ListUsers(const UserTables& tables);  // deleted ones, too
std::vector<NamedNumber> ListGroups(const UserTables& tables);
bool UserOrGroupExists(const UserTables& tables, int16_t number);

// For the current user.
bool MayChangeUser(int16_t user);
bool MayChangeGroup(const UserGroup& group);
std::vector<NamedNumber> ListManageableGroups(const UserTables& tables);

// Lets `change` work on the newest tables while nobody else changes them, here or in another
// program. Then they are read anew. The answer is 0 or an error.
using UsersChange = std::function<int16_t(const UserTables& tables)>;
[[nodiscard]] int16_t ChangeUsers(const UsersChange& change);

// These answer 0 or an error, and change what is stored at that moment. A new one is asked for as
// kNewUser or, by an administrator, as kNewAdministratorsUser; its number comes back.
//
// `groups`: those that he belongs to from now on, and no others.
[[nodiscard]] int16_t StoreUser(int16_t& user, const std::function<void(UserRecord&)>& change,
                                const std::optional<std::vector<int16_t>>& groups = {});
[[nodiscard]] int16_t StoreGroup(int16_t& number, const std::function<void(UserGroup&)>& change);

// Puts a user's record back, that of a deleted one, too. kChangedSinceError: it isn't `now` any
// more. kErrExists: another user has the name by now.
constexpr int16_t kChangedSinceError = -9938;
[[nodiscard]] int16_t PutUserBack(int16_t user, const UserRecord& now, const UserRecord& wanted);

}  // namespace zv
