// Settings of the database that concern its connection, and resources that every structure has.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

// As they were when the database opened. Settings that one room alone uses, it reads itself.
struct DatabaseSettings {
  int16_t structureSetting = 0;
  std::vector<std::string> accessList;  // see MayConnect
};
inline DatabaseSettings gDatabaseSettings;

// Nothing: it can't be read.
std::optional<std::vector<std::string>> StoredAccessList();

void ApplyDatabaseSettings();
// From now on, what other clients change in the list of addresses counts here, too.
void FollowAccessList();

}  // namespace zv
