#include "lang/commands/commands.h"

#include "lang/commands/text_commands.h"

namespace zv {

void InstallCommands() { InstallTextCommands(); }

}  // namespace zv
