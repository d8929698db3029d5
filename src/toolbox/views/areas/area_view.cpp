/*
 * Takes the events that a form or dialog hands to an area and plays them to a tree of frames.
 * HandleAreaEvent turns each one into a platform record, notes what the port shows, and branches
 * by kind; the answer goes back inside the same event. Keys run from the frame with the focus to
 * the view and then to the shortcuts, while commands from frames climb through HandleMessage and
 * SendCommand to HandleCommand and at last the dialog. Mouse, tip and idle work share the hovered
 * frame. Much of this can end with the view deleted, so a FrameRef to the view is tested before
 * members are used again.
 */
#include "toolbox/views/areas/area_view.h"

#include <algorithm>
#include <cwctype>
#include <iterator>

#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/basic/control.h"
#include "toolbox/controls/basic/menu_button.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/screen/help_tip.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/resting_tip.h"
#include "toolbox/views/frames/window.h"

namespace zv {
namespace {

// Around a window that nobody has put a view around, as those that an area has for itself. It goes
// with its last area.
class AreaWindow final : public VWindow {
 public:
  explicit AreaWindow(WindowRef window) : VWindow(nullptr, window) {}
};

// A null window gives a null parent. An AreaWindow made here has no owner in this function: the
// destructor of the last area inside destroys it.
VWindow* WindowAround(WindowRef reference) {
  if (!reference) return nullptr;
  if (VWindow* known = VWindow::GetOwnerWindow(reference)) return known;
  return new AreaWindow(reference);
}

// As the platform tells events: in global coordinates, with plain characters.
EventRecord AsRecord(const ZvEvent& event, WindowRef window) {
  // The top bit only marks the message as a key. It is taken off so that 0x80000041 reaches the
  // key code as 0x41.
  constexpr uint32_t kIsKey = 1u << 31;
  EventRecord record{event.what, event.message, event.when, {}, event.modifiers};
  if (event.what == kZvAreaKeyDown || event.what == kZvAreaAutoKey)
    record.message = static_cast<uint32_t>(event.message) & ~kIsKey;
  Rect content{};
  if (window) GetWindowBounds(window, kWindowContentRgn, &content);
  // The event counts from the content's corner: with content at top 100, a v of 20 becomes 120.
  // Without a window the content stays all zero and the place is passed on as it came.
  record.where = {static_cast<int16_t>(event.where.v + content.top),
                  static_cast<int16_t>(event.where.h + content.left)};
  return record;
}

// Besides a key that was used, the default covers other results too: the form then has nothing
// more to do with the key.
intptr_t AnswerOf(KeyResult result) {
  switch (result) {
    case kKeyNotUsed: return kZvNotDone;
    case kKeyLeavesForward: return kZvKeyToNext;
    case kKeyLeavesBackward: return kZvKeyToPrevious;
    default: return kZvRunMethod;
  }
}

// The event is an index into the table, so the event codes must run on from kZvAreaUndo in just
// this order. Two above it gives kEditCopy. The range isn't checked: HandleAreaEvent calls this
// for its seven edit cases.
EditCommand EditCommandOf(uint16_t event) {
  constexpr EditCommand kCommands[] = {kEditUndo,  kEditCut,       kEditCopy, kEditPaste,
                                       kEditClear, kEditSelectAll, kEditRedo};
  return kCommands[event - kZvAreaUndo];
}

// Several menus may have one command.
bool IsNamed(VFrame& frame, const VString& name) {
  // A control is known by the name of its command; menu buttons, and whatever has no command, go
  // by their own name. A frame with neither matches nothing.
  const bool hasCommand = frame.IsControl() && frame.GetKindCode() != int32_t{"XMBU"_4};
  const VCommand* command = hasCommand ? static_cast<const VControl&>(frame).GetCommand() : nullptr;
  const VString* own = command ? &command->GetNameString() : frame.GetName();
  return own && own->CompareNoWildcard(name, false) == 0;
}

// Inside the view, however deep; null: there is none.
VFrame* FindNamed(const VView& view, const VString& name) {
  // Depth first, so a view is tried before its children and the first match wins. A hidden view
  // hides all that is in it from the search.
  for (VFrame* child : view.GetChildren()) {
    if (!child->IsVisible()) continue;
    if (IsNamed(*child, name)) return child;
    VFrame* inside = child->IsView() ? FindNamed(static_cast<const VView&>(*child), name) : nullptr;
    if (inside) return inside;
  }
  return nullptr;
}

// Of the bars, whose menus open as those of the menu bar do. Null: none has a title that begins so.
VMenuButton* FindBarMenu(const VView& view, int16_t letter) {
  for (VFrame* child : view.GetChildren()) {
    if (!child->IsVisible()) continue;
    auto* menu = dynamic_cast<VMenuButton*>(child);
    const VString* title = menu && menu->IsUsable() ? menu->GetName() : nullptr;
    // Just the title is put in upper case, so the letter must come as a capital: 'F' finds "file"
    // and "File", 'f' finds neither.
    if (title && std::towupper(title->GetCharAt(1)) == static_cast<wint_t>(letter)) return menu;
    menu = child->IsView() ? FindBarMenu(static_cast<const VView&>(*child), letter) : nullptr;
    if (menu) return menu;
  }
  return nullptr;
}

// The port's clip, if the port is the window's.
void NoteShownPart(WindowRef window, VRect& shown) {
  // When something else is the port, as a printed page, the part noted before stays valid.
  CGrafPtr port;
  GetPort(&port);
  if (!window || port != GetWindowPort(window)) return;
  const OwnedRegion clip = MakeRegion();
  GetClip(clip.get());
  Rect bounds;
  GetRegionBounds(clip.get(), &bounds);
  // An empty rectangle would mean "no limit" to GetVisibleRegion. A clip that shows nothing is
  // therefore noted as one dot outside the content, which leaves nothing of the area visible.
  const VRect nothing(-1, -1, 1, 1);
  shown = EmptyRect(&bounds) ? nothing
                             : VRect(bounds.left, bounds.top, bounds.right - bounds.left,
                                     bounds.bottom - bounds.top);
}

// A click in the coordinates of a frame of the same window.
VClic ClickIn(const VFrame& frame, const EventRecord& event, WindowRef window) {
  // The frame's origin is taken off: a click at 50 in the window is at 20 in a frame that begins
  // at 30.
  VClic click(event, window);
  int32_t h, v;
  frame.GetOrigin(h, v);
  click.Offset(-h, -v);
  return click;
}

}  // namespace

VPlugIn::VPlugIn(const AreaPlace& place, MessageTarget* dialog)
    : VDockView(nullptr), fDialog(dialog) {
  // The calls below name VFrame, so they run its own versions and no override of a class between.
  // The first asks for no redraw because the second one does.
  SetLookID(kThemeLook);
  VFrame::AttachTo(WindowAround(place.window));
  const Rect& rect = place.rect;
  VFrame::SetPosition(rect.left, rect.top, Redraw::kNone);
  VFrame::SetSize(rect.right - rect.left, rect.bottom - rect.top, Redraw::kLater);
}

VPlugIn::~VPlugIn() {
  VView::MarkDestroying();
  // The parent must be read before the view is detached, as it can't be found afterwards. The cast
  // gives null for a window that has a view of its own, and that one is left alone.
  auto* window = dynamic_cast<AreaWindow*>(GetParent());
  VFrame::AttachTo(nullptr);
  if (window && window->GetChildren().empty()) DestroyFrame(window);
}

// Looks at the direct children of the window and no deeper. Areas without a name are passed over,
// and of two with the same name the first is returned.
VPlugIn* VPlugIn::Find(WindowRef window, const VString& name) {
  VWindow* around = VWindow::GetOwnerWindow(window);
  if (!around) return nullptr;
  for (VFrame* frame : around->GetChildren()) {
    auto* area = dynamic_cast<VPlugIn*>(frame);
    if (area && area->GetName() && area->GetName()->CompareNoWildcard(name, false) == 0)
      return area;
  }
  return nullptr;
}

// Without a resource file nothing changes. Otherwise the old shortcuts are deleted, so a pointer
// that GetShortcut gave before must not be used after this.
void VPlugIn::LoadCommands(int16_t id) {
  VMacResFile* file = VEngine::GetHostResFile();
  if (!file) return;
  fCommands.LoadCommands(*file, id);
  fShortcuts.clear();
  for (const KeyShortcut& stored : LoadKeyShortcuts(*file, id))
    fShortcuts.push_back(std::make_unique<VShortcut>(stored));
}

// The view keeps ownership of what it returns. If several keys have the same command, the first
// one loaded is found; null means the command has none.
VShortcut* VPlugIn::GetShortcut(int32_t command) {
  const auto found = std::ranges::find(fShortcuts, command, &VShortcut::GetCommandNumber);
  return found == fShortcuts.end() ? nullptr : found->get();
}

// --- Events ---

ZvEvent VPlugIn::HandleAreaEvent(const AreaPlace& place, ZvEvent event) {
  const EventRecord record = AsRecord(event, place.window);
  if (event.what != kZvAreaUpdate) NoteShownPart(place.window, fShown);  // which may be a part
  switch (event.what) {
    case kZvAreaIdle: BeIdle(); break;
    case kZvAreaMouseDown: event.message = Press(record); break;
    case kZvAreaKeyDown:
    case kZvAreaAutoKey: event.message = TakeKey(record); break;
    case kWheelEvent: TurnWheel(record); break;
    case kZvAreaMouseMoved: FollowMouse(record); break;

    // The page on which the area stands comes in the horizontal place; ShowOnPage compares with it
    // later.
    case kZvAreaInitialise: fPage = event.where.h; break;
    case kZvAreaOpened: event.message = fActive ? kZvTakesFocus : 0; break;  // not shown yet
    case kZvAreaEnd:
      // The focus is taken away before the question, whatever the answer. CanCloseArea isn't asked
      // when the program closes the window, so then the area can't refuse. A refusal skips
      // CloseArea.
      fFocusMgr.Deactivate();
      if (event.message != kZvClosedByProgram && !CanCloseArea())
        event.message = kZvStaysOpen;
      else
        CloseArea();
      break;

    case kZvAreaUpdate:
      event.message = 0;
      // Drawing takes its origin from the frame, so the area is put where the form has it now
      // before anything is drawn.
      Place(place);
      DrawArea();
      break;
    case kZvAreaPrintHeight: event.message = place.rect.bottom - place.rect.top; break;
    case kZvAreaPrint:
      Place(place);
      DrawArea();
      break;
    case kZvAreaResized:
    case kZvAreaWillResize: Place(place); break;
    case kZvAreaPageChanged: ShowOnPage(static_cast<int16_t>(event.when)); break;

    // An area that has the focus already isn't activated a second time.
    case kZvAreaSelect:
      if (!fActive)  // not shown yet, if the form begins with it
        event.message = kZvNotDone;
      else if (!HasFocus())
        ActivateArea();
      break;
    case kZvAreaDeselect: {
      constexpr intptr_t kStays = 1;
      const FrameRef self(this);
      // With this message the area is asked whether it could let go, but keeps its focus.
      // CanResignFocus may end the view, hence the test of self before DeactivateArea.
      const bool stays = event.message == kStays;
      if (!CanResignFocus())
        event.message = kZvKeepsFocus;
      else if (self && !stays)
        DeactivateArea();
      break;
    }

    case kZvAreaUndo:
    case kZvAreaCut:
    case kZvAreaCopy:
    case kZvAreaPaste:
    case kZvAreaClear:
    case kZvAreaSelectAll:
    case kZvAreaRedo: Edit(EditCommandOf(event.what)); break;
    case kZvAreaEditMenu: UpdateEditMenu(); break;

    case kZvAreaDragOver:
    case kZvAreaDrop: {
      // The message holds the address of the dragged object. The refusal is therefore written into
      // the modifiers.
      const auto& object = *reinterpret_cast<const ZvDragged*>(event.message);
      const VClic place = ClickIn(*this, record, GetWindowRef());
      if (!TakeObject(object, place, event.what == kZvAreaDrop)) event.modifiers = kZvRefusesDrop;
      break;
    }
    default: break;
  }
  return event;
}

// --- Place ---

void VPlugIn::Place(const AreaPlace& place) {
  const Rect& rect = place.rect;
  SetPosition(rect.left, rect.top, Redraw::kLater);
  SetSize(rect.right - rect.left, rect.bottom - rect.top, Redraw::kLater);
}

void VPlugIn::ShowOnPage(int32_t page) {
  // Page 0 leaves the visibility as it is. An area on page 2 is shown when 2 comes and hidden for
  // any other number.
  constexpr int32_t kEveryPage = 0;
  if (fPage != kEveryPage) SetVisible(page == fPage);
}

// An empty fShown means that no clip has been noted yet, so nothing is cut off.
void VPlugIn::GetVisibleRegion(VRegion& region) {
  VDockView::GetVisibleRegion(region);
  if (!fShown.IsEmpty()) region.IntersectRect(fShown);
}

// Paints into whatever port is current, which may be a printed page. The origin is pushed first
// since frames draw in their own coordinates; the painter lives no longer than this call, so
// nothing is popped.
void VPlugIn::DrawArea() {
  CGrafPtr port;
  GetPort(&port);
  VScreenPainter painter(port);
  painter.SetColorTableKind(GetLookID());
  painter.PushOrigin(fOriginH, fOriginV);
  painter.BeginFrame(*this);
  DrawAll(painter);
  painter.BeginDrawing(false);
}

// --- Mouse ---

// A press beside a text that isn't valid reaches nobody.
bool VPlugIn::DispatchClick(VClic& click) {
  // A release isn't checked: the press before it was.
  VFrame* focus = click.IsReleased() ? nullptr : fFocusMgr.GetFocus();
  if (focus) {
    const FrameRef self(this);
    const FramePlace place = focus->GetPlace();
    // The place of the focus is in the window and the click in the view, so the view's origin is
    // taken off: 130 in an area at 100 becomes 30. A click inside the focus itself never asks it
    // to resign.
    const VRect area(place.originH - fOriginH, place.originV - fOriginV, place.width, place.height);
    if (!area.Contains(click) && (!focus->CanResignFocus() || !self)) return true;
  }
  return VDockView::DispatchClick(click);
}

intptr_t VPlugIn::Press(const EventRecord& event) {
  const FrameRef self(this);
  fTipIsDone = true;
  SetTipFlag(true);
  // Brings the commands up to date before the click can act on them. This may end the view, and
  // the answer to the form is the same then.
  PropagateState(true);
  if (!self) return kZvRunMethod;
  VClic click = ClickIn(*this, event, GetWindowRef());
  click.CountClicks();
  DispatchClick(click);
  return kZvRunMethod;
}

// Like a press, but a resting tip isn't dismissed and the event goes back with no answer of its
// own.
void VPlugIn::TurnWheel(const EventRecord& event) {
  const FrameRef self(this);
  PropagateState(true);
  if (!self) return;
  VClic click = ClickIn(*this, event, GetWindowRef());
  DispatchWheel(click);
}

void VPlugIn::FollowMouse(const EventRecord& event) {
  const VClic place = ClickIn(*this, event, GetWindowRef());
  // Moves that lead nowhere stop here. So fMouseCame keeps the time at which the mouse came to
  // rest, from which the tip is timed.
  if (place.GetX() == fMouse.GetX() && place.GetY() == fMouse.GetY()) return;
  fMouse.Set(place.GetX(), place.GetY());
  fMouseCame = TickCount();
  // Both are held by FrameRef because MouseLeave below may delete the view or the new target.
  const FrameRef self(this), target(GetFocusTarget(place, false));
  const bool entered = !(fHover == target.get());
  if (entered) {
    if (fHover) fHover->MouseLeave();
    if (!self) return;
    // The old frame has left before the new one hears that it is entered. Over no frame this
    // empties fHover, and a new frame may show its tip again.
    fHover = target;
    fTipIsDone = false;
  }
  if (!target) return;
  VClic inside = ClickIn(*target.get(), event, GetWindowRef());
  target->MouseMoved(inside, entered);
}

// Called from BeIdle, which finds out that the mouse is gone. The place is set to -1, -1 so that a
// return to the same spot counts as a move.
void VPlugIn::LeaveMouse() {
  const FrameRef self(this);
  if (fHover) fHover->MouseLeave();
  if (!self) return;
  fHover = {};
  fMouse.Set(-1, -1);
  SetTipFlag(false);
  if (VCursor* cursor = GetToolboxCursor()) cursor->SetCursorID(-1);
}

void VPlugIn::ShowTip() {
  // If no tip came up yet, the flag stays false and the next idle event tries again. A press or a
  // key sets it until another frame is entered.
  if (!fTipIsDone && fHover && IsWindowHilited())
    fTipIsDone = ShowRestingTip(fHover.get(), this, fMouseCame);
}

void VPlugIn::BeIdle() {
  // Each step may end the view, so self is tested before each following one. The order matters:
  // the change of the window is passed on before the focus is looked after, and the tip comes
  // last.
  const FrameRef self(this);
  if (fHover) {
    int32_t h, v;
    GetMouseLocal(h, v);
    if (!ContainsLocalPoint({h, v})) LeaveMouse();
  }
  const bool windowIsActive = self && IsWindowHilited();
  // Frames hear of the window only when its state differs from the one noted last, not with every
  // idle event.
  if (self && windowIsActive != fWindowIsActive) {
    fWindowIsActive = windowIsActive;
    PropagateWindowActivated(windowIsActive);
  }
  if (self && windowIsActive && HasFocus()) fFocusMgr.EnsureFocus();
  if (self && HasFocus()) fFocusMgr.FocusIdle();
  if (self) PropagateState(false);
  if (self) ShowTip();
}

// --- Keys ---

intptr_t VPlugIn::TakeKey(const EventRecord& event) {
  // The first half of a character isn't a key yet. It waits in fKey for the second one and counts
  // as taken meanwhile.
  if (!fKey.SetFromEvent(event, true)) return kZvRunMethod;
  const FrameRef self(this);
  fTipIsDone = true;
  SetTipFlag(true);
  PropagateState(true);
  if (!self) return kZvRunMethod;
  // The handlers get fKey itself and may change it, or it may go with the view. The shortcuts are
  // compared with this copy, the key as it was typed.
  const VKeySwitch key = fKey;
  KeyResult result = fFocusMgr.HandleKey(fKey, false);
  if (self && result == kKeyNotUsed) result = HandleKey(fKey);
  if (self && result == kKeyNotUsed) result = TakeShortcut(key);
  return AnswerOf(result);
}

KeyResult VPlugIn::TakeShortcut(const VKeySwitch& key) {
  const auto found = std::ranges::find_if(
      fShortcuts, [&](const auto& shortcut) { return shortcut->Matches(key); });
  if (found == fShortcuts.end()) {
    // A stored shortcut goes before the menus. Otherwise Option with F opens the bar menu whose
    // title begins with F; with Command held too, no menu is looked for.
    const bool isForMenus = key.HasOptionKey() && !key.HasCommandKey();
    VMenuButton* menu = isForMenus ? FindBarMenu(*this, key.GetKey()) : nullptr;
    if (menu) menu->OpenMenu();
    return menu ? kKeyUsed : kKeyNotUsed;
  }
  const VShortcut& shortcut = **found;
  // Kept by value, because handling the command may reload the shortcuts or end the view.
  const int32_t number = shortcut.GetCommandNumber();
  VCommand* command = GetCommand(number);
  if (!command || !command->IsEnabled())
    return VEngine::IsEnvironmentMode2() && HandleUnboundShortcut(number) ? kKeyNotUsed : kKeyUsed;
  // The value is turned before the message goes out, so the handler reads the new one: 0 becomes
  // 1, any other value 0.
  if (shortcut.Toggles()) command->SetLong(nullptr, command->GetLong() == 0, Redraw::kLater);
  HandleMessage(this, number, 0);
  return kKeyUsed;
}

void VPlugIn::ActivateArea() {
  // The view is marked before its manager wakes. A frame that asks for the focus meanwhile then
  // gets it through HandleMessage instead of just being remembered.
  SetFocused(true);
  fFocusMgr.Activate();
}

void VPlugIn::DeactivateArea() {
  // The mark goes first here too, so a request during the change is only remembered.
  SetFocused(false);
  fFocusMgr.Deactivate();
}

// --- Editing ---

// Undo is for whoever keeps the steps; all others are for what has the focus, as long as that can
// be edited at all.
VFrame* VPlugIn::EditTarget(EditCommand command) {
  // If the focus has nothing to edit and the view is an edit target, Paste goes to the view. Undo
  // in the same case does too, but without such a view it has no target, while Paste falls back to
  // the focus, which may be null.
  VFrame* focus = HasFocus() ? fFocusMgr.GetFocus() : nullptr;
  const bool isUndo = command == kEditUndo || command == kEditRedo;
  if (focus && (focus->IsEditTarget() || (!isUndo && focus->GetEditState() != 0))) return focus;
  return IsEditTarget() ? this : isUndo ? nullptr : focus;
}

void VPlugIn::Edit(EditCommand command) {
  VFrame* target = EditTarget(command);
  // Commands that the target doesn't offer at the moment end here, so callers needn't ask first.
  if (!target || !(target->GetEditState() & EditBit(command))) return;
  const FrameRef self(this);
  PropagateState(true);
  if (!self) return;
  // Straight to HandleCommand: by HandleMessage the command would come back to this method without
  // end.
  if (target == this) {
    HandleCommand(this, command, 0);
    return;
  }
  // A frame may pass the command up to the view again. While this is set, SendCommand gives it to
  // HandleCommand and doesn't start over.
  fPassesEdit = true;
  target->HandleMessage(this, command, 0);
  if (self) fPassesEdit = false;
}

void VPlugIn::UpdateEditMenu() {
  int32_t state = 0;
  // Each command is asked for by itself, as their targets can differ: the Undo bit may come from
  // the view and the Paste bit from a text inside it.
  for (int32_t number = kEditUndo; number <= kEditSelectAll; ++number) {
    const auto command = static_cast<EditCommand>(number);
    if (VFrame* target = EditTarget(command)) state |= target->GetEditState() & EditBit(command);
  }
  // Both texts stay empty when nobody keeps the steps.
  VStr<31> undo, redo;
  if (VFrame* target = EditTarget(kEditUndo)) {
    target->GetUndoText(undo);
    target->GetRedoText(redo);
  }
  fCommands.UpdateEditCommands(state, undo, redo, Redraw::kLater);
  VEngine::SetMenuEnableBits(state, undo, redo);
}

// --- Messages ---

intptr_t VPlugIn::SendCommand(VObject* sender, int32_t command, intptr_t parameter) {
  // Edit commands are sent to their target, whoever sent them, and count as done even if there was
  // none.
  if (command <= kEditSelectAll && !fPassesEdit) {
    Edit(static_cast<EditCommand>(command));
    return 1;
  }
  const FrameRef self(this);
  MessageTarget* const dialog = fDialog;
  if (HandleCommand(sender, command, parameter)) return 1;
  // The dialog gets what the view left over, but no edit commands, and nothing once the view is
  // gone.
  return self && dialog && command > kEditSelectAll
             ? dialog->HandleMessage(sender, command, parameter)
             : 0;
}

intptr_t VPlugIn::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  // Positive numbers are commands; the rest are notices and questions from frames.
  if (message > 0) return SendCommand(sender, message, parameter);
  switch (message) {
    case kRequestFocus:
      // Another object of the form has the keys: two carets would show.
      if (HasFocus()) return fFocusMgr.HandleMessage(sender, message, parameter);
      fFocusMgr.RememberFocus(static_cast<VFrame*>(sender));
      return 0;
    case kFrameLeaves:
      // The frame is forgotten before it goes, so no MouseLeave is sent to it later. The focus
      // manager must hear of it as well.
      if (fHover == static_cast<VFrame*>(sender)) fHover = {};
      return fFocusMgr.HandleMessage(sender, message, parameter);
    case kQueryWindowActive: return IsWindowHilited();
    // The parameter is the address at which the asker wants the frame, null if there is none.
    case kQueryHoverFrame: *reinterpret_cast<VFrame**>(parameter) = fHover.get(); return 1;
    case kStopIdleWork: PropagateState(true); return 1;
    default:
      return message >= kFirstFocusMessage && message <= kLastFocusMessage
                 ? fFocusMgr.HandleMessage(sender, message, parameter)
                 : 0;
  }
}

// --- Scripts ---

bool VPlugIn::FindPart(PView name, PView row, Rect& inWindow) {
  VStr<255> wanted;
  wanted.FromPString(name);
  // This version knows no rows, so a name for one finds nothing. The rectangle is left as it was
  // when the answer is false.
  const VFrame* part = row.empty() ? FindNamed(*this, wanted) : nullptr;
  if (!part) return false;
  const FramePlace place = part->GetPlace();
  VRect(place.originH, place.originV, place.width, place.height).ToQDRect(inWindow);
  return true;
}

}  // namespace zv
