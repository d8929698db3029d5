// Changes of users and groups as the toolkit makes them: the user is told why one fails, and each
// is a step that the design environment can take back.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "design/toolkit/toolkit_changes.h"
#include "users/access/user_changes.h"

namespace zv {

// Whether the current process keeps steps: methods that show the users don't.
[[nodiscard]] bool EditUser(TextId what, int16_t& user,
                            const std::function<void(UserRecord&)>& change);
// Nothing keeps the old one, so it can't be taken back. Who changes his own goes on with the new
// one.
[[nodiscard]] bool SetPasswordOfUser(int16_t user, PView typed);
std::vector<int16_t> GroupsOfUser(int16_t user);
// From those that the page showed to those that it shows now. What others have changed since stays.
[[nodiscard]] bool EditGroupsOfUser(int16_t user, const std::vector<int16_t>& shown,
                                    const std::vector<int16_t>& groups);
[[nodiscard]] bool EditGroup(TextId what, int16_t& group,
                             const std::function<void(UserGroup&)>& change);
[[nodiscard]] bool DeleteDesignedUser(int16_t user);
// All of them at once, from a document.
[[nodiscard]] bool ReplaceAllUsers(std::string_view block);

}  // namespace zv
