#include "net/link/network_alert.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "net/components/network_host.h"
#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "net/link/database_parameters.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/registered_client.h"
#include "net/link/request_link.h"
#include "net/link/server_connection.h"
#include "net/link/server_session.h"
#include "net/link/unsaved_work.h"
#include "platform/base/clock.h"
#include "platform/base/memory.h"
#include "resources/net/link.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr char kQuitButton[] = "bquit", kRetryButton[] = "bretry", kGoOnButton[] = "bok",
               kCopyButton[] = "bcopy", kNews[] = "mess1", kState[] = "mess2";

ProcessLock gAlert;  // one on the screen at a time

// What the user could not save. It goes with the session.
struct UnsavedText {
  const std::string text = TextOfUnsavedWork();
  bool isCopied = text.empty();

  // A picture that the user has pasted into a record may be nowhere else any more.
  bool Copy() {
    const OwnedHandle picture(NewHandle(0));
    const int32_t size = picture ? GetClipboardData(picture.get(), "PICT"_4) : 0;
    ClearClipboard();
    isCopied = PutClipboardData(static_cast<int32_t>(text.size()), "TEXT"_4, text.data()) == 0;
    if (size > 0) PutClipboardData(size, "PICT"_4, *picture.get());
    return isCopied;
  }
};

enum class Answer {
  kGoOn,  // without the process
  kQuit,
  kReopen,       // the server answers, but knows nothing of the session any more
  kIsConnected,  // with all sessions
};

// What failed. A server that is back may have forgotten the session.
struct Failure {
  int32_t error;
  bool isServerBack = false;

  bool IsSessionGone() const { return error == kZvNetNoSession || error == kZvNetConnectionLost; }
};

Answer AskOnce(const Failure& failure, UnsavedText& unsaved) {
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("alertrequest", nullptr);
  if (!dialog) return Answer::kGoOn;
  dialog->SetText("mess0", std::to_string(failure.error));
  dialog->SetText(kState,
                  GetIndexedString(failure.isServerBack ? kServerIsBackText : kServerIsGoneText));
  dialog->Enable(kGoOnButton, !failure.IsSessionGone());
  dialog->Show(kRetryButton, failure.IsSessionGone());
  dialog->Show(kCopyButton, !unsaved.text.empty());
  if (!unsaved.isCopied) dialog->SetText(kNews, GetIndexedString(kCopyWorkFirstText));
  PStr<31> hit;
  while (dialog->Step(hit)) {
    if (hit == kQuitButton) return Answer::kQuit;
    if (hit == kCopyButton && unsaved.Copy())
      dialog->SetText(kNews, GetIndexedString(kWorkIsCopiedText));
    if (hit != kRetryButton) continue;
    if (gCurrentServer.reconnects && ReconnectToServer(gCurrentServer.address))
      return Answer::kIsConnected;
    if (ChooseCurrentServerAgain()) {
      if (!unsaved.isCopied) unsaved.Copy();
      return Answer::kReopen;
    }
    dialog->SetText(kNews, GetIndexedString(kServerIsSilentText));
  }
  return Answer::kGoOn;
}

// Quit and Escape lead out, but with the process goes what the user has typed. With the
// application's, the whole program ends.
Answer AskHowToGoOn(const Failure& failure) {
  constexpr int kMostTimes = 100;  // where no dialog can be shown, each counts as cancelled
  UnsavedText unsaved;
  Answer answer = Answer::kGoOn;
  for (int times = 0; times < kMostTimes; ++times) {
    answer = AskOnce(failure, unsaved);
    const bool leaves =
        answer == Answer::kQuit || (answer == Answer::kGoOn && failure.IsSessionGone());
    const bool endsProgram =
        leaves && (answer == Answer::kQuit || &gLinkHost.Current() == &gLinkHost.Application());
    const bool dropsText = leaves && !unsaved.isCopied;
    const bool dropsWork = endsProgram && IsThereUnsavedWork();
    if (!(dropsText || dropsWork) || MustDialogsEnd() || AlertDanger(nullptr, kAskQuitUnsavedText))
      break;
  }
  return answer;
}

// The running method ends, and its process with it.
void GiveUpProcess(int32_t error) {
  gProcesses.RequestStop(gProcesses.Current());
  PendingRuntimeError() = static_cast<int16_t>(error);
  ErrorReportedFlag() = StopFlag() = true;
}

void ShowAlert(const Failure& failure) {
  LinkState& process = gLinkHost.Current();
  process.alertShowing = true;
  gProcesses.SetExclusive(true);
  const Answer answer = AskHowToGoOn(failure);
  gProcesses.SetExclusive(false);
  if (answer == Answer::kReopen) gLinkHost.ReopenDatabase();
  if (answer == Answer::kReopen || answer == Answer::kQuit) gLinkHost.QuitWithoutServer();
  if (answer == Answer::kIsConnected)
    gLanguageHost.PostNotification("A reconnection occured.", false);
  else
    GiveUpProcess(failure.error);
  process.alertShowing = false;
}

// The server would take a client that stays silent for so long to be gone.
void AnnouncePause(int32_t seconds) {
  if (gDatabaseIsOpen) SetServerParameter(0, kTimeoutParameter, -seconds);
}

std::shared_ptr<ServerConnection> ConnectionOf(ProcessNumber process) {
  std::shared_ptr<ServerConnection> used = gLinkHost.Application().connection;
  gLinkHost.ForEach([&](const LinkState& state) {
    if (state.process == process && state.connection) used = state.connection;
  });
  return used;
}

template <class Test>
void GiveUpAll(Test isLost) {
  std::vector<std::shared_ptr<ServerConnection>> lost;
  gLinkHost.ForEach([&](const LinkState& state) {
    if (state.connection && std::invoke(isLost, *state.connection))
      lost.push_back(state.connection);
  });
  for (const auto& connection : lost) connection->GiveUp();
}

void Report(const Failure& failure) {
  const LinkState& process = gLinkHost.Current();
  if (failure.error == kZvNetReconnected || !process.alertsAllowed || process.alertShowing) return;
  if (gProcesses.MustStop() || gLinkHost.IsShuttingDown()) return;
  // Who finds another alert on the screen waits for its end: the user has answered for all.
  const bool isFirst = gAlert.Owner() == ProcessLock::kFree;
  gLinkHost.AdjustProcessNesting(0, false);
  if (gAlert.Take()) {
    if (isFirst) ShowAlert(failure);
    gAlert.Give();
  }
  gLinkHost.AdjustProcessNesting(0, true);
}

}  // namespace

void ReportRequestError(int32_t error) { Report({error}); }
void ReportForgottenSession() { Report({.error = kZvNetConnectionLost, .isServerBack = true}); }

uint32_t TicksWithoutAnswer(ProcessNumber process) {
  if (gAlert.Owner() == process) return 0;  // it is the user who is asked
  const std::shared_ptr<ServerConnection> used = ConnectionOf(process);
  return used ? used->WaitingTicks() : 0;
}

bool GiveUpSilentServer(ProcessNumber process) {
  constexpr uint32_t kPatience = 5 * kTicksPerSecond;
  if (TicksWithoutAnswer(process) < kPatience) return false;
  ConnectionOf(process)->GiveUp();
  return true;
}

void GiveUpSilentServers(uint32_t ticks) {
  GiveUpAll([=](const ServerConnection& connection) { return connection.WaitingTicks() >= ticks; });
}

void GiveUpMissingPieces() { GiveUpAll(&ServerConnection::MissesPieces); }

void InstallRequestLink() {
  InstallDatabaseParameters();
  gStructure.IsOpen = [] { return gDatabaseIsOpen; };
  gDialogHost.ExpectPause = AnnouncePause;
  gNetworkHost.ReportRequestError = ReportRequestError;
  gNetworkHost.PostNotification = [](PView text) { gLanguageHost.PostNotification(text, false); };
  gNetworkHost.ReceiveTimeout = [] { return gLinkHost.Current().receiveTimeout; };
  AtDatabaseClose(kStopRegisteredClientStep, [](bool) { StopRegisteredClient(); });
  gNetworkHost.NameOfServer = [] { return PView(gCurrentServer.typedName); };
}

}  // namespace zv
