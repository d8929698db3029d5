#include "web/pages/web_session.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "lang/interp/process/process_start.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/base/clock.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/web/server.h"
#include "shell/app_window.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/security_token.h"
#include "web/handlers/method_urls.h"
#include "web/handlers/session_requests.h"
#include "web/pages/web_login.h"
#include "web/server/web_hooks.h"
#include "web/server/web_request.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"
#include "zvnet.h"

namespace zv {
namespace {

std::vector<std::shared_ptr<WebSession>> gSessions;

// The process may end in any wait.
struct OwnSession {
  ~OwnSession() {
    if (session) session->End();
    if (hasBegun) NoteSessionEnd();
  }
  std::shared_ptr<WebSession> session;
  bool hasBegun = false;  // and plug-ins know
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

// That of a form or dialog has closed with it.
void UseHiddenWindow() {
  const auto& windows = CurrentTaskUser()->windows;
  if (!windows.empty()) SetPort(GetWindowPort(windows.front().window));
}

// Whom the running process has let in, for a session of his.
struct Login {
  Counted<VSecurityToken> token;
  WebCredentials credentials;
  // The database's own method, which let him in, may have noted who he is.
  std::vector<std::pair<PStr<31>, OwnedValue>> variables;
};

std::shared_ptr<Login> CurrentLogin() {
  auto login = std::make_shared<Login>();
  login->token = Counted<VSecurityToken>::Share(
      static_cast<VSecurityToken*>(CurrentTaskUser()->userToken.get()));
  login->credentials = gWebProcess->credentials;
  return login;
}

std::shared_ptr<Login> LoginWithVariables() {
  std::shared_ptr<Login> login = CurrentLogin();
  const VZvVariables* variables = GetVariablesOfScope(kProcessScope);
  for (int32_t i = 0; variables && i < variables->GetCount(); ++i)
    login->variables.emplace_back(variables->GetAt(i).name,
                                  OwnedValue::CopyOf(variables->GetAt(i).value));
  return login;
}

bool BeginSession(const std::shared_ptr<WebSession>& session, Login& login) {
  gOwnSession->session = session;
  session->process = gProcesses.Current();
  gWebProcess->mayUseLanguage = true;
  if (!HasServer() || !MaySessionBegin()) return false;
  gOwnSession->hasBegun = true;
  gWebProcess->relay = [=](std::string_view bytes) { return session->Write(bytes); };
  gWebProcess->isAccepted = SetProcessUserToken(login.token, TokenUse::kForProcess);
  gWebProcess->credentials = login.credentials;
  for (auto& [name, value] : login.variables)
    SetVariableByName(kProcessScope, name, std::move(value));
  OpenHiddenWindow();
  return true;
}

// False: the database's method has had pages or questions of its own, and the visitor is led back
// to what he has asked for.
bool OpenSession(WebSession& session) {
  const std::shared_ptr<VWebContext> asked = gWebProcess->context;
  session.TakeNextStamp();  // links in its pages differ from the address that it began with
  WebNoteIncomplete({});
  WebOpenSession(asked->GetFullURL());
  if (HasReply() || gWebProcess->context == asked || asked->Method() != HttpMethod::kGet)
    return true;
  SendRedirect(asked->RawTarget());
  return false;
}

void RunSession(const std::shared_ptr<WebSession>& session, Login& login) {
  if (!BeginSession(session, login)) return session->End();
  for (bool isFirst = true; session->WaitForRequest(); isFirst = false) {
    UseHiddenWindow();
    if (!isFirst || OpenSession(*session)) AnswerInSession();
  }
  session->End();
}

// Its forms wait until the visitor has come to them.
void RunStartedSession(const std::shared_ptr<WebSession>& session, Login& login,
                       const std::function<void()>& method) {
  if (!BeginSession(session, login)) return session->End();
  method();
  const std::shared_ptr<WebSession> opener = session->opener.lock();
  AnswerLastRequest(opener && !opener->hasEnded ? opener->AddressOf("/") : "/");
  session->hasEnded = true;
  std::ignore = session->WaitForRequest();
  session->End();
}

int32_t CountLivingSessions(const auto& counts) {
  return static_cast<int32_t>(std::ranges::count_if(
      gSessions, [&](const auto& session) { return !session->IsOver() && counts(*session); }));
}

// A crawler that follows every link has many sessions. A whole office behind one address may have
// them as well, as long as nobody else is kept out.
bool HasManySessions(uint32_t address) {
  constexpr int32_t kShares = 4;
  return CountLivingSessions([=](const WebSession& one) { return one.address == address; }) >=
         std::max(gWebSettings.maximumProcesses / kShares, 1);
}

// Null: nobody gives way to a visitor from there. Otherwise it is whoever has waited longest, first
// of those without a form that was open a moment ago, and of those who have many.
std::shared_ptr<WebSession> FindWhoGivesWay(uint32_t toAddress) {
  const bool hasMany = HasManySessions(toAddress);
  std::tuple<bool, bool, uint32_t> best;
  std::shared_ptr<WebSession> found;
  for (const auto& session : gSessions) {
    const bool isOfMany = HasManySessions(session->address);
    const bool givesWay = hasMany ? session->address == toAddress && session->MayGiveWay()
                                  : session->MayGiveWay() || (isOfMany && session->IsIdle());
    const std::tuple rank(session->MayGiveWay(), isOfMany, session->IdleTicks());
    if (!givesWay || (found && rank <= best)) continue;
    found = session;
    best = rank;
  }
  return found;
}

bool MakeRoomForSession(uint32_t address) {
  constexpr int32_t kPatience = 5 * kTicksPerSecond;
  const auto hasRoom = [] {
    return CountLivingSessions([](const WebSession&) { return true; }) <
           gWebSettings.maximumProcesses;
  };
  while (!hasRoom()) {  // somebody else may have taken it
    const std::shared_ptr<WebSession> last = FindWhoGivesWay(address);
    if (!last) return false;
    last->hasEnded = true;
    last->Wake();
    if (!WaitYielding([&] { return last->IsOver(); }, kPatience)) return false;
  }
  return true;
}

}  // namespace

// --- Of the same visitor ---

std::vector<std::string> WebSession::TakeOpened() {
  constexpr int32_t kPatience = 2 * kTicksPerSecond;
  const auto isStarting = [this](const std::shared_ptr<WebSession>& other) {
    return !other->fIsSettled && !other->IsOver() && other->opener.lock().get() == this;
  };
  WaitYielding([&] { return std::ranges::none_of(gSessions, isStarting); }, kPatience);
  for (const auto& session : gSessions)
    if (isStarting(session)) session->fIsSettled = true;
  return std::exchange(fOpened, {});
}

std::string WebSession::AddressOf(std::string_view path) const {
  return "/%23%23" + key + '.' + std::to_string(stamp) + std::string(path);
}

// --- In the visitor's other processes ---

bool WebSession::WaitForTurn() {
  return WaitYielding([&] { return hasEnded || !fRequest; }) && !hasEnded;
}

bool WebSession::IsInHand(const VWebContext& request) const {
  return fRequest && fRequest->context->RawTarget() == request.RawTarget() &&
         fRequest->context->body == request.body;
}

bool WebSession::Serve(Step step) {
  constexpr size_t kMostKept = 64 * 1024;  // bytes
  const WebVisitor& visitor = gWebProcess->visitor;
  fWasLeft = false;
  fBackAt = 0;
  fRequest = std::make_shared<SessionRequest>();
  fRequest->context = gWebProcess->context;
  fRequest->visitor = {
      .isSecure = visitor.isSecure, .client = visitor.client, .server = visitor.server};
  if (step == Step::kForm) fLastSteps.erase(Step::kMethod);  // what it has shown is over
  if (step != Step::kNone)
    fLastSteps[step] = fRequest->context->body.size() <= kMostKept ? fRequest : nullptr;
  Wake();
  return Relay(fRequest);
}

bool WebSession::ServeAgain(Step step) {
  const VWebContext& wanted = *CurrentWebContext();
  const std::shared_ptr<SessionRequest> last = fLastSteps[step];
  return last && !last->isLong && last->context->RawTarget() == wanted.RawTarget() &&
         last->context->body == wanted.body && Relay(last);
}

bool WebSession::Relay(std::shared_ptr<SessionRequest> request) {
  bool& hasSent = gWebProcess->replySent;
  hasSent = false;
  size_t sent = 0;  // of what the request holds
  const auto hasNews = [&] { return request->isOver || request->reply.size() > sent; };
  for (bool isOver = false; !isOver && WaitYielding(hasNews);) {
    isOver = request->isOver;
    if (request->reply.size() < sent) break;  // it has become too long to be sent twice
    const std::string piece = request->reply.substr(sent);  // it may grow meanwhile
    if (request->isLong) request->reply.clear();
    sent = request->reply.size();
    hasSent |= !piece.empty();
    request->sendResult = WebSendBytes(piece);
  }
  return hasSent;
}

void WebSession::NoteLeft(int32_t pageStamp) {
  constexpr int32_t kMayComeBack = 30 * kTicksPerSecond;
  const bool isShown = pageStamp == (fBackAt != 0 ? fBackAt : stamp);
  if (!isShown || !fIsIdle) return;
  fWasLeft = true;
  DelayProcess(process, std::min(kMayComeBack, gWebSettings.sessionTimeout));
}

void WebSession::NoteBack(int32_t pageStamp) {
  fBackAt = pageStamp;
  if (std::exchange(fWasLeft, false) && fIsIdle) DelayProcess(process, gWebSettings.sessionTimeout);
}

void WebSession::EndIfLeft() {
  constexpr int32_t kPatience = 5 * kTicksPerSecond;
  if (!fWasLeft || hasEnded) return;
  hasEnded = true;
  Wake();
  const ProcessNumber own = process;
  WaitYielding([=] { return gProcesses.IsFree(own); }, kPatience);  // with all that it locks
}

void WebSession::Wake() {
  fIsIdle = 0;
  DelayProcess(process, 0);
}

// --- In its own ---

int32_t WebSession::Write(std::string_view bytes) {
  constexpr size_t kMostHeld = 4 * 1024 * 1024;  // bytes
  constexpr int32_t kPatience = 300 * kTicksPerSecond;
  const std::shared_ptr<SessionRequest> request = fRequest;
  if (!request) return 0;
  request->reply += bytes;
  request->isLong |= request->reply.size() > kMostHeld;
  const auto hasRoom = [&] {
    return request->reply.size() <= kMostHeld || request->sendResult != 0;
  };
  return hasRoom() || WaitYielding(hasRoom, kPatience) ? request->sendResult
                                                       : int32_t{kZvNetConnectionLost};
}

void WebSession::FinishRequest() {
  if (!std::exchange(fIsInHand, false)) return;  // the next one may be waiting already
  FinishReply();
  gWebProcess->context.reset();
  fRequest->isOver = true;
  fRequest.reset();
}

void WebSession::WaitIdle() {
  fIsIdle = 1;
  fIdleSince = TickCount();
  SetProcessWaitWord(&fIsIdle);
  DelayProcess(process, gWebSettings.sessionTimeout);
  gProcesses.Yield();
  SetProcessWaitWord(nullptr);
  DelayProcess(process, 0);
  if (fRequest || hasEnded) return;
  hasEnded = true;
  ++gWebServer.timedOutSessions;
}

bool WebSession::WaitForRequest() {
  FinishRequest();
  if (const auto by = opener.lock(); by && !fIsOffered && !hasEnded) {
    fIsOffered = fIsSettled = true;
    by->fOpened.push_back(AddressOf("/"));
  }
  if (hasEnded) {
    gProcesses.RequestStop(process);  // nobody will answer the next form either
  } else if (!fRequest) {
    WaitIdle();
  }
  if (!fRequest || gProcesses.MustStop()) return false;
  fIsInHand = true;
  gWebProcess->visitor = fRequest->visitor;
  FilterWebRequest(*fRequest->context);
  BeginRequest(fRequest->context);
  return true;
}

void WebSession::End() {
  hasEnded = true;
  if (fEnded == 0) fEnded = std::max(TickCount(), 1U);
  entries.ForgetOldPages();
  if (fRequest) fRequest->isOver = true;
  fRequest.reset();
}

// Until then the last button may have been pressed twice, or the server be back.
bool WebSession::IsForgotten() const {
  constexpr uint32_t kRemembered = 60 * kTicksPerSecond, kWithEntries = 1800 * kTicksPerSecond;
  return fEnded != 0 &&
         TickCount() - fEnded > (entries.HaveWaiting() || hasLostForm ? kWithEntries : kRemembered);
}

bool WebSession::MayGiveWay() const {
  constexpr uint32_t kAMoment = 60 * kTicksPerSecond;
  const bool isOnHisWay = stamp == 0;  // to the first page
  return IsIdle() && (!(hasOpenForm || isOnHisWay) || fWasLeft || IdleTicks() > kAMoment);
}

uint32_t WebSession::IdleTicks() const { return TickCount() - fIdleSince; }

// --- All of them ---

// None begins while they all end: nobody would tell it.

std::shared_ptr<WebSession> StartWebSession() {
  const uint32_t address = gWebProcess->visitor.client;
  if (!MakeRoomForSession(address) || gWebServer.isStopping) return nullptr;
  const auto session = std::make_shared<WebSession>(NewKey(), address);
  if (gWebSettings.checksPasswords) session->login = CurrentWebContext()->Credentials();
  const std::shared_ptr<Login> login = LoginWithVariables();
  gSessions.push_back(session);
  ++gWebServer.sessions;
  session->process = StartProcess({.main = [=] { RunSession(session, *login); },
                                   .name = GetIndexedString(kWebSessionText),
                                   .kind = kWebServerProcess,
                                   .stackBytes = GetProcessStackSize(kWebStack),
                                   .inProcessMenu = false,
                                   .ownConnection = true,
                                   .runsWithoutServer = true});  // and ends the session
  if (session->process == 0) session->End();
  return session->hasEnded ? nullptr : session;
}

std::function<void(const std::function<void()>& method)> SessionForNewProcess() {
  const std::shared_ptr<WebSession> opener = gOwnSession->session;
  if (!opener || !MakeRoomForSession(opener->address) || gWebServer.isStopping) return {};
  const auto session = std::make_shared<WebSession>(NewKey(), opener->address);
  session->opener = opener;
  session->login = opener->login;
  return [=, login = CurrentLogin()](const std::function<void()>& method) {
    if (gWebServer.isStopping) return;
    gSessions.push_back(session);
    ++gWebServer.sessions;
    RunStartedSession(session, *login, method);
  };
}

std::shared_ptr<WebSession> FindWebSession(std::string_view key) {
  std::erase_if(gSessions, [](const auto& session) { return session->IsForgotten(); });
  const auto found =
      std::ranges::find_if(gSessions, [=](const auto& session) { return session->key == key; });
  return found == gSessions.end() ? nullptr : *found;
}

void EndWebSessions() {
  for (const auto& session : std::vector(gSessions)) {
    session->hasEnded = true;
    if (session->process == 0) continue;  // it ends as soon as it runs
    gProcesses.RequestStop(session->process);
    session->Wake();
  }
  WaitYielding([] { return CountLivingSessions([](const WebSession&) { return true; }) == 0; });
  gSessions.clear();
}

WebSession* CurrentWebSession() { return gOwnSession->session.get(); }

}  // namespace zv
