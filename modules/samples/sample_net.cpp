// A network component whose only server is itself: what a session sends comes back to it. Calls
// that may take time stay pending until the next idle call.

#include <algorithm>
#include <cstring>
#include <deque>
#include <string>
#include <vector>

#include "zvnet.h"

namespace {

constexpr intptr_t kKind = 40;
// The first byte is the length, in octal: \10 is 8, for the eight letters of Loopback.
constexpr uint8_t kName[] = "\6Sample", kServerName[] = "\10Loopback";
constexpr int32_t kLongestSmallMessage = 127;

// Sending and receiving use the same queue, one string for each message, so the borders between
// messages are kept.
struct Session {
  std::deque<std::string> messages;
  std::string staged;  // leaves with the next message
  bool hasStaged = false;
};

// The blocks belong to the callers and must stay where they are until their result is no longer
// kZvNetPending.
std::vector<NetworkCallBlock*> gPending;
char gAddress;  // there is only one

Session* SessionOf(const NetworkCallBlock* call) {
  return reinterpret_cast<Session*>(call->session);
}

void Connect(NetworkCallBlock* call) {
  // CloseSession deletes what is made here.
  call->session = call->connection = reinterpret_cast<intptr_t>(new Session);
  call->name = call->label = const_cast<uint8_t*>(kServerName);
  call->result = 0;
}

void Send(NetworkCallBlock* call) {
  Session& session = *SessionOf(call);
  // What was staged goes out first, as a message of its own, so the order in which the session
  // handed them over is kept.
  if (session.hasStaged) session.messages.push_back(std::move(session.staged));
  session.hasStaged = false;
  session.messages.emplace_back(static_cast<const char*>(call->data), call->length);
  call->result = 0;
}

void Receive(NetworkCallBlock* call) {
  std::deque<std::string>& messages = SessionOf(call)->messages;
  // Leaving the result untouched keeps the call pending, so Idle tries it again next time.
  if (messages.empty()) return;
  // The length must match exactly. If it doesn't, the message stays in the queue, and the caller
  // can ask for its length and try again.
  const bool fits = messages.front().size() == static_cast<size_t>(call->length);
  if (fits) {
    std::memcpy(call->data, messages.front().data(), messages.front().size());
    messages.pop_front();
  }
  call->result = fits ? 0 : kZvNetWrongLength;
}

// The result is written last: whoever waits for it goes on at once.
void Step(NetworkCallBlock* call) {
  switch (call->selector) {
    case kZvNetConnect: return Connect(call);
    case kZvNetSend: return Send(call);
    case kZvNetReceive: return Receive(call);
  }
}

void Idle(NetworkCallBlock* call) {
  const size_t before = gPending.size();
  // Each pending call gets one step and leaves the list if that gave it a result. A send that runs
  // before a receive of the same session can satisfy it in the same round.
  std::erase_if(gPending, [](NetworkCallBlock* pending) {
    Step(pending);
    return pending->result != kZvNetPending;
  });
  call->security = gPending.size() < before ? kZvNetActive : kZvNetNoActivity;
  call->result = 0;
}

void CloseSession(NetworkCallBlock* call) {
  // The calls of this session must be out of the list before it is deleted, since Step would reach
  // into it through them. Their callers learn of the loss from the result.
  for (NetworkCallBlock* pending : gPending)
    if (pending->session == call->session) pending->result = kZvNetConnectionLost;
  std::erase_if(gPending, [](const NetworkCallBlock* p) { return p->result != kZvNetPending; });
  delete SessionOf(call);
  call->result = 0;
}

void Stage(NetworkCallBlock* call) {
  Session& session = *SessionOf(call);
  call->result = session.hasStaged ? kZvNetSendPending : 0;
  // Checked second, so a message that is too long gets this result even while another is staged.
  // 127 bytes pass, 128 don't.
  if (call->length > kLongestSmallMessage) call->result = kZvNetWrongLength;
  if (call->result != 0) return;
  session.staged.assign(static_cast<const char*>(call->data), call->length);
  session.hasStaged = true;
}

}  // namespace

ZV_EXPORT void ZvFragmentMain(NetworkCallBlock* call);
void ZvFragmentMain(NetworkCallBlock* call) {
  switch (call->selector) {
    case kZvNetRegister:
      gPending.clear();
      call->label = const_cast<uint8_t*>(kName);
      call->optionValue = kKind;
      call->result = 0;
      break;
    case kZvNetIdle: Idle(call); break;
    case kZvNetClose:
      gPending.clear();
      call->result = 0;
      break;
    case kZvNetResolve:
      if (call->optionCode != kZvNetFreeAddress)
        call->address = reinterpret_cast<intptr_t>(&gAddress);
      call->result = 0;
      break;
    case kZvNetConnect:
    case kZvNetSend:
    case kZvNetReceive:
      // Nothing is done yet: the block waits in the list, and Idle gives it its first step.
      call->result = kZvNetPending;
      gPending.push_back(call);
      break;
    case kZvNetCloseSession: CloseSession(call); break;
    case kZvNetNextLength: {
      const std::deque<std::string>& messages = SessionOf(call)->messages;
      // Here the result is no status but a number of bytes, and 0 if no message waits.
      call->result = messages.empty() ? 0 : static_cast<int32_t>(messages.front().size());
      break;
    }
    case kZvNetBufferSmall: Stage(call); break;
    default: call->result = kZvNetFailed;
  }
}
