#include "server/progress.h"

#include <cstdio>

#include "server/server.h"

namespace zv::server {
namespace {

constexpr auto kReportInterval = std::chrono::milliseconds(250);
constexpr int32_t kStepsBetweenLooks = 32;  // at the clock

}  // namespace

bool Progress::Advance() {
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
  call.session.Answer(kDone, std::move(call.reply));
  Progress progress(call.session, Progress::kTheClient);
  bool isDone = true;
  try {
    work(progress);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    call.server.Recover();
    isDone = false;
  }
  const bool goesOn = call.session.EndProgress();
  return isDone && goesOn && !progress.IsStopped();
}

}  // namespace zv::server
