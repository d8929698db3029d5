#include "forms/model/runtime/list_object.h"

#include <utility>

#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "platform/ui_controls.h"
#include "toolbox/controls/text/entry_mask.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

enum ListEvent : int32_t {
  kEventExpand = 43,
  kEventCollapse = 44,
};

}  // namespace

VFormObject_List::VFormObject_List(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject_Control(context, record, part) {
  wantsIdle = true;
}

VFormObject_List::~VFormObject_List() { LeaveList(); }

HList* VFormObject_List::FindList() { return ListOfObject(*this); }

bool VFormObject_List::FindRow(PView row, Rect& bounds) {
  HList* list = FindList();
  TypedValue value;
  GetValue(value);
  const int32_t element = list ? FindElement(*this, value, row) : 0;
  if (element == 0) return false;
  bounds = HListGetRowRect(*list, element);
  return !EmptyRect(&bounds);
}

bool VFormObject_List::AcceptsFocus(FocusReason reason) {
  return FindList() && VFormObject_Control::AcceptsFocus(reason);
}

// --- Showing ---

void VFormObject_List::ShowList(HList& list) {
  if (fShown != &list) LeaveList();
  HListAttachOwner(list, this);
  fShown = &list;

  const ControlRecord& settings = Settings();
  HListOptions& options = list.options;
  options.font = settings.text.font;
  options.size = settings.text.size;
  options.textColor = settings.text.foreColour;
  options.backgroundColor = settings.text.backColour;
  options.isEditable = IsEnterable();
  if (settings.entry) {
    options.allowsSeveral = settings.entry->selectsSeveralRows;
    options.isFiltered = !settings.entry->filter.IsEmpty();
  }
  if (Active()->standardAction == kGoToPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());
  HListSetupDisplay(list, {.frame = GetWindowRect(),
                           .window = FindFormWindowRef(GetContext()),
                           .scrollBar = list.view.scrollBar});
}

void VFormObject_List::LeaveList() {
  HList* list = std::exchange(fShown, nullptr);
  fListEditor = nullptr;
  if (!list || !HListIsValid(list) || list->owner != this) return;
  HListCancelEditing(*list);
  HListDetachOwner(*list, this);
  if (ControlRef bar = std::exchange(list->view.scrollBar, nullptr)) DisposeControl(bar);
}

void VFormObject_List::AttachToWindow(int32_t) {
  if (IsInIdleRow()) return;
  if (HList* list = FindList()) ShowList(*list);
}

void VFormObject_List::DetachFromWindow(int32_t) { LeaveList(); }

void VFormObject_List::OnHiddenChanged(bool hidden) {
  HList* list = FindList();
  if (list && list->view.scrollBar) SetControlVisibility(list->view.scrollBar, !hidden, false);
}

void VFormObject_List::OnMoved(const Rect&, const Rect&) {
  HList* list = FindList();
  if (!list || !IsOnCurrentPage()) return;
  ShowList(*list);
  HListFillBottomGap(*list);
}

void VFormObject_List::PrepareForRecord(bool isNew) {
  if (isNew) ApplyDefaultValue();
}

void VFormObject_List::Draw(VPainter*, bool) {
  if (IsHidden()) return;
  const FontSaver font;
  const StNormalizeDrawingState state;
  if (HList* list = FindList()) {
    if (fShown != list) ShowList(*list);
    list->options.isEnabled = !IsDisabled();
    HListDraw(*list);
    if (list->view.scrollBar) Draw1Control(list->view.scrollBar);
  }
  DrawBorder(!fListEditor);
}

bool VFormObject_List::RefreshValue(bool force) {
  if (!HasValueChanged(true)) return false;
  HList* list = FindList();
  if (!list) {
    LeaveList();
  } else if (list == fShown) {
    HListRebuildIfNeeded(*list);
  } else {
    ShowList(*list);
  }
  InvalidateVisible(force);
  return true;
}

void VFormObject_List::GoToElement(int32_t row, const VFormObjectRef*) {
  HList* list = FindList();
  if (!list) return;
  HListRebuildIfNeeded(*list);
  HListItem* selected = HListGetSelectedItem(*list);
  HListItem* item = row > 0 ? HListGetRowItem(list, row) : selected;
  if (!item) item = row > 0 ? nullptr : HListGetRowItem(list, 1);
  if (!item) return;
  if (item != selected) HListSelectItem(*list, *item, true);
  HListDraw(*list);
  HListEditSelectedItem(*list);
}

// --- Input ---

bool VFormObject_List::ReportChanges(HList& list, int32_t event) {
  const HListChanges changes = std::exchange(list.changes, {});
  const ObjectGuard guard(this);
  if (changes.collapsed) CallObjectMethod(kEventCollapse);
  if (guard && changes.expanded) CallObjectMethod(kEventExpand);
  if (guard && changes.selection) CallObjectMethod(kEventSelectionChange);
  if (guard && changes.editedRow > 0) {
    CallObjectMethod(kEventDataChange);
  } else if (guard && changes.byUser) {
    RunStandardAction(event);
  }
  return guard.get() != nullptr;
}

void VFormObject_List::Click(VClic& click) {
  HList* list = FindList();
  EventRecord event{};
  click.GetEventRecord(event);
  if (!list) return;
  list->changes = {};
  const ObjectGuard guard(this);
  if (HListEditorFilter(*list, event) && !(ReportChanges(*list, kEventClick) && FindList() == list))
    return;
  const bool isDouble = HListClick(*list, event);
  if (guard && FindList() == list) ReportChanges(*list, isDouble ? kEventDoubleClick : kEventClick);
}

void VFormObject_List::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  HList* list = FindList();
  if (!list) return;
  list->changes = {};
  bool textChanged = false;
  HListKey(*list, event, &textChanged);
  if (textChanged) SetModified(true);
  ReportChanges(*list, kEventClick);
}

void VFormObject_List::MouseWheel(const EventRecord& event) {
  if (HList* list = FindList()) HListScrollRows(*list, static_cast<int32_t>(event.message));
}

void VFormObject_List::GainFocus(FocusReason) {
  const ObjectGuard guard(this);
  CallObjectMethod(kEventGainFocus);
  if (!guard) return;
  InvalidateVisible(false);
  if (EntryHost* host = GetEntryHost()) host->ClearPendingValue();
}

bool VFormObject_List::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  if (validated) CallObjectMethod(kEventLoseFocus, Preparation::kResetModifiedFlags);
  if (!guard) return true;
  if (HList* list = FindList(); list && HListIsEditing(*list)) {
    if (validated) {
      HListEndEditing(*list);
      CallObjectMethod(kEventDataChange);
      if (!guard) return true;
    } else {
      HListCancelEditing(*list);
    }
  }
  InvalidateVisible(false);
  if (EntryHost* host = GetEntryHost()) host->ClearPendingValue();
  return true;
}

void VFormObject_List::Activate(bool active, bool) {
  if (fListEditor) fListEditor->SetFocusState(active);
  if (IsFocused()) InvalidateVisible(false);
}

void VFormObject_List::Idle() {
  if (HList* list = FindList()) HListIdle(*list);
}

std::bitset<256> VFormObject_List::GetKeySet() {
  std::bitset<256> keys = VFormObject::GetKeySet();
  if (fListEditor) keys.reset(kReturnCharacter).reset(kEnterCharacter);
  return keys;
}

void VFormObject_List::SelectAll() {
  HList* list = FindList();
  if (fListEditor) {
    fListEditor->SelectAll();
  } else if (list && HListGetMultiSelect(list)) {
    HListSelectAll(*list);
    InvalidateVisible(false);
  }
}

}  // namespace zv
