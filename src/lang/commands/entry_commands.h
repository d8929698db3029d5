// The commands that open a record or a selection, and wait until the user is done.
#pragma once

namespace zv {

void InstallEntryCommands();

}  // namespace zv
