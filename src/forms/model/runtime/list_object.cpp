/*
 * Connects a form object with the hierarchical list that its variable refers to. ShowList claims
 * the list, gives it settings and a place and keeps it in fShown; LeaveList gives it up again.
 * Methods can replace or free the list at any time, so the other members get it through ShownList,
 * which checks that it is still the variable's list and still owned by this object. The list notes
 * what clicks and keys did in its changes; the object takes these out and then calls the form's
 * methods.
 */
#include "forms/model/runtime/list_object.h"

#include <algorithm>
#include <utility>

#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/wheel_lines.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_controls.h"
#include "shell/design_host.h"
#include "toolbox/controls/text/entry_mask.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

void ApplySettings(const ControlRecord& settings, HListOptions& options) {
  options.font = settings.text.font;
  options.size = settings.text.size;
  options.textColor = settings.text.foreColour;
  options.backgroundColor = settings.text.backColour;
  // Without entry settings only font and colours are set; the list keeps its own choice of
  // editing, multiple selection and filter.
  if (!settings.entry) return;
  options.isEditable = settings.entry->isEnterable;
  options.allowsSeveral = settings.entry->selectsSeveralRows;
  const EntryMask filter(settings.entry->filter);
  options.isFiltered = !filter.IsEmpty();
  options.filter = filter.GetFirstCharacterSet();
}

// The row must exist, since its item is used unchecked. The text is measured in the row's own
// style: with the right edge at 200, a text that starts at 40 and is 156 wide ends at 196, beyond
// 195, and counts as cut off.
bool IsCutOff(const HList& list, int32_t row) {
  constexpr int kMargin = 5;
  const HListItem& item = *HListGetRowItem(&list, row);
  const FontSaver font;
  UseFontOf({.font = list.options.font, .size = list.options.size, .face = item.style});
  const int width = TextWidth(item.text.data(), 0, static_cast<int>(item.text.size()));
  return HListGetRowTextRect(list, row).pen.h + width > list.view.rowArea.right - kMargin;
}

}  // namespace

VFormObject_List::VFormObject_List(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject_Control(context, record, part) {
  wantsIdle = true;
}

// The list can outlive the object, so it must not keep it as its owner.
VFormObject_List::~VFormObject_List() { LeaveList(); }

void VFormObject_List::GoToElement(int32_t row, const VFormObjectRef*) {
  HList* list = ShownList();
  if (!list) return;
  const ObjectClip clip(*this);
  HListRebuildIfNeeded(*list);
  HListItem* selected = HListGetSelectedItem(*list);
  // Row 0 or below means the selected item, or row 1 if nothing is selected. A row past the end
  // has no item, and nothing happens.
  HListItem* item = row <= 0 && selected ? selected : HListGetRowItem(list, std::max(row, 1));
  if (!item) return;
  if (item != selected) HListSelectItem(*list, *item, true);
  HListDraw(*list);
  HListEditSelectedItem(*list);
}

bool VFormObject_List::AcceptsFocus(FocusReason reason) {
  return ListOfObject(*this) && VFormObject_Control::AcceptsFocus(reason);
}

// --- In the window ---

bool VFormObject_List::HasRoomyRows() { return GetContext().GetDialogContext() != nullptr; }

HList* VFormObject_List::ShownList() {
  // The variable is compared before the owner is read, because fShown may point to a list that is
  // gone.
  return fShown && fShown == ListOfObject(*this) && fShown->owner == this ? fShown : nullptr;
}

// Also used for a list that is shown already: it then gets the present settings and frame again
// and keeps its scroll bar.
HList* VFormObject_List::ShowList() {
  if (!ShownList()) LeaveList();
  const WindowRef window = FindFormWindowRef(GetContext());
  fShown = window && !IsInIdleRow() ? GetObjectHierList(*this, this) : nullptr;
  if (!fShown) return nullptr;
  ApplySettings(Settings(), fShown->options);
  // Draw compares this with the list's options and lays the list out again if its row height was
  // changed elsewhere.
  fMinimumRow = fShown->options.minimumRowHeight;
  FollowPage();
  HListSetupDisplay(
      *fShown, {.frame = GetWindowRect(), .window = window, .scrollBar = fShown->view.scrollBar});
  // The setup above knows nothing of the object being hidden, so the scroll bar is brought into
  // line afterwards.
  OnHiddenChanged(IsHidden());
  return fShown;
}

void VFormObject_List::LeaveList() {
  // Cleared first, so that calls from the list back into this object find no shown list.
  HList* list = std::exchange(fShown, nullptr);
  fListEditor = nullptr;
  // Validity is tested before the owner is read. A list that another object has claimed keeps its
  // editor and scroll bar.
  if (!list || !HListIsValid(list) || list->owner != this) return;
  HListCancelEditing(*list);
  // The bar leaves the view before it is disposed of, so the list never holds a handle to a
  // control that is gone.
  const ControlRef bar = std::exchange(list->view.scrollBar, nullptr);
  HListDetachOwner(*list, this);
  if (bar && IsValidControlHandle(bar)) DisposeControl(bar);
}

void VFormObject_List::AttachToWindow(int32_t) { ShowList(); }

void VFormObject_List::DetachFromWindow(int32_t) { LeaveList(); }

void VFormObject_List::OnHiddenChanged(bool hidden) {
  HList* list = ShownList();
  if (list && list->view.scrollBar) SetControlVisibility(list->view.scrollBar, !hidden, false);
}

void VFormObject_List::OnMoved(const Rect&, const Rect&) {
  if (HList* list = IsOnCurrentPage() ? ShowList() : nullptr) HListFillBottomGap(*list);
}

// --- Drawing ---

bool VFormObject_List::FindRow(PView row, Rect& bounds) {
  HList* list = ShownList();
  TypedValue value;
  GetValue(value);
  const int32_t element = list ? FindElement(*this, value, row) : 0;
  if (element == 0) return false;
  // Whoever wants to click it scrolls there first.
  const int32_t above = list->view.top - (element - 1);
  // Only one of the two can be above 0. With top 10 and 5 visible rows, element 8 gives above = 10
  // - 7 = 3, and element 20 gives below = 20 - 10 - 4 = 6. The last visible row already counts as
  // below: element 15 still scrolls by 1.
  const int32_t below = element - list->view.top - std::max(list->view.visibleRows - 1, 1);
  if (above > 0) HListScrollRows(*list, above);
  if (below > 0) HListScrollRows(*list, -below);
  bounds = HListGetRowRect(*list, element);
  return !EmptyRect(&bounds);
}

void VFormObject_List::Draw(VPainter*, bool) {
  if (IsHidden()) return;
  const FontSaver font;
  const StNormalizeDrawingState state;
  HList* list = ShownList();
  if (!list || list->options.minimumRowHeight != fMinimumRow) list = ShowList();
  if (list) {
    // Set at each drawing, so the list follows the object's state without being told of changes.
    list->options.isEnabled = !IsDisabled();
    HListDraw(*list);
    if (list->view.scrollBar) Draw1Control(list->view.scrollBar);
  }
  DrawListFrame();
}

bool VFormObject_List::RefreshValue(bool force) {
  // True tells RefreshIfNeeded that the redraw is already asked for; false leaves a pending one to
  // it.
  if (!HasValueChanged(true)) return false;
  // If the variable refers to another list by now, ShownList is null and ShowList changes over to
  // the new one.
  if (HList* list = ShownList()) {
    FollowPage();
    HListRebuildIfNeeded(*list);
  } else {
    ShowList();
  }
  InvalidateVisible(force);
  return true;
}

int32_t VFormObject_List::GetElementAt(Point point) {
  const HList* list = ShownList();
  if (!list) return 0;
  const HList::View& view = list->view;
  // With top 10 and rows 20 high, a point 45 below the top of the area is in row 10 + 2 + 1 = 13.
  // The lower limit of 1 avoids a division by zero before the height is known.
  const int32_t row =
      view.top + (point.v - view.rowArea.top) / std::max<int>(view.rowHeight, 1) + 1;
  return HListGetRowItem(list, row) ? row : 0;
}

CGImage* VFormObject_List::MakeDragImage(int32_t element, Point& corner) {
  HList* list = ShownList();
  if (!list) return nullptr;
  // A Point holds v before h, so the top comes first.
  corner = {list->view.rowArea.top, list->view.rowArea.left};
  int32_t offset;
  return HListMakeDragImage(*list, element, offset);
}

void VFormObject_List::ShowHelpTip(Point point) {
  if (Settings().helpTip.tip != 0) return VFormObject_Control::ShowHelpTip(point);
  const HList* list = ShownList();
  if (!list || HListIsEditing(*list) || !PtInRect(point, &list->view.rowArea) ||
      !IsMouseOverFormWindow(GetContext()))
    return;
  const int32_t row = GetElementAt(point);
  const HListItem* item = HListGetRowItem(list, row);
  // The item is tested first because IsCutOff relies on it.
  if (item && IsCutOff(*list, row))
    gDesignHost.ShowTipWindow(item->text, HListGetRowRect(*list, row));
}

// --- Input ---

bool VFormObject_List::EndEditingAt(HList& list, const EventRecord& event) {
  const ObjectGuard guard(this);
  // Emptied beforehand, so that an edited row found afterwards comes from this event alone. False
  // means that the method deleted the object or changed its list, and callers must then not touch
  // the list.
  list.changes = {};
  if (HListEditorFilter(list, event) && std::exchange(list.changes, {}).editedRow > 0)
    RunStandardAction(kEventDataChange);
  return guard && ShownList() == &list;
}

bool VFormObject_List::ReportChanges(HList& list, const HListChanges& changes) {
  const ObjectGuard guard(this);
  // The guard is asked before each further call, as each method may delete the object. The changes
  // are the caller's own copy, since the list may go as well.
  if (changes.collapsed) CallObjectMethod(kEventCollapse);
  if (guard && changes.expanded) CallObjectMethod(kEventExpand);
  if (guard && changes.selection) CallObjectMethod(kEventSelectionChange);
  return guard && ShownList() == &list;
}

void VFormObject_List::Click(VClic& click) {
  HList* list = ShownList();
  EventRecord event{};
  click.GetEventRecord(event);
  // An open row name is finished first, and its method may already have replaced the list.
  if (!list || !EndEditingAt(*list, event)) return;
  const ObjectGuard guard(this);
  bool wasInScrollBar = false;
  const bool isDouble = HListClick(*list, event, &wasInScrollBar);
  if (!guard || wasInScrollBar || ShownList() != list) return;
  // Taken out before the drag and the methods, which may free the list or cause new changes.
  const HListChanges changes = std::exchange(list->changes, {});
  DragIfAllowed(click);
  if (!guard || !ReportChanges(*list, changes)) return;
  // A finished edit is reported as a data change in place of the click.
  if (changes.editedRow > 0) {
    RunStandardAction(kEventDataChange);
  } else if (changes.byUser) {
    RunStandardAction(isDouble ? kEventDoubleClick : kEventClick);
  }
}

void VFormObject_List::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  HList* list = ShownList();
  if (!list) return;
  const bool wasEditing = HListIsEditing(*list);
  // A method may have begun with the next row. Escape is for the list's editor.
  const auto key = static_cast<uint8_t>(event.message);
  // Asked before EndEditingAt, which may close the very editor that TakesKeyFirst looks for.
  const bool endedRow = key != kEscapeCharacter && TakesKeyFirst(key);
  // A key that opened or closed the editor is used up and must not act on the rows as well.
  if (!EndEditingAt(*list, event) || endedRow || wasEditing != HListIsEditing(*list)) return;
  bool textChanged = false;
  const bool isUsed = HListKey(*list, event, &textChanged);
  if (textChanged) SetModified(true);
  const HListChanges changes = std::exchange(list->changes, {});
  if (!isUsed && GetContext().GetDialogContext()) {
    // The program's dialogs open rows by Return, and remove them by the Delete key.
    CallObjectMethod(kEventBeforeKey);
  } else if (changes.byUser && ReportChanges(*list, changes)) {
    CallObjectMethod(changes.editedRow > 0 ? kEventDataChange : kEventClick);
  }
}

void VFormObject_List::MouseWheel(const EventRecord& event) {
  if (HList* list = ShownList()) HListScrollRows(*list, WheelLines(event));
}

bool VFormObject_List::Validate(bool) {
  HList* list = ShownList();
  if (!list || !HListIsEditing(*list)) return true;
  // The text is taken as it is, so the answer is true in either case.
  HListEndEditing(*list);
  CallObjectMethod(kEventDataChange);
  return true;
}

bool VFormObject_List::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  if (!VFormObject_Control::LoseFocus(validated)) return false;
  // The base class goes first and may refuse or run methods that delete the object. Only leaving
  // without validation drops the text being typed.
  HList* list = guard && !validated ? ShownList() : nullptr;
  if (list) HListCancelEditing(*list);
  return true;
}

void VFormObject_List::Idle() {
  HList* list = ShownList();
  if (!list) return;
  const ObjectClip clip(*this);
  EntryHost* host = GetEntryHost();
  if (HListIdle(*list) && host) host->FocusChanged();
}

std::bitset<256> VFormObject_List::GetKeySet() {
  std::bitset<256> keys = VFormObject::GetKeySet();
  // Return and Enter are taken out while a row is edited, where TakesKeyFirst claims them, and in
  // the program's dialogs, where KeyDown hands unused keys to the method.
  if (GetEditFrame() || GetContext().GetDialogContext())
    keys.reset(kReturnCharacter).reset(kEnterCharacter);
  return keys;
}

// They end the entry of a row's name before they press a button.
bool VFormObject_List::TakesKeyFirst(uint8_t key) {
  const bool ends = key == kEscapeCharacter || key == kReturnCharacter || key == kEnterCharacter;
  return ends && GetEditFrame();
}

void VFormObject_List::SelectAll() {
  // During editing this selects the text of the row, not the rows.
  if (GetEditFrame()) return VFormObject_Control::SelectAll();
  HList* list = ShownList();
  if (!HListGetMultiSelect(list)) return;
  HListDeselectOthers(*list, true);
  HListSelectAll(*list);
  InvalidateVisible(false);
}

}  // namespace zv
