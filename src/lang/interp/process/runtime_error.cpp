/*
 * Decides what becomes of an error in a running method: shown to the user, kept as a pending code,
 * or passed over. ShowRuntimeError builds the text and asks MayAskUser; if the user may be asked,
 * a dialog gives an ErrorAnswer, whose code becomes the pending one. Otherwise the code is
 * recorded without a dialog, and errors of web visitors are noted for whoever runs the database.
 * StQuietErrors changes the state that MayAskUser reads. The flags here are kept per process, so
 * processes don't disturb each other.
 */
#include "lang/interp/process/runtime_error.h"

#include <cstdlib>

#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/modal_scope.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/process/unseen_errors.h"
#include "net/link/user_host.h"
#include "resources/lang/errors.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

PerProcess<bool> gEditAfterError;
PerProcess<QuietLineError> gQuietLineError;
PerProcess<int32_t> gShownErrors;

// A pending error rules out another question. Without a record for the process there is nothing
// else to check, so the answer is then yes. Otherwise the process must be interactive, have no
// error method, and not be quiet, unless kIsShown lets the line's errors through.
bool MayAskUser() {
  const TaskUser* user = CurrentTaskUser();
  if (PendingRuntimeError() != 0 || !user) return PendingRuntimeError() == 0;
  const bool isQuiet = user->evaluatesQuietly && *gQuietLineError != QuietLineError::kIsShown;
  return user->isInteractive && !isQuiet && !HasErrorMethod();
}

// Moves negative codes out of the way of the positive ones: -53 becomes 1053, while 53 and 0 stay
// as they are.
int16_t RecordedCode(int16_t code) {
  return static_cast<int16_t>(code < 0 ? 1000 + std::abs(code) : code);
}

// Zeros in `kinds` are skipped and get no separator: {4, 0, 7} gives the opening text, the text of
// 4, the separator, the text of 7 and the closing text.
PStr<255> ExpectedMessage(std::span<const uint8_t> kinds) {
  PStr<255> text = GetIndexedString(kExpectedText);
  bool isFirst = true;
  for (const uint8_t kind : kinds) {
    if (kind == 0) continue;
    if (!isFirst) AppendPascalString(text, text, GetIndexedString(kBetweenExpectedText));
    AppendPascalString(text, text, GetIndexedString(kArgumentKindTexts[kind]));
    isFirst = false;
  }
  AppendPascalString(text, text, GetIndexedString(kBehindExpectedText));
  return text;
}

// The sign chooses the list: 12 is entry 12 of the method errors, -12 is entry 12 of the statement
// errors. A code whose entry is empty gets the general text, without the table's name.
PStr<255> MessageOf(int16_t code, int16_t table) {
  PStr<255> text = code > 0 ? GetIndexedString(kMethodErrorTexts[code])
                            : GetIndexedString(kStatementErrorTexts[-code]);
  if (text.IsEmpty()) return ErrorCodeToText(code);
  if (table != 0) ReplaceInPascalString(text, text, gStructure.TableName(table));
  return text;
}

// An error between two characters marks the next one, or at the end the last.
void WidenSelection(SourceLine& line) {
  // In a text of 10 characters, 4 to 4 becomes 4 to 5, and 10 to 10 becomes 9 to 10. The size is
  // made signed before 2 is taken off, so an empty text gives -2 and the selection stays at 0.
  if (line.selectionStart != line.selectionEnd) return;
  if (line.selectionEnd < static_cast<int32_t>(line.text.size()) - 2) {
    ++line.selectionEnd;
  } else if (line.selectionStart > 0) {
    --line.selectionStart;
  }
}

// Tokens mean interpreted code, whose line is shown with the error selected. Without them,
// compiled code can only give its method's name and a line number; if none runs, the field is left
// alone.
void ShowRuntimeErrorLocation(Dialog& dialog, Handle tokens, int32_t position) {
  int32_t number = 0;
  const PStr<255> compiled = tokens ? PStr<255>() : gCompiledCode.RunningMethod(number);
  if (!compiled.IsEmpty())
    dialog.SetText("mess1", TextOf(kNameOfCompiledMethodText) + std::string(compiled.View()) +
                                '\r' + TextOf(kLineOfCompiledMethodText) + std::to_string(number));
  if (!tokens) return;
  SourceLine line = gRunningCode.LineOfTokens(tokens, position);
  WidenSelection(line);
  dialog.SetText("mess1", line.text);
  dialog.SelectText("mess1", line.selectionStart, line.selectionEnd);
}

// Compiled code is asked first; otherwise the top entry of the call stack gives the name. Empty
// when neither knows one.
PStr<255> RunningMethodName() {
  int32_t line = 0;
  if (const PStr<255> compiled = gCompiledCode.RunningMethod(line); !compiled.IsEmpty())
    return compiled;
  const TaskUser* user = CurrentTaskUser();
  AStack* stack = user ? user->callStack.get() : nullptr;
  const StackEntry* entry = stack ? stack->GetEntry(stack->GetCount() - 1) : nullptr;
  return entry && entry->descriptor ? PStr<255>(entry->descriptor->GetName()) : PStr<255>();
}

// Trace and Edit need a debugger, a method on the stack and access to the design. When memory is
// low the method can't go on, which rules out Trace as well as Continue.
void EnableChoices(Dialog& dialog, int16_t code) {
  const TaskUser* user = CurrentTaskUser();
  const bool hasLine = gDebugger.isInstalled && user && user->callStack &&
                       user->callStack->GetCount() > 0 && gUserHost.HasDesignAccess();
  const bool canGoOn = code != kMemoryLowError;
  dialog.Enable("bTrace", hasLine && canGoOn);
  dialog.Enable("bEdit", hasLine && !user->editsMethod);
  dialog.Enable("bContinue", canGoOn);
}

struct ErrorAnswer {
  int16_t code = 0;  // 0: the method goes on
  bool traces = false;
};
// Continue and Trace answer code 0, so nothing stays pending. Edit, a closed dialog, or a process
// that must stop all give back `code`, which ends the method.
ErrorAnswer AskUser(Dialog& dialog, int16_t code) {
  PStr<31> hit;
  while (dialog.Step(hit) && !gProcesses.MustStop()) {
    if (hit == "bContinue") return {};
    if (hit == "bTrace") return {.traces = true};
    if (hit == "bEdit") {
      *gEditAfterError = true;
      break;
    }
  }
  return {.code = code};
}

ErrorAnswer ShowErrorToUser(PView text, int16_t code, Handle tokens, int32_t position) {
  // Declared before the dialog, so it outlives it.
  const ModalScope alone;
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("s_mess", nullptr);
  dialog->SetText("mess0", text);
  ShowRuntimeErrorLocation(*dialog, tokens, position);
  if (const PStr<255> method = RunningMethodName(); !method.IsEmpty())
    dialog->SetText("method", method);
  EnableChoices(*dialog, code);
  ++*gShownErrors;
  return AskUser(*dialog, code);
}

}  // namespace

void ShowRuntimeError(int16_t code, int16_t table, Handle tokens, int32_t position,
                      std::span<const uint8_t> expected) {
  const PStr<255> text = expected.empty() ? MessageOf(code, table) : ExpectedMessage(expected);
  if (!MayAskUser()) {
    if (PendingRuntimeError() != 0) return;
    const bool isPassed = *gQuietLineError == QuietLineError::kIsPassed;
    // The error is dropped without a trace, and the method goes on. Low memory is excepted, as is
    // a process with an error method, which must learn of the code.
    if (isPassed && !HasErrorMethod() && code != kMemoryLowError) return;
    NoteUnseenError(text, tokens, position);
    PendingRuntimeError() = RecordedCode(code);
    return;
  }
  const ErrorAnswer answer = ShowErrorToUser(text, code, tokens, position);
  if (*gEditAfterError) gDebugger.EditRunningMethod(text);
  // 0 after Continue or Trace, so the statement counts as if it had raised nothing.
  PendingRuntimeError() = RecordedCode(answer.code);
  if (!answer.traces) return;
  gDebugger.RequestTrace(TraceReason::kUser);
  gDebugger.ShowFailedLine(text);
}

void NoteUnseenError(PView text, Handle tokens, int32_t position) {
  const TaskUser* user = CurrentTaskUser();
  // Evaluating quietly is the normal state of web processes, set when they start.
  if (!user || !user->isWeb || !user->evaluatesQuietly || HasErrorMethod()) return;
  if (gProcesses.MustStop()) return;  // what was waited for was broken off
  gUnseenErrors.Note({.method = RunningMethodName(),
                      .line = tokens ? std::string(gRunningCode.LineOfTokens(tokens, position).text)
                                     : std::string(),
                      .text = PStr<255>(text)});
}

bool ShowTooDeepCall() {
  if (!MayAskUser()) return false;
  const PStr<255> text = GetIndexedString(kGoesTooDeepText);
  // With the code for low memory, Continue and Trace are disabled. The answer isn't used, since
  // this method sets no pending error.
  ShowErrorToUser(text, kMemoryLowError, gRunningCode.CurrentStatement(), -1);
  if (*gEditAfterError) gDebugger.EditRunningMethod(text);
  return true;
}

void ReportStatementError(int16_t code) {
  if (const Handle statement = gRunningCode.CurrentStatement())
    ShowRuntimeError(code, 0, statement);
}

int32_t CountShownErrors() { return *gShownErrors; }

StQuietErrors::StQuietErrors(bool isQuiet, QuietLineError lineError)
    : fWasQuiet(CurrentTaskUser() && CurrentTaskUser()->evaluatesQuietly),
      fEarlier(*gQuietLineError) {
  // kIsShown inside a scope that is already quiet changes nothing; otherwise the inner scope would
  // let errors through that the outer one holds back.
  if (!isQuiet || (fWasQuiet && lineError == QuietLineError::kIsShown)) return;
  if (TaskUser* user = CurrentTaskUser()) user->evaluatesQuietly = true;
  *gQuietLineError = lineError;
}

// Puts back both values, even if the constructor changed neither. Nested scopes must therefore end
// in reverse order.
StQuietErrors::~StQuietErrors() {
  if (TaskUser* user = CurrentTaskUser()) user->evaluatesQuietly = fWasQuiet;
  *gQuietLineError = fEarlier;
}

// Reads and clears the flag, so one press of Edit opens the method once.
bool TakeEditAfterError() { return std::exchange(*gEditAfterError, false); }

}  // namespace zv
