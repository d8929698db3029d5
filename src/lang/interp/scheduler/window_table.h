// Every window belongs to a process. This table knows whose it is, what kind of window it is, who
// serves it and which one is active: the program's own notion, beside that of the platform.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/base/types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"

namespace zv {

enum ProcessWindowKind : int32_t {
  kUnknownWindowKind = 0,  // for RegisterWindow: what its class says
  kDocumentKind = 1,
  kToolBarKind = 2,
  kFloatingKind = 3,
  kModalKind = 4,  // alerts, dialogs, sheets
  kDocumentKind5 = 5,
  kDocumentKind6 = 6,
  kHelpKind = 8,
  kUtilityKind = 9,
};

// Draws the window, on the process that owns it. See window_updates.h.
struct WindowUpdateCallback {
  void (*function)(WindowRef window, void* data) = nullptr;
  void* data = nullptr;
};
// Does what an event asks for; without one, what the window does in passing.
struct WindowEventCallback {
  void (*function)(WindowRef window, const EventRecord* event, void* data) = nullptr;
  void* data = nullptr;
};

struct WindowEntry {
  WindowRef window = nullptr;
  ProcessNumber owner = 0;
  int32_t kind = kDocumentKind;
  WindowRef sheetParent = nullptr;

  VObject* object = nullptr;  // the form context or other object that serves it; not owned
  WindowEventCallback events;
  WindowUpdateCallback update;
  int32_t updateSuspension = 0;  // above 0: no update events
  int32_t updateNesting = 0;     // above 0: it is being updated

  bool isActive = false;
  bool canBeActive = false;
  bool isHiddenByProgram = false;  // stays hidden when its process is shown

  // While it shows, other windows of its process don't hear that they become inactive, nor
  // afterwards that they become active again: they would work on, and may be looked at.
  bool isUnnoticed = false;
  uint32_t unheard = 0;  // a bit for each kind of event that would have told it

  // For windows of the design environment, which the shell fills in.
  OSType designKind = 0;  // 0: none

  bool keepsMenuBarState = false;
  int32_t key = 0, savedKey = 0;
};

// Both register the window when it is not. Process 0: the running one. An entry keeps its address
// until the window is closed.
void RegisterWindow(WindowRef window, ProcessNumber process = 0, int32_t kind = kUnknownWindowKind,
                    WindowRef sheetParent = nullptr);
WindowEntry* GetOrRegisterWindow(WindowRef window);  // null: windows of its class are not kept
WindowEntry* FindWindowEntry(WindowRef window);      // null: not registered
void UnregisterWindow(WindowRef window);
void PurgeWindowTable();  // of windows that are gone
void DisposeWindowTable();

// In the order of registration. The visitor may close windows; true ends the walk.
void ForEachWindowEntry(const std::function<bool(WindowEntry&)>& visit);

int32_t GetWindowEntryKind(WindowRef window);  // 0: not registered
VObject* GetWindowEntryObject(WindowRef window);
VObject* SetWindowEntryObject(WindowRef window, VObject* object);  // answers the former one
void SetWindowEntryValue(WindowRef window, ProcessNumber owner);
void SetWindowEntryFlag(WindowRef window, bool hiddenByProgram);

// Exchange the callbacks of the window, and answer the former ones.
WindowEventCallback GetWindowEntryInfo(WindowRef window, const WindowEventCallback& events);
WindowUpdateCallback GetWindowEntryCallbacks(WindowRef window, const WindowUpdateCallback& update);

// Whether the window may become the active one. When the active one no longer may, the next
// document or dialog becomes active.
void FindWindowEntryAndSetState(WindowRef window, bool canBeActive);
bool IsWindowEntryFrontable(WindowRef window);

// No update events come for the window while its count is above 0.
void AdjustWindowUpdateSuspension(WindowRef window, bool decrease);
int32_t SetWindowUpdateSuspension(WindowRef window, int32_t count);  // answers the former one

int32_t ClassifyWindow(WindowRef window);                           // by its class and group
int32_t WindowKindForType(int16_t type, int32_t explicitKind = 0);  // type: as methods give it
bool IsFloatingKindWindow(WindowRef window);
bool IsDocumentKindWindow(WindowRef window);  // visible, and no palette

// Whether the owner is to hear of an activation, of whichever kind.
bool HearsOfActivation(WindowRef window, const EventRecord& event);

// The one window that takes events while it is open; null: none.
void SetModalWindow(WindowRef window);
WindowRef GetModalWindow();

bool IsWindowActiveForProcess(WindowRef window);
WindowRef GetFrontProcessWindow();     // the modal or the active one; null: none
WindowRef GetFrontRegisteredWindow();  // the front-most visible one that is no palette
WindowRef NextWindowBehind(WindowRef window);

// Makes the window the active one and tells the owners of both. False: a modal window, or one in
// front of it that goes first, is in the way.
enum class Delivery : bool { kQueued, kDirect };  // to a window of the running process
bool SelectProcessWindow(WindowRef window, Delivery delivery = Delivery::kQueued,
                         bool force = false);
// When no visible window is active: the front-most one that can be.
void SelectNextProcessWindow(bool documentsOnly);
// Also brings it in front of the others.
void SelectWindowEntry(WindowRef window);

// Not while its process is hidden.
void ShowProcessWindow(WindowRef window);
void HideProcessWindow(WindowRef window);
void CloseProcessWindow(WindowRef window);
void CloseProcessWindows(ProcessNumber process);

// The class of the windows that are made next; 0: as their type says.
void SetNewWindowClass(int16_t windowClass);
int16_t GetNewWindowClass();

}  // namespace zv
