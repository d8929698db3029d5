#include "net/link/progress_request.h"

#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/request_sender.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

// Follows the work of the server until it ends, and answers what that has come to.
int16_t FollowServerProgress(ServerConnection& connection, int32_t maximum, const Work& work) {
  StopFlag() = false;
  gLinkHost.AdjustProcessNesting(gProcesses.Current(), false);
  gDialogHost.OpenProgress(work);
  int16_t error = 0;
  int32_t before = 0;
  ServerConnection::Progress progress;
  while (connection.NextProgress(progress)) {
    if (progress.error != 0) {
      error = progress.error;
      StopFlag() = true;
    }
    if (StopFlag() && error == 0) error = kStoppedByUser;
    connection.AnswerProgress(!StopFlag());
    if (progress.value == -1 || progress.error != 0) continue;
    // A new stage of the work begins from 0 again; the longer scale shows that it goes on.
    const int32_t scale = progress.value < before ? maximum + 1 : maximum;
    if (!gDialogHost.UpdateProgress(progress.value, scale)) StopFlag() = true;
    before = progress.value;
  }
  if (connection.ExchangeError() != 0) error = connection.ExchangeError();
  gDialogHost.CloseProgress();
  gLinkHost.AdjustProcessNesting(gProcesses.Current(), true);
  return error;
}

}  // namespace

int16_t ProgressRequest::Run(RequestCode request, std::string_view body, const Work& work) {
  ConnectionHold connection;
  const ServerReply reply = SendRequest(connection, {request, body});
  if (reply.Error() != 0) return reply.Error();
  const int16_t error = FollowServerProgress(*connection, reply.Reader().S32(), work);
  const std::vector<int32_t>& results = connection->Results();
  fHasResult = !results.empty();
  std::copy(results.begin(), results.end(), fResult.begin());
  fValues = connection->TakeValues();
  return gProcessStatus->requestError = error;
}

}  // namespace zv
