/*
 * Counts the steps of a long operation, gives way to other sessions now and then, and brings a
 * client's wish to stop back to the loop that works.
 */
#include "server/progress.h"

#include "server/server.h"

namespace zv::server {
namespace {

constexpr auto kReportInterval = std::chrono::milliseconds(250);
constexpr int32_t kStepsBetweenLooks = 32;  // at the clock

}  // namespace

bool Progress::Advance() {
  // A stop is final: each later call returns false at once, without asking the session again.
  if (++fDone % kStepsBetweenLooks != 0 || fIsStopped) return !fIsStopped;
  if (fAudience != kAlone) fSession.Breathe();
  const Loop::Time now = std::chrono::steady_clock::now();
  if (fAudience == kTheClient && now - fReported >= kReportInterval) {
    fReported = now;
    fIsStopped = !fSession.ReportProgress(fDone);
  }
  return !fIsStopped;
}

bool WorkBeforeClient(Call& call, int32_t maximum, const std::function<void(Progress&)>& work) {
  call.reply.U32(uint32_t(maximum));
  call.session.BeginProgress(std::move(call.reply));
  if (call.server.refusals.ErrorFor(int16_t(-call.code))) throw StorageError("refused");
  Progress progress(call.session, Progress::kTheClient);
  work(progress);
  // Also after a stop the exchange is ended.
  const bool goesOn = call.session.EndProgress();
  return goesOn && !progress.IsStopped();
}

}  // namespace zv::server
