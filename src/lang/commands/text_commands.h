// Commands on texts.
#pragma once

namespace zv {

void InstallTextCommands();

}  // namespace zv
