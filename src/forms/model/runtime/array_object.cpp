#include "forms/model/runtime/array_object.h"

#include <algorithm>

#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_painter.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/array_element.h"
#include "platform/draw_shapes.h"
#include "platform/ui_controls.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/hooks.h"
#include "toolbox/core/window_help.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr int16_t kTextMargin = 2;  // beside the texts of the rows

int32_t CountRows(const TypedValue& value) {
  return IsArrayType(value.type) ? value.array.count : 0;
}

// What dates and times look like without a format of the object.
PView UsualFormat(uint8_t type) {
  switch (type) {
    case kZvDate: return "\4";
    case kZvTime: return "\1";
    default: return {};
  }
}

}  // namespace

VFormObject_Array::~VFormObject_Array() { DisposeScrollBar(); }

// --- Measures ---

int16_t VFormObject_Array::GetRowHeight() const {
  const int16_t fixed = Active()->rowHeight;
  return fixed > 0 ? fixed : LineHeight(Settings().text);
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

Rect VFormObject_Array::ScrollBarRect() const {
  Rect area = GetWindowRect();
  area.left = static_cast<int16_t>(area.right - GetScrollBarWidth());
  return area;
}

// --- The group ---

VFormObject_Array& VFormObject_Array::GroupHead() {
  const ActiveObjectRecord* head = Active();
  const FormChain chain = GetContext().CurrentChain();
  const int32_t most = chain.Count();  // a damaged form may have a ring
  for (int32_t steps = 0; !head->showsScrollBar && steps < most; ++steps) {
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
  int32_t left = GetContext().CurrentChain().Count();
  for (const ActiveObjectRecord* area = GroupHead().Active(); area && left > 0;
       area = area->nextArea, --left) {
    if (auto* object = dynamic_cast<VFormObject_Array*>(ObjectOf(area))) visit(*object);
  }
}

// --- The scroll bar ---

void VFormObject_Array::MakeScrollBar() {
  WindowRef window = FindFormWindowRef(GetContext());
  if (fScrollBar || !Active()->showsScrollBar || !window) return;
  const Rect bounds = ScrollBarRect();
  const PStr<1> untitled;
  fScrollBar = NewControl(window, &bounds, untitled.bytes, false, 0, 0, 0, kThemeLiveScrollBarProc,
                          reinterpret_cast<intptr_t>(this));
  SetControlAction(fScrollBar, NewControlActionUPP(TrackScrollBarPart));
  SyncScrollBar(Selection::kAnywhere);
  SetControlVisibility(fScrollBar, !IsHidden(), false);
}

void VFormObject_Array::DisposeScrollBar() {
  if (fScrollBar && IsValidControlHandle(fScrollBar)) DisposeControl(fScrollBar);
  fScrollBar = nullptr;
}

void VFormObject_Array::SyncScrollBar(Selection selection) {
  TypedValue value;
  GetValue(value);
  const int32_t rows = WholeRows(), count = CountRows(value);
  const int32_t furthest = std::max(count - rows, 0);
  int32_t& first = Active()->firstShown;
  first = std::clamp(first, 0, furthest);
  const int32_t selected = count > 0 ? std::min(value.array.current, count) : 0;
  if (selection == Selection::kInView && selected > 0)
    first = std::clamp(first, std::max(selected - rows, 0), selected - 1);
  if (!fScrollBar) return;
  const bool wasVisible = IsControlVisible(fScrollBar);
  SetControlVisibility(fScrollBar, false, false);
  SetControl32BitMaximum(fScrollBar, furthest);
  SetControl32BitValue(fScrollBar, first);
  SetControlViewSize(fScrollBar, rows);
  SetControlVisibility(fScrollBar, wasVisible, false);
}

void VFormObject_Array::TrackScrollBarPart(ControlRef bar, int16_t part) {
  auto& head = *reinterpret_cast<VFormObject_Array*>(GetControlReference(bar));
  const int32_t value = GetControl32BitValue(bar), page = head.WholeRows();
  switch (part) {
    case kUpButtonPart: return head.ScrollGroupTo(value - 1);
    case kDownButtonPart: return head.ScrollGroupTo(value + 1);
    case kPageUpPart: return head.ScrollGroupTo(value - page);
    case kPageDownPart: return head.ScrollGroupTo(value + page);
    default: return head.ScrollGroupTo(value);
  }
}

void VFormObject_Array::ScrollGroupTo(int32_t firstShown) {
  if (fScrollBar) {
    SetControl32BitValue(fScrollBar, firstShown);
    firstShown = GetControl32BitValue(fScrollBar);
  }
  ForGroup([=](VFormObject_Array& area) {
    area.Active()->firstShown = firstShown;
    area.InvalidateVisible(false);
  });
  DrawFormFrameNow(GetContext());
}

void VFormObject_Array::SetScrollBars(bool, bool vertical) {
  if (vertical == Active()->showsScrollBar) return;
  Active()->showsScrollBar = vertical;
  if (!vertical) {
    DisposeScrollBar();
  } else if (IsOnCurrentPage()) {
    MakeScrollBar();
  }
  MarkDirty();
}

void VFormObject_Array::ScrollToElement(int32_t element, bool onTop, const VFormObjectRef*) {
  TypedValue value;
  GetValue(value);
  if (element < 0) element = ChosenElement(value);
  if (element < 1 || element > CountRows(value)) return;
  const int32_t first = Active()->firstShown;
  const bool isVisible = element > first && element <= first + WholeRows();
  if ((isVisible && !onTop) || first == element - 1) return;
  Active()->firstShown = element - 1;
  SyncScrollBar(Selection::kAnywhere);
  const int32_t now = Active()->firstShown;
  ForGroup([=](VFormObject_Array& area) {
    area.Active()->firstShown = now;
    area.SyncScrollBar(Selection::kAnywhere);
    area.MarkDirty();
  });
}

void VFormObject_Array::GoToElement(int32_t element, const VFormObjectRef*) {
  ForGroup([=](VFormObject_Array& area) { ChooseElement(area, element); });
  ScrollToElement(element, false);
}

// --- Drawing ---

void VFormObject_Array::Draw(VPainter*, bool) {
  if (IsHidden()) return;
  const StPortColors colours;
  const FontSaver font;
  const StNormalizeDrawingState state;
  if (fScrollBar) Draw1Control(fScrollBar);

  const Rect area = TextArea();
  SetDrawingColours(false);
  if (!Settings().wrapsOnBackground) EraseRect(&area);
  TypedValue value;
  bool isDisabled = false;
  GetValue(value, &isDisabled);
  if (!isDisabled) {
    ClipSaver clip;
    clip.ClipTo(area);
    const int32_t count = CountRows(value);
    Rect row = area;
    for (int32_t i = Active()->firstShown + 1; i <= count && row.top < area.bottom; ++i) {
      row.bottom = static_cast<int16_t>(row.top + GetRowHeight());
      DrawRow(value, i, row);
      row.top = row.bottom;
    }
  }
  DrawBorder(true);
}

bool VFormObject_Array::FindRow(PView row, Rect& bounds) {
  TypedValue value;
  GetValue(value);
  const int32_t place = FindElement(*this, value, row) - Active()->firstShown;
  if (place < 1 || place > WholeRows()) return false;
  bounds = TextArea();
  bounds.top = static_cast<int16_t>(bounds.top + (place - 1) * GetRowHeight());
  bounds.bottom = static_cast<int16_t>(bounds.top + GetRowHeight());
  return true;
}

void VFormObject_Array::DrawRow(const TypedValue& array, int32_t element, const Rect& row) {
  constexpr int32_t kActiveRow = -13, kInactiveRow = -11, kActiveText = -12, kWeight = 150;
  const PortColors before = SavePortColors();
  if (element == array.array.current && !gSettings.drawingForPrinter) {
    const bool isActive = IsFormWindowActive(GetContext());
    PortColors selected = before;
    RGBColor highlight{};
    GetLookHandler().GetColour(isActive ? kActiveRow : kInactiveRow, highlight);
    selected.background = BlendColours(before.background, highlight, kWeight);
    if (isActive) GetLookHandler().GetColour(kActiveText, selected.foreground);
    SetPortColors(selected);
    EraseRect(&row);
  }

  TypedValue single;
  GetArrayElementValue(array, element, kNoElement, single);
  if (single.type == kZvPicture) {
    DrawPictureValue(single, row, "\4", false);  // at the top left
  } else {
    VText text;
    int16_t justification = kJustOfSystem;
    const PStr<255> format = GetFormatText();
    WriteFormattedValue(single, format.IsEmpty() ? UsualFormat(single.type) : PView(format),
                        *RetainTextConverter(), text, &justification);
    if (const int32_t end = text.FindUniChar('\r')) text.KeepSubString(1, end - 1);
    if (GetJustification() != kJustOfSystem) justification = GetJustification();
    Rect line = row;
    InsetRect(&line, kTextMargin, 0);
    DrawValueText(text, line, justification);
  }
  ReleaseElementValue(single);
  SetPortColors(before);
}

bool VFormObject_Array::RefreshValue(bool force) {
  if (!HasValueChanged(true)) return false;
  if (Active()->standardAction == kGoToPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());
  InvalidateVisible(force);
  SyncScrollBar(Selection::kInView);

  TypedValue value;
  GetValue(value);
  const int32_t first = Active()->firstShown, selected = ChosenElement(value);
  ForGroup([&](VFormObject_Array& area) {
    if (&area == this || (area.fScrollBar && area.HasValueChanged(false))) return;
    area.Active()->firstShown = first;
    ChooseElement(area, selected);
    area.SyncScrollBar(Selection::kAnywhere);
    area.InvalidateVisible(false);
  });
  return true;
}

// --- Input ---

void VFormObject_Array::Click(VClic& click) {
  const Point press{static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
  if (fScrollBar && TestControl(fScrollBar, press)) {
    TrackControl(fScrollBar, press, NewControlActionUPP(TrackScrollBarPart));
    return;
  }
  if (IsDisabled()) return;
  int32_t element = (press.v - GetWindowRect().top) / GetRowHeight() + Active()->firstShown + 1;
  bool hasChanged = false;
  ForGroup([&](VFormObject_Array& area) {
    TypedValue value;
    area.GetValue(value);
    if (element > CountRows(value)) element = 0;  // below the last one: none
    hasChanged |= ChooseElement(area, element);
  });
  RunStandardAction(click.IsDoubleClick() && !hasChanged ? kEventDoubleClick : kEventClick);
}

void VFormObject_Array::MouseWheel(const EventRecord& event) {
  VFormObject_Array& head = GroupHead();
  if (head.fScrollBar)
    head.ScrollGroupTo(head.Active()->firstShown - static_cast<int32_t>(event.message));
}

// --- In the window ---

void VFormObject_Array::AttachToWindow(int32_t) {
  if (IsInIdleRow()) return;
  if (Active()->standardAction == kGoToPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());
  MakeScrollBar();
}

void VFormObject_Array::DetachFromWindow(int32_t) { DisposeScrollBar(); }

void VFormObject_Array::OnHiddenChanged(bool hidden) {
  if (fScrollBar) SetControlVisibility(fScrollBar, !hidden, false);
}

void VFormObject_Array::OnMoved(const Rect&, const Rect&) {
  if (!fScrollBar) return;
  const Rect bounds = ScrollBarRect();
  SetControlBounds(fScrollBar, &bounds);
  SyncScrollBar(Selection::kAnywhere);
}

void VFormObject_Array::PrepareForRecord(bool) {
  EntryHost* host = GetEntryHost();
  if (!host || !host->Context().GetDialogContext()) {
    ChooseElement(*this, 0);
    Active()->firstShown = 0;
  }
  FillArrayFromChoices(*this);
}

}  // namespace zv
