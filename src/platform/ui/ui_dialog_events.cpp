// What the user does with dialogs.
#include <algorithm>

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_dialog_list.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_modal.h"

namespace zv {
namespace {

constexpr uint32_t kSleep = 15;  // ticks; shorter than a blink of the caret

// Checks the kind as well, since GetDialogFromWindow looks at the owner alone. UiIsWindow comes
// first because the pointer may come straight from an event.
DialogRef DialogOf(WindowRef window) {
  return UiIsWindow(window) && window->kind == kDialogKind ? GetDialogFromWindow(window) : nullptr;
}

// The one in front of all others, whatever tags and palettes lie before it.
DialogRef FrontDialog() {
  for (WindowObject* window : UiWindows()) {
    const DialogRef dialog = window->visible ? DialogOf(window) : nullptr;
    // Those are active whatever else is.
    const bool isBeside =
        window->windowClass == kFloatingWindow || window->windowClass == kToolbarWindow;
    // An active window that is no dialog ends the search with null, so a dialog further down the
    // list gets no keys or null events.
    if (dialog || (!isBeside && IsWindowActive(window))) return dialog;
  }
  return nullptr;
}

// The dialog that an event is for: of updates and activations the one they tell about, else the
// front one.
DialogRef DialogOfEvent(const EventRecord& event) {
  if (event.what == kUpdateEvent || event.what == kActivateEvent)
    return DialogOf(reinterpret_cast<WindowRef>(event.message));
  if (event.what != kMouseDown) return FrontDialog();
  WindowRef window;
  // A press counts just in a window's content. Title bars and the desktop give null; ModalDialog
  // has HandleFrame deal with those before it gets here.
  return FindWindow(event.where, &window) == kInContent ? DialogOf(window) : nullptr;
}

Point ToLocal(const DialogObject& dialog, Point global) {
  const InPortOf port(*dialog.window);
  GlobalToLocal(&global);
  return global;
}

// The character is unsigned, so bytes above 127 count as printable too.
bool IsPrintable(uint8_t character) { return character >= ' '; }

// To the next edit text, or the one before.
void StepFocus(DialogObject& dialog, int direction) {
  const int count = CountDITL(&dialog);
  int item = dialog.focus;
  // After count tries the search is back where it began, so a lone edit text gets its whole text
  // selected again.
  for (int tries = 0; tries < count; ++tries) {
    // Items count from 1, so the step is taken on item - 1. With 5 items, going on from 5 gives (4
    // + 1 + 5) % 5 + 1 = 1, and going back from 1 gives (0 - 1 + 5) % 5 + 1 = 5. Adding count
    // keeps the left side of % from going negative.
    item = (item - 1 + direction + count) % count + 1;
    if (dialog.Item(item)->Kind() != kEditTextItem || dialog.Item(item)->hidden) continue;
    return SelectDialogItemText(&dialog, static_cast<int16_t>(item), 0, 32767);
  }
}

// Returns the focused item's number when the key went to its text, and 0 for Tab, Command keys and
// others that don't edit.
int16_t Type(DialogObject& dialog, const EventRecord& event) {
  const auto character = static_cast<uint8_t>(event.message);
  const DialogItem* item = dialog.Focus();
  if (!item || (event.modifiers & kCommandModifier)) return 0;
  if (character == kTabCharacter) {
    StepFocus(dialog, event.modifiers & kShiftModifier ? -1 : 1);
    return 0;
  }
  const bool edits = IsPrintable(character) || character == kBackspaceCharacter ||
                     (character >= kLeftArrowCharacter && character <= kDownArrowCharacter);
  if (!edits || character == kEscapeCharacter) return 0;
  TEKey(character, item->text->te);
  return dialog.focus;
}

int16_t Press(DialogObject& dialog, const EventRecord& event) {
  const Point local = ToLocal(dialog, event.where);
  // FindDialogItem counts from 0 and gives -1 for a miss, so adding 1 turns a miss into 0, for
  // which Item returns null.
  const auto number = static_cast<int16_t>(FindDialogItem(&dialog, local) + 1);
  const DialogItem* item = dialog.Item(number);
  if (!item) return 0;
  // Letting go of the mouse outside the control makes TrackControl return 0, which is no hit.
  if (item->control) return TrackControl(item->control, local, nullptr) ? number : int16_t{0};
  if (item->Kind() == kEditTextItem && item->text->te) {
    UiFocusDialogItem(dialog, number);
    TEClick(local, event.modifiers & kShiftModifier, item->text->te);
  }
  return number;
}

void Update(DialogObject& dialog) {
  BeginUpdate(dialog.window);
  const OwnedRegion visible = MakeRegion();
  // After BeginUpdate the visible region is cut down to what needs redrawing, so UpdateDialog can
  // pass over items outside it.
  GetPortVisibleRegion(dialog.window->port, visible.get());
  UpdateDialog(&dialog, visible.get());
  EndUpdate(dialog.window);
}

void Idle(DialogObject& dialog) {
  if (const DialogItem* item = dialog.Focus()) TEIdle(item->text->te);
}

void Activate(DialogObject& dialog, bool active) {
  const DialogItem* item = dialog.Focus();
  if (!item || !item->text->te) return;
  if (active)
    TEActivate(item->text->te);
  else
    TEDeactivate(item->text->te);
}

// 0: no item was hit.
int16_t Serve(DialogObject& dialog, const EventRecord& event) {
  const InPortOf port(*dialog.window);
  switch (event.what) {
    case kMouseDown: return Press(dialog, event);
    case kKeyDown:
    case kAutoKey: return Type(dialog, event);
    case kUpdateEvent: Update(dialog); return 0;
    case kActivateEvent: Activate(dialog, event.modifiers & kActiveModifier); return 0;
    case kNullEvent: Idle(dialog); return 0;
    default: return 0;
  }
}

// What Escape presses. A dialog's only button leads out, whatever it says.
int16_t CancelItemOf(const DialogObject& dialog) {
  const auto buttons = std::ranges::count(dialog.items, kButtonItem, &DialogItem::Kind);
  // Without a cancel item, a lone button stands in through the default item. If that button is
  // item 1, Escape gives 1; with two buttons it gives 0 and presses nothing. Kind masks the
  // disabled bit, so disabled buttons count too.
  return dialog.cancelItem || buttons != 1 ? dialog.cancelItem : dialog.defaultItem;
}

// Return and Escape press their buttons.
bool PressByKey(DialogObject& dialog, const EventRecord& event, int16_t* number) {
  // Auto-repeat is left out, so a key held down doesn't press button after button.
  if (event.what != kKeyDown) return false;
  const auto character = static_cast<uint8_t>(event.message);
  const bool accepts = character == kReturnCharacter || character == kEnterCharacter;
  const bool cancels =
      character == kEscapeCharacter || (character == '.' && (event.modifiers & kCommandModifier));
  const int16_t hit = accepts ? dialog.defaultItem : cancels ? CancelItemOf(dialog) : int16_t{0};
  const DialogItem* item = dialog.Item(hit);
  // The control is sent Return whichever key it was. False lets the event go on to DialogSelect.
  if (!item || !item->control ||
      !HandleControlKey(item->control, 0, kReturnCharacter, event.modifiers))
    return false;
  *number = hit;
  return true;
}

// Presses outside the dialog, and on its title.
bool HandleFrame(const DialogObject& dialog, const EventRecord& event) {
  if (event.what != kMouseDown) return false;
  WindowRef window;
  const int16_t part = FindWindow(event.where, &window);
  if (window == dialog.window && part == kInContent) return false;
  if (window == dialog.window && part == kInDrag)
    DragWindow(window, event.where, nullptr);
  else
    SysBeep(1);
  return true;
}

}  // namespace

Boolean IsDialogEvent(const EventRecord* event) { return DialogOfEvent(*event) != nullptr; }

Boolean DialogSelect(const EventRecord* event, DialogRef* dialog, int16_t* item) {
  const DialogRef served = DialogOfEvent(*event);
  if (!served) return false;
  const int16_t hit = Serve(*served, *event);
  // The dialog may be gone after Serve, so that is checked before its items are looked at. A
  // disabled item has had its press or key by now; it just isn't reported.
  if (!hit || !LowIsLive(served) || !served->Item(hit)->IsEnabled()) return false;
  if (dialog) *dialog = served;
  if (item) *item = hit;
  return true;
}

void ModalDialog(ModalFilterUPP filter, int16_t* item) {
  *item = 0;
  const DialogRef dialog = FrontDialog();
  while (LowIsLive(dialog)) {
    EventRecord event;
    // The result isn't looked at, because null events must go through as well: Serve uses them to
    // blink the caret.
    WaitNextEvent(kEveryEvent & ~kHighLevelEventMask, &event, kSleep, nullptr);
    if (filter && filter(dialog, &event, item)) return;
    if (!LowIsLive(dialog)) return;
    // When the program has to end, the dialog is left as if the user had chosen: the cancel item,
    // else the default one, but at least 1. Cancel 0 and default 3 give 3; both 0 give 1.
    if (HostMustEnd() || UiQuitIsWaiting()) {
      *item = dialog->cancelItem ? dialog->cancelItem : std::max<int16_t>(dialog->defaultItem, 1);
      return UiLeave();
    }
    if (PressByKey(*dialog, event, item)) return;
    // DialogSelect picks the dialog by the event, so updates of other dialogs are served from this
    // loop too.
    if (!HandleFrame(*dialog, event) && DialogSelect(&event, nullptr, item)) return;
  }
}

}  // namespace zv
