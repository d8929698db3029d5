// Commands that tell about the properties of tables, fields and relations.
#pragma once

namespace zv {

void InstallStructureCommands();

}  // namespace zv
