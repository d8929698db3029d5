// A connection to a server that can go on when its line breaks. It connects anew, and both sides
// send again what the other one hasn't got, so nobody above it notices.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "net/protocol/packet_header.h"
#include "net/tcp/socket_handle.h"

namespace zv {

class LastingSocket final : public SocketHandle {
 public:
  // `line` is connected, and the greeting was the last that was read from it. `security` is null
  // for plain ones.
  LastingSocket(std::unique_ptr<SocketHandle> line, const ServerAddress& address,
                Security* security, const LineSecret& secret);
  ~LastingSocket() override;

  // Until then it ends with its line.
  void Last() { fLasts = true; }
  bool Lasts() const { return fLasts; }

  int64_t Receive(void* buffer, size_t size) override;
  int64_t Send(const void* data, size_t length) override;

  // Each side tells how many bytes it has got, so that the other one can forget them.
  bool OwesCount() const;
  uint32_t TakeCount() { return fToldCount = fReceived; }
  bool Confirm(uint32_t count);  // false: nonsense, or more than is kept

  // Nothing comes any more: the next step finds it broken.
  void GiveUpLine();
  bool TakeHasRenewed() { return std::exchange(fHasRenewed, false); }

  bool Connect(const ServerAddress&) override { return true; }
  bool Listen(uint32_t, uint16_t) override { return false; }
  std::unique_ptr<SocketHandle> Accept(AcceptedPeer&) override { return nullptr; }
  void EndSending() override { fLine->EndSending(); }
  void ExpectNoMore() override { fLine->ExpectNoMore(); }
  int LastError() const override;
  bool NeedsRoom() const override { return fLine->NeedsRoom(); }
  int Descriptor() const override { return fIsBroken ? -1 : fLine->Descriptor(); }

 private:
  std::unique_ptr<SocketHandle> NewLine() const;
  bool HasBroken(int64_t moved) const;
  int64_t LoseLine();
  int64_t Renew();
  bool Resume(SocketHandle& line);
  void EndLostSession() const;

  std::unique_ptr<SocketHandle> fLine;
  const ServerAddress fAddress;
  Security* const fSecurity;
  const LineSecret fSecret;
  // Counted from the greeting on; they begin anew after 4 GB.
  uint32_t fReceived = 0, fToldCount = 0, fConfirmed = 0;
  std::string fUnconfirmed;  // sent
  bool fLasts = false;
  bool fIsBroken = false;             // a new line is tried for
  uint32_t fBreak = 0, fLastTry = 0;  // ticks
  int fRefusals = 0;                  // the server was there, but didn't go on
  bool fHasRenewed = false;
  bool fIsOver = false;
  bool fMustRetry = false;  // nothing was moved, but the line is new, or will be
};

}  // namespace zv
