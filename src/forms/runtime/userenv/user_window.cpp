/*
 * Reads, corrects and keeps the places of the user environment's windows, and moves the main
 * window between its place and a parked one. Places are kept as if there were no tool bar: writing
 * subtracts its height and reading adds it. They go into the record of the current user if he has
 * one, otherwise into the structure's preferences. A separate standard place in gDisplaySettings
 * is where UnparkUserWindow returns to, so ParkUserWindow or FitUserWindowToScreen has to set it
 * first.
 */
#include "forms/runtime/userenv/user_window.h"

#include <algorithm>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/stored_table.h"
#include "data/structure/structure_prefs.h"
#include "forms/look/look_drawing.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/menus/database_menus.h"
#include "shell/session.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

// Two by two pixels at the corner, and so not empty: EmptyRect doesn't catch it, and readers have
// to compare with it as well.
constexpr Rect kParked{-1, -1, 1, 1};

// Of a UserRecord or the StructurePrefs.
auto& PlaceIn(auto& record, UserWindow window) {
  return window == UserWindow::kMain ? record.mainWindow : record.tableWindow;
}

void SetStandardPlace(const Rect& place) {
  // GetStandardPlace reads four settings in a row from kMainWindowTop, so both must keep this
  // order of edges.
  const int16_t edges[] = {place.top, place.left, place.bottom, place.right};
  std::ranges::copy(edges, gDisplaySettings.begin() + kMainWindowTop);
}

Rect GetStandardPlace() {
  const int16_t* edges = &gDisplaySettings[kMainWindowTop];
  return {edges[0], edges[1], edges[2], edges[3]};
}

void PlaceMainWindow(const Rect& place) {
  SetWindowBounds(gMainWindow, kWindowContentRgn, &place);
  InvalWindowBounds(gMainWindow);
}

// Looks at the main screen only. With the content's top at 60, the strip from 40 to 53 must
// overlap the screen at least in part.
bool IsTitleBarWithinReach(const Rect& content) {
  constexpr int kTitleTop = 20, kTitleBottom = 7;
  Rect strip;
  SetRect(&strip, content.left, content.top - kTitleTop, content.right, content.top - kTitleBottom);
  const Rect screen = GetMainScreenBounds();
  return SectRect(&strip, &screen, &strip);
}

// It may come from a larger screen: first it moves, then it shrinks.
void BringInsideScreen(Rect& place) {
  const Rect screen = GetMainScreenBounds();
  // Goes back by what sticks out, but no further than the room on the other side. On a screen from
  // 0 to 1000, a window from 300 to 1100 moves 100 to the left; one from 50 to 1100 moves only 50,
  // and its right edge is then cut from 1050 to 1000. A negative room counts as 0, because
  // std::clamp needs a lower limit that isn't above the upper one.
  const auto wayBack = [](int beyond, int room) {
    return std::clamp(beyond, 0, std::max(room, 0));
  };
  OffsetRect(&place, -wayBack(place.right - screen.right, place.left - screen.left),
             -wayBack(place.bottom - screen.bottom, place.top - screen.top - GetMBarHeight()));
  place.right = std::min(place.right, screen.right);
  place.bottom = std::min(place.bottom, screen.bottom);
}

// Designers may give each menu bar a picture, which shows behind it.
bool DrawPictureOfMenuBar(const Rect& area) {
  constexpr int16_t kFirstPicture = 500;
  const int16_t bar = GetMenuBarNumber(kApplicationProcessNumber);
  const StPseudoResFile structure(StructurePseudoResFile());
  // Menu bar 3 has picture 503; bar 0 has none, and the caller then draws its own.
  const Handle stored =
      bar == 0 ? nullptr
               : GetPseudoResource(kMenuBarPictureType, static_cast<int16_t>(kFirstPicture + bar));
  if (!stored) return false;
  const auto picture = reinterpret_cast<PicHandle>(stored);
  Rect frame{};
  QDGetPictureBounds(picture, &frame);
  // Moves the middle of the frame to that of the area: a frame from 100 to 300 in an area from 0
  // to 800 moves by 200, to 300 to 500.
  OffsetRect(&frame, (area.left + area.right - frame.left - frame.right) / 2,
             (area.top + area.bottom - frame.top - frame.bottom) / 2);
  DrawPictureKeepReserve(picture, frame);
  return true;
}

void DrawMainWindowBackground(WindowRef window, void*) {
  constexpr int16_t kBackgroundPicture = 5002;
  const StPort port(GetWindowPort(window));
  BeginWindowUpdate(window);
  Rect bounds;
  GetWindowPortBounds(window, &bounds);
  ClipRect(&bounds);
  DrawLookObject(bounds);
  if (!DrawPictureOfMenuBar(bounds)) DrawPictureCentred(kBackgroundPicture, bounds);
  DrawVersionLine();
  EndWindowUpdate(window);
}

// Where it would be without the tool bar.
Rect PlaceWithoutToolBar(UserWindow window) {
  const std::shared_ptr<const UserTables> users = CurrentUserTables();
  // A user whose record can't be read gets an empty place, not the one in the structure, which
  // belongs to those without a record.
  if (UserRecord user; users && users->User(GetCurrentUserId()))
    return ReadUserRecord(GetCurrentUserId(), user) ? Rect(PlaceIn(user, window)) : Rect{};
  const StructurePrefs* prefs = GetStructurePrefs();
  return prefs ? Rect(PlaceIn(*prefs, window)) : Rect{};
}

}  // namespace

Rect ReadUserWindowPlace(UserWindow window) {
  Rect place = PlaceWithoutToolBar(window);
  // An empty or parked place must come through unshifted, because GetUserWindowRect recognises
  // both by their exact values.
  if (!EmptyRect(&place) && !EqualRect(&place, &kParked))
    OffsetRect(&place, 0, gWindowHost.ToolBarHeight());
  return place;
}

void WriteUserWindowPlace(UserWindow window, const Rect& shownAt) {
  Rect place = shownAt;
  // With a tool bar of 30, a top at 100 is kept as 70; if the bar is 40 high at the next reading,
  // the window stands at 110.
  OffsetRect(&place, 0, -gWindowHost.ToolBarHeight());
  // Serves both kinds of record, and answers whether the place differs from the one kept before.
  const auto change = [&](auto& record) {
    const Rect before = std::exchange(PlaceIn(record, window), place);
    return !EqualRect(&before, &place);
  };
  const int16_t id = GetCurrentUserId();
  if (const auto users = CurrentUserTables(); users && users->User(id)) {
    ChangeUserRecord(id, change);
    return;
  }
  const auto note = [&](std::string& prefs) -> OSErr {
    // Stored bytes shorter than the structure stay untouched, since the cast would otherwise write
    // past their end.
    if (prefs.size() >= sizeof(StructurePrefs))
      change(*reinterpret_cast<StructurePrefs*>(prefs.data()));
    return 0;
  };
  std::ignore = ChangeStoredTable(kStructureType, 0, note, IfHeld::kGiveUp);  // only a place
}

// Any screen counts here, unlike in IsTitleBarWithinReach, and the strip lies inside the content:
// from 60 to 78 for a top at 60.
bool IsWindowTopOnScreen(const Rect& content) {
  constexpr int kStripHeight = 18;
  Rect strip;
  SetRect(&strip, content.left, content.top, content.right, content.top + kStripHeight);
  return !EmptyRect(&content) && RectInRgn(&strip, GetGrayRgn());
}

Rect GetUserWindowRect() {
  constexpr int kBelowToolBar = 45;
  Rect place = ReadUserWindowPlace(UserWindow::kMain);
  if (!IsWindowTopOnScreen(place) || EqualRect(&place, &kParked)) return DefaultUserWindowRect();
  if (!IsTitleBarWithinReach(place)) {
    // Moves right only if the window begins left of the main screen. The top goes to a fixed
    // height: 75 with a tool bar of 30. What sticks out at the right or the bottom is left to
    // BringInsideScreen.
    OffsetRect(&place, std::max(0, GetMainScreenBounds().left - place.left),
               gWindowHost.ToolBarHeight() + kBelowToolBar - place.top);
  }
  BringInsideScreen(place);
  return place;
}

Rect DefaultUserWindowRect() {
  constexpr int kWide = 1024;
  Rect place = GetMainScreenBounds();
  // On a screen from 0 to 1280 the column of 150 stays free and the right edge comes to 1125; on
  // one 800 wide it is 795.
  if (place.right - place.left >= kWide) place.right -= kTableListColumn;
  SetRect(&place, place.left + 3, place.top + GetMBarHeight() + 2, place.right - 5,
          place.bottom - 4);
  return place;
}

void SaveUserWindowRect() {
  WriteUserWindowPlace(UserWindow::kMain, GetWindowGlobalBounds(gMainWindow));
}

void FitUserWindowToScreen() {
  constexpr int kSmallest = 30;
  const Rect place = GetUserWindowRect();
  // Shrinking to the screen may leave hardly anything of a window, so below 30 pixels either way
  // the default is used.
  const bool isTiny = place.right - place.left < kSmallest || place.bottom - place.top < kSmallest;
  SetStandardPlace(isTiny ? DefaultUserWindowRect() : place);
}

void ZoomUserWindowToScreen() {
  // Has to come first: it stores the standard place that the next line reads.
  FitUserWindowToScreen();
  PlaceMainWindow(GetStandardPlace());
  ShowProcessWindow(gMainWindow);
}

bool IsMainWindowKeptInView() { return gDisplaySettings[kShowsCustomDisplay] != 0; }

void ParkUserWindow() {
  // Both places are noted before the move and only while the window can be seen; afterwards its
  // bounds would be the parked ones.
  if (const Rect place = GetWindowGlobalBounds(gMainWindow); IsWindowTopOnScreen(place)) {
    SetStandardPlace(place);
    SaveUserWindowRect();
  }
  PlaceMainWindow(kParked);
}

void UnparkUserWindow() { PlaceMainWindow(GetStandardPlace()); }

void ShowMainWindowBackground() {
  GetWindowEntryCallbacks(gMainWindow, {DrawMainWindowBackground});
  InvalWindowBounds(gMainWindow);
}

}  // namespace zv
