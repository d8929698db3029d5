#include "forms/model/runtime/drop_list.h"

#include <algorithm>
#include <string>

#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/type_ahead.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/draw_shapes.h"
#include "platform/ui_controls.h"
#include "platform/ui_events.h"
#include "platform/ui_windows.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/window_help.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr int32_t kGreatestHeight = 120;
constexpr int16_t kDropDownClass = 7;
constexpr int16_t kMargin = 2;

class DropList {
 public:
  DropList(VFormObject_Control& object, const TypedValue& value)
      : fObject(&object), fCount(CountElements(value)), fSelected(ChosenElement(value)) {
    fRowHeight = LineHeight(object.Settings().text);
    fRows = std::min(kGreatestHeight / fRowHeight, fCount);
  }
  ~DropList() { Close(); }
  DropList(const DropList&) = delete;
  DropList& operator=(const DropList&) = delete;

  bool Open(const Rect& frame);
  int32_t Choose();  // 0: nothing was chosen

 private:
  enum class Outcome { kGoesOn, kChosen, kGivenUp };

  bool IsOpen() const { return fWindow && FindWindowEntry(fWindow); }
  void Close();
  bool HasScrollBar() const { return fRows < fCount; }
  int16_t WidestText(const TypedValue& value);
  Rect RowsRect() const;
  void Draw();
  void DrawRow(const TypedValue& value, int32_t element, const Rect& row);
  void Select(int32_t element);
  void ScrollTo(int32_t top);
  int32_t ElementAt(Point local);  // 0: none, or a separator
  Outcome HandleEvent(const EventRecord& event);
  Outcome HandlePress(Point local);
  Outcome HandleKey(char key);
  Outcome FollowPress();
  static void TrackScrollBarPart(ControlRef bar, int16_t part);

  VFormObject_Control* const fObject;
  const ObjectGuard fGuard{fObject};
  const int32_t fCount;
  int32_t fSelected, fTop = 0, fRows = 0;
  int16_t fRowHeight = 1;
  WindowRef fWindow = nullptr;
  ControlRef fScrollBar = nullptr;
  TypeAhead fTyped;
};

int16_t DropList::WidestText(const TypedValue& value) {
  const FontSaver font;
  UseFontOf(fObject->Settings().text);
  int32_t widest = 0;
  VText text;
  for (int32_t i = 1; i <= fCount; ++i) {
    GetElementDisplayText(*fObject, value, i, text);
    int32_t width = 0, height = 0;
    MeasureStyledTextInRect(nullptr, text, VRect(0, 0, INT16_MAX, fRowHeight), {.singleLine = true},
                            width, height);
    widest = std::max(widest, width);
  }
  return static_cast<int16_t>(std::min<int32_t>(widest + 2 * kMargin, INT16_MAX));
}

bool DropList::Open(const Rect& frame) {
  if (fRows <= 0) return false;
  TypedValue value;
  fObject->GetValue(value);
  const Rect screen = GetMainScreenBounds();
  Point corner{frame.bottom, frame.left};
  int width = std::max<int>(frame.right - frame.left, WidestText(value));
  if (HasScrollBar()) width += GetScrollBarWidth();
  {
    const WindowRef parent = FindFormWindowRef(fObject->GetContext());
    if (!parent) return false;
    const StPort port(GetWindowPort(parent));
    LocalToGlobal(&corner);
  }
  const int height = fRows * fRowHeight;
  int top = corner.v;
  if (top + height > screen.bottom) top -= height + frame.bottom - frame.top;
  const Rect content{static_cast<int16_t>(top), corner.h, static_cast<int16_t>(top + height),
                     static_cast<int16_t>(corner.h + width)};

  SetNewWindowClass(kDropDownClass);
  const OSStatus error = CreateNewWindow(kHelpWindow, 0, &content, &fWindow);
  if (!error) RegisterWindow(fWindow);
  SetNewWindowClass(0);
  if (error) return false;
  SetTransientWindow(fWindow);
  if (HasScrollBar()) {
    const PStr<1> untitled;
    const Rect bar{0, static_cast<int16_t>(width - GetScrollBarWidth()),
                   static_cast<int16_t>(height), static_cast<int16_t>(width)};
    fScrollBar = NewControl(fWindow, &bar, untitled.bytes, true, 0, 0, 0, kThemeLiveScrollBarProc,
                            reinterpret_cast<intptr_t>(this));
    SetControl32BitMaximum(fScrollBar, fCount - fRows);
    SetControlViewSize(fScrollBar, fRows);
  }
  ScrollTo(fSelected - 1);
  ShowWindow(fWindow);
  Draw();
  return true;
}

void DropList::Close() {
  if (GetTransientWindow() == fWindow) SetTransientWindow(nullptr);
  if (IsOpen()) CloseProcessWindow(fWindow);
  fWindow = nullptr;
}

// --- Drawing ---

Rect DropList::RowsRect() const {
  Rect area;
  GetPortBounds(GetWindowPort(fWindow), &area);
  if (fScrollBar) area.right = static_cast<int16_t>(area.right - GetScrollBarWidth());
  return area;
}

void DropList::Draw() {
  if (!fGuard || !IsOpen()) return;
  const StPort port(GetWindowPort(fWindow));
  const FontSaver font;
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  TypedValue value;
  fObject->GetValue(value);
  Rect row = RowsRect();
  EraseRect(&row);
  UseFontOf(fObject->Settings().text);
  for (int32_t i = fTop + 1; i <= std::min(fTop + fRows, fCount); ++i) {
    row.bottom = static_cast<int16_t>(row.top + fRowHeight);
    DrawRow(value, i, row);
    row.top = row.bottom;
  }
  if (fScrollBar) Draw1Control(fScrollBar);
}

void DropList::DrawRow(const TypedValue& value, int32_t element, const Rect& row) {
  VText text;
  GetElementDisplayText(*fObject, value, element, text);
  if (IsSeparator(text)) {
    const int16_t middle = static_cast<int16_t>((row.top + row.bottom) / 2);
    MoveTo(row.left, middle);
    LineTo(row.right - 1, middle);
    return;
  }
  const PortColors before = SavePortColors();
  if (element == fSelected) {
    RGBColor highlight;
    LMGetHiliteRGB(&highlight);
    SetPortColors({highlight, kBlackRGB});
    EraseRect(&row);
  }
  const VRect area(row.left + kMargin, row.top, row.right - row.left - 2 * kMargin, fRowHeight);
  DrawTextValueInRect(nullptr, text, area, {.truncates = true, .singleLine = true});
  SetPortColors(before);
}

// --- Selection ---

void DropList::ScrollTo(int32_t top) {
  fTop = std::clamp(top, 0, std::max(fCount - fRows, 0));
  if (fScrollBar) SetControl32BitValue(fScrollBar, fTop);
}

void DropList::Select(int32_t element) {
  if (element == fSelected) return;
  fSelected = element;
  if (element > 0) ScrollTo(std::clamp(fTop, element - fRows, element - 1));
  Draw();
}

int32_t DropList::ElementAt(Point local) {
  const Rect area = RowsRect();
  if (!PtInRect(local, &area)) return 0;
  const int32_t element = fTop + (local.v - area.top) / fRowHeight + 1;
  TypedValue value;
  VText text;
  fObject->GetValue(value);
  return GetElementDisplayText(*fObject, value, element, text) && !IsSeparator(text) ? element : 0;
}

// --- Events ---

int32_t DropList::Choose() {
  // The press that opened the list may go on into it.
  Outcome outcome = StillDown() ? FollowPress() : Outcome::kGoesOn;
  while (outcome == Outcome::kGoesOn) {
    constexpr uint16_t kEveryEvent = 0xFFFF;
    constexpr int32_t kPause = 2;
    EventRecord event;
    ProcGetNextEvent(kEveryEvent, event, kPause);
    // A click elsewhere may have closed the list already, and a method the form.
    if (!fGuard || !IsOpen() || gProcesses.MustStop()) return 0;
    outcome = HandleEvent(event);
  }
  return outcome == Outcome::kChosen && fGuard ? fSelected : 0;
}

DropList::Outcome DropList::HandleEvent(const EventRecord& event) {
  const StPort port(GetWindowPort(fWindow));
  switch (event.what) {
    case kMouseDown: {
      Point local = event.where;
      GlobalToLocal(&local);
      return HandlePress(local);
    }
    case kKeyDown:
    case kAutoKey: return HandleKey(static_cast<char>(event.message & 0xFF));
    case kMouseWheel:
      ScrollTo(fTop - static_cast<int32_t>(event.message));
      Draw();
      return Outcome::kGoesOn;
    case kUpdateEvent:
      if (reinterpret_cast<WindowRef>(event.message) == fWindow) {
        BeginUpdate(fWindow);
        Draw();
        EndUpdate(fWindow);
      }
      return Outcome::kGoesOn;
    case kWindowActivation: return Outcome::kGivenUp;
    case kNullEvent: {
      Point mouse;
      GetMouse(&mouse);
      if (const int32_t element = ElementAt(mouse)) Select(element);
      return Outcome::kGoesOn;
    }
    default: return Outcome::kGoesOn;
  }
}

DropList::Outcome DropList::HandlePress(Point local) {
  if (fScrollBar && TestControl(fScrollBar, local)) {
    TrackControl(fScrollBar, local, NewControlActionUPP(TrackScrollBarPart));
    return Outcome::kGoesOn;
  }
  const Rect area = RowsRect();
  return PtInRect(local, &area) ? FollowPress() : Outcome::kGivenUp;
}

// Until the release. Outside, where the press that opened the list may end, nothing is chosen yet.
DropList::Outcome DropList::FollowPress() {
  const StPort port(GetWindowPort(fWindow));
  const int32_t before = fSelected;
  bool wasInside = false;
  Point mouse;
  do {
    GetMouse(&mouse);
    const Rect area = RowsRect();
    const bool isInside = PtInRect(mouse, &area);
    wasInside |= isInside;
    if (isInside) {
      Select(ElementAt(mouse));
    } else if (wasInside) {
      if (mouse.v < area.top || mouse.v >= area.bottom) {
        ScrollTo(fTop + (mouse.v < area.top ? -1 : 1));
        Draw();
      }
      Select(0);
    }
  } while (TrackMouseInWindow(fWindow, mouse) && fGuard && IsOpen());
  if (!wasInside) return Outcome::kGoesOn;
  if (fSelected > 0) return Outcome::kChosen;
  fSelected = before;
  return Outcome::kGivenUp;
}

DropList::Outcome DropList::HandleKey(char key) {
  TypedValue value;
  fObject->GetValue(value);
  switch (key) {
    case kReturnCharacter:
    case kEnterCharacter: return fSelected > 0 ? Outcome::kChosen : Outcome::kGivenUp;
    case kEscapeCharacter: return Outcome::kGivenUp;
    case kLeftArrowCharacter:
    case kUpArrowCharacter: Select(NextElement(*fObject, value, fSelected, -1)); break;
    case kRightArrowCharacter:
    case kDownArrowCharacter: Select(NextElement(*fObject, value, fSelected, 1)); break;
    case kBackspaceCharacter:
    case kForwardDeleteCharacter: break;
    default:
      if (const int32_t found = fTyped.Find(*fObject, value, key)) Select(found);
  }
  return Outcome::kGoesOn;
}

void DropList::TrackScrollBarPart(ControlRef bar, int16_t part) {
  auto& list = *reinterpret_cast<DropList*>(GetControlReference(bar));
  int32_t top = GetControl32BitValue(bar);
  switch (part) {
    case kUpButtonPart: --top; break;
    case kDownButtonPart: ++top; break;
    case kPageUpPart: top -= std::max(list.fRows - 1, 1); break;
    case kPageDownPart: top += std::max(list.fRows - 1, 1); break;
    default: break;
  }
  list.ScrollTo(top);
  list.Draw();
}

}  // namespace

bool RunDropDownList(VFormObject_Control& object, const Rect& frame) {
  TypedValue value;
  object.GetValue(value);
  if (!IsChoiceArray(value) || object.IsDisabled()) return false;
  const ObjectGuard guard(&object);
  int32_t chosen = 0;
  {
    DropList list(object, value);
    if (list.Open(frame)) chosen = list.Choose();
  }
  if (!guard || chosen == 0) return false;
  ChooseElement(object, chosen);
  return true;
}

}  // namespace zv
