/*
 * Turns the event codes that the application reports for a form into calls of the dialog's own
 * handlers. DispatchFormEvent finds the dialog by its context and passes the event to FormEvent,
 * which picks a handler by code. ClickIn and DescribeDrag prepare what the click and drag handlers
 * receive. A handler may end the dialog, so the code looks the context up again before it touches
 * the object afterwards.
 */
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/dialogs/dialog_call.h"

namespace zv {
namespace {

enum FormEvent : uint8_t {
  kClicked = 4,
  kCommitted = 10,
  kActivated = 11,
  kDeactivated = 12,
  kDoubleClicked = 13,
  kLosesFocus = 14,
  kGotFocus = 15,
  kDropped = 16,
  kKeyComes = 17,
  kMenuChosen = 18,
  kDataChanged = 20,
  kDraggedOver = 21,
  kPressed = 25,
  kTimer = 27,
  kKeyDone = 28,
  kSizeChanged = 29,
  kEvent31 = 31,
  kBevelMenu = 38,
};

constexpr int16_t kEditMenu = 262;

// Its item 2 is a line.
bool EditCommandOf(int16_t item, EditCommand& command) {
  // Item 1 becomes kEditUndo, and items 3 to 7 are cast as they are, so those EditCommand values
  // must equal the item numbers. On false, command stays unset.
  if (item < 1 || item == 2 || item > 7) return false;
  command = item == 1 ? kEditUndo : static_cast<EditCommand>(item);
  return true;
}

}  // namespace

void VDialZv::DispatchFormEvent(intptr_t context, const EventRecord* event,
                                const unsigned char* object, int32_t code) {
  VDialZv* dialog = FindByContext(context);
  if (!dialog) return;
  const StPort port;
  VStr<80> name;
  if (object) name.FromPString(object);
  // A null event becomes a default record. The low byte alone selects the handler, so 0x0104
  // counts as 4, a click.
  dialog->FormEvent(event ? *event : EventRecord(), name, code & 0xFF);
  // EndUpdate closes what Change began during the handler, provided that the dialog still exists.
  if (FindByContext(context) == dialog) dialog->EndUpdate();
}

void VDialZv::FormEvent(const EventRecord& event, const VString& object, int32_t code) {
  const int16_t page = GetCurrentPage();
  switch (code) {
    case kClicked:
    case kBevelMenu: OnEvent4(object, page, ClickIn(object, event)); break;
    case kPressed: OnEvent25(object, page, ClickIn(object, event)); break;
    case kDoubleClicked: OnEvent13(object, page, ClickIn(object, event)); break;
    case kCommitted: OnEvent10(); break;
    case kActivated: OnEvent11(); break;
    case kDeactivated: OnEvent12(); break;
    case kLosesFocus: OnEvent14(object, page); break;
    case kGotFocus: OnEvent15(object, page); break;
    case kDropped: OnEvent16(DescribeDrag(), page); break;
    case kDraggedOver: OnEvent21(DescribeDrag(), page); break;
    case kKeyComes:
    case kKeyDone: {
      VKeySwitch key(event);
      code == kKeyComes ? OnEvent17(object, page, key) : OnEvent28(object, page, key);
      break;
    }
    case kMenuChosen: {
      const int16_t menu = HighOfPair(event.message), item = LowOfPair(event.message);
      EditCommand command;
      // Other menus go on by menu and item number, unless the message is zero.
      if (menu != kEditMenu) {
        if (event.message) MenuItemSelected(menu, item);
      } else if (EditCommandOf(item, command)) {
        EditCommandSelected(command);
      }
      break;
    }
    case kDataChanged: {
      // Kept in a local, because fContext can't be read if ObjectHit destroys this dialog.
      const intptr_t context = fContext;
      fIsDataChange = true;
      ObjectHit(object, page);
      if (FindByContext(context) == this) fIsDataChange = false;
      break;
    }
    case kTimer: TimerElapsed(page); break;
    case kSizeChanged: Resized(page); break;
    case kEvent31: OnEvent31(object, page); break;
    default: break;
  }
}

// Gives the click relative to the object's top left corner: a local h of 120 in an object at x 100
// gives x 20.
VDialZv::ObjectClick VDialZv::ClickIn(const VString& object, const EventRecord& event) {
  Point place = event.where;
  if (fWindow) {
    const StPort port(GetWindowPort(fWindow));
    GlobalToLocal(&place);
  }
  const VRect area =
      GetObjectRect(std::string(ByteView(object).operator std::string_view()).c_str());
  ObjectClick click;
  // The difference is taken in 64 bits, so it can't overflow before it is clamped.
  click.x = ClampToPort(int64_t{place.h} - area.GetX());
  click.y = ClampToPort(int64_t{place.v} - area.GetY());
  click.control = event.modifiers & kControlModifier;
  click.command = event.modifiers & kCommandModifier;
  click.option = event.modifiers & kOptionModifier;
  click.isByKey = event.what == kKeyDown;
  return click;
}

VDialZv::Drag VDialZv::DescribeDrag() {
  DialogCall call(fContext);
  call.Do(kZvDescribeDrag);
  Drag drag;
  drag.target.FromPString(call.name);
  drag.source.FromPString(call.text);
  drag.first = HighOfPair(call.long2);
  drag.second = LowOfPair(call.long2);
  drag.targetValue = static_cast<int32_t>(call.long3);
  drag.sourceContext = call.long4;
  drag.sourceValue = static_cast<int32_t>(call.long5);
  // Without a source context there is no dialog to ask for its page, so sourcePage isn't set here.
  if (!drag.sourceContext) return drag;
  DialogCall page(drag.sourceContext);
  page.Do(kZvDialogPage);
  drag.sourcePage = static_cast<int16_t>(page.long2);
  return drag;
}

}  // namespace zv
