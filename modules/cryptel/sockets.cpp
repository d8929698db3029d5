/*
 * Runs TLS over TCP sockets, for servers and clients, behind an interface modelled on plain socket
 * calls. A listener holds a server context, from which Accept gives each new connection its TLS
 * state; a client gets its own in Connect, from one of two shared contexts. Handshakes, reads and
 * writes pass through CanTransfer before and Finish after the OpenSSL call, which turn its outcome
 * into a result and an error for LastError. On non-blocking sockets the caller repeats a call that
 * answered -1 with a "try again" error.
 */
#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/err.h>
#include <openssl/x509_vfy.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <utility>

#include "modules/cryptel/openssl_objects.h"

namespace {

using ConnectionPtr = std::unique_ptr<SSL, FreeWith<SSL_free>>;

// The program knows errors by the numbers of its first system.
enum class SocketError : char {
  kNone = 0,
  kWouldBlock = 35,
  kInProgress = 36,
  kAlready = 37,
  kReset = 54,
  kNoRoom = 55,
  kIsConnected = 56,
  kNotConnected = 57,
  kUntrusted = 80,
};

// Errors without a number of their own, such as a refused connection, count as a reset.
SocketError ErrorOfHost(int hostErrno) {
  switch (hostErrno) {
    case EAGAIN: return SocketError::kWouldBlock;
    case EINPROGRESS: return SocketError::kInProgress;
    case EALREADY: return SocketError::kAlready;
    case ENOBUFS:
    case ENOMEM: return SocketError::kNoRoom;
    case EISCONN: return SocketError::kIsConnected;
    case ENOTCONN: return SocketError::kNotConnected;
    default: return SocketError::kReset;
  }
}

ContextPtr MakeContext(const SSL_METHOD* method) {
  ContextPtr context(SSL_CTX_new(method));
  if (!context) return nullptr;
  SSL_CTX_set_options(context.get(), SSL_OP_NO_COMPRESSION | SSL_OP_NO_RENEGOTIATION);
  // A write that didn't go through whole is continued with whatever buffer the caller has then.
  SSL_CTX_set_mode(context.get(),
                   SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
  return context;
}

// Reading the system's authorities takes long, so all clients share them.
SSL_CTX* ClientContext() {
  // Made once, at the first use, even when several threads arrive together. If making it fails it
  // stays null, and Attach then fails for the clients that ask for it.
  static const ContextPtr context = [] {
    ContextPtr made = MakeContext(TLS_client_method());
    if (made) SSL_CTX_set_default_verify_paths(made.get());
    return made;
  }();
  return context.get();
}

// Framed links never ask those, and servers expect them to speak at once.
SSL_CTX* FramedContext() {
  static const ContextPtr context = MakeContext(TLS_client_method());
  return context.get();
}

// One class for three roles: a listener has fServer, while an accepted or connecting socket has
// fConnection. It owns its descriptor and closes it at the end.
class Socket final : public SLSocket {
 public:
  explicit Socket(int descriptor) : fDescriptor(descriptor) {
    const int on = 1;
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }

  ~Socket() override {
    // Tells the peer that the stream ends here, without waiting for its answer. OpenSSL forbids
    // this after a fatal error, and before the handshake is finished there is nothing to end.
    if (fConnection && !fIsBroken && SSL_is_init_finished(fConnection.get()))
      SSL_shutdown(fConnection.get());
    ERR_clear_error();
    close(fDescriptor);
  }
  Socket(const Socket&) = delete;
  Socket& operator=(const Socket&) = delete;

  int32_t SetNonBlocking() override {
    return Result(fcntl(fDescriptor, F_SETFL, fcntl(fDescriptor, F_GETFL) | O_NONBLOCK));
  }

  int32_t Bind(const sockaddr* address, int32_t length) override {
    // Lets a restarted server take its port again while old connections on it are still timing
    // out.
    const int on = 1;
    setsockopt(fDescriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    return Result(bind(fDescriptor, address, static_cast<socklen_t>(length)));
  }

  int32_t Bind(uint16_t port, uint32_t address) override {
    const sockaddr_in place = AddressOf(port, address);
    return Bind(reinterpret_cast<const sockaddr*>(&place), sizeof place);
  }

  int32_t Listen(const SLKey* key, const SLCert* certificate, int32_t backlog) override {
    ContextPtr context = MakeContext(TLS_server_method());
    // The certificate goes in before the key, and the last check makes sure that the two belong
    // together. The context is stored after all this has succeeded, so a failure leaves an earlier
    // one in place.
    const bool isReady = context && KeyOf(key) && UseCertificate(context.get(), certificate) &&
                         SSL_CTX_use_PrivateKey(context.get(), KeyOf(key)) &&
                         SSL_CTX_check_private_key(context.get());
    ERR_clear_error();
    if (!isReady) return Fail(SocketError::kNotConnected);
    fServer = std::move(context);
    return Result(listen(fDescriptor, backlog));
  }

  SLSocket* Accept(sockaddr* peer, int32_t* peerLength, sockaddr* local,
                   int32_t* localLength) override {
    if (!fServer) {
      Fail(SocketError::kNotConnected);
      return nullptr;
    }
    socklen_t length = peer ? static_cast<socklen_t>(*peerLength) : 0;
    const int accepted =
        accept4(fDescriptor, peer, peer ? &length : nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (Result(accepted) != 0) return nullptr;
    if (peer) *peerLength = static_cast<int32_t>(length);
    if (local) {
      length = static_cast<socklen_t>(*localLength);
      getsockname(accepted, local, &length);
      *localLength = static_cast<int32_t>(length);
    }
    // From here on the object owns the descriptor, so the early return below closes it.
    auto socket = std::make_unique<Socket>(accepted);
    if (!socket->Attach(fServer.get())) {
      Fail(SocketError::kNoRoom);
      return nullptr;
    }
    // Just sets the role. The handshake itself runs within the first Connect, Receive or Send on
    // the new socket, so a slow visitor doesn't hold up the listener.
    SSL_set_accept_state(socket->fConnection.get());
    return socket.release();
  }

  int32_t Connect(uint16_t port, uint32_t address) override {
    // Meant to be called until it answers 0. On a non-blocking socket the first call usually gives
    // 36 while TCP connects, and later ones 37 until that is done. Then the TLS state is made and
    // calls give 35 while the handshake waits for the peer. Once fConnection exists, port and
    // address are no longer looked at.
    if (!fConnection) {
      // Both 0 means that the descriptor is connected already, and just the handshake is left to
      // do.
      if (port != 0 || address != 0) {
        const sockaddr_in place = AddressOf(port, address);
        const int connected =
            connect(fDescriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place);
        // A repeated connect may report that the connection stands, which is success here.
        if (connected != 0 && errno != EISCONN) return Result(connected);
      }
      if (!StartAsClient())
        return Fail(fAuthorityFile.empty() ? SocketError::kReset : SocketError::kUntrusted);
    }
    // After a finished handshake OpenSSL answers 1 at once, so further calls do no harm.
    return CanTransfer() && Finish(SSL_do_handshake(fConnection.get())) > 0 ? 0 : -1;
  }

  int32_t Receive(void* buffer, int32_t size, int32_t flags) override {
    if (!CanTransfer()) return -1;
    // Of the flags, just MSG_PEEK has an effect. 0 means that the peer has closed in an orderly
    // way.
    return Finish(flags & MSG_PEEK ? SSL_peek(fConnection.get(), buffer, size)
                                   : SSL_read(fConnection.get(), buffer, size));
  }

  int32_t Send(const void* data, int32_t length, int32_t) override {
    if (!CanTransfer()) return -1;
    // OpenSSL doesn't define a write of 0 bytes, so it is not passed on. The answer may be less
    // than `length`, and the caller then sends the rest. After a "try again" error the same bytes
    // must be offered again, since OpenSSL may have encrypted them already.
    return length > 0 ? Finish(SSL_write(fConnection.get(), data, length)) : 0;
  }

  char LastError() const override { return static_cast<char>(fError); }

  // The mode, peer name and authority file are read when Connect makes the TLS state, so they must
  // be set before that.
  void SetMode(int32_t mode) override { fIsFramed = mode == kSLFramedLink; }
  void SetPeerName(const char* name) override { fPeerName = name; }
  void SetAuthorityFile(const char* path) override { fAuthorityFile = path; }
  int32_t Descriptor() const override { return fDescriptor; }

 private:
  static sockaddr_in AddressOf(uint16_t port, uint32_t address) {
    sockaddr_in place = {};
    place.sin_family = AF_INET;
    // Port and address are stored unconverted, so they must come in network byte order: port 80 as
    // 0x5000 on a little-endian machine.
    place.sin_port = port;
    place.sin_addr.s_addr = address;
    return place;
  }

  int32_t Fail(SocketError error) {
    fError = error;
    return -1;
  }

  // Must directly follow the system call, before anything else can change errno. Other results
  // become 0: an accepted descriptor 7 answers 0.
  int32_t Result(int hostResult) {
    fError = hostResult < 0 ? ErrorOfHost(errno) : SocketError::kNone;
    return hostResult < 0 ? -1 : 0;
  }

  bool Attach(SSL_CTX* context) {
    fConnection.reset(context ? SSL_new(context) : nullptr);
    // The TLS state uses the descriptor without owning it; closing stays with the destructor. It
    // also holds a reference to its context, so an accepted socket can outlive its listener.
    return fConnection && SSL_set_fd(fConnection.get(), fDescriptor);
  }

  bool StartAsClient() {
    if (!Attach(fIsFramed ? FramedContext() : ClientContext()) || !SetExpectations()) {
      ERR_clear_error();
      // A half-prepared state must not stay: the next Connect would find it and go on to the
      // handshake without the expectations being set.
      fConnection.reset();
      return false;
    }
    SSL_set_connect_state(fConnection.get());
    return true;
  }

  // Whom we want to reach, and who must vouch for it.
  bool SetExpectations() {
    SSL* connection = fConnection.get();
    if (!fAuthorityFile.empty()) {
      X509_STORE* authorities = X509_STORE_new();
      const bool isRead = authorities && X509_STORE_load_file(authorities, fAuthorityFile.c_str());
      // Hands the store over to the connection, which frees it. That is why this comes before the
      // check whether the file was read.
      SSL_set0_verify_cert_store(connection, authorities);
      if (!isRead) return false;
    }
    if (fIsFramed) {
      // A framed link is checked against the authority file if there is one, and the peer's name
      // plays no part.
      SSL_set_verify(connection, fAuthorityFile.empty() ? SSL_VERIFY_NONE : SSL_VERIFY_PEER,
                     nullptr);
      return true;
    }
    SSL_set_verify(connection, SSL_VERIFY_PEER, nullptr);
    // Without a name, a certificate for any host would do, so this counts as a failure.
    if (fPeerName.empty()) return false;
    in_addr address;
    // A numeric address is compared with the addresses in the certificate. It isn't sent as a
    // server name, as that extension takes host names only.
    if (inet_pton(AF_INET, fPeerName.c_str(), &address) == 1)
      return X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(connection), fPeerName.c_str());
    return SSL_set_tlsext_host_name(connection, fPeerName.c_str()) &&
           SSL_set1_host(connection, fPeerName.c_str());
  }

  bool CanTransfer() {
    ERR_clear_error();  // what keys have left there would count as this connection's
    if (fConnection && !fIsBroken) return true;
    Fail(fConnection ? SocketError::kReset : SocketError::kNotConnected);
    return false;
  }

  // The answer of a step on the connection: above 0 as it is, 0 when the peer closed, else -1.
  int32_t Finish(int result) {
    // SSL_get_error looks at the thread's error queue, so it has to come before the queue is
    // cleared.
    const int reason = SSL_get_error(fConnection.get(), result);
    ERR_clear_error();
    fError = SocketError::kNone;
    if (result > 0 || reason == SSL_ERROR_ZERO_RETURN) return std::max(result, 0);
    if (reason == SSL_ERROR_WANT_READ) return Fail(SocketError::kWouldBlock);
    if (reason == SSL_ERROR_WANT_WRITE) return Fail(SocketError::kInProgress);
    // What remains is fatal for the connection. CanTransfer refuses further steps from now on, and
    // the destructor leaves out the shutdown.
    fIsBroken = true;
    // With an authority file, a TLS failure during the handshake is reported as 80, whatever its
    // exact cause. Without one, a rejected certificate gives 54 like other failures.
    const bool isUntrusted = reason == SSL_ERROR_SSL && !fAuthorityFile.empty() &&
                             !SSL_is_init_finished(fConnection.get());
    return Fail(isUntrusted ? SocketError::kUntrusted : SocketError::kReset);
  }

  const int fDescriptor;
  ContextPtr fServer;  // of a listener
  ConnectionPtr fConnection;
  std::string fPeerName, fAuthorityFile;
  bool fIsFramed = false;
  bool fIsBroken = false;  // no further step may follow
  SocketError fError = SocketError::kNone;
};

}  // namespace

int32_t SLInitialize(void) { return OPENSSL_init_ssl(0, nullptr) ? 0 : -1; }
// Nothing to do, as OpenSSL cleans up by itself when the program exits.
void SLRelease(void) {}

SLSocket* SLCTSSLSocket(Security*) {
  const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  return descriptor < 0 ? nullptr : new Socket(descriptor);
}
void SLDTSSLSocket(SLSocket* socket) { delete socket; }

// Takes over a descriptor opened elsewhere, which the caller must no longer close. If it is
// connected, Connect with port and address 0 starts TLS on it.
SLSocket* SLCTSSLSocketFromSock(int descriptor) {
  return descriptor < 0 ? nullptr : new Socket(descriptor);
}
