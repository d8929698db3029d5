/*
 * Keeps an entry for each registered window with its owner, kind and callbacks, and decides which
 * window is active for the processes. Activation passes from the former window to the next, and
 * each owner is told directly or through its event queue. A modal window overrides this while it
 * is set. Serving an event can close windows, so code that calls out looks entries up again
 * instead of trusting old pointers. Unregistering also removes what still waits for the window,
 * and must come before the window is disposed of.
 */
#include "lang/interp/scheduler/window_table.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

// The entries are allocated one by one, so a pointer to one survives the growth of the list, but
// not its own unregistration.
std::vector<std::unique_ptr<WindowEntry>> gWindows;  // in the order of registration
WindowRef gModalWindow = nullptr;
int16_t gNewWindowClass = 0;

constexpr uint32_t kUnregisteredClass = 21;

struct ClassKind {
  uint32_t windowClass;
  int32_t kind;
};
constexpr ClassKind kClassKinds[] = {
    {kDocumentWindow, kDocumentKind},  {kPlainWindow, kDocumentKind},
    {kFloatingWindow, kFloatingKind},  {kAlertWindow, kModalKind},
    {kMovableAlertWindow, kModalKind}, {kModalWindow, kModalKind},
    {kMovableModalWindow, kModalKind}, {kUtilityWindow, kUtilityKind},
    {kHelpWindow, kHelpKind},          {kToolbarWindow, kToolBarKind},
};

uint32_t ClassOf(WindowRef window) {
  // If the platform can't tell the class, 0 remains.
  uint32_t windowClass = 0;
  GetWindowClass(window, &windowClass);
  return windowClass;
}

bool IsPalette(int32_t kind) { return kind == kToolBarKind || kind == kFloatingKind; }

bool IsDocumentEntry(const WindowEntry& entry) {
  return entry.kind == kDocumentKind || entry.kind == kModalKind || entry.kind == kDocumentKind5 ||
         entry.kind == kDocumentKind6;
}

bool StartsActivatable(int32_t kind) {
  return kind == kDocumentKind || kind == kFloatingKind || kind == kModalKind ||
         kind == kDocumentKind6;
}

template <class Matches>
WindowEntry* FindEntry(const Matches& matches) {
  const auto found =
      std::ranges::find_if(gWindows, [&](const auto& entry) { return matches(*entry); });
  return found == gWindows.end() ? nullptr : found->get();
}

WindowEntry* FindVisibleActive() {
  return FindEntry([](const WindowEntry& entry) {
    // The flag alone isn't enough: a window that was hidden or may no longer be active can still
    // carry it until another is selected.
    return entry.isActive && entry.canBeActive && IsWindowVisible(entry.window);
  });
}

void RemoveEventsFor(WindowRef window) {
  constexpr uint16_t kWindowMask = EventMaskOf(kUpdateEvent) | EventMaskOf(kActivateEvent);
  // Events may lie in the queue of any process, so all slots are searched. The message holds the
  // window they are for.
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    ProcessEntry* process = FindProcess(number);
    if (!process) continue;
    for (VZvEventIterator event(process->events, kWindowMask); event.Current(); event.Next()) {
      if (event.Current()->GetRecord().message == reinterpret_cast<intptr_t>(window))
        event.RemoveCurrent();
    }
  }
}

// A window that goes first lies in front of it, or a dialog in which the user may be typing.
bool IsBlocked(const WindowEntry& wanted) {
  // Goes from the front window backwards and stops at the wanted one; only what lies before it can
  // block it.
  for (WindowRef window = GetWindowList(); window && window != wanted.window;
       window = GetNextWindow(window)) {
    if (!IsWindowVisible(window) || window == gProcessHost.ToolBarWindow()) continue;
    const WindowEntry* entry = FindWindowEntry(window);
    if (!entry || !entry->canBeActive || entry->kind == kHelpKind) continue;
    const bool isDialogOfOther = entry->kind == kModalKind && entry->owner != wanted.owner;
    // Lower kinds go first. Among equals only a modal window of another process blocks.
    if (entry->kind < wanted.kind || isDialogOfOther) return true;
  }
  return false;
}

// The sheet that hangs from the window stands for it.
WindowRef WindowOrItsSheet(WindowRef window) {
  const WindowEntry* sheet = FindEntry([window](const WindowEntry& entry) {
    return entry.sheetParent == window && entry.canBeActive && IsWindowVisible(entry.window);
  });
  // A sheet can carry a sheet of its own, hence the recursion down to the last one.
  return sheet ? WindowOrItsSheet(sheet->window) : window;
}

void TellOwner(const WindowEntry& entry, bool becomesActive, WindowRef next, Delivery delivery) {
  ProcessEntry* owner = FindProcess(entry.owner);
  if (!owner) return;
  // The event's time field is used for something else: it is filled from the window that becomes
  // active next, and is 0 when there is none to name.
  const EventRecord event{.what = kWindowActivation,
                          .message = reinterpret_cast<intptr_t>(entry.window),
                          .when = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(next)),
                          .modifiers = becomesActive ? uint16_t{kActiveModifier} : uint16_t{0}};
  if (!HearsOfActivation(entry.window, event)) return;
  // Only the running process can be served at once. For any other owner the event is queued even
  // if direct delivery was asked for.
  if (delivery == Delivery::kDirect && entry.owner == GetCurrentProcessNumber()) {
    gProcessHost.SendWindowEvent(entry.window, event);
  } else {
    owner->events.Append(MakeCounted<VZvEvent>(event));
  }
}

}  // namespace

bool HearsOfActivation(WindowRef window, const EventRecord& event) {
  WindowEntry* const entry = FindWindowEntry(window);
  // Unregistered windows, and the unnoticed ones themselves, hear everything.
  if (!entry || entry->isUnnoticed) return true;
  // One bit for each event kind: kind 8 gives 256.
  const uint32_t kind = uint32_t{1} << (event.what & 31);
  if (event.modifiers & kActiveModifier) {
    // If the deactivation was withheld, the window still believes that it is active. The
    // activation that follows is withheld too, and the bit is cleared, so the next pair is judged
    // afresh.
    const bool knowsIt = entry->unheard & kind;
    entry->unheard &= ~kind;
    return !knowsIt;
  }
  // While an unnoticed window of the same process is visible, losing activation is kept from the
  // window and noted for later.
  const bool isCovered = FindEntry([&](const WindowEntry& other) {
    return other.isUnnoticed && other.owner == entry->owner && IsWindowVisible(other.window);
  });
  if (isCovered) entry->unheard |= kind;
  return !isCovered;
}

void RegisterWindow(WindowRef window, ProcessNumber process, int32_t kind, WindowRef sheetParent) {
  if (!window || ClassOf(window) == kUnregisteredClass || UiIsOwnDialog(window)) return;
  // An unknown process is replaced by the running one, so the entry has an owner who can get its
  // events.
  if (!FindProcess(process)) process = GetCurrentProcessNumber();
  if (kind == kUnknownWindowKind) kind = ClassifyWindow(window);
  // Registering again changes only owner and kind; callbacks, object and activation stay.
  if (WindowEntry* entry = FindWindowEntry(window)) {
    entry->owner = process;
    entry->kind = kind;
    return;
  }
  gWindows.push_back(
      std::make_unique<WindowEntry>(WindowEntry{.window = window,
                                                .owner = process,
                                                .kind = kind,
                                                .sheetParent = sheetParent,
                                                .canBeActive = StartsActivatable(kind)}));
  // The class set for new windows holds for one window only.
  gNewWindowClass = 0;
  gProcessHost.PrepareWindow(window);
}

WindowEntry* GetOrRegisterWindow(WindowRef window) {
  if (!FindWindowEntry(window)) RegisterWindow(window);
  // Still null when registration refuses the window, so callers have to check.
  return FindWindowEntry(window);
}

WindowEntry* FindWindowEntry(WindowRef window) {
  return window ? FindEntry([=](const WindowEntry& entry) { return entry.window == window; })
                : nullptr;
}

void UnregisterWindow(WindowRef window) {
  if (!window) return;
  // A modal window that stayed set after its end would keep SelectProcessWindow from activating
  // any other.
  if (window == gModalWindow) gModalWindow = nullptr;
  ForgetPendingUpdate(window);
  std::erase_if(gWindows, [=](const auto& entry) { return entry->window == window; });
  RemoveEventsFor(window);
}

void PurgeWindowTable() {
  ForEachWindowEntry([](const WindowEntry& entry) {
    if (!IsValidWindowPtr(entry.window)) UnregisterWindow(entry.window);
    // False lets the walk go on to the next entry.
    return false;
  });
}

// Each round removes at least the last entry, so the loop ends. UnregisterWindow would ignore a
// null window, but none is ever registered.
void DisposeWindowTable() {
  while (!gWindows.empty()) UnregisterWindow(gWindows.back()->window);
  gNewWindowClass = 0;
}

void ForEachWindowEntry(const std::function<bool(WindowEntry&)>& visit) {
  // The walk uses a copy of the window list, as the visitor may unregister windows, even the one
  // it is given. Those gone meanwhile are skipped, and new ones aren't visited. True from the
  // visitor ends the walk.
  std::vector<WindowRef> windows;
  for (const auto& entry : gWindows) windows.push_back(entry->window);
  for (WindowRef window : windows) {
    WindowEntry* entry = FindWindowEntry(window);
    if (entry && visit(*entry)) return;
  }
}

int32_t GetWindowEntryKind(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry ? entry->kind : 0;
}

VObject* GetWindowEntryObject(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry ? entry->object : nullptr;
}

VObject* SetWindowEntryObject(WindowRef window, VObject* object) {
  WindowEntry* entry = FindWindowEntry(window);
  // Answers the former object. For an unregistered window the new one isn't kept, and the answer
  // is null.
  return entry ? std::exchange(entry->object, object) : nullptr;
}

void SetWindowEntryValue(WindowRef window, ProcessNumber owner) {
  if (WindowEntry* entry = FindWindowEntry(window)) {
    entry->owner = owner;
  } else {
    RegisterWindow(window, owner);
  }
}

void SetWindowEntryFlag(WindowRef window, bool hiddenByProgram) {
  if (WindowEntry* entry = GetOrRegisterWindow(window)) entry->isHiddenByProgram = hiddenByProgram;
}

WindowEventCallback GetWindowEntryInfo(WindowRef window, const WindowEventCallback& events) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  // In spite of the name this installs the new callback, and returns the old one so that the
  // caller can put it back.
  return entry ? std::exchange(entry->events, events) : WindowEventCallback();
}

WindowUpdateCallback GetWindowEntryCallbacks(WindowRef window, const WindowUpdateCallback& update) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  return entry ? std::exchange(entry->update, update) : WindowUpdateCallback();
}

void FindWindowEntryAndSetState(WindowRef window, bool canBeActive) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  if (!entry) return;
  entry->canBeActive = canBeActive;
  // The permission is withdrawn first, since SelectNextProcessWindow does nothing while it finds a
  // visible active window. The flag of this one is cleared when the next is selected.
  if (!canBeActive && entry->isActive) SelectNextProcessWindow(true);
}

bool IsWindowEntryFrontable(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry && entry->canBeActive;
}

void AdjustWindowUpdateSuspension(WindowRef window, bool decrease) {
  // Suspensions are counted, so nested ones each need their own decrease.
  if (WindowEntry* entry = FindWindowEntry(window)) entry->updateSuspension += decrease ? -1 : 1;
}

int32_t SetWindowUpdateSuspension(WindowRef window, int32_t count) {
  WindowEntry* entry = FindWindowEntry(window);
  return entry ? std::exchange(entry->updateSuspension, count) : 0;
}

int32_t ClassifyWindow(WindowRef window) {
  // The group goes before the class: a window that was moved to the group of another class is
  // treated like that class.
  const WindowGroupRef group = GetWindowGroup(window);
  for (const auto& [windowClass, kind] : kClassKinds) {
    if (group && group == GetWindowGroupOfClass(windowClass)) return kind;
  }
  uint32_t ownClass = 0;
  // A window whose class can't be read passes for a document.
  if (GetWindowClass(window, &ownClass) != 0) return kDocumentKind;
  if (ownClass == kSheetWindow || ownClass == kSheetAlertWindow) return kModalKind;
  const auto* found = std::ranges::find(kClassKinds, ownClass, &ClassKind::windowClass);
  return found == std::end(kClassKinds) ? int32_t{kUnknownWindowKind} : found->kind;
}

int32_t WindowKindForType(int16_t type, int32_t explicitKind) {
  if (explicitKind != 0) return explicitKind;
  if (type == 1 || type == 5) return kModalKind;
  if (type == 255) return kHelpKind;
  // Two ranges of 16 types each are palettes: 725 is floating, 736 a document.
  const bool isPalette = (type >= 720 && type <= 735) || (type >= 1984 && type <= 1999);
  return isPalette ? kFloatingKind : kDocumentKind;
}

bool IsFloatingKindWindow(WindowRef window) {
  // Asks the platform and not the entry, so it also works for unregistered windows and ignores a
  // kind given at registration.
  const int32_t kind = ClassifyWindow(window);
  return IsPalette(kind) || kind == kHelpKind;
}

bool IsDocumentKindWindow(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry && IsDocumentEntry(*entry) && IsWindowVisible(window);
}

void SetModalWindow(WindowRef window) { gModalWindow = window; }
WindowRef GetModalWindow() { return gModalWindow; }

bool IsWindowActiveForProcess(WindowRef window) {
  // While a modal window is set, every other window counts as inactive, whatever its entry says.
  if (gModalWindow) return window == gModalWindow;
  const WindowEntry* entry = FindWindowEntry(window);
  return entry && entry->isActive;
}

WindowRef GetFrontProcessWindow() {
  if (gModalWindow) return gModalWindow;
  const WindowEntry* active = FindVisibleActive();
  return active ? active->window : nullptr;
}

WindowRef GetFrontRegisteredWindow() {
  WindowRef window = GetWindowList();
  while (window && !IsDocumentKindWindow(window)) window = GetNextWindow(window);
  return window;
}

WindowRef NextWindowBehind(WindowRef window) {
  constexpr uint32_t kSkippedClass = 9;
  // The step comes before the test, so the given window itself is never the answer. Null means
  // that none is left.
  do {
    window = GetNextWindow(window);
  } while (window && (ClassOf(window) == kSkippedClass || ClassOf(window) == kUnregisteredClass));
  return window;
}

bool SelectProcessWindow(WindowRef window, Delivery delivery, bool force) {
  if (!window) return false;
  // The modal window only gets the focus again; its entry isn't changed, and no owner is told.
  if (gModalWindow) {
    if (window == gModalWindow) SetUserFocusWindow(window);
    return window == gModalWindow;
  }
  if (!IsWindowVisible(window)) return false;
  window = WindowOrItsSheet(window);
  WindowEntry* const entry = GetOrRegisterWindow(window);
  // A window that is already active gives false as well, so false doesn't always mean refused.
  // Force skips only the test for windows in front; invisible windows and those that can't be
  // active are still turned away.
  if (!entry || !entry->canBeActive || entry->isActive || (!force && IsBlocked(*entry)))
    return false;

  WindowEntry* const former = FindEntry([](const WindowEntry& other) { return other.isActive; });
  if (former) {
    // Marked before the owner is told, so that code serving the event already finds the window
    // inactive.
    former->isActive = false;
    TellOwner(*former, false, window, delivery);
  }
  // Serving the event may have closed the window.
  WindowEntry* const next = FindWindowEntry(window);
  if (!next) return false;
  next->isActive = true;
  TellOwner(*next, true, nullptr, delivery);
  SetUserFocusWindow(window);
  return true;
}

void SelectNextProcessWindow(bool documentsOnly) {
  // An active window that is still visible keeps its place.
  if (gModalWindow || FindVisibleActive()) return;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window)) {
    const int32_t kind = GetWindowEntryKind(window);
    const bool fits = kind == kDocumentKind || kind == kModalKind || kind == kDocumentKind6;
    if (IsWindowCollapsed(window)) continue;  // nobody would see what he types there
    // Goes on to the next window behind when this one is refused, for instance because it is
    // hidden or blocked.
    if ((fits || !documentsOnly) && SelectProcessWindow(window)) return;
  }
}

void SelectWindowEntry(WindowRef window) {
  if (!window) return;
  SelectWindow(window);
  // Palettes come to the front without taking activation from the document.
  if (!IsPalette(GetWindowEntryKind(window))) SelectProcessWindow(window);
}

void ShowProcessWindow(WindowRef window) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  if (!entry) return;
  // The flag is cleared even if the process is hidden and nothing can be shown yet; it tells that
  // the program no longer wants this window hidden.
  entry->isHiddenByProgram = false;
  if (IsProcessHidden(entry->owner)) return;
  if (entry->sheetParent) {
    ShowSheetWindow(window, entry->sheetParent);
  } else {
    ShowWindow(window);
  }
}

void HideProcessWindow(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  // Noted before hiding, because hiding may change which window is active.
  const bool isPaletteWithKeys = entry && entry->isActive && IsPalette(entry->kind);
  if (entry && entry->sheetParent) {
    HideSheetWindow(window);
  } else {
    HideWindow(window);
  }
  // Behind it the platform activates none: it has known the front document as active all the time.
  if (isPaletteWithKeys) SelectNextProcessWindow(true);
}

void CloseProcessWindow(WindowRef window) {
  if (!window || !IsValidWindowPtr(window)) return;
  // Hiding comes first, while the entry still tells whether it is a sheet or an active palette.
  // The entry must go before the window does, or the table would hold a reference to a disposed
  // window.
  if (IsWindowVisible(window)) HideProcessWindow(window);
  UnregisterWindow(window);
  DisposeWindow(window);
}

void CloseProcessWindows(ProcessNumber process) {
  const StSuspendUpdates suspended;
  gProcessHost.CloseHelpTip();
  // CloseProcessWindow returns early for an invalid window and leaves its entry. Without this
  // purge the loop below would find such an entry again and again.
  PurgeWindowTable();
  // Searched from the start each time, as closing one window can take other entries with it.
  while (const WindowEntry* entry =
             FindEntry([=](const WindowEntry& other) { return other.owner == process; })) {
    const WindowRef window = entry->window;
    // The main window outlives the process; only its entry goes.
    if (window == gProcessHost.MainWindow()) {
      UnregisterWindow(window);
      continue;
    }
    CloseProcessWindow(window);
  }
}

void SetNewWindowClass(int16_t windowClass) {
  constexpr int32_t kLastOldSystem = 0x103F;  // behind it, such windows have another class
  const bool isReplaced =
      windowClass == kDocumentWindow && VSystem::GetOSVersion() > kLastOldSystem;
  gNewWindowClass = isReplaced ? int16_t{kMovableModalWindow} : windowClass;
}
int16_t GetNewWindowClass() { return gNewWindowClass; }

}  // namespace zv
