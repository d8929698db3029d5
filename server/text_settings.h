#pragma once

// How the database's texts compare: as its clients compare them, by the settings that it holds.

#include "server/resources.h"

namespace zv::server {

// A comparison that was chosen while the database was open counts from its next opening on.
void TakeNewTextSettings(DatabaseResources& resources);

// For the whole process.
void ReadTextSettings(DatabaseResources& resources);
// Writing such a resource changes them.
bool IsTextSetting(ResType type, int16_t id);

}  // namespace zv::server
