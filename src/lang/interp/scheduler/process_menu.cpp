/*
 * Builds a pop-up menu of processes under a click with three modifier keys and acts on the choice.
 * ShowProcessPopupMenu fills a ProcessMenu according to the user's access rights, tracks it, and
 * turns the chosen item back into a process number for ChooseProcess. The menu lives only as long
 * as that call.
 */
#include "lang/interp/scheduler/process_menu.h"

#include <vector>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/user_host.h"
#include "platform/ui/ui_menus.h"
#include "resources/users/access.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kMenuId = 992;
constexpr int16_t kOwnerMark = 0xA5;  // a bullet
constexpr uint8_t kItalicStyle = 2;

// A menu whose items name processes.
class ProcessMenu {
 public:
  // PopUpMenuSelect finds a menu only in the menu list, so it is inserted there. The destructor
  // must take it out again before it disposes of it.
  ProcessMenu() : fMenu(NewMenu(kMenuId, PStr<1>())) { InsertMenu(fMenu, kHierarchicalMenu); }
  ~ProcessMenu() {
    DeleteMenu(kMenuId);
    DisposeMenu(fMenu);
  }
  ProcessMenu(const ProcessMenu&) = delete;
  ProcessMenu& operator=(const ProcessMenu&) = delete;

  void AddTitle() {
    AddItem(GetIndexedString(kTracedProcessesText));
    DisableMenuItem(fMenu, CountMenuItems(fMenu));
    AppendMenu(fMenu, PStr<2>("(-"));
    // The dividing line is added without AddItem, so the list is filled up with a 0 for it. Title
    // and line are items 1 and 2; a process that follows as item 3 then has its number at index 2.
    fProcesses.resize(CountMenuItems(fMenu));
  }

  void AddUserEnvironment() {
    AddItem(GetIndexedString(kUserEnvironmentText));
    fUserEnvironment = CountMenuItems(fMenu);
  }

  void AddProcess(const TaskUser& user, bool ownsClicked) {
    AddItem("(" + std::to_string(user.number) + ") " + std::string(user.name.View()));
    const int16_t item = CountMenuItems(fMenu);
    fProcesses.back() = user.number;
    if (!MayBeChosen(user)) DisableMenuItem(fMenu, item);
    if (user.isTraced) SetItemStyle(fMenu, item, kItalicStyle);
    if (!ownsClicked) return;
    SetItemMark(fMenu, item, kOwnerMark);
    fDefault = item;
  }

  int16_t Track(Point at) const {
    // The low word is the item, 0 if nothing was chosen; the high word, the menu's ID, is cut off.
    return static_cast<int16_t>(PopUpMenuSelect(fMenu, at.v, at.h, fDefault) & 0xFFFF);
  }

  // Without the test for 0, choosing nothing would count as this item whenever the menu doesn't
  // have it.
  bool IsUserEnvironment(int16_t item) const { return item > 0 && item == fUserEnvironment; }
  ProcessNumber ProcessOf(int16_t item) const { return item > 0 ? fProcesses[item - 1] : 0; }

 private:
  // Processes that fail this are still listed, but disabled.
  static bool MayBeChosen(const TaskUser& user) {
    constexpr int32_t kRegisteredClient = -8;
    return user.inProcessMenu && (user.kind > 0 || user.kind == kApplicationProcess ||
                                  user.kind == kMainLoopProcess || user.kind == kRegisteredClient);
  }

  void AddItem(PView text) {
    // This call takes the text as it is. AppendMenu would read the parenthesis that opens a
    // process's item as the sign for a disabled one.
    AppendMenuItemText(fMenu, PStr<255>(text));
    fProcesses.push_back(0);
  }

  MenuRef fMenu;
  std::vector<ProcessNumber> fProcesses;  // by item; 0: none
  int16_t fUserEnvironment = 0;
  int16_t fDefault = 0;
};

// Steps through its methods, or comes to the front when it does so already.
void ChooseProcess(ProcessNumber process, WindowRef clicked) {
  TaskUser* user = GetTaskUser(process);
  if (!user) return;
  if (!user->isTraced) {
    gDebugger.RequestTraceForProcess(TraceReason::kUser, process);
  } else if (GetProcessOfWindow(clicked) != process) {
    BringProcessToFront(process);
  } else if (user->currentWindow && user->currentWindow != clicked) {
    // The click was in another window of the traced process, which is why only the order of its
    // windows changes.
    SelectWindowEntry(user->currentWindow);
  }
}

}  // namespace

bool ShowProcessPopupMenu(const EventRecord& event, WindowRef clicked) {
  constexpr uint16_t kKeys = kCommandModifier | kOptionModifier | kControlModifier;
  // All three keys must be down; further modifiers, such as Shift, don't matter.
  if (event.what != kMouseDown || (event.modifiers & kKeys) != kKeys) return false;
  const bool designs = gUserHost.HasDesignAccess(), uses = gUserHost.HasUserModeAccess();
  if (!designs && !uses) return false;

  ProcessMenu menu;
  if (designs) menu.AddTitle();
  if (uses) menu.AddUserEnvironment();
  if (designs) {
    const ProcessNumber owner = GetProcessOfWindow(clicked);
    for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
      if (const TaskUser* user = GetTaskUser(process)) menu.AddProcess(*user, process == owner);
    }
  }
  const int16_t item = menu.Track(event.where);
  if (menu.IsUserEnvironment(item)) {
    gProcessHost.ShowUserEnvironment();
    BringProcessToFront(kApplicationProcessNumber);
  } else {
    ChooseProcess(menu.ProcessOf(item), clicked);
  }
  // The click is used up even when nothing was chosen, so that it doesn't act on the window as
  // well.
  return true;
}

}  // namespace zv
