// A window from inside, for the platform's own files.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/ui/ui_event_targets.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_properties.h"
#include "platform/ui/ui_windows.h"

namespace zv {

struct WindowGroupObject {
  uint32_t attributes = 0;
  WindowGroupObject* parent = nullptr;
  bool ofClass = false;  // made with the first window, never released
};

struct WindowObject {
  WindowObject(uint32_t windowClass, uint32_t windowAttributes, const Rect& global);
  ~WindowObject();

  uint32_t windowClass;
  uint32_t attributes;
  WindowGroupObject* group;
  int16_t kind = kApplicationKind;
  intptr_t refCon = 0;
  std::u16string title;
  void* owner = nullptr;  // the dialog that the window belongs to

  Rect content;  // global
  CGrafPtr port;
  CGrafPtr frame = nullptr;  // pixels of the title bar
  HostLayer layer;

  SysIcon* proxyIcon = nullptr;  // retained

  bool visible = false;
  bool hilited = false;
  bool collapsed = false;
  bool runsModal = false;  // see UiRunModal
  uint32_t activationScope;
  WindowObject* sheetParent = nullptr;
  const WindowObject* hiddenWith = nullptr;  // it collapsed, and this one is to come back with it

  OwnedRegion update = MakeRegion();  // global
  uint32_t updateOffered = 0;         // ticks; 0: not since it became non-empty
  struct Update {
    OwnedRegion visible;  // to be restored, as the pen
    int penHidden;
  };
  std::vector<Update> updating;  // one for each BeginUpdate
  RGBColor background{0xFFFF, 0xFFFF, 0xFFFF};

  Rect userState{}, standardState{};
  struct {
    Rect before{}, after{};
    bool wasInSight = false;
  } fitted;  // when the size of the screen changed last
  PropertyList properties;
  EventTargetObject target;
};

// Front to back, invisible ones included.
const std::vector<WindowObject*>& UiWindows();
bool UiIsWindow(const void* window);
void UiAddWindow(WindowObject* window);
void UiRemoveWindow(WindowObject* window);
void UiForgetFocus(const WindowObject* window);

// To be called after every change of what they go by: groups and sheets; what is shown.
void UiRestack();
void UiFollowActivation();
uint32_t UiScopeOfClass(uint32_t windowClass);
void UiPlaceLayer(WindowObject& window);
void UiPaintBackground(WindowObject& window, const Rect& global);
void UiFollowVisibility(WindowObject& window);

Rect UiStructureOf(const WindowObject& window);  // global

// Gives the window a new content rectangle, as far as handlers agree. `cause`: what the user does.
void UiChangeBounds(WindowObject& window, Rect content, uint32_t cause, bool update);
void UiPlaceSheet(WindowObject& sheet);

void UiAddToUpdate(WindowObject& window, RgnHandle global);
// The window with something to draw whose update event is due; null when there is none.
WindowObject* UiNextUpdate();

// The host gave or took the keys of the whole program.
void UiSetApplicationActive(bool active);

void UiScreenChanged(const Rect& from, const Rect& to);

// Files or text from another program, dropped where the mouse is.
void UiReceiveHostDrop(const HostInput& drop);
void UiForgetDragHandlers(WindowRef window);
void UiForgetDialog(WindowObject& window);
void UiForgetHelp(WindowRef window);

// What ui_controls does for windows; null until the first control is made.
struct WindowControls {
  void (*disposeAll)(WindowRef window);
  void (*draw)(WindowRef window, RgnHandle local);
  bool (*click)(WindowRef window, Point local, uint16_t modifiers);  // by the standard handler
  bool (*key)(WindowRef window, const EventRecord& key);
  void (*activate)(WindowRef window, bool active);
  EventTargetRef (*focus)(WindowRef window);  // null: no control has the focus
  EventTargetRef (*target)(ControlRef control);
  void (*drawOne)(ControlRef control);        // when no handler of its draw event did
  std::string (*describe)(WindowRef window);  // lines of UiTree
};
extern const WindowControls* gWindowControls;

// Gives a text event that no handler took to the text object that has the focus in the window; null
// until the first text object is made. False: it isn't for a text.
extern bool (*gTypeIntoWindow)(WindowRef window, EventRef text);

}  // namespace zv
