/*
 * Answers questions about users, processes and record locks, and starts methods on the server or
 * on registered clients. Simple counts go through one template that sends a request and reads one
 * number. The two commands that start methods share ParametersFrom, which gathers the trailing
 * arguments. Registration lives in gRegistration, which Register adjusts before it starts the
 * client and Unregister inspects before it stops it.
 */
#include "lang/commands/client_commands.h"

#include <algorithm>
#include <vector>

#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/values/array_value.h"
#include "net/link/registered_client.h"
#include "net/link/remote_methods.h"
#include "net/link/request_link.h"
#include "resources/lang/client_commands.h"

namespace zv {
namespace {

// Serves requests whose reply is a single 16-bit number. The error is checked before the number is
// read, and a refusal sets no result.
template <RequestCode kRequest>
void AskForCount(CommandParams& params) {
  const ServerReply reply = sendxrequest(kRequest);
  if (const int16_t error = reply.Error()) return ReportRefusal(error);
  SetResultNumber(params, reply.Reader().S16());
}

void LockedBy(CommandParams& params) {
  // The table may be left out, so the outputs are counted from next: if next is 2, they fill
  // arguments 2 to 5.
  const auto [table, next] = ArgLeadingTable(params);
  const TableState* state = StateOfTable(table);
  if (!state) return;
  // Without a current record no lock is looked up. Process 0 is described instead, so all four
  // arguments are still written.
  const int16_t process = state->record < 0 ? int16_t{0} : WhoLockedRecord(table, state->record);
  const RecordLocker locker = DescribeLocker(process);
  SetArgumentLongint(params, next, process);
  SetVariableArgumentString(params, next + 1, locker.user.View());
  SetVariableArgumentString(params, next + 2, locker.machine.View());
  SetVariableArgumentString(params, next + 3, locker.process.View());
}

// Stars are options of the command, not parameters of the method, and are left out wherever they
// stand.
std::vector<OwnedValue> ParametersFrom(const CommandParams& params, int first) {
  std::vector<OwnedValue> parameters;
  for (int n = first; n <= params.Count(); ++n)
    if (!HasStar(params, n)) parameters.push_back(GetArgumentValue(params, n));
  return parameters;
}

void RunOnServer(CommandParams& params) {
  ServerMethod method{.method = PStr<31>(ArgText(params, 1)), .stackBytes = ArgLongint(params, 2)};
  // A star in third place means that no process name was given. The loop below accepts the star
  // there or anywhere later.
  if (!HasStar(params, 3)) method.process = PStr<31>(ArgText(params, 3));
  for (int n = 3; n <= params.Count(); ++n) method.isUnique |= HasStar(params, n);
  // The sign is turned round: a return value of -5 reaches the method as 5.
  SetResultNumber(params, -ExecuteOnServer(method, ParametersFrom(params, 4)));
}

void Register(CommandParams& params) {
  constexpr int32_t kTicks = 60;
  SetOK(false);
  if (HasArg(params, 2) && !HasStar(params, 2)) {
    // Multiplied in 64 bits, because 40,000,000 times 60 exceeds 32 bits; the clamp then makes it
    // INT32_MAX. An argument of 0 or less becomes 60 ticks.
    const int64_t ticks = int64_t{ArgLongint(params, 2)} * kTicks;
    gRegistration.pollTicks = static_cast<int32_t>(std::clamp<int64_t>(ticks, kTicks, INT32_MAX));
  }
  // The star moves up to second place when the interval is left out.
  const bool isMarked = HasStar(params, 2) || HasStar(params, 3);
  SetOK(StartRegisteredClient(GetValueText80(ArgValue(params, 1)), isMarked) != 0);
}

void Unregister(CommandParams&) {
  // Read before the stop, so that OK tells whether there was a registration to end.
  const bool isRegistered = gRegistration.process != 0;
  StopRegisteredClient();
  SetOK(isRegistered);
}

void ListClients(CommandParams& params) {
  SetOK(false);
  // Both arrays are checked before the clients are asked for, so unsuitable arguments end the
  // command early.
  TypedValue* names = BeginResultTextArray(params, 1);
  if (!names || !PrepareNumericArrayArgument(params, 2, 0)) return;
  const auto clients = GetRegisteredClients();
  if (!clients) return;
  const auto count = static_cast<int32_t>(clients->size());
  // Prepared again now that the count is known; the pointer obtained before the request is not
  // used any further.
  names = BeginResultTextArray(params, 1);
  TypedValue* calls = PrepareNumericArrayArgument(params, 2, count);
  if (!names || !calls) return;
  for (int32_t i = 0; i < count; ++i) {
    const RegisteredClient& client = (*clients)[static_cast<size_t>(i)];
    if (!AppendResultArrayElement(*names, client.name)) return;
    // Elements of the language's arrays count from 1, those of the vector from 0.
    SetNumericArrayElement(*calls, i + 1, client.waitingCalls);
  }
  SetOK(true);
}

void RunOnClient(CommandParams& params) {
  SetOK(false);
  // Both names are cut to 31 characters; the parameters start at the third argument.
  SetOK(ExecuteOnClient(ArgText(params, 1).substr(0, 31), ArgText(params, 2).substr(0, 31),
                        ParametersFrom(params, 3)) == 0);
}

}  // namespace

void InstallClientCommands() {
  RegisterCommand(kUserCountCommand, AskForCount<req_nbusers>);
  RegisterCommand(kUserProcessCountCommand, AskForCount<req_nbuserprocess>);
  RegisterCommand(kLockedByCommand, LockedBy);
  RegisterCommand(kExecuteOnServerCommand, RunOnServer);
  RegisterCommand(kRegisterClientCommand, Register);
  RegisterCommand(kUnregisterClientCommand, Unregister);
  RegisterCommand(kRegisteredClientsCommand, ListClients);
  RegisterCommand(kExecuteOnClientCommand, RunOnClient);
}

}  // namespace zv
