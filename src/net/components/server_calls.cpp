/*
 * Carries out the program's side of a server session: a name is resolved to an address, the
 * address is connected to a session, messages go through the session, and session and address are
 * given back separately. Steps that may take time use a NetworkCall and wait while other processes
 * run; the browser calls, the freeing of an address and the small counted send use a block on the
 * stack and return at once. Transfers share the byte counters in gNetworkStatistics, and
 * connecting may switch on gEncryption.client, which stays on for later connections.
 */
#include "net/components/server_calls.h"

#include <utility>

#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/components/network_host.h"
#include "net/crypto/crypto_bundle.h"

namespace zv {
namespace {

constexpr char kEncryptedMark = '^';

int16_t Transfer(ZvNetSelector selector, intptr_t session, void* buffer, int32_t length,
                 int16_t component, int64_t& counter, bool moreFollows = false) {
  NetworkCall call(selector, component);
  call->session = session;
  call->data = buffer;
  call->length = length;
  call->optionValue = moreFollows;
  // A receive carries its time limit in the security field. It is asked for anew each time, since
  // it depends on the running process.
  if (selector == kZvNetReceive) call->security = gNetworkHost.ReceiveTimeout();
  const int32_t result = call.Run();
  // Messages go whole or not at all, so a success counts the full length and a failure counts
  // nothing. The report may yield, so other processes can run before this returns.
  if (result != 0)
    gNetworkHost.ReportRequestError(result);
  else
    counter += length;
  return static_cast<int16_t>(result);
}

// The browser's handle travels in the address field, in both directions.
NetworkCallBlock BrowserCall(ZvNetSelector selector, intptr_t browser) {
  NetworkCallBlock call{};
  call.selector = selector;
  call.address = browser;
  return call;
}

// After a failure the list is null, the count 0 and the name empty, so a caller can't go on with
// an earlier answer. The list isn't copied: it points to memory of the component.
int16_t Collect(ZvNetSelector selector, int16_t component, intptr_t browser, const uint8_t*& list,
                int32_t& count, PStr<255>* name) {
  NetworkCallBlock call = BrowserCall(selector, browser);
  CallNetworkComponent(call, component);
  const bool isDone = call.result == 0;
  list = isDone ? static_cast<const uint8_t*>(call.data) : nullptr;
  count = isDone ? call.length : 0;
  if (name) *name = isDone && call.name ? PView(call.name) : PView();
  return static_cast<int16_t>(call.result);
}

}  // namespace

int16_t ResolveServerAddress(PView name, intptr_t& address, int16_t component) {
  address = 0;
  // "^db" is resolved as "db". A lone "^" leaves nothing and is answered without a call.
  if (name.starts_with(kEncryptedMark)) name.remove_prefix(1);
  if (name.empty()) return kZvNetNoSuchAddress;
  PStr<255> text = name;
  NetworkCall call(kZvNetResolve, component);
  call->name = text.bytes;
  const int32_t result = call.Run();
  if (result == 0) address = call->address;
  // A component may report success and yet give no address; that becomes an error here, so 0 as
  // result means that the address can be used.
  return static_cast<int16_t>(result == 0 && address == 0 ? kZvNetNoSuchAddress : result);
}

int16_t FreeServerAddress(intptr_t address, int16_t component) {
  NetworkCallBlock call{};
  call.selector = kZvNetResolve;
  call.address = address;
  // Freeing shares its selector with resolving, and only this code tells the two apart.
  call.optionCode = kZvNetFreeAddress;
  CallNetworkComponent(call, component);
  return static_cast<int16_t>(call.result);
}

int16_t ConnectToServerAddress(intptr_t address, intptr_t& session, intptr_t& connection,
                               int16_t component, bool reconnect) {
  session = connection = 0;
  // The mark in the server's name demands encryption from the start. The flag has to be set before
  // the call is made.
  if (SpeaksTcp(component) && gNetworkHost.NameOfServer().starts_with(kEncryptedMark)) {
    if (!GetSecurity()) return kZvNetConnectionLost;  // never in the clear instead
    gEncryption.client = true;
  }
  NetworkCall call(kZvNetConnect, component);
  call->address = address;
  call->length = reconnect ? kZvNetReconnect : 0;
  // Handed over in both fields, whether or not the name asked for encryption, so that the
  // component has it at hand.
  call->security = call->optionValue = reinterpret_cast<intptr_t>(GetSecurity());
  const int32_t result = call.Run();
  // A server may insist on encryption though its name has no mark. Then the flag goes from false
  // to true and the connection is tried again. If that is refused too, exchange finds the flag
  // already true and the error is returned, so this doesn't go round forever.
  if (result == kZvNetMustEncrypt && GetSecurity() && !std::exchange(gEncryption.client, true))
    return ConnectToServerAddress(address, session, connection, component, reconnect);
  // A reconnect leaves both outputs at 0 even when it succeeds: the caller keeps the session it
  // already has.
  if (result != 0 || reconnect) return static_cast<int16_t>(result);
  session = call->session;
  connection = call->connection;
  return session != 0 || reconnect ? 0 : static_cast<int16_t>(kZvNetNoSession);
}

int16_t CloseNetworkSession(intptr_t session, int16_t component) {
  NetworkCall call(kZvNetCloseSession, component);
  call->session = session;
  return static_cast<int16_t>(call.Run());
}

int16_t ReceiveFromServer(intptr_t session, void* buffer, int32_t length, int16_t component) {
  return Transfer(kZvNetReceive, session, buffer, length, component,
                  gNetworkStatistics.bytesReceived);
}

int16_t SendToServer(intptr_t session, const void* buffer, int32_t length, int16_t component,
                     bool moreFollows) {
  return Transfer(kZvNetSend, session, const_cast<void*>(buffer), length, component,
                  gNetworkStatistics.bytesSent, moreFollows);
}

int16_t SendToServerCounted(intptr_t session, const void* buffer, int32_t length,
                            int16_t component) {
  const NetworkComponentRecord* record = GetNetworkComponent(component);
  // An unknown component answers 0, as with CallNetworkComponent, though nothing was sent or
  // counted.
  if (!record) return 0;
  NetworkCallBlock call{};
  call.selector = kZvNetBufferSmall;
  // The entry is called directly here, so the component's own data must be put into the block by
  // hand.
  call.componentData = record->data;
  call.session = session;
  call.data = const_cast<void*>(buffer);
  call.length = length;
  record->entry(&call);
  if (call.result != 0)
    gNetworkHost.ReportRequestError(call.result);
  else
    gNetworkStatistics.bytesSent += length;
  return static_cast<int16_t>(call.result);
}

int16_t OpenServerBrowser(int16_t component, intptr_t& browser) {
  NetworkCallBlock call = BrowserCall(kZvNetOpenBrowser, 0);
  CallNetworkComponent(call, component);
  // 0 after an error, so a browser that failed to open can't be mistaken for a real one.
  browser = call.result == 0 ? call.address : 0;
  return static_cast<int16_t>(call.result);
}

int16_t CloseServerBrowser(int16_t component, intptr_t browser) {
  NetworkCallBlock call = BrowserCall(kZvNetCloseBrowser, browser);
  CallNetworkComponent(call, component);
  return static_cast<int16_t>(call.result);
}

int16_t SendServerQuery(int16_t component, intptr_t browser, PView text, int32_t value) {
  PStr<255> name = text;
  NetworkCallBlock call = BrowserCall(kZvNetQueryServers, browser);
  call.name = name.bytes;
  call.optionValue = value;
  CallNetworkComponent(call, component);
  return static_cast<int16_t>(call.result);
}

int16_t CollectServerAnswers(int16_t component, intptr_t browser, const uint8_t*& list,
                             int32_t& count) {
  return Collect(kZvNetCollectServers, component, browser, list, count, nullptr);
}

int16_t CollectNamedServerAnswers(int16_t component, intptr_t browser, const uint8_t*& list,
                                  int32_t& count, PStr<255>* name) {
  return Collect(kZvNetCollectNamed, component, browser, list, count, name);
}

void StopServerPublication(PView name, int16_t component) {
  // Only components that speak TCP are asked; for others this does nothing. The result is dropped,
  // so callers don't learn of a failure.
  if (!SpeaksTcp(component)) return;
  PStr<255> label = name;
  NetworkCallBlock call{};
  call.selector = kZvNetStopPublishing;
  call.label = label.bytes;
  CallNetworkComponent(call, component);
}

}  // namespace zv
