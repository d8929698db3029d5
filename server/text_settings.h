#pragma once

// How the database's texts compare: as its clients compare them, by the settings that it holds.

#include "server/resources.h"

namespace zv::server {

// For the whole process.
void ReadTextSettings(DatabaseResources& resources);
// Writing such a resource changes them.
bool IsTextSetting(ResType type, int16_t id);

}  // namespace zv::server
