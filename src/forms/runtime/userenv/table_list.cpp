/*
 * Shows the tables in a floating palette and turns clicks and keys into a choice of table or form.
 * Each process has at most one VTableChooser, held in gChooser together with its window. Events
 * come in through TableListEvent and TakeTableListKey, and a choice goes out through
 * ShowChosenTable. Changes of tables, size or key row mostly just invalidate the window; Update
 * then calls Layout, which reads the tables again and computes the rows before anything is drawn.
 * Since a choice may close the palette, code that follows one must not touch the chooser.
 */
#include "forms/runtime/userenv/table_list.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "data/assets/icon_cache.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "forms/runtime/userenv/table_choice.h"
#include "forms/runtime/userenv/user_list.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/theme_text.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/user/user_environment.h"
#include "shell/app_window.h"
#include "shell/control_helpers.h"
#include "shell/design_windows.h"
#include "shell/session.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/type_ahead.h"
#include "toolbox/core/window_host.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int16_t kInputFormIcon = 1250, kOutputFormIcon = 1251;
// In a row: before the first icon, between the two, and before the name.
constexpr int kIconMargin = 4, kIconGap = 8, kNameGap = 10;

// The saved place keeps its size but is pushed down below the tool bar: with a bar of 30 the
// highest top is 80, so a saved top of 20 moves down by 60. If its top is then not on the screen,
// a place at the right edge, 180 high, is used instead.
Rect PlaceOfWindow() {
  const int highest = gWindowHost.ToolBarHeight() + 50;
  Rect place = ReadUserWindowPlace(UserWindow::kTableList);
  if (place.top < highest) OffsetRect(&place, 0, highest - place.top);
  if (IsWindowTopOnScreen(place)) return place;
  const int right = GetMainScreenBounds().right;
  SetRect(&place, right - kTableListColumn, highest, right - 10, highest + 180);
  return place;
}

void UseListFont() {
  SetTextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  TextFace(0);
}

void BringBackMainWindow() {
  CollapseWindow(gMainWindow, false);
  SelectWindowEntry(gMainWindow);
}

// Rows count from 0.
class VTableChooser final : public VObject {
 public:
  explicit VTableChooser(WindowRef window);

  WindowRef Window() const { return fWindow; }
  void Update();
  void Layout();
  void Click(const EventRecord& event);
  void Grow(const EventRecord& event);
  void ScrollBy(int32_t rows) { ScrollTo(fTopRow + rows); }
  void SetActive(bool active) { HiliteControlKeepVisible(fBar, !active); }
  void BeginKeys();
  void EndKeys();
  bool TakeKey(const EventRecord& event);

 private:
  int32_t RowCount() const { return static_cast<int32_t>(fTables.size()); }
  // With 10 tables and 4 visible rows this is 6. When all tables fit it is 0, never negative, so
  // it can serve as the upper limit of a clamp.
  int32_t LastTopRow() const { return std::max(0, RowCount() - fVisibleRows); }
  Rect RowBounds(int32_t row) const;
  // With icons 16 wide this is 4 + 32 + 8 = 44. Clicks to the left of it are for an icon, the
  // others for the name.
  int IconsEnd() const { return kIconMargin + 2 * fIconWidth + kIconGap; }
  void DrawRows(int16_t highlightedTable);
  // While the palette has the keys, the highlight follows the key row instead of the table that is
  // shown.
  void DrawRows() { DrawRows(fKeyRow < 0 ? GetUserTable() : fTables[size_t(fKeyRow)]); }
  void DrawRow(int32_t row, bool isHighlighted);

  static void TrackBar(ControlRef bar, int16_t part);
  void ScrollTo(int32_t topRow);
  void TableRowClick(Point local);
  Point PlaceOfMenu(int32_t row) const;  // global
  void ShowForm(int32_t row);
  void GoToRow(int32_t row);

  const WindowRef fWindow;
  ControlRef fBar;
  const AIcon fInputIcon{kInputFormIcon}, fOutputIcon{kOutputFormIcon};
  int16_t fIconWidth = 0, fIconHeight = 0;  // of each
  // Table numbers in the order of the rows. Layout builds the list anew, so a row number may mean
  // another table after it.
  std::vector<int16_t> fTables;
  // Whole rows only; a strip below them that is too low for a row takes no clicks.
  Rect fRowsArea{};
  int32_t fRowHeight = 1, fVisibleRows = 0, fTopRow = 0;
  int32_t fKeyRow = -1;  // that keys have led to; -1: they are for others
  TypeAhead fTyped;
};

// Its window closes with the process.
PerProcess<std::unique_ptr<VTableChooser>> gChooser;

// The bar starts hidden and without a size, because Layout needs the icon size first and then
// places the bar.
VTableChooser::VTableChooser(WindowRef window) : fWindow(window) {
  fInputIcon.GetSize(fIconWidth, fIconHeight);
  constexpr uint8_t kNoTitle[] = {0};
  const Rect nowhere{};
  fBar = NewControl(window, &nowhere, kNoTitle, false, 0, 0, 0, kThemeLiveScrollBarProc, 0);
  Layout();
}

void VTableChooser::Layout() {
  const StPort port(GetWindowPort(fWindow));
  const FontSaver font;
  fTables.clear();
  for (const auto& titles : GetTitleLists()) fTables.push_back(titles->table->number);
  // Remembered before the loop, which would stop after its first table if it tested fTables
  // itself. Tables are counted by number only when there are no title lists, not when all the
  // listed ones turn out to be unusable.
  const bool areOrdered = !fTables.empty();
  for (int16_t table = 1; !areOrdered && table <= CountTables(); ++table) fTables.push_back(table);
  std::erase_if(fTables, [](int16_t table) { return !IsTableUsable(table, false); });
  // If key row 4 was the last and 3 tables remain, it becomes 2. Without tables it becomes -1,
  // which also gives up the keys.
  fKeyRow = std::min(fKeyRow, RowCount() - 1);

  UseListFont();
  FontInfo line;
  GetFontInfo(&line);
  // Icons 16 high and a text line of 15 give max(18, 15) + 6 = 24.
  fRowHeight = std::max(fIconHeight + 2, line.ascent + line.descent + line.leading) + 6;
  Rect bounds, bar;
  GetWindowPortBounds(fWindow, &bounds);
  // Rounded down: a height of 180 with rows of 24 gives 7 rows and leaves 12 pixels empty.
  fVisibleRows = bounds.bottom / fRowHeight;
  // A taller window shows more rows, so the top may have to move back: with 20 tables, going from
  // 7 to 10 visible rows turns a top row of 13 into 10.
  fTopRow = std::min(fTopRow, LastTopRow());

  const int width = GetScrollBarWidth();  // it shares its outer lines with the frame
  // For a window of 200 by 180 and a bar 16 wide this is 185 to 201 across and -1 to 166 down,
  // which leaves the lower corner free for resizing.
  SetRect(&bar, bounds.right - width + 1, -1, bounds.right + 1, bounds.bottom - width + 2);
  SetRect(&fRowsArea, 0, 0, bar.left, fVisibleRows * fRowHeight);
  // Hidden without drawing while its values change, so that no half-set bar appears; Update draws
  // it later. The maximum is set before the value, since a control keeps its value within its
  // range.
  SetControlVisibility(fBar, false, false);
  SetControlBounds(fBar, &bar);
  SetControl32BitMaximum(fBar, LastTopRow());
  SetControl32BitValue(fBar, fTopRow);
  SetControlViewSize(fBar, fVisibleRows);
  SetControlVisibility(fBar, true, false);
}

// In local coordinates, relative to the top row: with top row 3 and a height of 24, row 5 lies
// from 48 to 72.
Rect VTableChooser::RowBounds(int32_t row) const {
  Rect bounds;
  const int top = (row - fTopRow) * fRowHeight;
  SetRect(&bounds, fRowsArea.left, top, fRowsArea.right, top + fRowHeight);
  return bounds;
}

// Lays out first, because InvalidateTableList and Grow only mark the window and leave it to this
// method to find out what changed.
void VTableChooser::Update() {
  Layout();
  const StPort port(GetWindowPort(fWindow));
  BeginWindowUpdate(fWindow);
  Rect bounds;
  DrawLookObject(*GetWindowPortBounds(fWindow, &bounds), &LookManager().GetInterfaceHandler());
  DrawRows();
  DrawControlIfVisible(fBar);
  if (fKeyRow >= 0) {
    const StPort inWindow(GetWindowPort(fWindow));
    InsetRect(&bounds, 3, 3);
    DrawThemeFocusRect(&bounds, true);
  }
  EndWindowUpdate(fWindow);
}

void VTableChooser::DrawRows(int16_t highlightedTable) {
  const StPort port(GetWindowPort(fWindow));
  const FontSaver font;
  UseListFont();
  for (int32_t row = fTopRow; row < std::min(fTopRow + fVisibleRows, RowCount()); ++row)
    DrawRow(row, fTables[row] == highlightedTable);
}

// Paints the ground of the whole row first, so that a highlight from an earlier drawing disappears
// without the window being erased.
void VTableChooser::DrawRow(int32_t row, bool isHighlighted) {
  const StPortColors colours;
  Rect bounds = RowBounds(row);
  DrawLookObject(bounds, &LookManager().GetInterfaceHandler());
  ResetPenAndColors();
  InsetRect(&bounds, 1, 2);
  ClipSaver clip;
  clip.ClipTo(bounds);

  Rect icon = bounds;
  icon.left = static_cast<int16_t>(bounds.left + kIconMargin);
  icon.right = static_cast<int16_t>(icon.left + fIconWidth);
  fInputIcon.Draw(icon, false, true);
  OffsetRect(&icon, fIconWidth + kIconGap, 0);
  fOutputIcon.Draw(icon, false, true);

  Rect name = bounds;
  // The highlight starts in the middle of the gap after the icons and the name at its end. With
  // the second icon ending at 45, they start at 50 and 55.
  name.left = static_cast<int16_t>(icon.right + kNameGap / 2);
  if (isHighlighted) DrawRowGround(name, RowState::kSelected);
  SetRect(&name, icon.right + kNameGap, name.top, name.right - 2, name.bottom);
  DrawTextValueInRect(nullptr, VText(GetTableDisplayName(fTables[row])),
                      VRect({name.top, name.left}, {name.bottom, name.right}),
                      {.horizontal = kAlignStart, .truncates = true, .singleLine = true});
}

// The bar hands over nothing but itself and the part, so the chooser comes from gChooser of the
// running process. There must be one, which holds while Click tracks the bar.
void VTableChooser::TrackBar(ControlRef bar, int16_t part) {
  VTableChooser& chooser = **gChooser;
  switch (part) {
    case kUpButtonPart: chooser.ScrollBy(-1); break;
    case kDownButtonPart: chooser.ScrollBy(1); break;
    case kPageUpPart: chooser.ScrollBy(-chooser.fVisibleRows); break;
    case kPageDownPart: chooser.ScrollBy(chooser.fVisibleRows); break;
    case kThumbPart: chooser.ScrollTo(GetControl32BitValue(bar)); break;
  }
}

// Out-of-range rows are clamped, and an unchanged top row costs no drawing. The rows are drawn at
// once rather than invalidated, so that they follow while the bar is still held.
void VTableChooser::ScrollTo(int32_t topRow) {
  topRow = std::clamp(topRow, 0, LastTopRow());
  if (std::exchange(fTopRow, topRow) == topRow) return;
  SetControl32BitValue(fBar, fTopRow);
  DrawRows();
}

void VTableChooser::Click(const EventRecord& event) {
  const StPort port(GetWindowPort(fWindow));
  Point local = event.where;
  GlobalToLocal(&local);
  if (TestControl(fBar, local) != kNoPart) {
    TrackControl(fBar, local, TrackBar);
  } else if (PtInRect(local, &fRowsArea)) {
    TableRowClick(local);
  }
}

// False: the button was let go before.
bool StaysDown(WindowRef window) {
  // Three quarters of a second, at 60 ticks a second.
  constexpr uint32_t kLongPressTicks = 45;
  const uint32_t start = TickCount();
  // The difference is unsigned, so it stays right when the tick count wraps around to 0.
  for (Point mouse; TickCount() - start < kLongPressTicks;)
    if (!TrackMouseInWindow(window, mouse)) return false;
  return true;
}

void VTableChooser::TableRowClick(Point local) {
  // With top row 3 and rows of 24, a click at 50 is on row 3 + 2 = 5. Rows below the last table
  // exist when there are few of them, hence the test that follows.
  const int32_t row = fTopRow + local.v / fRowHeight;
  if (row >= RowCount()) return;
  const int16_t table = fTables[row];
  // The pressed row is highlighted before the wait and the menu, so the user sees at once what he
  // has hit.
  DrawRows(table);

  // The border is the middle of the gap: with icons 16 wide it is 4 + 16 + 4 = 24, so 23 is still
  // the input icon and 24 the output one.
  const int secondIcon = kIconMargin + fIconWidth + kIconGap / 2;
  // Only a press on the name waits for the long press; an icon opens its menu at once.
  if (local.h >= IconsEnd() && StaysDown(fWindow)) return ShowForm(row);
  std::optional<FormChoice> form;
  if (local.h < IconsEnd()) {
    const FormUse use = local.h < secondIcon ? FormUse::kInput : FormUse::kOutput;
    form = AskForForm(table, use, PlaceOfMenu(row));
  }
  ShowChosenTable(table, form);  // may close the palette
  // This looks the window up again through gChooser. A member of this object could be gone by now.
  InvalidateTableList();
}

// The port must be that of the window, as LocalToGlobal converts from the current one. Click and
// TakeKey set it before they get here.
Point VTableChooser::PlaceOfMenu(int32_t row) const {
  Point place{.v = RowBounds(row).top, .h = static_cast<int16_t>(IconsEnd())};
  LocalToGlobal(&place);
  return place;
}

// Of what the user sees: a list or a record.
void VTableChooser::ShowForm(int32_t row) {
  const int16_t table = fTables[size_t(row)];
  const FormUse use = GetUserEntry() ? FormUse::kInput : FormUse::kOutput;
  ShowChosenTable(table, AskForForm(table, use, PlaceOfMenu(row)));
  InvalidateTableList();
}

// --- Keys ---

void VTableChooser::BeginKeys() {
  if (fTables.empty()) return;
  const auto current = std::ranges::find(fTables, GetUserTable());
  // The current table may be missing from the list because it isn't usable; the keys then start at
  // row 0.
  fKeyRow = current == fTables.end() ? 0 : static_cast<int32_t>(current - fTables.begin());
  GoToRow(fKeyRow);
}

void VTableChooser::EndKeys() {
  // Redraws only if the palette had the keys, to remove the focus frame and put the highlight back
  // on the current table.
  if (std::exchange(fKeyRow, -1) >= 0) InvalWindowBounds(fWindow);
}

void VTableChooser::GoToRow(int32_t row) {
  // There must be at least one table, or the limits of the clamp would be the wrong way round.
  // BeginKeys tests for it, and without tables Layout sets the key row to -1, which makes TakeKey
  // refuse.
  fKeyRow = std::clamp(row, 0, RowCount() - 1);
  // Scrolls no further than needed: with 7 visible rows and top row 0, key row 10 allows tops from
  // 4 to 10, so 4 is taken. The least of 1 keeps the limits in order in a window lower than a row.
  fTopRow = std::clamp(fTopRow, fKeyRow - std::max(fVisibleRows, 1) + 1, fKeyRow);
  InvalWindowBounds(fWindow);
}

bool VTableChooser::TakeKey(const EventRecord& event) {
  // Command combinations stay with the menus. All other keys are swallowed while the palette has
  // them, even a letter that leads to no table.
  if (fKeyRow < 0 || event.modifiers & kCommandModifier) return false;
  const StPort port(GetWindowPort(fWindow));
  const auto key = static_cast<uint8_t>(event.message);
  switch (key) {
    case kUpArrowCharacter: GoToRow(fKeyRow - 1); break;
    case kDownArrowCharacter: GoToRow(fKeyRow + 1); break;
    case kHomeCharacter: GoToRow(0); break;
    case kEndCharacter: GoToRow(RowCount() - 1); break;
    case kTabCharacter:
    case kEscapeCharacter: EndKeys(); break;
    case kRightArrowCharacter:
    case kReturnCharacter:
    case kEnterCharacter: {
      // Read before EndKeys sets it to -1. The keys are given back before the choice, because that
      // may destroy this object.
      const int32_t row = fKeyRow;
      EndKeys();
      if (key == kRightArrowCharacter) {
        ShowForm(row);
      } else {
        ShowChosenTable(fTables[size_t(row)], {});
        InvalidateTableList();
      }
      break;
    }
    default: {
      // FindRow counts rows from 1 and answers 0 for none, hence the shift by one here and below.
      const auto getName = [this](int32_t row, VString& name) {
        name.FromPString(GetTableDisplayName(fTables[size_t(row - 1)]));
        return true;
      };
      if (const int32_t row = fTyped.FindRow(RowCount(), getName, static_cast<char>(key)))
        GoToRow(row - 1);
    }
  }
  return true;
}

void VTableChooser::Grow(const EventRecord& event) {
  constexpr int16_t kLeastHeight = 70, kLargest = 32000;
  const auto leastWidth = static_cast<int16_t>(2 * fIconWidth + 13 + kIconMargin + kIconGap);
  // For ResizeWindow, top and left are the least height and width, bottom and right the largest.
  // Icons 16 wide give a least width of 32 + 13 + 4 + 8 = 57.
  const Rect limits{kLeastHeight, leastWidth, kLargest, kLargest};
  if (ResizeWindow(fWindow, event.where, &limits, nullptr)) InvalWindowBounds(fWindow);
}

void HandleMouseDown(VTableChooser& chooser, const EventRecord& event) {
  WindowRef window;
  switch (FindWindow(event.where, &window)) {
    case kInContent: chooser.Click(event); break;
    case kInDrag: DragWindow(window, event.where, nullptr); break;
    case kInGrow: chooser.Grow(event); break;
    case kInGoAway:
      // Closing destroys the chooser, so nothing may use it after this.
      if (TrackGoAway(window, event.where)) CloseTableListWindow();
      break;
  }
}

// Without an event it has another size.
void ServeWindow(WindowRef window, intptr_t, int16_t, int32_t, const EventRecord* event) {
  if (event) return TableListEvent(*event);
  // The rows must fit the new size at once, so an update is run here instead of waiting for its
  // event.
  InvalWindowBounds(window);
  TableListEvent({.what = kUpdateEvent});
}

}  // namespace

void CreateTableListWindow() {
  constexpr int16_t kResizablePalette = 1986;
  constexpr OSType kKind = "TABL"_4;
  // One palette for each process; a second call leaves the open one alone.
  if (*gChooser) return;
  const WindowRef window = CreateAppWindow({.content = PlaceOfWindow(),
                                            .title = GetIndexedString(kTablesTitleText),
                                            .type = kResizablePalette,
                                            .kind = kFloatingKind,
                                            .closeBox = true});
  if (!window) return;
  *gChooser = std::make_unique<VTableChooser>(window);
  FindWindowEntryAndSetState(window, false);  // keys are for the main window
  SetWindowKindHandler(kKind, ServeWindow);
  RegisterDesignWindow(window, kKind, kUserWindowKind);
  ShowProcessWindow(window);
}

void CloseTableListWindow() {
  // Taken out of gChooser first, so that GetTableListWindow already answers null while the window
  // closes. The object itself lives until the end of this function, as its window is still needed
  // for the place and the closing.
  const std::unique_ptr<VTableChooser> chooser = std::move(*gChooser);
  if (!chooser) return;
  const Rect place = GetWindowGlobalBounds(chooser->Window());
  CloseProcessWindow(chooser->Window());
  WriteUserWindowPlace(UserWindow::kTableList, place);
}

// A closed palette opens, a collapsed one is expanded, and an open one closes.
void ToggleTableListWindow() {
  if (IsWindowCollapsed(gMainWindow)) BringBackMainWindow();
  const WindowRef window = GetTableListWindow();
  if (!window) {
    CreateTableListWindow();
    // The window may not have come into being, so the chooser is tested again.
    if (*gChooser && IsMenuBarPressedByKey()) (*gChooser)->BeginKeys();
  } else if (IsWindowCollapsed(window)) {
    CollapseWindow(window, false);
    SelectWindowEntry(window);
  } else {
    CloseTableListWindow();
  }
}

WindowRef GetTableListWindow() { return *gChooser ? (*gChooser)->Window() : nullptr; }

void TableListEvent(const EventRecord& event) {
  VTableChooser* chooser = gChooser->get();
  if (!chooser) return;
  switch (event.what) {
    case kMouseDown:
      chooser->EndKeys();
      HandleMouseDown(*chooser, event);
      break;
    case kKeyDown:
    case kAutoKey:
      if ((event.modifiers & kCommandModifier) && static_cast<uint8_t>(event.message) == ' ')
        BringBackMainWindow();
      break;
    case kUpdateEvent: chooser->Update(); break;
    case kActivateEvent: chooser->SetActive(event.modifiers & kActiveModifier); break;
    // One row for an event, however far the wheel has turned.
    case kMouseWheel: chooser->ScrollBy(event.message > 0 ? -1 : 1); break;
  }
}

bool TakeTableListKey(const EventRecord& event) {
  VTableChooser* chooser = gChooser->get();
  // A click gives up the keys but is not used up: the answer is false, and the click goes on to
  // its window.
  if (chooser && event.what == kMouseDown) chooser->EndKeys();  // wherever it is
  return chooser && (event.what == kKeyDown || event.what == kAutoKey) && chooser->TakeKey(event);
}

void InvalidateTableList() {
  if (const WindowRef window = GetTableListWindow()) InvalWindowBounds(window);
}

// Without a definition, or with one that isn't shown, the answer is false. With
// requireVisibleField, a table that has no fields, or only invisible ones, is refused too.
bool IsTableUsable(int16_t table, bool requireVisibleField) {
  const TableDefinition definition = GetTable(table);
  if (!definition || !IsTableShown(definition)) return false;
  if (!requireVisibleField) return true;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    if (!definition.Field(field).IsInvisible()) return true;
  return false;
}

}  // namespace zv
