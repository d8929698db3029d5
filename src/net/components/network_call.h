// How all calls reach a network component, and how the program waits for those that take time.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "zvnet.h"

namespace zv {

// A number that no component has answers 0 and calls nothing.
void CallNetworkComponent(NetworkCallBlock& call, int16_t component);

class HeldNetworkCall;

// A call that may take time. It lives on the heap, because its process can end while it is pending:
// then a call for a stream closes the stream, and one for a server goes on without the process. So
// what is sent to or received from a server must stay until the call is over, see server_calls.h.
class NetworkCall {
 public:
  NetworkCall(ZvNetSelector selector, int16_t component);
  ~NetworkCall();
  NetworkCall(const NetworkCall&) = delete;
  NetworkCall& operator=(const NetworkCall&) = delete;

  NetworkCallBlock* operator->() const;
  // Makes the call and waits until it is over, while other processes run. Answers its result.
  [[nodiscard]] int32_t Run();
  // Makes the call and returns. Its session must be closed before a pending one goes.
  void Begin();
  bool IsPending() const;

 private:
  std::unique_ptr<HeldNetworkCall> fHeld;
};

// The call that an ended process left behind on a session is waited for. 0 when there was none,
// else its result.
int32_t FinishAbandonedCall(intptr_t session);

// Ends a session with a server and whoever waits for it, and doesn't wait itself.
void GiveUpNetworkSession(intptr_t session, int16_t component);

// Pending calls go on only while their component gets time: the main loop gives it some in every
// pass, and so must everybody who waits without yielding.
enum NetworkIdleResult : int16_t {
  kIdleUntold = 0,  // it was too soon, or the component doesn't say
  kIdleQuiet = 1,
  kIdleActive = 2,
};
NetworkIdleResult NetworkIdle(int16_t component);
NetworkIdleResult NetworkIdleDefault();

// Microseconds between two turns of the network; -1, as at first: no limit.
void SetNetworkIdleInterval(int32_t microseconds);
int32_t GetNetworkIdleInterval();

struct NetworkStatistics {
  struct Period {
    std::array<int32_t, kZvNetSelectors> calls;
    std::array<uint64_t, kZvNetSelectors> microseconds;
  };
  bool isOn = false;         // the calls are counted and timed
  Period current{}, last{};  // of 3 seconds
  uint32_t periodStart = 0;  // ticks; 0: not begun

  // Counted always.
  int64_t bytesSent = 0, bytesReceived = 0;
  std::array<int32_t, 60> activity{};  // turns in which something moved, by ticks modulo 60
  void CountActivity();
};
inline NetworkStatistics gNetworkStatistics;

}  // namespace zv
