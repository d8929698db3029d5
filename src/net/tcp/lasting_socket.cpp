#include "net/tcp/lasting_socket.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>
#include <optional>
#include <tuple>

#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr uint32_t kPatience = 20 * kTicksPerSecond, kPause = kTicksPerSecond / 4;
constexpr int kMostRefusals = 3, kPollMilliseconds = 10;

// The server keeps the session for a while, with the records that it has in hand. Who connects anew
// would find them locked by himself.
struct LostSession {
  ServerAddress address;
  LineSecret secret;
};
std::optional<LostSession> gLostSession;

// All of the bytes, or false.
class PatientLine {
 public:
  explicit PatientLine(SocketHandle& line) : fLine(line), fStart(TickCount()) {}

  bool Connect(const ServerAddress& address) {
    while (!fLine.Connect(address))
      if (!MayGoOn()) return false;
    return true;
  }
  bool Send(const char* bytes, size_t count) {
    return Move(count, [&](size_t done) { return fLine.Send(bytes + done, count - done); });
  }
  bool Receive(void* bytes, size_t count) {
    return Move(count, [&](size_t done) {
      return fLine.Receive(static_cast<char*>(bytes) + done, count - done);
    });
  }

  bool AskToResume(const LineSecret& secret, uint32_t received) {
    const LineResumption request{.secret = secret, .received = beu32(received)};
    const PacketHeader head(kResumptionPacket, 0, sizeof request);
    return Send(reinterpret_cast<const char*>(&head), sizeof head) &&
           Send(reinterpret_cast<const char*>(&request), sizeof request);
  }

 private:
  template <class Step>
  bool Move(size_t count, Step step) {
    for (size_t done = 0; done < count;) {
      const int64_t moved = step(done);
      if (moved == 0 || (moved < 0 && !MayGoOn())) return false;
      if (moved > 0) done += static_cast<size_t>(moved);
    }
    return true;
  }

  bool MayGoOn() const {
    if (!IsInProgress(fLine.LastError()) || TickCount() - fStart > kPatience) return false;
    pollfd wait{fLine.Descriptor(), static_cast<int16_t>(fLine.NeedsRoom() ? POLLOUT : POLLIN), 0};
    poll(&wait, 1, kPollMilliseconds);
    return true;
  }

  SocketHandle& fLine;
  const uint32_t fStart;
};

}  // namespace

LastingSocket::LastingSocket(std::unique_ptr<SocketHandle> line, const ServerAddress& address,
                             Security* security, const LineSecret& secret)
    : fLine(std::move(line)), fAddress(address), fSecurity(security), fSecret(secret) {
  if (gLostSession && gLostSession->address == address) EndLostSession();
}

LastingSocket::~LastingSocket() {
  if (fIsBroken || fIsOver) gLostSession = {fAddress, fSecret};
}

std::unique_ptr<SocketHandle> LastingSocket::NewLine() const {
  return fSecurity ? NewSecureHandle(*fSecurity, Encryption::kFramedLink) : NewPlainHandle();
}

int64_t LastingSocket::Receive(void* buffer, size_t size) {
  if (fIsBroken) return Renew();
  const int64_t got = fLine->Receive(buffer, size);
  fMustRetry = false;
  if (HasBroken(got)) return LoseLine();
  if (got > 0) fReceived += static_cast<uint32_t>(got);
  return got;
}

int64_t LastingSocket::Send(const void* data, size_t length) {
  if (fIsBroken) return Renew();
  const int64_t sent = fLine->Send(data, length);
  fMustRetry = false;
  if (HasBroken(sent)) return LoseLine();
  if (sent > 0 && fLasts)
    fUnconfirmed.append(static_cast<const char*>(data), static_cast<size_t>(sent));
  else if (sent > 0)
    fConfirmed += static_cast<uint32_t>(sent);
  return sent;
}

int LastingSocket::LastError() const { return fMustRetry ? EAGAIN : fLine->LastError(); }

bool LastingSocket::HasBroken(int64_t moved) const {
  return fLasts && !fIsOver && (moved == 0 || (moved < 0 && !IsInProgress(fLine->LastError())));
}

int64_t LastingSocket::LoseLine() {
  HostWatchSocket(fLine->Descriptor(), SocketWatch::kNothing);
  fIsBroken = true;
  fRefusals = 0;
  fBreak = TickCount();
  fLastTry = fBreak - kPause;
  return Renew();
}

// The server may be out of reach for some seconds, as when a router starts again.
int64_t LastingSocket::Renew() {
  fMustRetry = true;
  if (TickCount() - fLastTry < kPause) return -1;
  std::unique_ptr<SocketHandle> line = NewLine();
  fIsBroken = !line || !Resume(*line);
  fLastTry = TickCount();
  if (!fIsBroken) {
    fLine = std::move(line);
    fHasRenewed = true;
  } else if (fRefusals >= kMostRefusals || fLastTry - fBreak > kPatience) {
    fIsBroken = fMustRetry = false;
    fIsOver = true;
    return 0;
  }
  return -1;
}

bool LastingSocket::Resume(SocketHandle& line) {
  PatientLine patient(line);
  Greeting greeting;
  if (!patient.Connect(fAddress) || !patient.Receive(&greeting, sizeof greeting)) return false;
  ++fRefusals;
  PacketHeader answer;
  const bool mayGoOn = patient.AskToResume(fSecret, fReceived) &&
                       patient.Receive(&answer, sizeof answer) &&
                       answer.kind == kResumptionPacket && Confirm(answer.length);
  if (!mayGoOn) return false;
  fToldCount = fReceived;
  return patient.Send(fUnconfirmed.data(), fUnconfirmed.size());
}

// A place where nobody can go on.
void LastingSocket::EndLostSession() const {
  const LostSession lost = *std::exchange(gLostSession, std::nullopt);
  const std::unique_ptr<SocketHandle> line = NewLine();
  if (!line) return;
  PatientLine patient(*line);
  Greeting greeting;
  constexpr uint32_t kNowhere = 1 << 30;
  std::ignore = patient.Connect(fAddress) && patient.Receive(&greeting, sizeof greeting) &&
                patient.AskToResume(lost.secret, kNowhere);
}

void LastingSocket::GiveUpLine() { shutdown(fLine->Descriptor(), SHUT_RDWR); }

bool LastingSocket::OwesCount() const {
  constexpr uint32_t kMostUntold = 64 << 10;
  return fLasts && fReceived - fToldCount >= kMostUntold;
}

bool LastingSocket::Confirm(uint32_t count) {
  const uint32_t confirmed = count - fConfirmed;
  if (confirmed > fUnconfirmed.size()) return false;
  fUnconfirmed.erase(0, confirmed);
  fConfirmed = count;
  return true;
}

}  // namespace zv
