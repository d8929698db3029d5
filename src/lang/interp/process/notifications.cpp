/*
 * Posts notices with the Notification Manager and keeps the pending ones in a list, where each is
 * known by a number made from its address. A notice leaves by RemoveNotification, whether a caller
 * asks for it or the manager calls back after the user has seen it.
 */
#include "lang/interp/process/notifications.h"

#include <algorithm>

#include "platform/base/memory.h"
#include "platform/ui/ui_dialogs.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kAlertSound = -1;

// `request` must stay the first member, because RemoveWhenSeen casts the manager's pointer to it
// back to the whole record.
struct Notification {
  NMRec request;
  PStr<255> text;
};

std::vector<Notification*> gNotifications;

int32_t NumberOf(const Notification* notification) { return AddrToRef(notification); }

void RemoveWhenSeen(NMRec* request) {
  RemoveNotification(NumberOf(reinterpret_cast<Notification*>(request)));
}

}  // namespace

int32_t PostNotification(PView text, bool withSound) {
  auto* notification = LowMake<Notification>();
  if (!notification) return 0;
  notification->text = text;
  notification->request.nmStr = notification->text;
  notification->request.nmSound = withSound ? kAlertSound : int16_t{0};
  notification->request.nmResp = RemoveWhenSeen;
  // A refused request is freed here and never enters the list.
  if (NMInstall(&notification->request) != 0) {
    LowDelete(notification);
    return 0;
  }
  gNotifications.push_back(notification);
  return NumberOf(notification);
}

// The number is only compared with listed records, so one that is gone gives false. The manager
// must let go of the request before its memory is freed.
bool RemoveNotification(int32_t number) {
  const auto found = std::ranges::find(gNotifications, number, NumberOf);
  if (found == gNotifications.end()) return false;
  Notification* notification = *found;
  gNotifications.erase(found);
  NMRemove(&notification->request);
  LowDelete(notification);
  return true;
}

void PostListenerErrorNotification(int16_t error, bool isSecure) {
  constexpr int16_t kPortIsTaken = -3212;
  if (error == 0) return;
  const bool isTaken = error == kPortIsTaken;
  PostNotification(
      GetIndexedString(isSecure ? (isTaken ? kSecurePortTakenText : kSecurePortForbiddenText)
                                : (isTaken ? kWebPortTakenText : kWebPortForbiddenText)),
      false);
}

}  // namespace zv
