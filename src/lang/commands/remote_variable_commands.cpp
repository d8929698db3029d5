/*
 * Sets, reads and copies variables between the running process and another one, which may belong
 * to the server. The sign of the process number picks the way: a positive one goes to WithProcess,
 * where AssignPair or FetchPair puts the other process's variables in place for the moment of the
 * exchange; a negative one makes AskServer send the pairs in one request. The arguments are laid
 * out alike for both: the process, then pairs that begin with the variable over there. The shared
 * state is CurrentTaskUser()->processVariables, which must be restored before own arguments are
 * evaluated or errors raised.
 */
#include "lang/commands/remote_variable_commands.h"

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/request_link.h"
#include "resources/lang/remote_variable_commands.h"
#include "toolbox/core/handle_buffer.h"

namespace zv {
namespace {

constexpr int16_t kVariablesNotSet = 29, kVariablesNotRead = 30;

// The variables of another process stand in place of the running one's. While that one shows a
// dialog of the program, its own lie beside those of the dialog.
class VariablesOfProcess {
 public:
  // The initializer runs before the body, so fBefore holds the set that was in place. The
  // destructor puts it back on every way out of the scope.
  explicit VariablesOfProcess(TaskUser& other) : fBefore(CurrentTaskUser()->processVariables) {
    CurrentTaskUser()->processVariables =
        other.savedProcessVariables ? other.savedProcessVariables : other.processVariables;
  }
  ~VariablesOfProcess() { CurrentTaskUser()->processVariables = fBefore; }
  VariablesOfProcess(const VariablesOfProcess&) = delete;
  VariablesOfProcess& operator=(const VariablesOfProcess&) = delete;

 private:
  const Counted<VZvVariables> fBefore;
};

// Behind the process come pairs: its variable, then a value or a variable of this process.
constexpr int kFirstPair = 2;

// The process and whole pairs make an odd count: 5 arguments are two pairs, 4 leave the last
// variable without a value.
bool LacksValue(const CommandParams& params) { return params.Count() % 2 == 0; }

// False: the variable has been declared as something that the value can't become. What the other
// process hasn't set yet changes nothing there.
bool Give(VariableRef& variable, const TypedValue& value) {
  return ConvertAndSetVariableRef(variable, value, BooleanNumbers::kConverted) ||
         value.type == kZvUndefined;
}

// False: that failed, which has been reported. The other process may have ended since.
bool AssignPair(const CommandParams& params, TaskUser& other, int n) {
  // The value is evaluated before the swap, because afterwards an expression would read the other
  // process's variables.
  const OwnedValue value = GetArgumentValue(params, n + 1);
  VariableRef* variable = GetCommandArgument(params, n);
  if (!variable) return false;
  bool fits = false;
  {
    const VariablesOfProcess its(other);
    fits = Give(*variable, value);
  }
  // Raised after the scope has closed, so that the error finds this process's variables in place
  // again.
  if (!fits) RaiseError(params, kElementTypeError);
  return fits;
}

bool FetchPair(const CommandParams& params, TaskUser& other, int n) {
  // The reverse of AssignPair: only the reading happens inside the scope, while the conversion
  // into own needs this process's variables.
  VariableRef* own = GetCommandArgument(params, n + 1);
  if (!own || !GetCommandArgument(params, n)) return false;
  OwnedValue value;
  {
    const VariablesOfProcess its(other);
    value = GetArgumentValue(params, n);
  }
  const bool fits = Give(*own, value);
  if (!fits) RaiseError(params, kElementTypeError);
  return fits;
}

void WithProcess(const CommandParams& params,
                 bool (*exchange)(const CommandParams&, TaskUser& other, int n)) {
  const int32_t process = ArgLongint(params, 1);
  TaskUser* other = process > 0 ? GetTaskUser(process) : nullptr;
  // Process 0, an unknown number and a process without variables end here quietly, with no error
  // raised.
  if (!other || !other->processVariables) return;
  for (int n = kFirstPair; n < params.Count(); n += 2)
    if (!exchange(params, *other, n)) return;
}

// Processes of the server. Numbers travel in its byte order.

bool SwapsForServer() { return ServerByteOrder() != std::endian::big; }

ServerReply AskServer(const CommandParams& params, RequestCode request) {
  HBuf body;
  HBufInit(body, SwapsForServer());
  // The number travels without its sign: -3 goes out as 3. The count that follows matches the
  // loop: 5 arguments give (5 - 1) / 2 = 2 records.
  HBufAppendWord(body, static_cast<int16_t>(-ArgInteger(params, 1)));
  HBufAppendWord(body, static_cast<int16_t>((params.Count() - 1) / 2));
  for (int n = kFirstPair; n < params.Count(); n += 2) {
    const VariableRef* variable = GetCommandArgument(params, n);
    if (!variable) return ServerReply(kNoReplyError);
    VariableRef itsVariable = *variable;
    itsVariable.call = 0;  // means nothing there
    const OwnedValue value = request == req_SetVar ? GetArgumentValue(params, n + 1) : OwnedValue();
    HBufPutRecordHeader(body, itsVariable, request == req_SetVar ? &value : nullptr);
  }
  if (body.error != 0) return ServerReply(body.error);
  return sendxrequest(request, {HBufLockedData(body), static_cast<size_t>(HBufLength(body))});
}

void SendToServer(const CommandParams& params) {
  if (const int16_t error = AskServer(params, req_SetVar).Error())
    ReportError(kVariablesNotSet, error);
}

void FetchFromServer(const CommandParams& params) {
  ServerReply reply = AskServer(params, req_GetVar);
  int16_t error = reply.Error();
  const OwnedHandle bytes = reply.TakeBody();
  HBuf body;
  HBufInitFromHandle(body, SwapsForServer(), bytes.get());
  if (error == 0) {
    // The reply opens with a status word, followed by records in the order of the request. The
    // status counts only if the word itself could be read.
    const int16_t status = HBufGetWord(body, error);
    if (error == 0) error = status;
  }
  for (int n = kFirstPair; n < params.Count() && error == 0; n += 2) {
    VariableRef itsVariable;
    OwnedValue value;
    // The record is read even where own turns out to be null, so that the next pair still meets
    // its own record.
    error = HBufGetRecordHeader(body, itsVariable, &value);
    VariableRef* own = GetCommandArgument(params, n + 1);
    if (error == 0 && own && !Give(*own, value)) RaiseError(params, kElementTypeError);
  }
  if (error != 0) ReportError(kVariablesNotRead, error);
}

bool IsOfServer(const CommandParams& params) { return ArgLongint(params, 1) < 0; }

void SetVariables(CommandParams& params) {
  // With a local process the whole pairs are already assigned when a missing value is reported;
  // for the server the check comes before anything is sent.
  if (!IsOfServer(params)) WithProcess(params, AssignPair);
  if (LacksValue(params)) return RaiseError(params, kElementTypeError);
  if (IsOfServer(params)) SendToServer(params);
}

void GetVariables(CommandParams& params) {
  IsOfServer(params) ? FetchFromServer(params) : WithProcess(params, FetchPair);
}

void CopyVariables(CommandParams& params) {
  IsOfServer(params) ? SendToServer(params) : WithProcess(params, AssignPair);
}

}  // namespace

void InstallRemoteVariableCommands() {
  RegisterCommand(kSetProcessVariablesCommand, SetVariables);
  RegisterCommand(kGetProcessVariablesCommand, GetVariables);
  RegisterCommand(kCopyProcessVariablesCommand, CopyVariables);
}

}  // namespace zv
