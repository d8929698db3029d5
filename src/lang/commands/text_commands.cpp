#include "lang/commands/text_commands.h"

#include "lang/interp/run/command_args.h"

namespace zv {
namespace {

void Length(CommandParams& params) {
  SetResultNumber(params, static_cast<double>(ArgText(params, 1).size()));
}

}  // namespace

void InstallTextCommands() { RegisterCommand(16, Length); }

}  // namespace zv
