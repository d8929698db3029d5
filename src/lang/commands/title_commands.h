// Commands on the titles under which users see tables and fields.
#pragma once

namespace zv {

void InstallTitleCommands();

}  // namespace zv
