// The commands on the users of the database and their groups.
#pragma once

namespace zv {

void InstallUserCommands();

}  // namespace zv
