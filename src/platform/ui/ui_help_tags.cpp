// Help tags: a window's program is asked what to tell when the mouse rests over its content.
#include <algorithm>
#include <memory>
#include <utility>

#include "platform/base/clock.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_banner.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_window_list.h"

namespace zv {
namespace {

constexpr uint32_t kRest = 40;      // ticks
constexpr int32_t kLook = 5;        // ticks between looks at the mouse
constexpr uint32_t kLongest = 300;  // ticks that a tag of the program itself stays
constexpr int kMostWidth = 260, kDistance = 4;
const BannerLook kTagLook{.style = {.size = 10}, .padding = 4, .fill = 0xFFFFCC, .edge = 0xB0B08C};

struct Asked {
  WindowRef window;
  HMWindowContentUPP function;
};

struct Tag {
  std::unique_ptr<Banner> banner;  // null: none is shown
  Rect hot{};
  Asked from{};
};

// What the program shows by itself, until the mouse leaves it, if it has to be there.
struct OwnTag {
  std::u16string text;  // empty: none
  Rect hot{};
  bool staysWithoutMouse = false;
  uint32_t since = 0;
};

// A `timer` of 0 means that Look is not running. Whoever adds a callback or an own tag starts it
// then, and Look sets it back to 0 when nothing is left to watch.
struct HelpTags {
  std::vector<Asked> asked;
  int32_t timer = 0;
  Point mouse{};
  uint32_t presses = 0;     // see HostState
  uint32_t restsSince = 0;  // ticks
  bool wasAsked = false;    // since the mouse rests
  Tag tag;
  OwnTag own;
};
HelpTags gHelp;

// The banner goes before the callback is told, so a callback that leads back here finds none and
// returns. The window may have closed since, hence the check; a tag of the program itself has no
// window in `from`.
void HideTag() {
  if (!gHelp.tag.banner) return;
  gHelp.tag.banner.reset();
  const Asked from = gHelp.tag.from;
  int16_t answer = kHelpNone;
  HMHelpContentRec content;
  if (UiIsWindow(from.window))
    from.function(from.window, gHelp.mouse, kHelpDispose, &answer, &content);
}

void ShowTag(const Asked& from, const HMHelpContentRec& content) {
  const bool maximum = HostNow().modifiers & kCommandModifier && content.maximum.contentType;
  const std::u16string text = UnicodeOf((maximum ? content.maximum : content.minimum).text);
  if (text.empty()) return;
  const int width =
      std::min(LabelWidth(text, kTagLook.style) + 1, kMostWidth) + 2 * kTagLook.padding;
  auto banner = std::make_unique<Banner>(text, kTagLook, width);
  const Rect screen = HostScreenBounds(), hot = content.absHotRect;
  // The inner max keeps the upper bound from falling below 0 on a narrow screen, which std::clamp
  // doesn't allow.
  const int left = std::clamp<int>(hot.left, 0, std::max(0, screen.right - width - kDistance));
  const int below = hot.bottom + kDistance, above = hot.top - kDistance - banner->Height();
  // With a screen bottom of 800, a height of 20 and a hot rectangle from 760 to 780, a tag below
  // would end at 804, so it goes above, to 736.
  banner->ShowAt(left, below + banner->Height() <= screen.bottom ? below : std::max(0, above));
  gHelp.tag = {std::move(banner), hot, from};
}

void Ask(Point mouse) {
  WindowRef window;
  if (FindWindow(mouse, &window) != kInContent) return;
  // Goes over a copy, as a callback may install or remove callbacks while it is asked.
  for (const Asked& asked : std::vector(gHelp.asked)) {
    if (asked.window != window) continue;
    int16_t answer = kHelpNone;
    HMHelpContentRec content;
    if (asked.function(window, mouse, kHelpContent, &answer, &content)) return;
    if (answer == kHelpGiven && content.minimum.contentType == "pstr"_4)
      return ShowTag(asked, content);
    if (answer == kHelpNoneStop) return;
  }
}

void LookAtOwnTag(const HostState& now) {
  OwnTag& own = gHelp.own;
  if (own.text.empty()) return;
  const bool isOver = TickCount() - own.since > kLongest;
  if (isOver) HideTag();
  // A tag bound to the mouse is hidden after kLongest too, but its record stays until the mouse
  // leaves, so HMDisplayTag with the same text and place doesn't bring it back. One that stays
  // without the mouse ends by time alone.
  if (own.staysWithoutMouse ? isOver : !PtInRect(now.mouse, &own.hot)) {
    HideTag();
    own = {};
  }
}

int32_t Look() {
  const HostState& now = HostNow();
  // Counts are compared, not buttons, so a click that began and ended between two looks still
  // hides the tag.
  const bool hasPressed = std::exchange(gHelp.presses, now.presses) != now.presses;
  if (hasPressed) HideTag();
  LookAtOwnTag(now);
  if (gHelp.asked.empty()) return gHelp.own.text.empty() ? gHelp.timer = 0 : kLook;
  const bool moved = now.mouse != gHelp.mouse;
  gHelp.mouse = now.mouse;
  if (gHelp.own.text.empty() && !PtInRect(now.mouse, &gHelp.tag.hot)) HideTag();
  if (moved) {
    gHelp.restsSince = TickCount();
    gHelp.wasAsked = false;
  } else if (hasPressed || now.buttons) {
    gHelp.wasAsked = true;  // who works here needs no help
  } else if (!gHelp.wasAsked && !gHelp.tag.banner && TickCount() - gHelp.restsSince >= kRest) {
    // Set before asking, so there is one question for each rest, whatever the answer. If the last
    // move was seen at tick 1000, it comes at the first look from 1040 on.
    gHelp.wasAsked = true;
    Ask(now.mouse);
  }
  return kLook;
}

}  // namespace

void UiForgetHelp(WindowRef window) {
  if (gHelp.tag.from.window == window) HideTag();
  std::erase_if(gHelp.asked, [window](const Asked& asked) { return asked.window == window; });
}

OSStatus HMInstallWindowContentCallback(WindowRef window, HMWindowContentUPP function) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  UiForgetHelp(window);
  if (!function) return 0;
  gHelp.asked.push_back({window, function});
  if (!gHelp.timer) gHelp.timer = HostStartTimer(kLook, Look);
  return 0;
}

OSStatus HMDisplayTag(const HMHelpContentRec* content) {
  const std::u16string text = UnicodeOf(content->minimum.text);
  OwnTag& own = gHelp.own;
  // The same text at the same place keeps its start time, so repeated calls neither flicker nor
  // prolong the tag.
  if (text == own.text && EqualRect(&own.hot, &content->absHotRect)) return 0;
  HideTag();
  own = {text, content->absHotRect, content->staysWithoutMouse, TickCount()};
  // The presses so far count as seen; otherwise the one that led here would hide the new tag at
  // the next look.
  gHelp.presses = HostNow().presses;
  if (!text.empty()) ShowTag({}, *content);
  if (!gHelp.timer) gHelp.timer = HostStartTimer(kLook, Look);
  return 0;
}

OSStatus HMHideTag() {
  HideTag();
  if (gHelp.own.staysWithoutMouse) gHelp.own = {};
  return 0;
}

}  // namespace zv
