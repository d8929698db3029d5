// Settings of the component for TCP. Calls answer 0 or a ZvNetError, -1 when there is no such
// component and kNetworkOptionIgnored when it didn't look at the setting.
#pragma once

#include <cstdint>
#include <span>

#include "toolbox/core/pstring.h"

namespace zv {

constexpr int16_t kNetworkOptionIgnored = -444;

// 0 stands for the usual value in the first three.
int16_t SetWebPort(int32_t port);                               // 80
int16_t SetSSLPort(int32_t port);                               // 443
int16_t SetKeepAliveTimeout(intptr_t stream, int32_t seconds);  // 5
int16_t SetListenAddress(uint32_t address);                     // the web server's; 0: all
int16_t SetServerPort(int32_t port);
int16_t SetNetworkTimeout(int32_t seconds);  // of the default component: silent servers are dropped
int16_t SetAutoReconnect(bool on);
// Whether small pieces leave at once; session 0: on connections still to be accepted.
int16_t SetNoDelay(intptr_t session, bool on);
int16_t GetNoDelay(intptr_t session, bool& on);
// The machine at the other end, whatever name it was asked for by.
int16_t GetPeerAddress(intptr_t session, uint32_t& address);

// Who may connect: "+" or "-" and an address with "*" and "?"; the first that fits decides.
int16_t SetAcceptFilter(const char* const* patterns, int32_t count);
int16_t SetPublishedServiceName(PView name);
int16_t SetSearchedServiceName(PView name);
int16_t SetBroadcastLookup(bool on);

// This machine's IPv4 addresses; answers how many there are.
int32_t GetInterfaceAddresses(std::span<uint32_t> addresses);

}  // namespace zv
