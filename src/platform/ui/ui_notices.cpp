// Notices: banners at the top right of the screen, the newest at the bottom.
#include <algorithm>
#include <cstdio>
#include <memory>

#include "platform/base/text_encodings.h"
#include "platform/files/text_utils.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_banner.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_menus.h"

namespace zv {
namespace {

constexpr int kWidth = 320, kGap = 10;
constexpr int32_t kSeen = 300;  // ticks until it counts as read
const BannerLook kLook{.style = {.size = 12}, .padding = 12, .fill = 0xF6F6F6, .edge = 0xB0B0B0};

// The record belongs to the caller and serves as the key. `timer` is 0 once the notice has been
// responded to.
struct Notice {
  NMRec* record;
  std::unique_ptr<Banner> banner;
  int32_t timer;
};
// Oldest first; Place stacks them downwards in this order.
std::vector<Notice> gNotices;

auto Find(const NMRec* record) {
  return std::ranges::find(gNotices, record, [](const Notice& notice) { return notice.record; });
}

void Place() {
  int top = GetMBarHeight() + kGap;
  for (const Notice& notice : gNotices) {
    notice.banner->ShowAt(HostScreenBounds().right - kGap - kWidth, top);
    top += notice.banner->Height() + kGap;
  }
}

// The response often removes the notice.
void Respond(NMRec* record) {
  const auto found = Find(record);
  // A timer of 0 means that the response has run, so a press after the timeout doesn't call it
  // again.
  if (found == gNotices.end() || !found->timer) return;
  // Cleared before the call: the response may remove the notice, and `found` would then point at
  // nothing.
  HostStopTimer(std::exchange(found->timer, 0));
  if (record->nmResp) record->nmResp(record);
}

void Print(const std::u16string& text) {
  std::string utf8;
  TextFromUnicode(text, kTextEncodingUTF8, utf8);
  fprintf(stderr, "%s\n", utf8.c_str());
}

}  // namespace

bool UiPressNotice(Point at) {
  for (const Notice& notice : gNotices) {
    const Rect bounds = notice.banner->Bounds();
    if (!PtInRect(at, &bounds)) continue;
    // Copied out, because the response may erase the notice that the loop refers to. For the same
    // reason the record is looked up again before it is removed, and the loop isn't continued.
    NMRec* record = notice.record;
    Respond(record);
    if (Find(record) != gNotices.end()) NMRemove(record);
    return true;
  }
  return false;
}

OSErr NMInstall(NMRec* record) {
  if (!record || Find(record) != gNotices.end()) return kUiParamErr;
  const std::u16string text = UnicodeOf(record->nmStr);
  if (!text.empty()) Print(text);
  if (record->nmSound) SysBeep(1);
  // When the time is up the response runs, but the banner stays until NMRemove or a press.
  const int32_t timer = HostStartTimer(kSeen, [record] {
    Respond(record);
    return 0;
  });
  gNotices.push_back({record, std::make_unique<Banner>(text, kLook, kWidth), timer});
  Place();
  return 0;
}

OSErr NMRemove(NMRec* record) {
  const auto found = Find(record);
  if (found == gNotices.end()) return kUiParamErr;
  HostStopTimer(found->timer);
  // Destroys the banner; Place then closes the gap.
  gNotices.erase(found);
  Place();
  return 0;
}

}  // namespace zv
