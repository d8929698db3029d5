#include "forms/runtime/list/subform_object.h"

#include <tuple>

#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "forms/runtime/entry/form_resizing.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "toolbox/screen/window_help.h"

namespace zv {

void InstallSubforms() {
  InstallPrefetcher();
  RegisterFormObjectKind(
      kSubformObject, [](VFormContext& context, FormObjectRecord& record, int32_t part) {
        return std::unique_ptr<VFormObject>(
            std::make_unique<VFormObject_Subform>(context, *AsSubformRecord(&record), part));
      });
}

VFormObject_Subform::VFormObject_Subform(VFormContext& context, SubformRecord& record, int32_t part)
    : VFormObject(context, record, part), fRecord(record) {
  wantsIdle = true;
}

VFormObject_Subform::~VFormObject_Subform() {
  VUserSet* set = fList ? fList->GetHighlightSet() : nullptr;
  if (set) set->Clear();
}

int16_t VFormObject_Subform::GetVerticalScrollBarWidth() {
  return HasOption(SubformRecord::kVerticalScrollBar) ? GetScrollBarWidth() : int16_t{0};
}

int16_t VFormObject_Subform::GetHorizontalScrollBarHeight() {
  return HasOption(SubformRecord::kHorizontalScrollBar) ? GetScrollBarWidth() : int16_t{0};
}

bool VFormObject_Subform::IsEnterable(const VFormObjectRef*) {
  return HasOption(SubformRecord::kEnterable);
}

void VFormObject_Subform::SetEnterable(bool enterable, const VFormObjectRef*) {
  fRecord.options &= ~SubformRecord::kEnterable;
  if (enterable) fRecord.options |= SubformRecord::kEnterable;
  if (fList) fList->enterRowsInPlace = enterable;
}

void VFormObject_Subform::SetScrollBars(bool horizontal, bool vertical, const VFormObjectRef*) {
  const bool changes = HasOption(SubformRecord::kHorizontalScrollBar) != horizontal ||
                       HasOption(SubformRecord::kVerticalScrollBar) != vertical;
  fRecord.options &= ~(SubformRecord::kHorizontalScrollBar | SubformRecord::kVerticalScrollBar);
  if (horizontal) fRecord.options |= SubformRecord::kHorizontalScrollBar;
  if (vertical) fRecord.options |= SubformRecord::kVerticalScrollBar;
  if (!changes || !fList || !fList->GetScroller()) return;
  MakeScroller();
  InvalidateVisible(false);
}

void VFormObject_Subform::GoToElement(int32_t number, const VFormObjectRef*) {
  if (fList && IsShownForEntry()) fList->EnterRowOrFirstHighlighted(number);
}

void VFormObject_Subform::ScrollToElement(int32_t number, bool onTop, const VFormObjectRef*) {
  if (fList && IsShownForEntry()) fList->SetListScrollRequest(number, onTop);
}

DataDesignation VFormObject_Subform::GetDesignation() {
  DataDesignation data{.kind = DataDesignation::kField};
  if (fRecord.source > 0) {
    data.field = MakeFieldReference(GetContext().GetTable(), fRecord.source);
  } else {
    data.field.table = static_cast<int16_t>(-fRecord.source);
  }
  return data;
}

bool VFormObject_Subform::AcceptsFocus(FocusReason) {
  return fList && HasOption(SubformRecord::kTakesFocus);
}

Rect VFormObject_Subform::GetDrawRect(bool) {
  Rect area = GetWindowRect();
  area.right = ClampToWord(area.right + GetVerticalScrollBarWidth());
  area.bottom = ClampToWord(area.bottom + GetHorizontalScrollBarHeight());
  OutsetForBorder(area);
  return area;
}

bool VFormObject_Subform::HitTest(Point point) {
  if (!fList) return false;
  if (VFormObject::HitTest(point)) return true;
  const WholePortClip port(GetContext());
  LocalToGlobal(&point);
  return fList->GetScroller() && fList->GetScroller()->HitTest(point);
}

void VFormObject_Subform::Draw(VPainter*, bool) {
  if (!fList) return;
  if (fRecord.lookVariant != 0) {
    const StNormalizeDrawingState state;
    VIObj frame(*this);
    frame.focused = IsFocused() && IsFormWindowActive(GetContext());
    frame.Draw();
  }
  CGrafPtr port;
  GetPort(&port);
  const OwnedRegion area = MakeRegion(fList->GetVisibleRect(true)), clip = MakeRegion();
  GetPortClipRegion(port, clip.get());
  SectRgn(area.get(), clip.get(), area.get());
  fList->DrawList(area.get(), true);
  if (fList->GetScroller()) fList->GetScroller()->DrawBars();
}

bool VFormObject_Subform::RefreshValue(bool) {
  if (fList) fList->RefreshObjects();
  return false;
}

void VFormObject_Subform::AttachToWindow(int32_t) {
  if (!fList && !MakeList()) return HideLabel();
  MakeScroller();
  for (FormObjectRecord& record : fList->CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->Attach(0);
  }
  fList->DispatchFormEvent(kEventLoad, true);
}

bool VFormObject_Subform::MakeList() {
  if (IsInRowBand(false)) return false;  // a list in each row of a list
  fList = CreateSubformContext(*this);
  if (!fList) return false;
  fList->highlightMode = static_cast<HighlightMode>(fRecord.selection);
  fList->doubleClickAction = fRecord.rowAction;
  fList->doubleClickBelowAction = fRecord.emptyAreaAction;
  fList->enterRowsInPlace = HasOption(SubformRecord::kEnterable);
  fList->deleteKeyAllowed = HasOption(SubformRecord::kMayDelete);
  fList->PrepareObjectsForRecord();
  if (fList->highlightMode == HighlightMode::kSeveral) {
    if (VUserSet* set = fList->GetHighlightSet()) {
      set->Clear();
    } else {
      fList->highlightMode = HighlightMode::kOne;
    }
  }
  FitList();
  return true;
}

// A form that searches has no list, and what stands before its first row would mean nothing.
void VFormObject_Subform::HideLabel() {
  constexpr int kNearest = 24;
  EntryHost* host = GetEntryHost();
  if (!host || !host->IsQueryByForm()) return;
  const Rect& list = GetStoredRect();
  GetContext().ForEachObject([&list](VFormObject& object) {
    const Rect& label = object.GetStoredRect();
    const bool isBefore = label.right <= list.left && label.right + kNearest > list.left;
    if (object.GetKind() == kTextObject && isBefore && label.bottom > list.top &&
        label.top < list.top + kNearest)
      object.SetHidden(true);
    return false;
  });
}

void VFormObject_Subform::MakeScroller() {
  fList->AddScroller(
      MakeCounted<VFormScroller>(*fList, HasOption(SubformRecord::kVerticalScrollBar),
                                 HasOption(SubformRecord::kHorizontalScrollBar), !IsHidden()));
}

void VFormObject_Subform::DetachFromWindow(int32_t) {
  if (!fList) return;
  fList->DispatchFormEvent(kEventUnload);
  for (FormObjectRecord& record : fList->CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->Detach(0);
  }
  fList->AddScroller({});
}

void VFormObject_Subform::OnHiddenChanged(bool hidden) {
  if (fList && fList->GetScroller()) fList->GetScroller()->SetVisible(!hidden, true);
}

void VFormObject_Subform::OnMoved(const Rect& before, const Rect& now) {
  if (!fList) return;
  const bool isResized = now.right - now.left != before.right - before.left ||
                         now.bottom - now.top != before.bottom - before.top;
  if (isResized) fList->BeforeLeave();
  const int32_t width = before.right - before.left;
  FormApplyWidthChange(*fList, width, now.right - now.left - width);
  FitList();
}

void VFormObject_Subform::FitList() {
  const Rect& area = GetStoredRect();
  fList->SetVisibleWidth(static_cast<int16_t>(area.right - area.left));
  fList->SetVisibleHeight(static_cast<int16_t>(area.bottom - area.top));
  fList->UpdateScrollBars(true);
  // What is left to scroll may have become less.
  fList->ScrollToH(fList->GetScrollH(), true, VFormContext::ScrollDrawing::kLater);
  fList->ScrollToV(fList->GetScrollV(), true, VFormContext::ScrollDrawing::kLater);
  if (!IsOnCurrentPage()) return;
  for (FormObjectRecord& record : fList->CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->UpdateWindowRect();
  }
}

void VFormObject_Subform::PrepareForRecord(bool) {
  if (!fList) return;
  std::ignore = fList->EndRowEntry(false);
  fList->ClearHighlight(false);
  fList->ScrollToV(0, true, VFormContext::ScrollDrawing::kLater);
  fList->UpdateScrollBars(true);
}

void VFormObject_Subform::MouseDown(VClic& click) {
  if (!fList) return;
  if (const Counted<VFormScroller> bars = fList->GetScroller()) {
    const WholePortClip port(GetContext());
    EventRecord event{.what = kMouseDown};
    click.GetEventRecord(event);
    event.where = {static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
    LocalToGlobal(&event.where);
    if (bars->HitTest(event.where)) return bars->Track(event);
  }
  EntryHost* host = GetEntryHost();
  const ObjectGuard guard(this);
  if (host && host->GetHighlightList() != fList.get() &&
      !host->ActivateObject(this, FocusReason::kClick))
    return;
  if (guard) fList->HandleClick(click);
}

void VFormObject_Subform::MouseWheel(const EventRecord& event) {
  if (fList && fList->GetScroller()) fList->GetScroller()->ScrollByWheel(event);
}

void VFormObject_Subform::KeyDown(const EventRecord& event) {
  if (fList) fList->HandleKey(event);
}

void VFormObject_Subform::Activate(bool active, bool takeFocus) {
  if (fList && fList->GetEnteredRow() != kNoRow) {
    for (FormObjectRecord& record : fList->CurrentChain()) {
      VFormObject* object = ObjectOf(&record);
      if (object && object->IsShownForEntry()) object->HandleActivate(active, takeFocus);
    }
  }
  if (IsFocused()) InvalidateVisible(false);
}

void VFormObject_Subform::GainFocus(FocusReason reason) {
  if (!fList) return;
  InvalidateVisible(false);  // its frame and its highlighted rows show the focus
  const ObjectGuard guard(this);
  CallObjectMethod(kEventGainFocus);
  if (guard && reason == FocusReason::kKeyboard) FocusFirstObject(reason);
}

void VFormObject_Subform::FocusFirstObject(FocusReason reason) {
  const bool entersRow =
      fList->enterRowsInPlace && fList->CountRecords() > 0 && fList->FirstEnterableInRow(0);
  VFormObject* first = fList->NextEnterableObject(nullptr, false);
  if (entersRow && !(first && first->IsAboveRowBand(false))) {
    fList->EnterRowWithFocus(0);
  } else if (first) {
    first->GiveFocus(reason);
  }
}

// Validate has saved the row, unless the form is cancelled.
bool VFormObject_Subform::LoseFocus(bool validated) {
  if (!fList) return true;
  fList->DropPendingClick();
  fList->GiveUpRow();
  InvalidateVisible(false);
  if (validated) CallObjectMethod(kEventLoseFocus, Preparation::kResetModifiedFlags);
  return true;
}

bool VFormObject_Subform::Validate(bool) {
  return !fList || fList->GetEnteredRow() == kNoRow || fList->SaveCurrentRecord();
}

void VFormObject_Subform::Idle() {
  if (!fList) return;
  const ObjectGuard guard(this);
  fList->CheckPendingClick();
  if (!guard) return;
  fList->ForEachObject([](VFormObject& object) {
    object.IdleIfShown();
    return false;
  });
}

bool VFormObject_Subform::MayDelete() const {
  return fList && fList->deleteKeyAllowed && !fList->IsHighlightEmpty();
}

EditStatus VFormObject_Subform::GetEditStatus() {
  return {.clear = MayDelete(), .selectAll = fList != nullptr};
}

void VFormObject_Subform::Clear() {
  if (MayDelete()) fList->DeleteHighlighted(true);
}

void VFormObject_Subform::SelectAll() {
  if (fList) fList->HighlightAll();
}

}  // namespace zv
