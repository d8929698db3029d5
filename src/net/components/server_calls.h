// Finding servers, and sessions with them. Calls with a component answer 0 or a ZvNetError; those
// that take time wait, while other processes run.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// Addresses belong to their component until they are freed. A "^" before the name is ignored here.
[[nodiscard]] int16_t ResolveServerAddress(PView name, intptr_t& address, int16_t component);
int16_t FreeServerAddress(intptr_t address, int16_t component);

// `session` is 0 after an error. `reconnect`: brings back a connection that broke, with its
// sessions.
[[nodiscard]] int16_t ConnectToServerAddress(intptr_t address, intptr_t& session,
                                             intptr_t& connection, int16_t component,
                                             bool reconnect = false);
int16_t CloseNetworkSession(intptr_t session, int16_t component);

// Whole messages: a receive takes the next one, which must have exactly this length. Errors have
// been reported to the user when these return, but for kZvNetReconnected.
//
// The buffers must outlive a process that ends here: they belong to whoever keeps the session, not
// to a frame. FinishAbandonedCall tells when they are free again; closing the session does it too.
[[nodiscard]] int16_t ReceiveFromServer(intptr_t session, void* buffer, int32_t length,
                                        int16_t component);
// `moreFollows`: another send comes next, and a short message may leave together with that.
[[nodiscard]] int16_t SendToServer(intptr_t session, const void* buffer, int32_t length,
                                   int16_t component, bool moreFollows = false);
// Less than 128 bytes, which leave together with the next message. Never waits, and keeps a copy.
[[nodiscard]] int16_t SendToServerCounted(intptr_t session, const void* buffer, int32_t length,
                                          int16_t component);

// Servers that answer on the local network. A browser is asked again and again.
int16_t OpenServerBrowser(int16_t component, intptr_t& browser);
int16_t CloseServerBrowser(int16_t component, intptr_t browser);
int16_t SendServerQuery(int16_t component, intptr_t browser, PView text, int32_t value);
// The list belongs to the browser until it is asked again: for each server the names of database
// and machine and its address, three length-prefixed strings one after the other.
int16_t CollectServerAnswers(int16_t component, intptr_t browser, const uint8_t*& list,
                             int32_t& count);
int16_t CollectNamedServerAnswers(int16_t component, intptr_t browser, const uint8_t*& list,
                                  int32_t& count, PStr<255>* name);

void StopServerPublication(PView name, int16_t component);

}  // namespace zv
