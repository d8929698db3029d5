#include "forms/model/runtime/array_object.h"

#include <algorithm>

#include "forms/look/look_drawing.h"
#include "forms/look/look_painter.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/list_objects.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/stored_drawing.h"
#include "forms/model/runtime/value_text.h"
#include "forms/model/runtime/wheel_lines.h"
#include "lang/interp/process/array_element.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// What dates and times look like without a format of the object.
PView UsualFormat(uint8_t type) {
  switch (type) {
    case kZvDate: return "\4";
    case kZvTime: return "\1";
    default: return {};
  }
}

// The first line of the text, shortened to the row.
void DrawElementText(VFormObject_Control& object, const TypedValue& element, Rect row) {
  constexpr int16_t kMargin = 2;
  VText text;
  int16_t alignment = kJustOfSystem;
  const PStr<255> format = object.GetFormatText();
  WriteFormattedValue(element, format.IsEmpty() ? UsualFormat(element.type) : PView(format),
                      *object.RetainTextConverter(), text, &alignment);
  if (const int32_t end = text.FindUniChar('\r')) text.KeepSubString(1, end - 1);
  InsetRect(&row, kMargin, 0);
  row.right = EndOnPaper(row);
  int32_t width = 0, height = 0;
  object.MeasureValueText(text, row, false, width, height);
  UseFontOf(object.Settings().text);
  if (width > row.right - row.left) TruncateTextToWidth(nullptr, text, row.right - row.left);
  const int16_t own = object.GetJustification();
  object.DrawValueText(text, row, own != kJustOfSystem ? own : alignment);
}

}  // namespace

// --- Measures ---

int16_t VFormObject_Array::GetRowHeight() const {
  const int16_t fixed = Active()->rowHeight;
  return fixed > 0 ? fixed : LineHeight(Settings().text);
}

int16_t VFormObject_Array::GetMinimumWidth() { return GetScrollBarWidth(); }

void VFormObject_Array::PrepareChoices() { FillListObjectFromArray(*this, ArrayUse::kList); }

void VFormObject_Array::ResetValue(bool forRecord) {
  if (!forRecord) return;
  ChooseElement(*this, 0);
  Active()->firstShown = 0;
}

TypedValue VFormObject_Array::Array() {
  TypedValue value;
  GetValue(value);
  if (!IsArrayType(value.type)) MakeUndefined(value);
  return value;
}

int32_t VFormObject_Array::WholeRows() const {
  const Rect& bounds = GetStoredRect();
  return std::max((bounds.bottom - bounds.top) / GetRowHeight(), 1);
}

Rect VFormObject_Array::TextArea() const {
  Rect area = GetWindowRect();
  if (fScrollBar) area.right = static_cast<int16_t>(area.right - GetScrollBarWidth());
  return area;
}

// --- The group ---

VFormObject_Array& VFormObject_Array::FindGroupHead() {
  const ActiveObjectRecord* head = Active();
  const FormChain chain = GetContext().CurrentChain();
  for (int32_t left = chain.Count(); !head->showsScrollBar && left > 0; --left) {
    const ActiveObjectRecord* before = nullptr;
    for (FormObjectRecord& record : chain) {
      const ActiveObjectRecord* other = AsActiveRecord(&record);
      if (other && other->nextArea == head) before = other;
    }
    if (!before) break;
    head = before;
  }
  auto* object = dynamic_cast<VFormObject_Array*>(ObjectOf(head));
  return object ? *object : *this;
}

void VFormObject_Array::ForGroup(const std::function<void(VFormObject_Array&)>& visit) {
  for (const ActiveObjectRecord* area = FindGroupHead().Active(); area; area = area->nextArea) {
    if (auto* object = dynamic_cast<VFormObject_Array*>(ObjectOf(area))) visit(*object);
  }
}

// The others take its selection and its place; but for a head that is about to lead itself.
void VFormObject_Array::LeadGroup() {
  const int32_t first = Active()->firstShown, selected = ChosenElement(Array());
  ForGroup([&](VFormObject_Array& area) {
    if (&area == this || (area.fScrollBar && area.HasValueChanged(false))) return;
    area.Active()->firstShown = first;
    ChooseElement(area, selected, true);
    area.SyncScrollBar(Selection::kAnywhere);
    area.InvalidateVisible(false);
  });
}

// --- Scrolling ---

void VFormObject_Array::SetScrollBars(bool, bool vertical, const VFormObjectRef*) {
  if (vertical == Active()->showsScrollBar) return;
  Active()->showsScrollBar = vertical;
  fScrollBar.reset();
  if (IsOnCurrentPage()) CreateScrollBar();
  MarkDirty();
}

void VFormObject_Array::ScrollToElement(int32_t element, bool onTop, const VFormObjectRef*) {
  const TypedValue array = Array();
  if (element < 0) element = ChosenElement(array);
  if (element < 1 || element > CountElements(array)) return;
  int32_t& first = Active()->firstShown;
  const bool isVisible = element > first && element <= first + WholeRows();
  if ((isVisible && !onTop) || first == element - 1) return;
  first = element - 1;
  SyncScrollBar(Selection::kAnywhere);
  LeadGroup();
  MarkDirty();
}

void VFormObject_Array::CreateScrollBar() {
  const WindowRef window = FindFormWindowRef(GetContext());
  if (fScrollBar || !Active()->showsScrollBar || !window) return;
  fScrollBar = std::make_unique<RowScrollBar>(window, GetWindowRect(),
                                              [this](int32_t first) { ScrollGroupTo(first); });
  SyncScrollBar(Selection::kAnywhere);
  fScrollBar->SetVisible(!IsHidden());
}

void VFormObject_Array::SyncScrollBar(Selection selection) {
  const TypedValue array = Array();
  const int32_t rows = WholeRows(), count = CountElements(array);
  int32_t& first = Active()->firstShown;
  first = std::clamp(first, 0, std::max(count - rows, 0));
  const int32_t selected = std::min(ChosenElement(array), count);
  if (selection == Selection::kInView && selected > 0)
    first = std::clamp(first, std::max(selected - rows, 0), selected - 1);
  if (fScrollBar) fScrollBar->SetRows(first, rows, count);
}

// Of the head.
void VFormObject_Array::ScrollGroupTo(int32_t firstShown) {
  const int32_t before = std::exchange(Active()->firstShown, firstShown);
  SyncScrollBar(Selection::kAnywhere);
  if (Active()->firstShown == before) return;
  ForGroup([this](VFormObject_Array& area) {
    area.Active()->firstShown = Active()->firstShown;
    area.InvalidateVisible(false);
  });
  DrawFormFrameNow(GetContext());
}

// --- Drawing ---

bool VFormObject_Array::FindRow(PView row, Rect& bounds) {
  const int32_t place = FindElement(*this, Array(), row) - Active()->firstShown;
  if (place < 1 || place > WholeRows()) return false;
  bounds = TextArea();
  bounds.top = static_cast<int16_t>(bounds.top + (place - 1) * GetRowHeight());
  bounds.bottom = static_cast<int16_t>(bounds.top + GetRowHeight());
  return true;
}

void VFormObject_Array::Draw(VPainter*, bool) {
  if (IsHidden()) return;
  const StPortColors colours;
  const FontSaver font;
  const StNormalizeDrawingState state;
  if (fScrollBar) fScrollBar->Draw();
  Rect area = TextArea();
  FitRectToOneLine(area, Settings().text);
  SetDrawingColours(false);
  if (!Settings().wrapsOnBackground) EraseRect(&area);
  DrawRows(area);
  if (IsDisabled()) EraseWithFormBackground(area);
  DrawBorder(true);
}

void VFormObject_Array::DrawRows(const Rect& area) {
  ClipSaver clip;
  clip.ClipTo(area);
  const TypedValue array = Array();
  const int32_t count = CountElements(array), height = GetRowHeight();
  Rect row = area;
  for (int32_t element = Active()->firstShown + 1; element <= count && row.top < area.bottom;
       ++element) {
    row.bottom = ClampToWord(row.top + height);
    DrawElementRow(array, element, row);
    row.top = row.bottom;
  }
}

void VFormObject_Array::DrawElementRow(const TypedValue& array, int32_t element, const Rect& row) {
  const StPortColors colours;
  const bool isHighlighted = element == array.array.current && !IsDrawingOnPaper();
  if (isHighlighted) HighlightRow(row);
  TypedValue single;
  GetArrayElementValue(array, element, kNoElement, single);
  if (single.type == kZvPicture) {
    DrawPictureAtTopLeft(single, row, isHighlighted);
  } else {
    DrawElementText(*this, single, row);
  }
  ReleaseElementValue(single);
}

// Leaves its colours in the port.
void VFormObject_Array::HighlightRow(const Rect& row) {
  if (Settings().wrapsOnBackground) RGBBackColor(&kWhiteRGB);
  DrawRowGround(row,
                IsFormWindowActive(GetContext()) ? RowState::kSelected : RowState::kSelectedBehind);
}

bool VFormObject_Array::RefreshValue(bool force) {
  if (!HasValueChanged(true)) return false;
  FollowPage();
  InvalidateVisible(force);
  SyncScrollBar(Selection::kInView);
  LeadGroup();
  return true;
}

// --- Input ---

int32_t VFormObject_Array::GetElementAt(Point point) {
  const int32_t element =
      (point.v - GetWindowRect().top) / GetRowHeight() + Active()->firstShown + 1;
  return element > CountElements(Array()) ? 0 : element;
}

void VFormObject_Array::Click(VClic& click) {
  const Point press = PointOf(click);
  if ((fScrollBar && fScrollBar->Track(press)) || IsDisabled()) return;
  const int32_t element = GetElementAt(press);
  bool hasChanged = false;
  ForGroup([&](VFormObject_Array& area) {
    const bool isInside = element <= CountElements(area.Array());
    hasChanged |= ChooseElement(area, isInside ? element : 0, true);
  });
  const ObjectGuard guard(this);
  DragIfAllowed(click);
  if (guard)
    RunStandardAction(click.IsDoubleClick() && !hasChanged ? kEventDoubleClick : kEventClick);
}

VFormObject_Control::Focus VFormObject_Array::TakesFocus() {
  return IsInDialog() && &FindGroupHead() == this ? Focus::kIfAsked : Focus::kNever;
}

bool VFormObject_Array::AcceptsFocus(FocusReason reason) {
  return IsMeantForKeys(reason) && VFormObject_Control::AcceptsFocus(reason);
}

void VFormObject_Array::KeyDown(const EventRecord& event) {
  if (!ChooseByKey(*this, KeyOf(event), fTypeAhead)) return;
  SyncScrollBar(Selection::kInView);
  LeadGroup();
  RunStandardAction(kEventClick);
}

void VFormObject_Array::MouseWheel(const EventRecord& event) {
  VFormObject_Array& head = FindGroupHead();
  if (head.fScrollBar) head.ScrollGroupTo(head.Active()->firstShown - WheelLines(event));
}

// --- In the window ---

void VFormObject_Array::AttachToWindow(int32_t reason) {
  VFormObject_Control::AttachToWindow(reason);
  if (!IsInIdleRow()) CreateScrollBar();
}

void VFormObject_Array::DetachFromWindow(int32_t) { fScrollBar.reset(); }

void VFormObject_Array::OnHiddenChanged(bool hidden) {
  if (fScrollBar) fScrollBar->SetVisible(!hidden);
}

void VFormObject_Array::OnMoved(const Rect&, const Rect& now) {
  if (fScrollBar) fScrollBar->PlaceIn(now);
  if (IsOnCurrentPage()) SyncScrollBar(Selection::kAnywhere);
}

}  // namespace zv
