// Settings that are one number each, and the objects of the preferences that show them.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

struct DialogContext;
struct StructurePrefs;

constexpr int16_t kOfStructure = -1;  // id of most settings that all users of the database share

void ShowSettings(DialogContext& dialog, const StructurePrefs& record);
// Writes those that the user changed.
void StoreSettings(DialogContext& dialog, StructurePrefs& record);

}  // namespace zv
