#include "app/silent_server.h"

#include <csignal>
#include <memory>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/network_alert.h"
#include "platform/base/clock.h"
#include "platform/files/process.h"
#include "platform/ui/ui_banner.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menus.h"
#include "resources/net/link.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr uint32_t kSecond = kTicksPerSecond, kPatience = 5 * kSecond;

std::unique_ptr<Banner> gNotice;
bool gIsInterrupted = false;

void ShowNotice() {
  constexpr int kWidth = 320, kGap = 10;
  constexpr BannerLook kLook{
      .style = {.size = 12}, .padding = 12, .fill = 0xF6F6F6, .edge = 0xB0B0B0};
  if (gNotice) return;
  const VText text(GetIndexedString(kServerStillSilentText));
  gNotice = std::make_unique<Banner>(std::u16string_view(UniView(text)), kLook, kWidth);
  gNotice->ShowAt(HostScreenBounds().right - kGap - kWidth, GetMBarHeight() + kGap);
}

// Who waits for an event can answer the user himself.
bool IsUserLeftWaiting() {
  const ProcessNumber front = GetFrontProcessNumber();
  return GetProcessState(front) != kProcessWaitsForEvent && TicksWithoutAnswer(front) >= kSecond;
}

// Nobody has taken it: whatever loop is running waits for the server, too.
bool IsQuitKeyWaiting() {
  for (size_t i = 0; const HostInput* input = HostPeekInput(i); ++i) {
    const bool isKey = input->kind == HostInputKind::kKeyDown && input->text == u"q";
    if (isKey && input->modifiers & kCommandModifier) return true;
  }
  return false;
}

// A wish to quit that came too early to give the server up.
void FollowWaitingQuit() {
  for (ProcessNumber process = 1; process <= LastProcessSlot(); ++process)
    if (HasProcessMessage(kQuitMessage, process) && GiveUpSilentServer(process))
      return WithdrawProcessMessage(kQuitMessage);  // the user is asked what to do instead
}

int32_t Look() {
  constexpr int32_t kEvery = kTicksPerSecond / 4;
  IsUserLeftWaiting() ? ShowNotice() : gNotice.reset();
  GiveUpMissingPieces();
  FollowWaitingQuit();
  if (gIsInterrupted || IsSignalWaiting(SIGTERM) || IsSignalWaiting(SIGINT))
    GiveUpSilentServers(kSecond);
  else if (HostMustEnd() || IsQuitKeyWaiting())
    GiveUpSilentServers(kPatience);
  return kEvery;
}

}  // namespace

void WatchForSilentServer() { HostStartTimer(1, Look); }

void StopWaitingForServer() { gIsInterrupted = true; }

}  // namespace zv
