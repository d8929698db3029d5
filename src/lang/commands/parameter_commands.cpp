/*
 * Sets and reads numbered parameters, passing most of them to DatabaseParameter by table and
 * selector. Two selectors with text values are handled apart, and the debug log joins the numbered
 * parameters through a function of its own.
 */
#include "lang/commands/parameter_commands.h"

#include <cstdio>

#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/database_parameters.h"
#include "resources/lang/parameter_commands.h"
#include "shell/base/debug_log.h"

namespace zv {
namespace {

// Their values are texts.
constexpr int32_t kServerText = 36, kErrorOutput = 666;

struct ParameterArguments {
  int16_t table;
  int32_t selector;
  int next;
};

ParameterArguments ReadArguments(const CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  // A table that is left out counts as table 1; next is then the position of the value.
  return {table == 0 ? int16_t{1} : table, ArgLongint(params, next), next + 1};
}

void SetParameter(CommandParams& params) {
  const auto [table, selector, next] = ReadArguments(params);
  if (selector == kErrorOutput) {
    // At most 255 bytes are written, with no line end added.
    const std::string_view text = ArgText(params, next).substr(0, 255);
    std::fwrite(text.data(), 1, text.size(), stderr);
  } else {
    // The server text is not read as a number; 0 is passed in its place.
    DatabaseParameter(table, selector, selector == kServerText ? 0 : ArgLongint(params, next));
  }
}

void GetParameter(CommandParams& params) {
  const auto [table, selector, next] = ReadArguments(params);
  SetResultNumber(params, selector == kErrorOutput ? 0 : DatabaseParameter(table, selector));
  if (selector == kServerText && HasArg(params, next)) SetVariableArgumentString(params, next, {});
}

int32_t DebugLog(std::optional<int32_t> level) {
  // Reading tells whether the log is on, not its level.
  if (!level) return gDebugLogIsOn;
  SetDebugLogLevel(*level);
  return 0;
}

}  // namespace

void InstallParameterCommands() {
  RegisterCommand(kSetDatabaseParameterCommand, SetParameter);
  RegisterCommand(kDatabaseParameterCommand, GetParameter);
  RegisterDatabaseParameter(kDebugLogParameter, DebugLog);
}

}  // namespace zv
