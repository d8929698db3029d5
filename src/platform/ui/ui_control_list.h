// Controls from inside, for the platform's own files.
#pragma once

#include <string>
#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_event_targets.h"
#include "platform/ui/ui_lists.h"
#include "platform/ui/ui_properties.h"
#include "platform/ui/ui_window_list.h"

namespace zv {

enum class ControlKind : uint8_t {
  kRoot,
  kPushButton,
  kCheckBox,
  kRadioButton,
  kScrollBar,
  kPopup,
  kListBox,
};

struct ControlTraits {
  ControlKind kind = ControlKind::kRoot;
  bool usesWindowFont = false;
  bool isLive = false;        // scroll bars: the action runs while the thumb is dragged
  bool isFixedWidth = false;  // pop-up buttons: not as narrow as their menu
};

struct ControlObject {
  ControlObject(WindowObject& owner, const Rect& local, const ControlTraits& what)
      : traits(what), window(&owner), bounds(local), target(&owner.target) {}

  ControlTraits traits;
  WindowObject* window;
  Rect bounds;
  std::u16string title;
  bool visible = false;
  bool enabled = true;
  bool active = true;  // of a root: its window is
  int16_t pressed = kNoPart;
  int32_t value = 0, minimum = 0, maximum = 0;
  int32_t viewSize = 0;
  ControlFontStyleRec font;
  ControlActionUPP action = nullptr;
  intptr_t refCon = 0;
  uint32_t commandID = 0;
  MenuRef menu = nullptr;  // of pop-up buttons, retained
  ListRef list = nullptr;  // of list boxes, owned
  PropertyList properties;
  EventTargetObject target;
};

struct ControlPane {
  ControlObject* root = nullptr;
  std::vector<ControlObject*> controls;  // the latest lies in front
  ControlObject* defaultButton = nullptr;
  ControlObject* cancelButton = nullptr;
  ControlObject* focus = nullptr;
};
// Null when the window has no controls.
ControlPane* UiControlsOf(WindowRef window);
// Null for stale references.
ControlObject* UiLiveControl(ControlRef control);

// Its port is the current one while this lives.
class InPortOf {
 public:
  explicit InPortOf(const WindowObject& window) {
    GetPort(&fBefore);
    SetPort(window.port);
  }
  ~InPortOf() { SetPort(fBefore); }
  InPortOf(const InPortOf&) = delete;
  InPortOf& operator=(const InPortOf&) = delete;

 private:
  CGrafPtr fBefore;
};

// In the window's own port, if it is shown.
void UiRedrawControl(ControlObject& control);
void UiSendControlCommand(ControlObject& control);

// How a control looks and where it can be hit.
void UiPaintControl(const ControlObject& control);  // in the current port
void UiEraseControl(const ControlObject& control);
Rect UiPaintedArea(const ControlObject& control);
bool UiCanBeHit(const ControlObject& control);
int16_t UiPartAt(const ControlObject& control, Point local);
ThemeTrackDrawInfo UiTrackOf(const ControlObject& scrollBar);

// The list of a list box, which follows its control.
ListRef UiNewListForBox(WindowRef window, const Rect& bounds, Point cellSize, ListDrawerUPP drawer);
void UiPlaceListBox(ListRef list, const Rect& bounds);
void UiShowListBox(ListRef list, bool shown);
void UiDrawListBox(ListRef list, const Rect& bounds, bool focused);  // in the current port

// By the window's standard handler. True: the control used it.
bool UiClickControls(WindowRef window, Point local, uint16_t modifiers);
bool UiKeyForControls(WindowRef window, const EventRecord& key);

}  // namespace zv
