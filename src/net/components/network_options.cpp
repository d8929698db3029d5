/*
 * Passes settings to a network component, one call block per setting, built on the caller's stack
 * and handed over directly. A four-letter code names the setting, a number travels in optionValue,
 * and texts or lists go by pointer in data. Most calls look up the component for TCP anew, while
 * the network timeout and the peer address go to the default component.
 */
#include "net/components/network_options.h"

#include "net/components/component_table.h"
#include "net/components/network_call.h"

namespace zv {
namespace {

int16_t TcpComponent() { return FindNetworkComponent(kZvNetTcpKind); }

NetworkCallBlock OptionCall(OSType code, intptr_t value) {
  NetworkCallBlock call{};
  call.selector = kZvNetSetOption;
  call.optionCode = code;
  call.optionValue = value;
  return call;
}

int16_t Call(NetworkCallBlock& call, int16_t component) {
  // Without this test a missing component would look like success, because CallNetworkComponent
  // answers 0 when it finds nobody to call.
  if (component == 0) return kZvNetFailed;
  CallNetworkComponent(call, component);
  return static_cast<int16_t>(call.result);
}

int16_t Set(OSType code, intptr_t value, int16_t component = TcpComponent()) {
  NetworkCallBlock call = OptionCall(code, value);
  // Filled in beforehand: a component that leaves the result alone thereby answers -444 instead of
  // a 0 that would pass for success.
  call.result = kNetworkOptionIgnored;
  return Call(call, component);
}

int16_t SetName(OSType code, PView name) {
  // The component gets a pointer into this copy, which is valid only until the call returns.
  PStr<255> text = name;
  NetworkCallBlock call = OptionCall(code, 0);
  call.data = text.bytes;
  return Call(call, TcpComponent());
}

}  // namespace

int16_t SetWebPort(int32_t port) { return Set("altp"_4, port != 0 ? port : 80); }

int16_t SetSSLPort(int32_t port) { return Set("sslp"_4, port != 0 ? port : 443); }

int16_t SetKeepAliveTimeout(intptr_t stream, int32_t seconds) {
  NetworkCallBlock call = OptionCall("altT"_4, seconds != 0 ? seconds : 5);
  call.result = kNetworkOptionIgnored;
  call.session = stream;
  return Call(call, TcpComponent());
}

int16_t SetListenAddress(uint32_t address) { return Set("alta"_4, address); }

int16_t SetServerPort(int32_t port) { return Set("port"_4, port); }

int16_t SetNetworkTimeout(int32_t seconds) {
  return Set("time"_4, seconds, DefaultNetworkComponent());
}

int16_t SetAutoReconnect(bool on) { return Set("reco"_4, on); }

int16_t SetNoDelay(intptr_t session, bool on) {
  NetworkCallBlock call = OptionCall("ndel"_4, on);
  call.session = session;
  return Call(call, TcpComponent());
}

int16_t GetNoDelay(intptr_t session, bool& on) {
  NetworkCallBlock call = OptionCall("ndel"_4, 0);
  call.selector = kZvNetGetOption;
  call.session = session;
  const int16_t result = Call(call, TcpComponent());
  // Written after a failure too. The value started as 0, so without a component `on` comes out
  // false.
  on = call.optionValue != 0;
  return result;
}

int16_t GetPeerAddress(intptr_t session, uint32_t& address) {
  NetworkCallBlock call = OptionCall("ipcl"_4, 0);
  call.selector = kZvNetGetOption;
  call.session = session;
  const int16_t result = Call(call, DefaultNetworkComponent());
  address = static_cast<uint32_t>(call.optionValue);
  return result;
}

int16_t SetAcceptFilter(const char* const* patterns, int32_t count) {
  NetworkCallBlock call = OptionCall("IPTa"_4, 0);
  call.data = const_cast<char**>(patterns);
  // Counts patterns, not bytes.
  call.length = count;
  return Call(call, TcpComponent());
}

int16_t SetPublishedServiceName(PView name) { return SetName("tpub"_4, name); }

int16_t SetSearchedServiceName(PView name) { return SetName("tsel"_4, name); }

int16_t SetBroadcastLookup(bool on) { return Set("brst"_4, on); }

int32_t GetInterfaceAddresses(std::span<uint32_t> addresses) {
  NetworkCallBlock call{};
  call.selector = kZvNetInterfaces;
  call.data = addresses.data();
  call.length = static_cast<int32_t>(addresses.size());
  // The count comes back in marker, while length told the component how many addresses fit: 4 for
  // a span of four, not 16. Every failure, a missing component included, reads as no addresses.
  return Call(call, TcpComponent()) == 0 ? call.marker : 0;
}

}  // namespace zv
