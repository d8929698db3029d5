/*
 * Runs calls to network components, which may finish at once or stay pending, and keeps a pending
 * call's block alive until the component is done with it. Run makes the call and waits in
 * WaitForNetworkCall, yielding to other processes and giving the component idle turns. A call that
 * is given up, or whose process ends, moves to the Abandoned list. NetworkIdle goes through that
 * list before the component's turn and closes sessions and streams that were opened too late for
 * anyone to use.
 */
#include "net/components/network_call.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "net/components/component_table.h"
#include "net/components/network_host.h"
#include "net/components/network_turns.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"
#include "resources/net/tcp.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// Three seconds, at 60 ticks per second.
constexpr int32_t kPeriodTicks = 180;

// Negative: NetworkIdle does its work whenever it is called. From 0 on it is the least number of
// microseconds between two turns.
int64_t gIdleInterval = -1;
uint64_t gLastIdle = 0;

uint64_t Now() {
  uint64_t time;
  Microseconds(&time);
  return time;
}

void CountCall(int32_t selector, uint64_t microseconds) {
  NetworkStatistics& statistics = gNetworkStatistics;
  const uint32_t now = TickCount();
  if (statistics.periodStart == 0) statistics.periodStart = now;
  ++statistics.current.calls[static_cast<size_t>(selector)];
  statistics.current.microseconds[static_cast<size_t>(selector)] += microseconds;
  // The difference is taken as a signed number, so it stays right when the tick counter wraps:
  // from 0xFFFFFFF0 to 0x10 it is 32. The call that ends a period is still counted in it.
  if (std::abs(static_cast<int32_t>(now - statistics.periodStart)) <= kPeriodTicks) return;
  statistics.periodStart = now;
  statistics.last = statistics.current;
  statistics.current = {};
}

// What ends the session or stream that a call opens or uses.
ZvNetSelector CloserOf(int32_t selector) {
  const bool isOfServer =
      selector == kZvNetConnect || selector == kZvNetSend || selector == kZvNetReceive;
  return isOfServer ? kZvNetCloseSession : kZvNetCloseStream;
}

bool OpensSession(int32_t selector) {
  return selector == kZvNetConnect || selector == kZvNetOpenStream;
}

bool UsesStream(int32_t selector) {
  return selector == kZvNetOpenStream || selector == kZvNetReceiveStream ||
         selector == kZvNetSendStream;
}

}  // namespace

// Belongs to the frame that waits for it, and after the end of its process to `Abandoned`.
class HeldNetworkCall final : public ProcessClaim {
 public:
  HeldNetworkCall(ZvNetSelector selector, int16_t component) : fComponent(component) {
    block.selector = selector;
  }

  void Call() { CallNetworkComponent(block, fComponent); }
  // A positive result means that the component is still at work. It writes the final one, 0 or
  // negative, into the block later, so the block must stay where it is.
  bool IsPending() const { return block.result > 0; }
  bool WaitForNetworkCall();  // false: the process must stop, and the connection isn't there yet
  // What the call uses, or has opened for nobody.
  void CloseSession() const;
  void ReleaseAllOf(ProcessNumber process) override;

  NetworkCallBlock block{};

 private:
  const int16_t fComponent;
};

namespace {

using HeldCalls = std::vector<std::unique_ptr<HeldNetworkCall>>;

HeldCalls& Abandoned() {
  static auto* calls = new HeldCalls;
  return *calls;
}

bool IsTransferOf(const NetworkCallBlock& call, intptr_t session) {
  return call.session == session && (call.selector == kZvNetSend || call.selector == kZvNetReceive);
}

void BeginToClose(ZvNetSelector closer, intptr_t session, int16_t component) {
  auto closing = std::make_unique<HeldNetworkCall>(closer, component);
  closing->block.session = session;
  closing->Call();
  // Closing may take time as well, and nobody waits for it, so the list keeps the block until it
  // is done.
  if (closing->IsPending()) Abandoned().push_back(std::move(closing));
}

void FinishAbandonedCalls() {
  if (Abandoned().empty()) return;
  // The list is emptied before the loop, because pending calls are put back and CloseSession may
  // add new ones; both would disturb a loop over the list itself.
  for (std::unique_ptr<HeldNetworkCall>& call : std::exchange(Abandoned(), {})) {
    const NetworkCallBlock& block = call->block;
    if (call->IsPending())
      Abandoned().push_back(std::move(call));
    else if (OpensSession(block.selector) && block.result == 0 && block.session != 0)
      call->CloseSession();
  }
}

}  // namespace

bool HeldNetworkCall::WaitForNetworkCall() {
  const ProcessNumber process = gProcesses.Current();
  // Others get time from nobody but us.
  const bool isDrivenByMainLoop =
      fComponent == DefaultNetworkComponent() || fComponent == kGuestStreams;
  if (process != 0) NoteHeldBy(process);
  // With an interval set, the component is offered a turn before the first wait.
  if (gIdleInterval >= 0) NetworkIdle(fComponent);
  bool hasMoved = false;
  // Who is at the other end of a stream may be silent for minutes.
  const auto isGivenUp = [this] {
    // Sends and receives of a server session are waited for even when the process must stop.
    return (block.selector == kZvNetConnect || UsesStream(block.selector)) && gProcesses.MustStop();
  };
  while (IsPending() && !isGivenUp()) {
    if (isDrivenByMainLoop) gProcesses.SetIOWaitWord(&block.result);
    const bool yields = process != 0 && gProcesses.MaySwitch();
    if (yields)
      gProcesses.Yield();
    else if (!hasMoved)
      HostRelax();
    // The main loop serves its components while this process yields. Others need a turn from here
    // even after a yield.
    if (!yields || !isDrivenByMainLoop) hasMoved = NetworkIdle(fComponent) == kIdleActive;
  }
  if (IsPending() && UsesStream(block.selector)) CloseSession();  // which ends the call
  if (isDrivenByMainLoop) gProcesses.SetIOWaitWord(nullptr);
  if (process != 0) NoteFreedBy(process);
  return !IsPending();
}

void HeldNetworkCall::CloseSession() const {
  BeginToClose(CloserOf(block.selector), block.session, fComponent);
}

void HeldNetworkCall::ReleaseAllOf(ProcessNumber) {
  // The list becomes the owner of this very object. That holds only because the frame of the ended
  // process no longer releases it.
  Abandoned().emplace_back(this);
  // The buffer of a stream's call lies in a frame of the process.
  if (UsesStream(block.selector)) CloseSession();
}

NetworkCall::NetworkCall(ZvNetSelector selector, int16_t component)
    : fHeld(std::make_unique<HeldNetworkCall>(selector, component)) {}

NetworkCall::~NetworkCall() = default;

NetworkCallBlock* NetworkCall::operator->() const { return &fHeld->block; }

int32_t NetworkCall::Run() {
  fHeld->Call();
  if (!fHeld->IsPending() || fHeld->WaitForNetworkCall()) return fHeld->block.result;
  // The component may still write into the call.
  Abandoned().push_back(std::move(fHeld));
  // A fresh block takes the place of the one given away, so the caller can still read the result
  // through the arrow operator.
  fHeld = std::make_unique<HeldNetworkCall>(kZvNetConnect, DefaultNetworkComponent());
  return fHeld->block.result = kZvNetConnectionLost;
}

void NetworkCall::Begin() { fHeld->Call(); }

bool NetworkCall::IsPending() const { return fHeld->IsPending(); }

int32_t FinishAbandonedCall(intptr_t session) {
  const auto call = std::find_if(Abandoned().begin(), Abandoned().end(), [=](const auto& held) {
    return IsTransferOf(held->block, session);
  });
  if (call == Abandoned().end()) return 0;
  const std::unique_ptr<HeldNetworkCall> held = std::move(*call);
  // It leaves the list before the wait, since the idle turns during the wait go through the list
  // and could destroy the finished call before its result is read.
  Abandoned().erase(call);
  held->WaitForNetworkCall();
  return held->block.result;
}

void GiveUpNetworkSession(intptr_t session, int16_t component) {
  BeginToClose(kZvNetCloseSession, session, component);
}

void CallNetworkComponent(NetworkCallBlock& call, int16_t component) {
  const NetworkComponentRecord* record = GetNetworkComponent(component);
  if (!record) {
    // Not pending, so nobody waits for a component that doesn't exist.
    call.result = 0;
    return;
  }
  call.componentData = record->data;
  if (!gNetworkStatistics.isOn) {
    record->entry(&call);
    return;
  }
  // Noted beforehand, so that the statistics don't depend on what the component leaves in the
  // block. The range check below protects the arrays that it indexes.
  const int32_t selector = call.selector;
  const uint64_t start = Now();
  record->entry(&call);
  if (selector >= 0 && selector < kZvNetSelectors) CountCall(selector, Now() - start);
}

NetworkIdleResult NetworkIdle(int16_t component) {
  NoteNetworkTurn();
  if (gIdleInterval >= 0) {
    const uint64_t now = Now();
    // With an interval of 1000, a call 400 microseconds after the last turn does nothing, not even
    // for the abandoned calls.
    if (now - gLastIdle < static_cast<uint64_t>(gIdleInterval)) return kIdleUntold;
    gLastIdle = now;
  }
  FinishAbandonedCalls();

  NetworkCallBlock call{};
  call.selector = kZvNetIdle;
  // The question stands in the field for the answer. A component that leaves it unchanged has told
  // nothing, which is kept apart from being quiet.
  call.security = kZvNetAsked;
  CallNetworkComponent(call, component);
  if (call.length == kZvNetDidReconnect)
    gNetworkHost.PostNotification(GetIndexedString(kReconnectedText));
  if (call.security != kZvNetActive) return call.security == kZvNetAsked ? kIdleUntold : kIdleQuiet;
  gNetworkStatistics.CountActivity();
  return kIdleActive;
}

NetworkIdleResult NetworkIdleDefault() {
  return DefaultNetworkComponent() == 0 ? kIdleQuiet : NetworkIdle(DefaultNetworkComponent());
}

// The counters are used in a ring, one for each tick, and begin again at the front after the last.
void NetworkStatistics::CountActivity() { ++activity[TickCount() % activity.size()]; }

void SetNetworkIdleInterval(int32_t microseconds) { gIdleInterval = microseconds; }

int32_t GetNetworkIdleInterval() { return static_cast<int32_t>(gIdleInterval); }

}  // namespace zv
