/*
 * Runs the code of a macro as a method in a process of its own and brings back an action and a
 * text. RunMacroCode puts the inputs into a MacroRun that both processes share, starts the process
 * and waits. In that process RunInProcess sets the variables, runs the code and reads the answer
 * out of the variables afterwards. A process that doesn't start, or a runtime error in it, leaves
 * the result as it was made: action 0 and no text.
 */
#include "design/methodeditor/macro_code.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/method_runner.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/tokens/method_line.h"
#include "net/link/process_status.h"
#include "platform/base/numbers.h"
#include "shell/design_windows.h"
#include "shell/handler_processes.h"
#include "shell/session.h"
#include "toolbox/core/keys.h"

namespace zv {
namespace {

// Shared with the macro's process, which may be gone before the editor, or the other way round.
struct MacroRun {
  const std::string code, selection, method;
  MacroCodeResult result;
};

constexpr char kAction[] = "_action", kText[] = "_textReplace", kBlob[] = "_blobReplace";

void SetVariable(PView name, OwnedValue value) {
  SetVariableByName(kProcessScope, name, std::move(value));
}

OwnedValue LongintOf(int32_t number) {
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  return value;
}
OwnedValue BlobOf(std::string_view bytes) {
  OwnedValue value;
  value.type = kZvBlob;
  value.bytes = {static_cast<int32_t>(bytes.size()), NewHandleOf(bytes.data(), bytes.size())};
  return value;
}
OwnedValue TextOf(std::string_view characters) {
  OwnedValue value;
  value.type = kZvText;
  value.text = NewText(characters);
  return value;
}

// The length is set in either case, so the code can tell an empty text from one that is too long:
// for 32000 characters it finds 32000 there, and no text variable.
void SetMacroTextVariables(std::string_view text, PView length, PView blob, PView characters) {
  constexpr size_t kLongestText = 31999;
  SetVariable(length, LongintOf(static_cast<int32_t>(text.size())));
  SetVariable(blob, BlobOf(text));
  if (text.size() <= kLongestText) SetVariable(characters, TextOf(text));
}

// Cuts at the returns and lexes line by line. The loop also runs for `at` equal to the size, so an
// empty text gives one empty line, and "a" with a return behind it gives two. One line without
// tokens gives up the whole code.
Counted<MethodCode> CodeOf(std::string_view text) {
  auto code = MakeCounted<MethodCode>();
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find('\r', at), text.size());
    CParser parser;
    parser.Lex({}, text.substr(at, end - at));
    if (!parser.tokens) return {};
    code->lines.push_back(std::move(parser.tokens));
    at = end + 1;
  }
  return code;
}

int16_t ReadAction() {
  TypedValue value;
  if (!GetVariableByName(kProcessScope, kAction, value)) return 0;
  switch (value.type) {
    case kZvReal: return static_cast<int16_t>(TruncToLong(value.real));
    case kZvInteger: return value.integer;
    case kZvLongint: return static_cast<int16_t>(value.longint);
    default: return 0;
  }
}

// None: after an error nothing has been set, which is no reason to empty the method.
std::optional<std::string> ReadResult(int16_t action) {
  constexpr int16_t kLastAction = 4;
  TypedValue value;
  // 1 and 3 are the odd ones and read the text, 2 and 4 read the BLOB.
  const bool isText = action % 2 != 0;
  if (action < 1 || action > kLastAction ||
      !GetVariableByName(kProcessScope, isText ? kText : kBlob, value) ||
      value.type == kZvUndefined)
    return std::nullopt;
  // The type of the value decides here, not the name of the variable: a BLOB in the text variable
  // gives its bytes, too.
  if (value.type == kZvBlob && value.bytes.data)
    return std::string(*value.bytes.data, static_cast<size_t>(value.bytes.size));
  return std::string(ValueText(value));
}

void RunInProcess(MacroRun& run) {
  SetMacroTextVariables(run.selection, "_selLen", "_blobSel", "_textSel");
  SetMacroTextVariables(run.method, "_methodLen", "_blobMethod", "_textMethod");
  // Set before the code runs, so code that never touches it answers 0.
  SetVariable(kAction, LongintOf(0));
  PushCallbackDescriptor();
  RunMethod(CodeOf(run.code), {});
  PopCodeDescriptor();
  if (PendingRuntimeError() != 0) return;  // the user has seen it
  const int16_t action = ReadAction();
  if (const std::optional<std::string> text = ReadResult(action)) run.result = {action, *text};
}

// Keys that the user has typed ahead come back when it is over.
void WaitForMacro(ProcessNumber process) {
  constexpr int32_t kSleepTicks = 2;
  constexpr uint16_t kTaken =
      EventMaskOf(kUpdateEvent) | EventMaskOf(kKeyDown) | EventMaskOf(kAutoKey);
  // The number of a process may be given to another one once it is free. The serial tells them
  // apart, so this doesn't go on waiting for a stranger.
  const uint32_t serial = GetTaskUserUniqueId(process);
  std::vector<EventRecord> keys;
  while (IsProcessInUse(process) && GetTaskUserUniqueId(process) == serial) {
    EventRecord event;
    const bool came = ProcGetNextEvent(kTaken, event, kSleepTicks);
    // This process has to end itself: it asks the macro to stop and doesn't wait for that.
    if (gProcesses.MustStop()) return gProcesses.RequestStop(process);
    if (!came) continue;
    if (event.what == kUpdateEvent) {
      SendWindowEvent(reinterpret_cast<WindowRef>(event.message), event);
    } else if (static_cast<uint8_t>(event.message) == kEscapeCharacter) {
      // What was typed before Escape is dropped with it. The loop then ends by its own condition.
      keys.clear();
      StopProcessAndWait(process);
    } else {
      keys.push_back(event);
    }
  }
  for (const EventRecord& key : keys) PostProcessEvent(key, gProcesses.Current());
}

}  // namespace

MacroCodeResult RunMacroCode(std::string code, std::string selection, std::string method) {
  const auto run = std::make_shared<MacroRun>(
      MacroRun{std::move(code), std::move(selection), std::move(method), {}});
  // The process captures the pointer by value, so the MacroRun lives until both sides have let go
  // of it.
  const ProcessNumber process = StartMethodProcess(
      {.name = "Macro_Call", .kind = kExecutedProcess, .around = [run](const auto&) {
         RunInProcess(*run);
       }});
  if (process != 0) WaitForMacro(process);
  return run->result;
}

}  // namespace zv
