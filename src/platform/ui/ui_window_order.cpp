// The order of windows, their groups, and which one is active.
#include <algorithm>

#include "platform/base/memory.h"
#include "platform/ui/ui_window_frame.h"

namespace zv {
namespace {

constexpr uint32_t kScopeNone = 0, kScopeIndependent = 1, kScopeAll = 2;

// Lower ranks lie in front. Groups made by the program start between palettes and alerts.
struct ClassRank {
  uint32_t windowClass;
  int rank;
};
constexpr int kCustomRank = 400;
constexpr ClassRank kClassRanks[] = {
    {kOverlayWindow, 100},      {kHelpWindow, 200},         {kUtilityWindow, 300},
    {kAlertWindow, 500},        {kMovableAlertWindow, 500}, {kModalWindow, 600},
    {kMovableModalWindow, 600}, {kSheetWindow, 600},        {kSheetAlertWindow, 600},
    {kFloatingWindow, 700},     {kToolbarWindow, 800},      {kDocumentWindow, 900},
    {kPlainWindow, 900},        {kDrawerWindow, 900},
};

// The groups made in this file are all of this type, and the casts from WindowGroupObject below
// depend on it.
struct RankedGroup : WindowGroupObject {
  int rank = kCustomRank;
  uint32_t windowClass = 0;
};

struct WindowList {
  std::vector<WindowObject*> windows;  // front to back
  std::vector<RankedGroup*> groups;
  // The window last told that it is active. UiFollowActivation compares with it to find out
  // whether anyone has to be told of a change.
  WindowObject* active = nullptr;
  WindowObject* focus = nullptr;  // set by the program; null: the active window
  bool applicationActive = true;
};
WindowList gList;

int RankOfClass(uint32_t windowClass) {
  for (const ClassRank& entry : kClassRanks)
    if (entry.windowClass == windowClass) return entry.rank;
  // A class that isn't in the table ranks with the documents.
  return 900;
}

// Only the outermost group's rank counts: a group of rank 400 inside one of rank 900 lies at 900.
// The recursion ends because SetWindowGroupParent refuses loops.
int RankOfGroup(const WindowGroupObject* group) {
  return group->parent ? RankOfGroup(group->parent) : static_cast<const RankedGroup*>(group)->rank;
}

// The window that a sheet, or a sheet of a sheet, belongs to.
const WindowObject* BelowSheets(const WindowObject* window, int* sheets = nullptr) {
  for (; window->sheetParent; window = window->sheetParent)
    if (sheets) ++*sheets;
  return window;
}

// A sheet takes the rank of the window at the bottom of its chain, whatever its own class and
// group are, so sorting by rank can't part the two.
int RankOf(const WindowObject* window) { return RankOfGroup(BelowSheets(window)->group); }

// Windows that nothing comes between: a window with its sheets, a group that layers together.
const void* CompanyOf(const WindowObject* window) {
  const WindowObject* below = BelowSheets(window);
  // The result is a group or a window and serves only to be compared, hence the untyped pointer.
  if (below->group->attributes & kGroupLayerTogether) return below->group;
  return below;
}

// Lower places lie in front. A document has 900, its sheet 899 and a sheet on that sheet 898, so
// each sheet comes before what it is attached to.
int PlaceInCompany(const WindowObject* window) {
  int sheets = 0;
  const int rank = RankOfClass(BelowSheets(window, &sheets)->windowClass);
  return rank - sheets;
}

// These are active as long as the program is.
bool FollowsProgram(const WindowObject& window) {
  return window.windowClass == kFloatingWindow || window.windowClass == kToolbarWindow ||
         window.activationScope == kScopeIndependent;
}

bool CanBeActive(const WindowObject& window) {
  return window.visible && !window.collapsed && window.activationScope == kScopeAll;
}

void SetHilited(WindowObject& window, bool hilited) {
  // Without a change the frame isn't drawn again, so callers may set the state as often as they
  // like.
  if (window.hilited == hilited) return;
  window.hilited = hilited;
  DrawWindowFrame(window);
}

void SetActiveState(WindowObject& window, bool active) {
  SetHilited(window, active);
  QueueActivation(&window, active);
  if (gWindowControls) gWindowControls->activate(&window, active);
}

// Sheets lie behind palettes, as their documents do. But those of the document in front ask the
// user something, and come before them.
void OrderLayers() {
  const int documents = RankOfClass(kDocumentWindow), palettes = RankOfClass(kFloatingWindow);
  // A copy, since only the layers of the host get this special order. The list itself keeps the
  // order that UiRestack gave it.
  std::vector<WindowObject*> windows = gList.windows;
  // Sheets have the rank of their document, so what is found here may be a sheet. If it is the
  // document itself, the range up to `end` is empty and nothing moves.
  const auto front = std::ranges::find_if(windows, [=](const WindowObject* window) {
    return window->visible && !window->collapsed && RankOf(window) >= documents;
  });
  const auto end = std::find_if(front, windows.end(), [=](const WindowObject* window) {
    return !window->sheetParent || CompanyOf(window) != CompanyOf(*front);
  });
  // The first window from the palettes on backwards. Alerts and modal windows have lower ranks and
  // stay in front of the sheets.
  const auto palette = std::find_if(windows.begin(), front, [=](const WindowObject* window) {
    return RankOf(window) >= palettes;
  });
  // Alert, palette, sheet, document becomes alert, sheet, palette, document. With no document in
  // sight, `front` and `end` are both the end of the list, and the order stays.
  std::rotate(palette, front, end);
  // Of three windows the first gets kWindowBand + 3 and the last kWindowBand + 1; higher orders
  // are in front.
  int32_t order = kWindowBand + static_cast<int32_t>(windows.size());
  for (WindowObject* window : windows) window->layer.SetOrder(order--);
}

}  // namespace

const std::vector<WindowObject*>& UiWindows() { return gList.windows; }

bool UiIsWindow(const void* window) {
  return std::find(gList.windows.begin(), gList.windows.end(), window) != gList.windows.end();
}

void UiAddWindow(WindowObject* window) {
  // Put at the very front, so that the stable sorting in UiRestack leaves it before the other
  // windows of its rank.
  gList.windows.insert(gList.windows.begin(), window);
  UiRestack();
}

void UiRemoveWindow(WindowObject* window) {
  // Other windows may still point to this one as their parent or as what they were hidden with;
  // those links must not outlive it.
  for (WindowObject* other : gList.windows) {
    if (other->sheetParent == window) other->sheetParent = nullptr;
    if (other->hiddenWith == window) other->hiddenWith = nullptr;
  }
  std::erase(gList.windows, window);
  UiForgetFocus(window);
}

void UiForgetFocus(const WindowObject* window) {
  if (gList.focus == window) gList.focus = nullptr;
}

uint32_t UiScopeOfClass(uint32_t windowClass) {
  switch (windowClass) {
    case kFloatingWindow:
    case kToolbarWindow:
    case kHelpWindow:
    case kOverlayWindow:
    case kUtilityWindow: return kScopeNone;
    default: return kScopeAll;
  }
}

void UiSetApplicationActive(bool active) {
  gList.applicationActive = active;
  UiFollowActivation();
}

// Sorts by rank, then gathers each company behind its frontmost window, then orders each company
// within itself. All three steps are stable, so whatever they don't decide keeps its former order.
// SelectWindow and SendBehind rely on that: they move a window in the list and let this put it
// within its bounds.
void UiRestack() {
  auto& windows = gList.windows;
  std::ranges::stable_sort(windows, {}, RankOf);
  for (auto first = windows.begin(); first != windows.end();) {
    const void* company = CompanyOf(*first);
    // If A1 and A2 layer together, A1, B, A2 becomes A1, A2, B. The windows of a company share one
    // rank, so this doesn't undo the sorting by rank.
    const auto end = std::stable_partition(
        first, windows.end(), [company](auto* window) { return CompanyOf(window) == company; });
    std::stable_sort(first, end, [](const WindowObject* a, const WindowObject* b) {
      return PlaceInCompany(a) < PlaceInCompany(b);
    });
    first = end;
  }
  OrderLayers();
}

// After everything that may change which window is the active one: tells the old and the new one.
void UiFollowActivation() {
  // Showing, hiding or collapsing a window can change which document is in front without any
  // restacking, so the layers are ordered again here.
  OrderLayers();
  WindowObject* active = nullptr;
  // While the program is inactive there is no active window, and the one that was active is told
  // so below.
  if (gList.applicationActive)
    for (WindowObject* window : gList.windows)
      if (CanBeActive(*window)) {
        active = window;
        break;
      }
  // Done before the early return, because these windows follow the program and may need a change
  // even when the active window stays the same.
  for (WindowObject* window : gList.windows)
    if (FollowsProgram(*window)) SetHilited(*window, gList.applicationActive);
  if (active == gList.active) return;
  // Stored before anyone is told, so that code called from SetActiveState already finds the new
  // window.
  WindowObject* before = std::exchange(gList.active, active);
  // A focus set by the program lasts only until another window becomes active.
  gList.focus = nullptr;
  if (before) SetActiveState(*before, false);
  if (active) SetActiveState(*active, true);
}

void SelectWindow(WindowRef window) {
  if (!UiIsWindow(window)) return;
  auto& windows = gList.windows;
  const auto at = std::find(windows.begin(), windows.end(), window);
  // Selecting C in A, B, C gives C, A, B. UiRestack then takes it back behind lower ranks, so a
  // selected document still lies behind the palettes, and its sheets come along in front of it.
  std::rotate(windows.begin(), at, at + 1);
  UiRestack();
  UiFollowActivation();
}

void SendBehind(WindowRef window, WindowRef behind) {
  if (!UiIsWindow(window) || window == behind) return;
  auto& windows = gList.windows;
  std::erase(windows, window);
  // Looked up after the erasing, which shifts the places. If `behind` is null or not in the list,
  // the window goes to the very back, though UiRestack still keeps it within its rank.
  const auto at = std::find(windows.begin(), windows.end(), behind);
  windows.insert(at == windows.end() ? at : at + 1, window);
  UiRestack();
  UiFollowActivation();
}

Boolean IsWindowActive(WindowRef window) {
  if (!UiIsWindow(window)) return false;
  if (FollowsProgram(*window)) return window->visible && gList.applicationActive;
  const WindowObject* active = gList.active;
  // In a group that shares activation, all visible windows count as active as soon as one of them
  // is.
  const bool shared = active && active->group == window->group &&
                      (window->group->attributes & kGroupSharedActivation);
  return window == active || (shared && window->visible);
}

Boolean IsWindowHilited(WindowRef window) { return UiIsWindow(window) && window->hilited; }

OSStatus SetWindowActivationScope(WindowRef window, uint32_t scope) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->activationScope = scope;
  UiFollowActivation();
  return 0;
}

OSStatus SetUserFocusWindow(WindowRef window) {
  if (window && !UiIsWindow(window)) return kInvalidWindowErr;
  // Null gives the focus back to whichever window is active.
  gList.focus = window;
  return 0;
}

WindowRef GetUserFocusWindow() { return gList.focus ? gList.focus : gList.active; }

OSStatus ShowSheetWindow(WindowRef sheet, WindowRef parent) {
  if (!UiIsWindow(sheet) || !UiIsWindow(parent) || sheet == parent) return kInvalidWindowErr;
  // Set first, because UiPlaceSheet is given nothing but the sheet.
  sheet->sheetParent = parent;
  UiPlaceSheet(*sheet);
  ShowWindow(sheet);
  return 0;
}

OSStatus HideSheetWindow(WindowRef sheet) {
  if (!UiIsWindow(sheet)) return kInvalidWindowErr;
  HideWindow(sheet);
  // Once detached, the sheet ranks by its own group again, which is why the list is sorted anew.
  sheet->sheetParent = nullptr;
  UiRestack();
  return 0;
}

// Palettes and collapsed windows count too, so this need not be the active window.
WindowRef FrontWindow() {
  const auto front = std::find_if(gList.windows.begin(), gList.windows.end(),
                                  [](const WindowObject* window) { return window->visible; });
  return front == gList.windows.end() ? nullptr : *front;
}

WindowRef GetWindowList() { return gList.windows.empty() ? nullptr : gList.windows.front(); }

// Goes through invisible windows as well. Null follows the last window, and also one that isn't in
// the list.
WindowRef GetNextWindow(WindowRef window) {
  const auto at = std::find(gList.windows.begin(), gList.windows.end(), window);
  return at == gList.windows.end() || at + 1 == gList.windows.end() ? nullptr : at[1];
}

OSStatus CreateWindowGroup(uint32_t attributes, WindowGroupRef* out) {
  auto* group = LowMake<RankedGroup>();
  if (!group) return kMemoryFull;
  group->attributes = attributes;
  gList.groups.push_back(group);
  *out = group;
  return 0;
}

// The group is made when its class is first asked for and found again from then on, so all callers
// with that class share one.
WindowGroupRef GetWindowGroupOfClass(uint32_t windowClass) {
  for (RankedGroup* group : gList.groups)
    if (group->ofClass && group->windowClass == windowClass) return group;
  auto* group = LowMake<RankedGroup>();
  group->ofClass = true;
  group->rank = RankOfClass(windowClass);
  group->windowClass = windowClass;
  gList.groups.push_back(group);
  return group;
}

WindowGroupRef GetWindowGroup(WindowRef window) {
  return UiIsWindow(window) ? window->group : nullptr;
}

OSStatus SetWindowGroup(WindowRef window, WindowGroupRef group) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  if (!group) return kUiParamErr;
  window->group = group;
  UiRestack();
  UiFollowActivation();
  return 0;
}

OSStatus SetWindowGroupParent(WindowGroupRef group, WindowGroupRef parent) {
  // Refuses a parent that is the group itself or lies anywhere inside it, as RankOfGroup would
  // never come to an end in such a loop. A null parent takes the group out of its present one.
  for (const WindowGroupObject* above = parent; above; above = above->parent)
    if (above == group) return kUiParamErr;
  group->parent = parent;
  UiRestack();
  return 0;
}

WindowGroupRef GetWindowGroupParent(WindowGroupRef group) { return group->parent; }

OSStatus SendWindowGroupBehind(WindowGroupRef group, WindowGroupRef behind) {
  if (!group || !behind) return kUiParamErr;
  // Behind a group of rank 500 this one gets 501, still in front of 600. RankOfGroup reads this
  // rank only while the group has no parent.
  static_cast<RankedGroup*>(group)->rank = static_cast<RankedGroup*>(behind)->rank + 1;
  UiRestack();
  UiFollowActivation();
  return 0;
}

OSStatus GetWindowGroupAttributes(WindowGroupRef group, uint32_t* attributes) {
  *attributes = group->attributes;
  return 0;
}

}  // namespace zv
