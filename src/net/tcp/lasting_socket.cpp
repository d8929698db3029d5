#include "net/tcp/lasting_socket.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr uint32_t kPatience = 20 * kTicksPerSecond;
constexpr int kPollMilliseconds = 10;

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
    : fLine(std::move(line)), fAddress(address), fSecurity(security), fSecret(secret) {}

int64_t LastingSocket::Receive(void* buffer, size_t size) {
  const int64_t got = fLine->Receive(buffer, size);
  fMustRetry = false;
  if (HasBroken(got)) return Renew(got);
  if (got > 0) fReceived += static_cast<uint32_t>(got);
  return got;
}

int64_t LastingSocket::Send(const void* data, size_t length) {
  const int64_t sent = fLine->Send(data, length);
  fMustRetry = false;
  if (HasBroken(sent)) return Renew(sent);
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

int64_t LastingSocket::Renew(int64_t moved) {
  std::unique_ptr<SocketHandle> line =
      fSecurity ? NewSecureHandle(*fSecurity, Encryption::kFramedLink) : NewPlainHandle();
  if (!line || !Resume(*line)) {
    fIsOver = true;  // the server has ended, or doesn't know the connection any more
    return moved;
  }
  HostWatchSocket(fLine->Descriptor(), SocketWatch::kNothing);
  fLine = std::move(line);
  fHasRenewed = fMustRetry = true;
  return -1;
}

bool LastingSocket::Resume(SocketHandle& line) {
  PatientLine patient(line);
  Greeting greeting;
  const LineResumption request{.secret = fSecret, .received = beu32(fReceived)};
  const PacketHeader head(kResumptionPacket, 0, sizeof request);
  PacketHeader answer;
  const bool isKnown = patient.Connect(fAddress) && patient.Receive(&greeting, sizeof greeting) &&
                       patient.Send(reinterpret_cast<const char*>(&head), sizeof head) &&
                       patient.Send(reinterpret_cast<const char*>(&request), sizeof request) &&
                       patient.Receive(&answer, sizeof answer);
  const bool mayGoOn = isKnown && answer.kind == kResumptionPacket && Confirm(answer.length);
  if (!mayGoOn) return false;
  fToldCount = fReceived;
  return patient.Send(fUnconfirmed.data(), fUnconfirmed.size());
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
