// Commands that follow relations between tables, and say which ones follow by themselves.
#pragma once

namespace zv {

void InstallRelationCommands();

}  // namespace zv
