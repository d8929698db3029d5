#include "net/link/progress_request.h"

#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/request_sender.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

// Follows the work of the server until it ends. False: it failed or the user stopped it.
bool FollowServerProgress(ServerConnection& connection, int32_t maximum, const Work& work) {
  StopFlag() = false;
  gLinkHost.AdjustProcessNesting(gProcesses.Current(), false);
  gDialogHost.OpenProgress(work);
  bool isDone = true;
  int32_t before = 0;
  ServerConnection::Progress progress;
  while (connection.NextProgress(progress)) {
    if (progress.error != 0) {
      gProcessStatus->requestError = progress.error;
      StopFlag() = true;
    }
    if (StopFlag()) isDone = false;
    connection.AnswerProgress(!StopFlag());
    if (progress.value == -1 || progress.error != 0) continue;
    // A new stage of the work begins from 0 again; the longer scale shows that it goes on.
    const int32_t scale = progress.value < before ? maximum + 1 : maximum;
    if (!gDialogHost.UpdateProgress(progress.value, scale)) StopFlag() = true;
    before = progress.value;
  }
  if (const int16_t error = connection.Failure(); error != 0) {
    gProcessStatus->requestError = error;
    isDone = false;
  }
  gDialogHost.CloseProgress();
  gLinkHost.AdjustProcessNesting(gProcesses.Current(), true);
  return isDone;
}

}  // namespace

bool ProgressRequest::Run(RequestCode request, std::string_view body, const Work& work) {
  ConnectionHold connection;
  const ServerReply reply = SendRequest(connection, {request, body});
  fError = reply.Error();
  if (fError != 0) return false;
  const bool isDone = FollowServerProgress(*connection, reply.Reader().S32(), work);
  fError = GetLastRequestError();
  const std::vector<int32_t>& results = connection->Results();
  fHasResult = !results.empty();
  std::copy(results.begin(), results.end(), fResult.begin());
  fValues = connection->TakeValues();
  return isDone;
}

}  // namespace zv
