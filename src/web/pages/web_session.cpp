#include "web/pages/web_session.h"

#include <algorithm>
#include <utility>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/base/numbers.h"
#include "shell/app_window.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/security_token.h"
#include "web/handlers/method_urls.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

constexpr int16_t kServerTexts = 401, kSessionName = 2;

std::vector<std::shared_ptr<WebSession>> gSessions;

// The process may end in any wait.
struct OwnSession {
  ~OwnSession() {
    if (session) session->End();
  }
  std::shared_ptr<WebSession> session;
};
PerProcess<OwnSession> gOwnSession;

std::string NewKey() {
  uint64_t number = 0;
  SecureRandom(&number, sizeof number);
  return std::to_string(number >> 1);
}

// Forms need one to measure and edit their texts in. It never shows.
void OpenHiddenWindow() {
  const WindowRef window = CreateAppWindow({.content = {0, 0, 600, 800}});
  if (window) CurrentTaskUser()->windows.push_back({.window = window});
}

void RunSession(const std::shared_ptr<WebSession>& session, const Counted<VSecurityToken>& token) {
  gOwnSession->session = session;
  session->process = gProcesses.Current();
  gWebProcess->mayUseLanguage = true;
  gWebProcess->isAccepted = SetProcessUserToken(token, TokenUse::kForProcess);
  OpenHiddenWindow();
  while (SessionRequest* request = session->WaitForRequest()) {
    gWebProcess->pending = {};
    if (request->kind == SessionRequest::kRunMethod) WebExecuteMethod(request->address);
    // It may be another one by now.
    request = session->InHand();
    if (!request) break;
    request->pending = std::exchange(gWebProcess->pending, {});
    request->isAnswered = true;
  }
  session->End();
}

}  // namespace

bool WebSession::WaitForTurn() {
  return WaitYielding([&] { return hasEnded || !fRequest || fRequest->isAnswered; }) && !hasEnded;
}

bool WebSession::Ask(const std::shared_ptr<SessionRequest>& request) {
  fRequest = request;
  Wake();
  WaitYielding([&] { return hasEnded || request->isAnswered; });
  return request->isAnswered;
}

void WebSession::Wake() {
  fIsIdle = 0;
  DelayProcess(process, 0);
}

SessionRequest* WebSession::WaitForRequest() {
  if (fRequest && fRequest->isAnswered) fRequest.reset();
  // Nobody will answer the next form either.
  if (hasEnded) gProcesses.RequestStop(process);
  if (!fRequest && !hasEnded) {
    fIsIdle = 1;
    SetProcessWaitWord(&fIsIdle);
    DelayProcess(process, gWebSettings.sessionTimeout);
    gProcesses.Yield();
    SetProcessWaitWord(nullptr);
    DelayProcess(process, 0);
    hasEnded = !fRequest;
  }
  if (!fRequest || gProcesses.MustStop()) return nullptr;
  gWebProcess->context = std::make_unique<VWebContext>();
  if (!gWebProcess->context->ParseRequest(fRequest->head)) gWebProcess->context.reset();
  return fRequest.get();
}

void WebSession::End() {
  hasEnded = true;
  std::erase_if(gSessions, [this](const auto& session) { return session.get() == this; });
}

std::shared_ptr<WebSession> StartWebSession() {
  if (static_cast<int32_t>(gSessions.size()) >= gWebSettings.maximumProcesses) return nullptr;
  const auto session = std::make_shared<WebSession>(NewKey());
  const auto token = Counted<VSecurityToken>::Share(
      static_cast<VSecurityToken*>(CurrentTaskUser()->userToken.get()));
  gSessions.push_back(session);
  const bool hasStarted = StartProcess({.main = [=] { RunSession(session, token); },
                                        .name = GetIndexedString(kServerTexts, kSessionName),
                                        .kind = kWebServerProcess,
                                        .stackBytes = GetProcessStackSize(kWebStack),
                                        .inProcessMenu = false,
                                        .ownConnection = true}) != 0;
  if (!hasStarted) session->End();
  return session->hasEnded ? nullptr : session;
}

std::shared_ptr<WebSession> FindWebSession(std::string_view key) {
  const auto found =
      std::ranges::find_if(gSessions, [=](const auto& session) { return session->key == key; });
  return found == gSessions.end() ? nullptr : *found;
}

void EndWebSessions() {
  for (const auto& session : std::vector(gSessions)) {
    gProcesses.RequestStop(session->process);
    session->Wake();
  }
  WaitYielding([] { return gSessions.empty(); });
}

WebSession* CurrentWebSession() { return gOwnSession->session.get(); }

}  // namespace zv
