/*
 * Queues news of changed resources for each process and calls the listeners later. A notification
 * puts a message into the inbox of the owner of each registration for the type; delivery empties
 * the running process's inbox, oldest first. As notifying only queues, no listener runs while the
 * registrations are walked.
 */
#include "toolbox/containers/resource_listeners.h"

#include <deque>
#include <vector>

namespace zv {
namespace {

struct Registration {
  uint32_t type;
  ResourceListener listener;
  ProcessNumber owner;
};
std::vector<Registration> gRegistrations;

struct Message {
  ResourceListener listener;
  uint32_t type;
  int16_t id, change;
};

// What waits for a process. Made with its first registration; its end takes them all away.
struct Inbox {
  std::deque<Message> messages;
  ProcessNumber owner = gProcesses.Current();

  ~Inbox() {
    // A registration that another process has taken over carries that one's number, and stays.
    std::erase_if(gRegistrations, [this](const Registration& r) { return r.owner == owner; });
  }
};
PerProcess<Inbox> gInbox;

auto FindRegistration(uint32_t type, ResourceListener listener) {
  return std::find_if(gRegistrations.begin(), gRegistrations.end(), [=](const Registration& r) {
    return r.type == type && r.listener == listener;
  });
}

}  // namespace

void RegisterResourceListener(uint32_t type, ResourceListener listener) {
  // This also makes the inbox when there is none yet; without one, posted messages are dropped.
  const ProcessNumber owner = gInbox->owner;
  if (const auto known = FindRegistration(type, listener); known != gRegistrations.end()) {
    known->owner = owner;
  } else {
    gRegistrations.push_back({type, listener, owner});
  }
}

void UnregisterResourceListener(uint32_t type, ResourceListener listener) {
  const auto known = FindRegistration(type, listener);
  // Messages already queued for the listener stay in the inbox and are still delivered.
  if (known != gRegistrations.end()) gRegistrations.erase(known);
}

void NotifyResourceListeners(uint32_t type, int16_t id, int16_t change) {
  ++gResourceChanges;
  for (auto r = gRegistrations.rbegin(); r != gRegistrations.rend(); ++r)
    if (r->type == type) PostResourceMessage(r->owner, r->listener, type, id, change);
}

void PostResourceMessage(ProcessNumber process, ResourceListener listener, uint32_t type,
                         int16_t id, int16_t change) {
  if (Inbox* inbox = gInbox.Of(process)) inbox->messages.push_back({listener, type, id, change});
}

void DeliverResourceMessages() {
  const ProcessNumber process = gProcesses.Current();
  // A listener may end the process, and the inbox with it.
  for (Inbox* inbox; (inbox = gInbox.Of(process)) && !inbox->messages.empty();) {
    // Copied and taken off before the call, as the listener may end the process. What it posts to
    // its own process is delivered in this same loop.
    const Message message = inbox->messages.front();
    inbox->messages.pop_front();
    message.listener(message.type, message.id, message.change);
  }
}

}  // namespace zv
