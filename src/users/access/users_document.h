// The users and groups that the administrator made, as one block that other databases take over. It
// is scrambled, which hides nothing from who wants to know.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/memory.h"

namespace zv {

// Null: the server gave none.
OwnedHandle SaveUsersAndGroups();
// Whether they lie in these bytes. Documents with them are for their owner alone.
bool HoldsUsers(std::string_view bytes);
// In place of those that are there. 0 or an error: then they stay.
int16_t LoadUsersAndGroups(std::string_view block);

}  // namespace zv
