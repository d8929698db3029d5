#pragma once

// How far a long operation is. It lets other sessions run, and keeps the client informed when the
// request has an exchange for that.

#include <functional>

#include "server/session.h"

namespace zv::server {

class Progress {
 public:
  // kAlone: others don't run meanwhile, so that the whole work sees one state.
  enum Audience { kNobody, kTheClient, kAlone };

  explicit Progress(Session& session, Audience audience = kNobody)
      : fSession(session), fAudience(audience), fReported(std::chrono::steady_clock::now()) {}

  // After every record. False: the client wants the operation stopped.
  bool Advance();
  bool IsStopped() const { return fIsStopped; }

 private:
  Session& fSession;
  const Audience fAudience;
  Loop::Time fReported;
  int32_t fDone = 0;
  bool fIsStopped = false;
};

// Answers the request with `maximum`, works, and ends the exchange. False when the client stopped
// the work: its result is void then. What the work throws, the request leaves to its session.
[[nodiscard]] bool WorkBeforeClient(Call& call, int32_t maximum,
                                    const std::function<void(Progress&)>& work);

}  // namespace zv::server
