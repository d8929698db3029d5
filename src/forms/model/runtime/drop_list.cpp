/*
 * Shows rows in a window of their own and runs an event loop until one is chosen or the list is
 * given up. Creating the list fixes how many rows show, Open measures and places the window,
 * Choose runs the loop, and the destructor takes the window away. Mouse, arrows and typed
 * characters choose through Select, which keeps the row in view, redraws and tells the caller.
 * Elements count from 1, while fTop counts the rows scrolled away above. The functions for objects
 * at the end take the rows from an array and put the choice back into it.
 */
#include "forms/model/runtime/drop_list.h"

#include <algorithm>
#include <memory>

#include "forms/look/aligned_text.h"
#include "forms/look/edges.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/row_scroll_bar.h"
#include "forms/model/runtime/wheel_lines.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/type_ahead.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int32_t kGreatestHeight = 120;
constexpr int16_t kMargin = 4;                          // beside the texts
constexpr int32_t kSampleWidth = 130, kSampleGap = 10;  // of the font that a text names

bool IsTypedCharacter(char key) {
  return static_cast<uint8_t>(key) >= ' ' && key != kForwardDeleteCharacter;
}

// That of the toolbox's fields.
TextLook LookOfFields() {
  TextLook look{.foreColour = -1, .backColour = -1};
  VStr<255> name;
  bool bold = false, italic = false;
  if (!GetLookFont(kButtonFont, name, look.size, bold, italic)) return look;
  PStr<255> font;
  name.ToPString(font);
  GetFNum(font, &look.font);
  look.face = static_cast<uint8_t>((bold ? kFaceBold : 0) | (italic ? kFaceItalic : 0));
  return look;
}

void DrawFontSample(const VString& fontName, const Rect& line) {
  PStr<255> name;
  int16_t font = 0;
  fontName.ToPString(name);
  GetFNum(name, &font);
  if (font == 0) return;
  TextFont(font);
  Rect place = line;
  place.left = static_cast<int16_t>(std::max<int32_t>(line.left, line.right - kSampleWidth));
  DrawAlignedText(VStr<15>("AbCdEfGhIjKl"), place, kJustLeft, true);
}

class DropList {
 public:
  // Where the caller names no number of rows, as many show as fit into 120 pixels: 7 at a row
  // height of 16, or 3 if there are just 3. Otherwise the caller's number counts, up to what the
  // screen has room for. No rows, or no room for one, leaves fRows at 0 or less, and Open refuses.
  DropList(WindowRef owner, const Rect& below, const DropListRows& rows, const TextLook& look)
      : fOwner(owner),
        fBelow(below),
        fContent(rows),
        fLook(look),
        fCount(rows.count),
        fRowHeight(LineHeight(look)),
        fRows(std::min(rows.shown > 0 ? std::min(rows.shown, RoomOnScreen() / fRowHeight)
                                      : kGreatestHeight / fRowHeight,
                       fCount)),
        fSelected(rows.chosen) {}
  ~DropList();
  DropList(const DropList&) = delete;
  DropList& operator=(const DropList&) = delete;

  bool Open();
  int32_t Choose();  // 0: nothing was chosen

 private:
  enum class Outcome { kGoesOn, kChosen, kGivenUp };

  // A click elsewhere may have closed the list, and a method its owner.
  bool IsOpen() const { return IsValidWindowPtr(fOwner) && fWindow && FindWindowEntry(fWindow); }
  bool GetText(int32_t element, VString& text);  // false: a separator, or no element
  int32_t GetDropDownItemWidth();
  Point CornerBelow() const;     // on the screen
  int32_t RoomOnScreen() const;  // below the field or above it, where there is more
  Rect PlaceOnScreen();
  Rect RowsRect() const;

  void DrawDropDownList();
  void DrawDropDownCell(int32_t element, const Rect& row);

  void ScrollTo(int32_t top);
  void Select(int32_t element);
  void SelectTyped(char key);
  bool ScrollByKey(char key);
  int32_t ElementAt(Point local);  // 0: none, or a separator

  Outcome HandleEvent(const EventRecord& event);
  void HandleUpdate(const EventRecord& event);
  void FollowMouse();
  Outcome HandlePress(Point local);
  Outcome FollowPress();
  Outcome HandleKey(const EventRecord& event);

  const WindowRef fOwner;
  const Rect fBelow;
  // A reference: the caller's rows and their callbacks must outlive the list.
  const DropListRows& fContent;
  const TextLook fLook;
  // Members are initialised in this order. fRows needs fRowHeight and fCount, and fOwner and
  // fBelow through RoomOnScreen, so it stays behind them.
  const int32_t fCount, fRowHeight, fRows;
  int32_t fSelected, fTop = 0;
  WindowRef fWindow = nullptr;
  std::unique_ptr<RowScrollBar> fScrollBar;  // null: all rows show
  Point fMouse{};                            // global, where it was last
  TypeAhead fTyped;
};

DropList::~DropList() {
  // The scroll bar goes while its window still stands. The window may be closed already, so it is
  // looked up first, and the transient window is only reset where it is still this one.
  fScrollBar.reset();
  if (fWindow && GetTransientWindow() == fWindow) SetTransientWindow(nullptr);
  if (fWindow && FindWindowEntry(fWindow)) CloseProcessWindow(fWindow);
}

// A separator gives false but leaves its text, by which DrawDropDownCell tells it from a missing
// element.
bool DropList::GetText(int32_t element, VString& text) {
  text.Empty();
  return fContent.getText(element, text) && !IsSeparator(text);
}

// --- The window ---

int32_t DropList::GetDropDownItemWidth() {
  // The list has no window yet, so the texts are measured in the port of the owner.
  const StPort port(GetWindowPort(fOwner));
  const FontSaver font;
  UseFontOf(fLook);
  int32_t widest = 0;
  VText text;
  for (int32_t element = 1; element <= fCount; ++element) {
    int32_t width = 0, height = 0;
    if (GetText(element, text))
      MeasureStyledTextInRect(nullptr, text, {0, 0, INT16_MAX, 1}, {.singleLine = true}, width,
                              height);
    widest = std::max(widest, width);
  }
  return widest + 2 * kMargin + (fContent.showsFonts ? kSampleGap + kSampleWidth : 0);
}

Point DropList::CornerBelow() const {
  Point corner{fBelow.bottom, fBelow.left};
  // The constructor may come here before Open has refused a null owner.
  if (!fOwner) return corner;
  const StPort port(GetWindowPort(fOwner));
  LocalToGlobal(&corner);
  return corner;
}

// The larger of both sides counts. With a screen from 0 to 768, a menu bar of 20 and a field from
// 500 to 520, there are 248 below and 480 above, so 478 remain: 29 rows of 16.
int32_t DropList::RoomOnScreen() const {
  const Rect screen = GetMainScreenBounds();
  const int32_t below = CornerBelow().v, above = below - (fBelow.bottom - fBelow.top);
  return std::max(screen.bottom - below, above - screen.top - GetMBarHeight()) - 2;
}

Rect DropList::PlaceOnScreen() {
  const Rect screen = GetMainScreenBounds();
  const Point corner = CornerBelow();
  const int32_t needed = GetDropDownItemWidth() + (fRows < fCount ? GetScrollBarWidth() : 0);
  const int32_t width =
      std::min(std::max(fBelow.right - fBelow.left - 2, needed), screen.right - screen.left);
  const int32_t height = fRows * fRowHeight;
  const int32_t left = std::min(corner.h + 1, std::max<int32_t>(screen.right - width, screen.left));
  // A list 160 high below a field from 680 to 700 would end at 860 on a screen of 768, so it goes
  // to 520 and ends at the top of the field.
  const bool fitsBelow = corner.v + height < screen.bottom;
  const int32_t top = fitsBelow ? corner.v + 1 : corner.v - (fBelow.bottom - fBelow.top) - height;
  return {ClampToWord(top), ClampToWord(left), ClampToWord(top + height),
          ClampToWord(left + width)};
}

bool DropList::Open() {
  constexpr int16_t kDropDownClass = 7;
  if (fRows <= 0 || !fOwner) return false;
  const Rect content = PlaceOnScreen();
  SetNewWindowClass(kDropDownClass);
  if (CreateNewWindow(kHelpWindow, 0, &content, &fWindow) == 0) RegisterWindow(fWindow);
  SetNewWindowClass(0);
  if (!fWindow) return false;
  SetWTitle(fWindow, "Combo Zv"_p);
  SetTransientWindow(fWindow);
  if (fRows < fCount) {
    // The bar calls back with the new top row. It keeps `this`, so the list must neither move nor
    // go before its bar.
    fScrollBar = std::make_unique<RowScrollBar>(fWindow, RowsRect(), [this](int32_t top) {
      ScrollTo(top);
      DrawDropDownList();
    });
    fScrollBar->SetVisible(true);
  }
  if (fContent.typed) SelectTyped(fContent.typed);
  // Puts the chosen row at the top as far as the end allows: of 20 rows with 7 showing, row 18
  // gives 17, clamped to 13, and stands fifth.
  ScrollTo(fSelected - 1);
  // Taken before the loop starts, so a mouse that already rests here doesn't change the choice in
  // FollowMouse.
  GetGlobalMouse(&fMouse);
  ShowWindow(fWindow);
  DrawDropDownList();
  return true;
}

Rect DropList::RowsRect() const {
  Rect area;
  GetPortBounds(GetWindowPort(fWindow), &area);
  if (fScrollBar) area.right = static_cast<int16_t>(area.right - GetScrollBarWidth());
  return area;
}

// --- Drawing ---

void DropList::DrawDropDownList() {
  if (!IsOpen()) return;
  const StPort port(GetWindowPort(fWindow));
  const FontSaver font;
  Rect row = RowsRect();
  for (int32_t element = fTop + 1; element <= fTop + fRows; ++element) {
    row.bottom = static_cast<int16_t>(row.top + fRowHeight);
    DrawDropDownCell(element, row);
    row.top = row.bottom;
  }
  if (fScrollBar) fScrollBar->Draw();
}

void DropList::DrawDropDownCell(int32_t element, const Rect& row) {
  constexpr RGBColor kSeparatorGrey{0xAAAA, 0xAAAA, 0xAAAA};
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  const TextLook& look = fLook;
  if (element == fSelected) {
    DrawRowGround(row, RowState::kSelected);
  } else if (look.foreColour >= 0 && look.backColour >= 0) {
    SetPortColors({LongToRGB(look.backColour), LongToRGB(look.foreColour)});
  }
  EraseRect(&row);
  VText text;
  if (GetText(element, text)) {
    Rect line = row;
    InsetRect(&line, kMargin, 0);
    UseFontOf(look);
    ClipSaver clip;
    clip.ClipTo(line);
    DrawAlignedText(text, line, AlignmentToJustification(look.justification), true);
    if (fContent.showsFonts) DrawFontSample(text, line);
  } else if (IsSeparator(text)) {
    const int middle = (row.top + row.bottom) / 2;
    StrokeLines(kSeparatorGrey, {{row.left, middle}, {row.right - 1, middle}});
  }
}

// --- Selection ---

void DropList::ScrollTo(int32_t top) {
  // Callers may pass values out of range, such as fCount for the last page. The upper bound is
  // never negative, since fRows is at most fCount.
  fTop = std::clamp(top, 0, fCount - fRows);
  if (fScrollBar) fScrollBar->SetRows(fTop, fRows, fCount);
}

void DropList::Select(int32_t element) {
  if (element == fSelected) return;
  fSelected = element;
  // Scrolls no further than it must: with rows 4 to 10 showing, element 12 turns fTop from 3 into
  // 5, and rows 6 to 12 show. 0 takes the mark away and leaves the rows where they are.
  if (element > 0) ScrollTo(std::clamp(fTop, element - fRows, element - 1));
  DrawDropDownList();
  if (fContent.choiceMoves) fContent.choiceMoves(element);
}

// The next row that begins so. Where none does and the field shows what is chosen, the next one
// that would stand behind it. Further characters may mean the row that the first one has found.
void DropList::SelectTyped(char key) {
  const PStr<31> typed(fTyped.Type(key, TickCount()));
  // With row 3 of 5 chosen, a first character searches 4, 5, 1, 2, 3 and so moves on from it. With
  // more characters row 3 itself comes first, as it may still match.
  const int32_t first = typed.View().size() > 1 ? std::max(fSelected - 1, 0) : fSelected;
  VText text;
  PStr<255> row;
  for (const bool beginsSo : {true, false}) {
    if (!beginsSo && !fContent.choiceMoves) return;
    for (int32_t i = 0; i < fCount; ++i) {
      const int32_t element = (first + i) % fCount + 1;
      if (!GetText(element, text)) continue;
      text.ToPString(row);
      if (beginsSo ? BeginsWithText(row.View(), typed.View())
                   : CompareKeyStrings(row, typed) != kFirstTextBefore)
        return Select(element);
    }
  }
}

// By pages or to an end, while the choice stays. False: the key does something else.
bool DropList::ScrollByKey(char key) {
  const auto typed = static_cast<uint8_t>(key);
  int32_t top = fTop;
  if (typed == kHomeCharacter)
    top = 0;
  else if (typed == kEndCharacter)
    top = fCount;
  else if (typed == kPageUpCharacter || typed == kPageDownCharacter)
    top += typed == kPageUpCharacter ? -fRows : fRows;
  else
    return false;
  ScrollTo(top);
  DrawDropDownList();
  return true;
}

int32_t DropList::ElementAt(Point local) {
  const Rect area = RowsRect();
  // Points outside give a meaningless number here, which PtInRect discards below. With fTop 3 and
  // rows of 16, a point 40 below the top is in element 3 + 2 + 1 = 6.
  const int32_t element = fTop + (local.v - area.top) / fRowHeight + 1;
  VText text;
  return PtInRect(local, &area) && GetText(element, text) ? element : 0;
}

// --- Events ---

int32_t DropList::Choose() {
  constexpr int32_t kPause = 2;  // ticks
  // The press that opened the list may go on into it.
  Outcome outcome = StillDown() ? FollowPress() : Outcome::kGoesOn;
  while (outcome == Outcome::kGoesOn) {
    EventRecord event;
    ProcGetNextEvent(kEveryEvent, event, kPause);
    // Other code ran meanwhile, so the window is checked before the event is used.
    if (!IsOpen() || gProcesses.MustStop()) return 0;
    outcome = HandleEvent(event);
  }
  return outcome == Outcome::kChosen ? fSelected : 0;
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
    case kAutoKey: return HandleKey(event);
    case kWindowActivation: return Outcome::kGivenUp;
    case kWheelEvent:
      // The choice stays, as with the page keys. FollowMouse doesn't select the row that is now
      // under the mouse until the mouse moves.
      ScrollTo(fTop - WheelLines(event));
      DrawDropDownList();
      break;
    case kUpdateEvent: HandleUpdate(event); break;
    case kNullEvent: FollowMouse(); break;
    default: break;
  }
  return Outcome::kGoesOn;
}

// The loop takes the events of other windows too, so their updates are answered here while the
// list is open.
void DropList::HandleUpdate(const EventRecord& event) {
  const auto window = reinterpret_cast<WindowRef>(event.message);
  if (window == fWindow) {
    BeginWindowUpdate(fWindow);
    DrawDropDownList();
    EndWindowUpdate(fWindow);
  } else if (auto* form = dynamic_cast<VFormWindow*>(VWindow::GetOwnerWindow(window))) {
    form->DrawForm();
  } else if (!DispatchEventToDialogs(event)) {  // it would ask again and again
    ValidateProcessWindow(window);
  }
}

// A mouse that rests on the list doesn't undo what the keys choose.
void DropList::FollowMouse() {
  Point mouse;
  GetGlobalMouse(&mouse);
  if (mouse.h == fMouse.h && mouse.v == fMouse.v) return;
  fMouse = mouse;
  GlobalToLocal(&mouse);
  if (const int32_t element = ElementAt(mouse)) Select(element);
}

DropList::Outcome DropList::HandlePress(Point local) {
  // Comes first: the bar lies outside RowsRect, and a press there would otherwise give the list
  // up.
  if (fScrollBar && fScrollBar->Track(local)) return Outcome::kGoesOn;
  const Rect area = RowsRect();
  if (!PtInRect(local, &area)) return Outcome::kGivenUp;
  // A separator gives 0: the mark goes, and the list stays open if the button is already up.
  Select(ElementAt(local));
  if (StillDown()) return FollowPress();
  return fSelected > 0 ? Outcome::kChosen : Outcome::kGoesOn;
}

// Until the release. Outside, where the press that opened the list may end, nothing is chosen yet.
DropList::Outcome DropList::FollowPress() {
  const StPort port(GetWindowPort(fWindow));
  const Rect area = RowsRect();
  bool wasInside = false;
  Point mouse;
  GetMouse(&mouse);
  do {
    wasInside |= PtInRect(mouse, &area);
    // In a do loop this still runs the condition below, so tracking goes on until the mouse comes
    // in.
    if (!wasInside) continue;
    if (mouse.v < area.top || mouse.v >= area.bottom) {
      // One row for each round of the loop while the mouse is above or below. ElementAt gives 0
      // there, so a release outside chooses nothing.
      ScrollTo(fTop + (mouse.v < area.top ? -1 : 1));
      DrawDropDownList();
    }
    Select(ElementAt(mouse));
  } while (TrackMouseInWindow(fWindow, mouse) && IsOpen());
  if (!wasInside) return Outcome::kGoesOn;
  return fSelected > 0 ? Outcome::kChosen : Outcome::kGivenUp;
}

DropList::Outcome DropList::HandleKey(const EventRecord& event) {
  const char key = KeyOf(event);
  if (key == kReturnCharacter || key == kEnterCharacter) {
    // With rowTaken the list hands the row over and stays open for another, unless the callback
    // has closed it.
    if (!fContent.rowTaken || fSelected <= 0)
      return fSelected > 0 ? Outcome::kChosen : Outcome::kGivenUp;
    fContent.rowTaken(fSelected);
    return IsOpen() ? Outcome::kGoesOn : Outcome::kGivenUp;
  }
  if (key == kEscapeCharacter || (key == '.' && event.modifiers & kCommandModifier))
    return Outcome::kGivenUp;
  if (ScrollByKey(key)) return Outcome::kGoesOn;
  if (key == kTabCharacter) {  // moves on with what is chosen
    // Put back into the events of the process, since the list has used it up by reading it.
    PostProcessEvent(event, gProcesses.Current());
    return fSelected > 0 ? Outcome::kChosen : Outcome::kGivenUp;
  }
  if (event.modifiers & kCommandModifier) return Outcome::kGoesOn;
  if (IsTypedCharacter(key)) {
    SelectTyped(key);
    return Outcome::kGoesOn;
  }
  int32_t element = fSelected;
  if (const int32_t step = StepOfArrowKey(key)) {
    // Up without a choice starts behind the end and so reaches the last row. Separators are passed
    // over: with row 4 of 5 a separator, down from 3 gives 5. Past either end nothing changes.
    if (element == 0 && step < 0) element = fCount + 1;
    VText text;
    do {
      element += step;
    } while (element >= 1 && element <= fCount && !GetText(element, text));
  }
  if (element > 0 && element <= fCount) Select(element);
  return Outcome::kGoesOn;
}

}  // namespace

int32_t RunDropList(WindowRef window, const Rect& below, const DropListRows& rows,
                    const TextLook& look) {
  // Its scroll bar knows it.
  const auto list = std::make_unique<DropList>(window, below, rows, look);
  return list->Open() ? list->Choose() : 0;
}

void InstallDropLists() {
  gDropLists.Run = [](WindowRef window, const Rect& below, const DropListRows& rows) {
    return RunDropList(window, below, rows, LookOfFields());
  };
}

bool RunDropDownList(VFormObject_Control& object) {
  TypedValue value;
  object.GetValue(value);
  if (!IsChoiceArray(value) || object.IsDisabled()) return false;
  // Methods may run while the list is open and delete the object, so the guard is asked before the
  // object is used again.
  const ObjectGuard guard(&object);
  DropListRows rows;
  rows.count = CountElements(value);
  rows.chosen = object.HasTextEditor() ? 0 : ChosenElement(value);
  TextLook look = object.Settings().text;
  const bool standsRight =
      object.MapAlignment(object.GetJustification()) == AlignmentToJustification(kJustRight);
  look.justification = standsRight ? int16_t{kJustRight} : object.GetJustification();
  rows.getText = [&](int32_t element, VString& text) {
    // Read again for each row, as a method may have changed the array since. GetElementDisplayText
    // then returns false for rows that are gone.
    TypedValue now;
    if (!guard) return false;
    object.GetValue(now);
    return GetElementDisplayText(object, now, element, text);
  };
  const int32_t chosen =
      RunDropList(FindFormWindowRef(object.GetContext()), object.GetWindowRect(), rows, look);
  if (!guard || chosen == 0) return false;
  // The result is true also for the row that was chosen already, where ChooseElement changes
  // nothing.
  ChooseElement(object, chosen);
  return true;
}

bool DropDownKeyDown(VFormObject_Control& object, char key, TypeAhead& typed) {
  const bool isVertical = key == kUpArrowCharacter || key == kDownArrowCharacter;
  // Where a method waits for keys, or the object is disabled, up and down go to ChooseByKey, which
  // moves the choice or refuses.
  const bool opens = isVertical && !object.IsDisabled() && !object.IsEventEnabled(kEventBeforeKey);
  return opens ? RunDropDownList(object) : ChooseByKey(object, key, typed);
}

bool ChooseByKey(VFormObject_Control& object, char key, TypeAhead& typed) {
  TypedValue value;
  object.GetValue(value);
  if (!IsChoiceArray(value) || object.IsDisabled()) return false;
  if (const int32_t step = StepOfArrowKey(key))
    return step < 0 ? SelectPreviousElement(object) : SelectNextElement(object);
  // Separators are kept out of the search, so typing "-" doesn't choose one.
  const auto getText = [&](int32_t element, VString& text) {
    return GetElementDisplayText(object, value, element, text) && !IsSeparator(text);
  };
  const int32_t found =
      IsTypedCharacter(key) ? typed.FindRow(CountElements(value), getText, key) : 0;
  return found > 0 && ChooseElement(object, found);
}

}  // namespace zv
