#include "web/server/process_pool.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/components/stream_calls.h"
#include "platform/base/clock.h"
#include "resources/web/server.h"
#include "shell/session.h"
#include "toolbox/core/indexed_strings.h"
#include "web/handlers/web_log.h"
#include "web/pages/web_login.h"
#include "web/server/web_request.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

template <class Visit>
void ForEachWebProcess(const Visit& visit) {
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    WebProcessState* state = gWebProcess.Of(number);
    if (state && state->isPooled && GetTaskUser(number)) visit(number, *state);
  }
}

void Wake(ProcessNumber process, WebProcessState& state) {
  state.isIdle = 0;
  DelayProcess(process, 0);
}

// The one that has waited longest.
ProcessNumber FindIdle(const auto& matches) {
  ProcessNumber found = 0;
  uint32_t longest = 0;
  ForEachWebProcess([&](ProcessNumber process, const WebProcessState& state) {
    if (state.isIdle == 0 || !matches(state)) return;
    const uint32_t waited = TickCount() - state.idleSince;
    if (found != 0 && waited <= longest) return;
    found = process;
    longest = waited;
  });
  return found;
}
ProcessNumber FindAnyIdle() {
  return FindIdle([](const WebProcessState&) { return true; });
}

// One that is soon.
ProcessNumber FindForgetting(bool mayUseLanguage) {
  ProcessNumber found = 0;
  ForEachWebProcess([&](ProcessNumber process, const WebProcessState& state) {
    const bool isFree = state.isForgetting && state.visitor.connection == 0;
    if (isFree && state.mayUseLanguage == mayUseLanguage) found = process;
  });
  return found;
}

// Until another visitor has been given to the process. False: it is to end.
bool WaitForVisitor() {
  constexpr int32_t kPatience = 3600, kFilePatience = 300;  // ticks
  WebProcessState& state = *gWebProcess;
  const ProcessNumber process = gProcesses.Current();
  const bool usesLanguage = state.mayUseLanguage;
  const auto countIdle = [=] { return CountIdleWebProcesses(usesLanguage); };
  if (gWebServer.isStopping || countIdle() >= gWebSettings.maximumIdle) return false;
  do {
    state.isIdle = 1;
    state.idleSince = TickCount();
    SetProcessWaitWord(&state.isIdle);
    DelayProcess(process, usesLanguage ? kPatience : kFilePatience);
    gProcesses.Yield();
    SetProcessWaitWord(nullptr);
    DelayProcess(process, 0);
    if (state.visitor.connection != 0) return !gProcesses.MustStop();
    state.isIdle = 0;
  } while (!gWebServer.isStopping && !gProcesses.MustStop() && gWebSettings.minimumIdle > 0 &&
           countIdle() < gWebSettings.minimumIdle);
  return false;
}

// Nothing of one visitor reaches the next.
void ForgetVisitor() {
  gWebProcess->isForgetting = true;
  CurrentTaskUser()->userToken = Counted<IRefCountable>::Share(GetWebDefaultUserToken().get());
  RenewProcessContext();
  gWebProcess->isForgetting = false;
}

void RunWebProcess(WebVisitor visitor, bool mayUseLanguage) {
  TaskUser& user = *CurrentTaskUser();
  WebProcessState& state = *gWebProcess;
  state.isPooled = true;
  gWebServer.mostProcesses = std::max(gWebServer.mostProcesses, CountWebProcesses());
  state.mayUseLanguage = mayUseLanguage;
  state.visitor = std::move(visitor);
  do {
    if (mayUseLanguage && HasServer()) BecomeDefaultWebUser();
    HasServer() ? ServeVisitor() : RefuseVisitor();
    if (!HasServer()) EndIdleWebProcesses();  // which have lost it, too
    user.name = GetIndexedString(kWebConnectionText);
    if (mayUseLanguage && !gWebServer.isStopping) ForgetVisitor();
  } while (state.visitor.connection != 0 || (HasServer() && WaitForVisitor()));
  WebLogFlush(WhenToFlush::kNow);
}

bool StartWebProcess(WebVisitor visitor, bool mayUseLanguage) {
  // Whoever starts a process copies what it runs.
  const auto handed = std::make_shared<WebVisitor>(std::move(visitor));
  return StartProcess({.main = [=] { RunWebProcess(std::move(*handed), mayUseLanguage); },
                       .name = GetIndexedString(kWebConnectionText),
                       .kind = kWebServerProcess,
                       .stackBytes = GetProcessStackSize(kWebStack),
                       .inProcessMenu = false,
                       .ownConnection = mayUseLanguage,
                       .runsWithoutServer = true}) != 0;  // and tells the visitor
}

}  // namespace

int32_t CountWebProcesses() {
  int32_t count = 0;
  ForEachWebProcess([&](ProcessNumber, const WebProcessState&) { ++count; });
  return count;
}

int32_t CountPasswordTests(int16_t user) {
  int32_t count = 0;
  ForEachWebProcess([&](ProcessNumber, const WebProcessState& state) {
    count += state.testedUser != 0 && (user == 0 || state.testedUser == user);
  });
  return count;
}

int32_t CountIdleWebProcesses(bool mayUseLanguage) {
  int32_t count = 0;
  ForEachWebProcess([&](ProcessNumber, const WebProcessState& state) {
    count += state.isIdle != 0 && state.mayUseLanguage == mayUseLanguage;
  });
  return count;
}

bool HasIdleWebProcess(bool mayNeedLanguage) {
  return CountIdleWebProcesses(mayNeedLanguage) > 0 || FindForgetting(mayNeedLanguage) != 0;
}

bool HasRoomForVisitor() {
  return CountWebProcesses() < gWebSettings.maximumProcesses || FindAnyIdle() != 0;
}

bool GiveVisitorToProcess(WebVisitor visitor, bool mayNeedLanguage) {
  const ProcessNumber idle = FindIdle(
      [=](const WebProcessState& state) { return state.mayUseLanguage == mayNeedLanguage; });
  if (idle != 0) {
    WebProcessState& state = *gWebProcess.Of(idle);
    state.visitor = std::move(visitor);
    Wake(idle, state);
    return true;
  }
  if (const ProcessNumber soon = FindForgetting(mayNeedLanguage)) {
    gWebProcess.Of(soon)->visitor = std::move(visitor);
    return true;
  }
  if (CountWebProcesses() >= gWebSettings.maximumProcesses) {
    const ProcessNumber other = FindAnyIdle();
    if (other == 0) return false;
    gProcesses.RequestStop(other);
    Wake(other, *gWebProcess.Of(other));
  }
  return StartWebProcess(std::move(visitor), mayNeedLanguage);
}

void EndIdleWebProcesses() {
  ForEachWebProcess([](ProcessNumber process, WebProcessState& state) {
    if (state.isIdle == 0) return;
    gProcesses.RequestStop(process);
    Wake(process, state);
  });
}

void EndWebProcesses() {
  const ProcessNumber current = gProcesses.Current();
  bool isAnyLeft;
  do {
    isAnyLeft = false;
    ForEachWebProcess([&](ProcessNumber process, WebProcessState& state) {
      if (process == current) return;
      isAnyLeft = true;
      // What waits for the visitor fails now.
      if (const intptr_t connection = std::exchange(state.visitor.connection, 0))
        CloseStreamConnection(connection, state.visitor.component);
      gProcesses.RequestStop(process);
      Wake(process, state);
    });
    if (isAnyLeft) gProcesses.Yield();
  } while (isAnyLeft);
}

}  // namespace zv
