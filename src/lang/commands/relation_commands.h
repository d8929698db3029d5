// Commands that follow relations between tables, and say which ones follow by themselves.
#pragma once

namespace zv {

struct CommandParams;

// The command runs in a form's method for a record that comes up there, and not because somebody
// wants it: it needn't tell him that he may not read what belongs to it.
bool IsForShownRecord(const CommandParams& params);

void InstallRelationCommands();

}  // namespace zv
