#include "net/link/registered_client.h"

#include <string>
#include <tuple>
#include <vector>

#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "platform/files/resources.h"
#include "toolbox/core/handle_buffer.h"
#include "toolbox/core/run_state.h"
#include "toolbox/system/host/machine_info.h"
#include "zvnet.h"

namespace zv {
namespace {

constexpr int16_t kOwnerName = -16096;
constexpr int32_t kCallTemplate = 139;
constexpr int32_t kStopTicks = 780;

struct RegistrationBody {
  PStr<31> computer, name;
};

// What the server wants to be run.
struct MethodCall {
  PStr<31> method;
  uint8_t filler[100];
  be16 parameterCount;
};
static_assert(sizeof(MethodCall) == 134);

PStr<31> ComputerName() {
  PStr<31> name;
  if (GetSystemInfoString(kLoginName, name)) return name;
  const Handle owner = GetString(kOwnerName);
  return owner ? PStr<31>(PView(reinterpret_cast<ConstStr255Param>(*owner))) : name;
}

ServerReply SendRegistration(RequestCode request) {
  const RegistrationBody body{ComputerName(), gRegistration.name};
  return sendxrequest(request, BytesOf(body));
}

void RunMethod(ServerReply reply) {
  const OwnedHandle bytes = reply.TakeBody();
  HBuf buffer;
  HBufInitFromHandle(buffer, ServerByteOrder() != std::endian::big, bytes.get());
  MethodCall call;
  if (HBufGetSwapped(buffer, &call, sizeof call, kCallTemplate) != 0) return;
  std::vector<OwnedValue> owned;
  for (int16_t i = 0; i < call.parameterCount; ++i) {
    if (HBufGetValue(buffer, owned.emplace_back()) != 0) return;
  }
  const int16_t method = gLanguageHost.FindProjectMethod(call.method);
  if (method == 0 || !gLanguageHost.MayRunMethod(method)) return;
  std::vector<TypedValue> parameters(owned.begin(), owned.end());
  gLinkHost.ShowProcessWindow(true);
  PendingRuntimeError() = 0;  // that of the last one would end this one at its first line
  BeginRun();
  gLanguageHost.RunMethod(method, parameters);
  EndRun();
  gRegisteredClientHost.CloseWhatIsLeft();
  gLinkHost.ShowProcessWindow(false);
}

bool MustEnd() { return gProcesses.MustStop() || gLinkHost.IsShuttingDown(); }

void ServeCalls() {
  while (!MustEnd()) {
    ServerReply call = SendRegistration(req_getproctoexec);
    if (call.Error() != 0) return;
    if (call.HasBody()) {
      RunMethod(std::move(call));
    } else {
      gProcesses.Delay(gProcesses.Current(), gRegistration.pollTicks);  // ends when it is to stop
      gProcesses.Yield();
    }
  }
}

bool Connect() {
  gProcesses.Yield();
  if (OpenServerConnection(gCurrentServer.address) != 0) return false;
  std::ignore = SendClientIdentity();  // without a user, the server refuses what follows
  return true;
}

// However the process ends.
struct RegistrationEnd {
  ~RegistrationEnd() {
    gRegistration.process = 0;
    gRegistration.name = {};
  }
};
PerProcess<RegistrationEnd> gEnd;

void RegisteredClientProcess() {
  const bool mayRegister = Connect() && gLanguageHost.StartCompiledProcess();
  if (mayRegister) {
    *gEnd;
    gRegistration.process = gProcesses.Current();
  }
  gLanguageHost.ReportStart(mayRegister);
  if (!mayRegister) return;
  gProcesses.Yield();
  gLinkHost.OpenProcessWindow();
  const bool isRegistered = !MustEnd() && SendRegistration(req_registerclient).Error() == 0;
  if (isRegistered) ServeCalls();
  gLanguageHost.EndCompiledProcess();
  const bool isLost = GetLastRequestError() == kZvNetConnectionLost;
  // Over the connection of another process it would stay, and take calls that nobody runs.
  if (isRegistered && !isLost && !gLinkHost.IsShuttingDown())
    std::ignore = SendRegistration(req_unregisterclient);  // it goes with the connection at last
}

}  // namespace

ProcessNumber StartRegisteredClient(std::optional<PView> name, bool isMarked) {
  ProcessOK() = 0;
  const PStr<31> registered = name ? PStr<31>(*name) : ComputerName();
  if (registered.IsEmpty() || ComputerName().IsEmpty() || gRegistration.process != 0) return 0;
  gRegistration.name = registered;
  const std::string processName = (isMarked ? "$" : "") + std::string(registered.View());
  const ProcessNumber process = gLanguageHost.StartProcess(RegisteredClientProcess, processName);
  ProcessOK() = process != 0;
  return process;
}

void StopRegisteredClient() {
  const ProcessNumber process = gRegistration.process;
  if (process == 0 || process == gProcesses.Current()) return;
  gProcesses.RequestStop(process);
  gProcesses.Resume(process);
  gProcesses.Delay(process, 0);
  WaitYielding([] { return gRegistration.process == 0; }, kStopTicks);
}

}  // namespace zv
