/*
 * Runs another program for a method and hands what it printed back in the method's arguments.
 * Variables collect in gProgramEnvironment, one command at a time, until a run with a usable
 * command line takes the whole set and leaves an empty one behind. The run splits its command line
 * into words, launches the program, sends the input, reads both outputs to their end and only then
 * waits for the program. OK is cleared at the start and set again only when the launch and the
 * wait both returned 0.
 */
#include "lang/commands/child_commands.h"

#include <string>
#include <utility>
#include <vector>

#include "lang/commands/argument_text.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/program_environment.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "resources/lang/child_commands.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/utf8.h"
#include "toolbox/system/host/process_launcher.h"

namespace zv {
namespace {

// Appends without looking for the name, so a name that is set twice is listed twice, in the order
// of the calls.
void SetEnvironmentVariable(CommandParams& params) {
  gProgramEnvironment->variables.emplace_back(ArgText(params, 1), ArgText(params, 2));
}

// Words end at blanks, or at the quotation mark that they begin with. A backslash behind another
// character of a word stands for the character that follows it.
std::vector<std::string> SplitCommandLine(std::string_view line) {
  std::vector<std::string> words;
  for (size_t i = 0;;) {
    i = line.find_first_not_of(' ', i);
    if (i == line.npos) return words;
    const bool isQuoted = line[i] == '"' || line[i] == '\'';
    const char end = isQuoted ? line[i++] : ' ';
    std::string& word = words.emplace_back();
    for (; i < line.size() && line[i] != end; ++i) {
      const bool isEscape = line[i] == '\\' && !word.empty() && i + 1 < line.size();
      word += line[isEscape ? ++i : i];
    }
    // Steps over the closing quotation mark, which would otherwise open another word. If it is
    // missing, the word has run to the end of the line and there is nothing to step over.
    i += isQuoted && i < line.size();
  }
}

struct Outputs {
  std::string output, errors;
};

// Both are read in turn, or a program that fills one of them would wait for ever.
Outputs ReadOutputs(VProcessLauncher& program) {
  Outputs read;
  const auto take = [](std::string& bytes, bool& hasEnded, const auto& readPart) {
    char part[1023];
    // A negative count marks the end, and an output that has ended is not read again. A count of 0
    // only means that nothing came this time, so the loop below keeps asking.
    const int32_t count = hasEnded ? -1 : readPart(part, int32_t{sizeof part});
    hasEnded = count < 0;
    if (count > 0) bytes.append(part, static_cast<size_t>(count));
  };
  for (bool outputEnds = false, errorsEnd = false; !outputEnds || !errorsEnd;) {
    take(read.output, outputEnds,
         [&](char* bytes, int32_t count) { return program.ReadFromChild(bytes, count); });
    take(read.errors, errorsEnd,
         [&](char* bytes, int32_t count) { return program.ReadErrorsFromChild(bytes, count); });
  }
  return read;
}

// An argument that was not passed is skipped. A BLOB gets the bytes unchanged; for other types the
// text is converted first and cut afterwards, so the limit applies to the converted text.
void SetOutput(const CommandParams& params, int n, std::string_view bytes) {
  if (!HasArg(params, n)) return;
  if (GetArgumentType(params, n) == kZvBlob)
    return AssignBlobToArgument(params, n, OwnedHandle(NewHandleOf(bytes.data(), bytes.size())));
  OwnedValue text;
  SetValueFromText(std::string_view(TextFromUtf8(bytes)).substr(0, kMaxCombinedText), text);
  if (!TrySetArgumentValue(params, n, std::move(text))) RaiseError(params, kElementTypeError);
}

// Texts travel in UTF-8, BLOBs as they are.
void RunProgram(CommandParams& params) {
  SetOK(false);
  const std::vector<std::string> words = SplitCommandLine(ArgText(params, 1));
  // Returns before the environment is taken, so the variables set so far stay for the next run.
  if (words.empty()) return;
  std::string input = GetArgumentText(params, 2);
  if (GetArgumentType(params, 2) != kZvBlob) input = TextToUtf8(input);
  // The variables serve one run, even if the launch then fails.
  ProgramEnvironment environment = std::exchange(*gProgramEnvironment, {});

  VProcessLauncher program;
  program.SetProgramPath(VText(PView(words[0])));
  // The first word is passed as an argument too, since programs expect their own name in front.
  for (const std::string& word : words) program.AddArgument(VText(PView(word)));
  program.SetDirectory(VText(PView(environment.TakeOption("_Zv_OPTION_CURRENT_DIRECTORY"))));
  environment.TakeOption("_Zv_OPTION_HIDE_CONSOLE");  // there is none
  VArrayString names, values;
  // Comes after the TakeOption calls, so that what these remove is not handed to the program.
  for (const auto& [name, value] : environment.variables) {
    names.AppendString(VText(PView(name)));
    values.AppendString(VText(PView(value)));
  }
  program.SetEnvironment(&names, &values, kUtf8CharSet);
  program.SetPipeInput(!input.empty());
  program.SetPipeOutput(HasArg(params, 3));

  const bool hasStarted = program.Launch() == 0;
  if (hasStarted && !input.empty()) {
    program.WriteToChild(input.data(), static_cast<int32_t>(input.size()));
    // Tells the program that its input is complete; one that reads to the end would otherwise go
    // on waiting.
    program.CloseChildInput();
  }
  // If the launch failed, both outputs are empty, and arguments 3 and 4 are still overwritten.
  const Outputs outputs = hasStarted ? ReadOutputs(program) : Outputs();
  if (gProcesses.MustStop()) program.KillChild();
  const bool isWell = hasStarted && program.Wait() == 0;
  SetOutput(params, 3, outputs.output);
  SetOutput(params, 4, outputs.errors);
  SetOK(isWell);
}

}  // namespace

void InstallChildCommands() {
  RegisterCommand(kSetEnvironmentVariableCommand, SetEnvironmentVariable);
  RegisterCommand(kRunProgramCommand, RunProgram);
}

}  // namespace zv
