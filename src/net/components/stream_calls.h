// Connections that carry plain bytes: the web server's and those to other web servers. Only the
// component for TCP has them; without one, calls answer -1. Else they answer 0 or a ZvNetError, and
// wait while other processes run. A stream whose process ends in a call is closed.
#pragma once

#include <cstdint>
#include <memory>

#include "net/components/network_call.h"
#include "toolbox/core/pstring.h"

namespace zv {

[[nodiscard]] int16_t OpenStreamConnection(intptr_t address, intptr_t& session,
                                           intptr_t& connection, int16_t component, bool ssl);
// `server`: whose certificate is expected, when the way to it leads through a proxy.
[[nodiscard]] int16_t StartStreamSSL(intptr_t session, int16_t component, PView server = {});
int16_t IsStreamConnectionSSL(intptr_t session, int16_t component, bool& isSSL);
// What the other side still has to say is waited for, or it might not get what we sent last.
enum class StreamRest : bool { kMayCome, kNothing };
int16_t CloseStreamConnection(intptr_t session, int16_t component,
                              StreamRest rest = StreamRest::kMayCome);

// `length` above 0: exactly so many bytes; below 0: what there is, at most so many; 0: a line with
// its end, or what there is of it, at most `room` bytes. Comes out as the bytes received; 0: the
// other side has ended.
[[nodiscard]] int16_t ReceiveFromStream(intptr_t session, void* buffer, int32_t& length,
                                        int16_t component, int32_t room = 0);
[[nodiscard]] int16_t SendToStream(intptr_t session, const void* buffer, int32_t length,
                                   int16_t component);

// A receive that goes on while its owner does something else: he looks from time to time whether it
// is over.
class StreamReceive {
 public:
  StreamReceive(intptr_t session, int16_t component) : fSession(session), fComponent(component) {}
  ~StreamReceive() { Cancel(); }
  StreamReceive(const StreamReceive&) = delete;
  StreamReceive& operator=(const StreamReceive&) = delete;

  // What there is, at most `room` bytes. The buffer stays until it is over.
  void Begin(void* buffer, int32_t room);
  bool IsPending() const { return fCall && fCall->IsPending(); }
  // The bytes received; 0: the other side has ended; below 0: a ZvNetError.
  [[nodiscard]] int32_t Take();
  void Cancel();  // closes the stream when the receive is pending

 private:
  const intptr_t fSession;
  const int16_t fComponent;
  std::unique_ptr<NetworkCall> fCall;
};

// The web server's ports. Its encrypted one has a result of its own.
[[nodiscard]] int16_t StartListening(PView name, int16_t component);
int32_t SSLListenerStatus();  // of the latest start
void StopListening(PView name, int16_t component);

// The next new connection, 0 when there is none, with the IPv4 addresses of both ends.
[[nodiscard]] int16_t PollIncomingConnection(intptr_t& session, intptr_t& connection,
                                             int16_t component, uint32_t& peer, uint32_t& local);
// Gives the streams time: 2 when something moved, 1 when nothing did, 0 when there are none.
int16_t PollStreamConnections();

}  // namespace zv
