/*
 * Puts encryption on the connections of a listening socket by means of the cryptography module.
 * IsPossible loads the module, Listen then sets up the listener, and Accept, which relies on that
 * listener, wraps a client in an EncryptedLine. Such a line goes through Agree until HasAgreed is
 * true, and reports errors of the module through errno as a plain socket would.
 */
#include "server/encryption.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>

namespace zv::server {
namespace {

constexpr int kMostWaiting = 128;

class EncryptedLine final : public Line {
 public:
  explicit EncryptedLine(SLSocket* socket) : fSocket(socket) {}
  ~EncryptedLine() override { GetCryptoFunctions()->SLDTSSLSocket(fSocket); }

  int Socket() const override { return fSocket->Descriptor(); }
  ssize_t Receive(char* buffer, size_t size) override {
    return Result(fSocket->Receive(buffer, int32_t(std::min(size, kMostBytes)), 0));
  }

  // Stops at the first part that doesn't go out whole. If 100 bytes were sent and the next part
  // fails, the result is 100 and the error has to show up in a later call.
  ssize_t Send(std::span<const iovec> parts) override {
    ssize_t sent = 0;
    for (const iovec& part : parts) {
      const auto wanted = int32_t(std::min(part.iov_len, kMostBytes));
      const ssize_t count = Result(fSocket->Send(part.iov_base, wanted, 0));
      // Set even when the result is positive, and then the only sign that a part was refused.
      fHoldsPiece = count < 0;
      if (count < 0) return sent > 0 ? sent : count;
      sent += count;
      if (size_t(count) < part.iov_len) break;
    }
    return sent;
  }
  bool HoldsPiece() const override { return fHoldsPiece; }

  bool HasAgreed() const override { return fHasAgreed; }
  bool Agree() override {
    fHasAgreed = fSocket->Connect(0, 0) == 0;
    // True also while the handshake waits for the other side, with HasAgreed still false: call
    // again. False means that it failed for good.
    return fHasAgreed || IsPending();
  }

 private:
  // Fits into the module's int32_t; of a larger buffer only this much is used, and the caller sees
  // a short count.
  static constexpr size_t kMostBytes = 1 << 30;

  bool IsPending() const {
    const char error = fSocket->LastError();
    return error == '#' || error == '$' || error == '%';
  }
  ssize_t Result(int32_t count) const {
    if (count < 0) errno = IsPending() ? EAGAIN : ECONNRESET;
    return count;
  }

  SLSocket* const fSocket;
  bool fHasAgreed = false, fHoldsPiece = false;
};

}  // namespace

Encryption::Encryption(const std::filesystem::path& database)
    : fFiles{database.parent_path() / "cert.pem", database.parent_path() / "key.pem"} {}

Encryption::~Encryption() {
  if (fListener) GetCryptoFunctions()->SLDTSSLSocket(fListener);
}

bool Encryption::IsPossible() const {
  return IsReadableFile(fFiles.certificate) && IsReadableFile(fFiles.key) && LoadCryptoBundle();
}

bool Encryption::Listen(int socket) {
  BundleSecurity security(*GetCryptoFunctions(), fFiles);
  // The listener gets a descriptor of its own, so the caller's `socket` stays the caller's to
  // close.
  fListener = security.SLCTSSLSocketFromSock(fcntl(socket, F_DUPFD_CLOEXEC, 0));
  if (!fListener) return false;
  SLKey* key = security.FileKey();
  SLCert* certificate = security.FileCertificate();
  const bool isListening = fListener->Listen(key, certificate, kMostWaiting) == 0;
  // Key and certificate are released whether or not Listen succeeded.
  security.SLDTRSAKey(key);
  security.SLDTx509(certificate);
  return isListening;
}

std::unique_ptr<Line> Encryption::Accept(sockaddr_in& peer) {
  int32_t size = sizeof peer;
  SLSocket* accepted =
      fListener->Accept(reinterpret_cast<sockaddr*>(&peer), &size, nullptr, nullptr);
  return accepted ? std::make_unique<EncryptedLine>(accepted) : nullptr;
}

}  // namespace zv::server
