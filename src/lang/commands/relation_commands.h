// Commands that follow relations between tables, and say which ones follow by themselves.
#pragma once

#include <cstdint>

namespace zv {

// A relation has found nothing in the table, because the user may not read it.
bool IsRelatedTableRefused(int16_t table);

void InstallRelationCommands();

}  // namespace zv
