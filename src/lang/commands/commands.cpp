#include "lang/commands/commands.h"

#include "lang/commands/array_commands.h"
#include "lang/commands/text_commands.h"
#include "lang/commands/variable_commands.h"

namespace zv {

void InstallCommands() {
  InstallVariableCommands();
  InstallArrayCommands();
  InstallTextCommands();
}

}  // namespace zv
