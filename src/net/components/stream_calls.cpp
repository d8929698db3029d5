/*
 * Opens, encrypts, reads, writes and closes byte streams, and listens for new ones. Opening,
 * encrypting, closing and transferring wait in a NetworkCall while other processes run;
 * StreamReceive keeps such a call pending instead, so its owner can look in between. Listening and
 * polling call the component directly and return at once. The status of the encrypted listener is
 * kept between calls, because StartListening can return only one result.
 */
#include "net/components/stream_calls.h"

#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/crypto/crypto_bundle.h"

namespace zv {
namespace {

int32_t gSSLListenerStatus = 0;

intptr_t SecurityWord() { return reinterpret_cast<intptr_t>(GetSecurity()); }

int16_t Transfer(ZvNetSelector selector, intptr_t session, void* buffer, int32_t& length,
                 int16_t component, int32_t room) {
  NetworkCall call(selector, component);
  call->session = session;
  call->data = buffer;
  call->length = length;
  call->optionValue = room;
  const int32_t result = call.Run();
  // The length goes in as a request and comes out as what the component left there, after an error
  // too. SendToStream passes its own copy, so its callers don't see the change.
  length = call->length;
  return static_cast<int16_t>(result);
}

}  // namespace

int16_t OpenStreamConnection(intptr_t address, intptr_t& session, intptr_t& connection,
                             int16_t component, bool ssl) {
  session = connection = 0;
  // Encryption that was asked for but isn't available fails here, before anything is opened in the
  // clear.
  if (!SpeaksTcp(component) || (ssl && !GetSecurity())) return kZvNetFailed;
  NetworkCall call(kZvNetOpenStream, component);
  call->address = address;
  if (ssl) call->security = call->optionValue = SecurityWord();
  const int32_t result = call.Run();
  if (result == 0) {
    session = call->session;
    connection = call->connection;
  }
  return static_cast<int16_t>(result);
}

int16_t StartStreamSSL(intptr_t session, int16_t component, PView server) {
  if (!SpeaksTcp(component)) return kZvNetFailed;
  NetworkCall call(kZvNetEncryptStream, component);
  call->session = session;
  call->security = call->optionValue = SecurityWord();
  PStr<255> name(server);
  // The name is filled in only when there is one; the copy lives in this frame until Run is over.
  if (!server.empty()) call->name = name.bytes;
  return static_cast<int16_t>(call.Run());
}

int16_t IsStreamConnectionSSL(intptr_t session, int16_t component, bool& isSSL) {
  NetworkCallBlock call{};
  call.selector = kZvNetIsEncrypted;
  call.session = session;
  CallNetworkComponent(call, component);
  // Only the lowest byte counts: 0x100 would read as not encrypted. A failed call also gives
  // false.
  isSSL = call.result == 0 && (call.optionValue & 0xFF) != 0;
  return static_cast<int16_t>(call.result);
}

int16_t CloseStreamConnection(intptr_t session, int16_t component, StreamRest rest) {
  NetworkCall call(kZvNetCloseStream, component);
  call->session = session;
  call->optionValue = rest == StreamRest::kNothing;
  return static_cast<int16_t>(call.Run());
}

int16_t ReceiveFromStream(intptr_t session, void* buffer, int32_t& length, int16_t component,
                          int32_t room) {
  return Transfer(kZvNetReceiveStream, session, buffer, length, component, room);
}

int16_t SendToStream(intptr_t session, const void* buffer, int32_t length, int16_t component) {
  return Transfer(kZvNetSendStream, session, const_cast<void*>(buffer), length, component, 0);
}

void StreamReceive::Begin(void* buffer, int32_t room) {
  // A receive still pending from before would be destroyed by this assignment, which is allowed
  // only once its session is closed. So the previous one must be over or cancelled.
  fCall = std::make_unique<NetworkCall>(kZvNetReceiveStream, fComponent);
  NetworkCall& call = *fCall;
  call->session = fSession;
  call->data = buffer;
  // Negative means "what there is, at most so many": a room of 4096 asks with -4096.
  call->length = -room;
  call.Begin();
}

int32_t StreamReceive::Take() {
  // Moving the call out frees it on return and leaves the object ready for the next Begin. It must
  // hold a call that is over: without a Begin there is nothing to look at, and a pending one would
  // be destroyed.
  const std::unique_ptr<NetworkCall> call = std::move(fCall);
  const int32_t result = (*call)->result;
  return result == 0 ? (*call)->length : result;
}

void StreamReceive::Cancel() {
  // Closing comes before the reset, since a pending call may go only after its session is closed.
  // The closing waits, and therefore so may the destructor. When the receive is already over, the
  // stream stays open.
  if (IsPending()) CloseStreamConnection(fSession, fComponent);
  fCall.reset();
}

int16_t StartListening(PView name, int16_t component) {
  PStr<255> label = name;
  NetworkCallBlock call{};
  call.selector = kZvNetListen;
  call.label = label.bytes;
  call.security = call.optionValue = SecurityWord();
  CallNetworkComponent(call, component);
  // The encrypted port can fail while the plain one works, so its result is kept apart and
  // overwritten at each start.
  gSSLListenerStatus = call.extraResult;
  return static_cast<int16_t>(call.result);
}

int32_t SSLListenerStatus() { return gSSLListenerStatus; }

void StopListening(PView name, int16_t component) {
  if (!SpeaksTcp(component)) return;
  PStr<255> label = name;
  NetworkCallBlock call{};
  call.selector = kZvNetStopListening;
  call.label = label.bytes;
  CallNetworkComponent(call, component);
}

int16_t PollIncomingConnection(intptr_t& session, intptr_t& connection, int16_t component,
                               uint32_t& peer, uint32_t& local) {
  session = connection = 0;
  peer = local = 0;
  if (!SpeaksTcp(component)) return kZvNetFailed;
  NetworkCallBlock call{};
  call.selector = kZvNetPollStream;
  CallNetworkComponent(call, component);
  session = call.session;
  connection = call.connection;
  // Without a new connection the addresses stay 0, even when the result is 0.
  if (session != 0) {
    peer = static_cast<uint32_t>(call.address);
    // The name field holds the local IPv4 address as a number here; it isn't a pointer and must
    // not be followed.
    local = static_cast<uint32_t>(reinterpret_cast<intptr_t>(call.name));
  }
  return static_cast<int16_t>(call.result);
}

int16_t PollStreamConnections() {
  NetworkCallBlock call{};
  call.selector = kZvNetIdleStreams;
  // The security field serves as question and answer. If it still says kZvNetAsked afterwards,
  // nobody handled the call, as when there is no component for TCP, and the answer is 0.
  // kZvNetActive gives 2 and counts as activity; another value gives 1.
  call.security = kZvNetAsked;
  CallNetworkComponent(call, FindNetworkComponent(kZvNetTcpKind));
  if (call.security == kZvNetActive) {
    gNetworkStatistics.CountActivity();
    return 2;
  }
  return call.security == kZvNetAsked ? 0 : 1;
}

}  // namespace zv
