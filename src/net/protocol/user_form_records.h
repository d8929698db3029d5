// Forms that users have made of a designer's form lie in a file beside the structure, as copies of
// it, with a list of their names under its id.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

inline constexpr ResType kUserFormsType = "FOZU"_4;

struct UserFormEntry {
  int16_t id = 0;  // of its resource
  PStr<31> name;
};
using UserFormDirectory = std::vector<UserFormEntry>;

// In either order of bytes; empty: it is damaged, or of a later program.
UserFormDirectory ReadUserFormDirectory(std::string_view stored);
std::string WriteUserFormDirectory(const UserFormDirectory& directory);

// Of a form as it is stored: another one with each version of the designer's, which copies of it
// share. 0: users have nothing to change there.
int32_t UserStampOf(std::string_view form);

}  // namespace zv
