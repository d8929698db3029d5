#include <fcntl.h>
#include <netinet/in.h>
#include <unistd.h>

#include <cerrno>

#include "net/crypto/crypto_bundle.h"
#include "net/tcp/socket_handle.h"

namespace zv {
namespace {

int HostError(char error) {
  switch (error) {
    case 0:
    case -1:
    case '#': return EAGAIN;
    case '$': return EINPROGRESS;
    case '%': return EALREADY;
    case '&': return ENOTSOCK;
    case '2': return ENETDOWN;
    case '7': return ENOBUFS;
    case '8': return EISCONN;
    case '9': return ENOTCONN;
    case 'P': return EKEYREJECTED;
    default: return ECONNRESET;
  }
}

class SecureSocket final : public SocketHandle {
 public:
  SecureSocket(Security& security, SLSocket* socket, Encryption encryption,
               bool isConnected = false)
      : fSecurity(security), fSocket(socket), fEncryption(encryption), fIsConnected(isConnected) {
    socket->SetNonBlocking();
    if (encryption == Encryption::kFramedLink) socket->SetMode(kSLFramedLink);
  }
  ~SecureSocket() override { fSecurity.SLDTSSLSocket(fSocket); }

  int64_t Receive(void* buffer, size_t size) override {
    return fSocket->Receive(buffer, Limited(size), 0);
  }
  int64_t Send(const void* data, size_t length) override {
    return fSocket->Send(data, Limited(length), 0);
  }

  bool Connect(const ServerAddress& address) override {
    if (!fKnowsPeer) Expect(address);
    if (fIsConnected) return fSocket->Connect(0, 0) == 0;
    const sockaddr_in place = SocketAddress(address.ip, address.port);
    return fSocket->Connect(place.sin_port, place.sin_addr.s_addr) == 0;
  }

  bool Listen(uint32_t ip, uint16_t port) override {
    const bool isWeb = fEncryption == Encryption::kWeb;
    SLKey* key = isWeb ? fSecurity.FileKey() : fSecurity.SSLKey();
    SLCert* certificate = isWeb ? fSecurity.FileCertificate() : fSecurity.SSLCertificate();
    const bool isListening = fSocket->Bind(htons(port), htonl(ip)) == 0 &&
                             fSocket->Listen(key, certificate, kMostUnaccepted) == 0;
    fSecurity.SLDTRSAKey(key);
    fSecurity.SLDTx509(certificate);
    return isListening;
  }

  std::unique_ptr<SocketHandle> Accept(AcceptedPeer& peer) override {
    sockaddr_in other{}, own{};
    int32_t otherSize = sizeof other, ownSize = sizeof own;
    SLSocket* accepted = fSocket->Accept(reinterpret_cast<sockaddr*>(&other), &otherSize,
                                         reinterpret_cast<sockaddr*>(&own), &ownSize);
    if (!accepted) return nullptr;
    peer = {ntohl(other.sin_addr.s_addr), ntohl(own.sin_addr.s_addr), ntohs(other.sin_port)};
    return std::make_unique<SecureSocket>(fSecurity, accepted, fEncryption);
  }

  int LastError() const override { return HostError(fSocket->LastError()); }
  bool NeedsRoom() const override { return LastError() != EAGAIN; }
  int Descriptor() const override { return fSocket->Descriptor(); }
  std::unique_ptr<SocketHandle> WithoutEncryption() override {
    return PlainHandleOf(fcntl(Descriptor(), F_DUPFD_CLOEXEC, 0));
  }

 private:
  static int32_t Limited(size_t length) {
    constexpr size_t kMostBytes = 1 << 30;
    return static_cast<int32_t>(length < kMostBytes ? length : kMostBytes);
  }

  void Expect(const ServerAddress& address) {
    if (fEncryption == Encryption::kFramedLink)
      fSocket->SetAuthorityFile(SSLAuthorityFile().c_str());
    else
      fSocket->SetPeerName(address.host.c_str());
    fKnowsPeer = true;
  }

  Security& fSecurity;
  SLSocket* const fSocket;
  const Encryption fEncryption;
  const bool fIsConnected;  // it was before there was encryption
  bool fKnowsPeer = false;
};

}  // namespace

std::unique_ptr<SocketHandle> NewSecureHandle(Security& security, Encryption encryption) {
  SLSocket* socket = security.SLCTSSLSocket();
  return socket ? std::make_unique<SecureSocket>(security, socket, encryption) : nullptr;
}

std::unique_ptr<SocketHandle> SecureHandle(Security& security,
                                           std::unique_ptr<SocketHandle> plain) {
  const int descriptor = plain->Release();
  if (SLSocket* socket = security.SLCTSSLSocketFromSock(descriptor))
    return std::make_unique<SecureSocket>(security, socket, Encryption::kWeb, true);
  close(descriptor);
  return nullptr;
}

}  // namespace zv
