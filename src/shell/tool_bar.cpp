/*
 * Keeps a bar at the top of the main screen and chooses its content by the process whose window is
 * in front. UpdateToolBar compares the wanted style with that in gToolBar, replaces the bar when
 * they differ, and moves the other windows by the change in height. RefreshToolBar then keeps
 * buttons or pictures up to date while the program idles. A press runs nothing here: it posts a
 * message to the process that is to act. Methods and plug-ins only leave a wish in gToolBar and
 * let the application process do the rest.
 */
#include "shell/tool_bar.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/values/array_value.h"
#include "net/link/database_steps.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/shell/menus.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/menu_commands.h"
#include "shell/menus/menu_icon_bar.h"
#include "shell/session.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int16_t kDesignPage = 3, kUserPage = 4;

// What it shows, by whose window is in front.
enum class BarStyle {
  kClosed,
  kDesignButtons,
  kUserButtons,   // of the user environment
  kMenuPictures,  // of the menus on the screen, for methods and custom menus
};

int16_t HeightOf(BarStyle style) {
  switch (style) {
    case BarStyle::kDesignButtons:
    case BarStyle::kUserButtons: return 55;
    case BarStyle::kMenuPictures: return 30;
    default: return 0;
  }
}

struct ToolBarButton {
  const char* name;
  OSType message;  // to the environment in front
  // Only decides whether the button is visible and enabled; a press sends `message` instead.
  int32_t command;
};
constexpr ToolBarButton kDesignButtons[] = {
    {"btnTBDV1", "NWOB"_4, MenuCommand(141, 6)},
    {"btnTBDV2", "OPEN"_4, MenuCommand(142, 1)},
    {"btnTBDV3", "PRNT"_4, MenuCommand(1400, 11)},
    {"btnTBDV4", "UNDO"_4, MenuCommand(1500, 1)},
    {"btnTBDV5", "REDO"_4, MenuCommand(1500, 2)},
    {"btnTBDV7", "STRC"_4, 0},
    {"btnTBDV8", "EXPL"_4, MenuCommand(161, 1)},
    {"btnTBDV9", "TOOL"_4, MenuCommand(162, 1)},
    {"btnTBDV10", "COMP"_4, 0},
    {"btnTBDV11", "PREF"_4, MenuCommand(1500, 15)},
};
constexpr ToolBarButton kUserButtons[] = {
    {"btnTBUD1", "NWDB"_4, MenuCommand(171, 1)},  {"btnTBUD2", "OPEN"_4, kOpenDatabaseCommand},
    {"btnTBUD3", "PRNT"_4, kPrintCommand},        {"btnTBUD4", "UNDO"_4, kUndoUserCommand},
    {"btnTBUD5", "REDO"_4, kRedoUserCommand},     {"btnTBUD6", "DSMD"_4, kDesignModeCommand},
    {"btnTBUD7", "QURY"_4, kQueryCommand},        {"btnTBUD8", "SALL"_4, kShowAllCommand},
    {"btnTBUD9", "ORDR"_4, kOrderByCommand},      {"btnTBUD10", "LBLS"_4, kLabelsCommand},
    {"btnTBUD11", "RPRT"_4, kQuickReportCommand}, {"btnTBUD12", "CHRT"_4, kChartsCommand},
    {"btnTBUD13", "EXEM"_4, kRunMethodCommand},
};

// Meant for the two styles with buttons: any style but kDesignButtons gets those of the user
// environment.
std::span<const ToolBarButton> ButtonsOf(BarStyle style) {
  if (style == BarStyle::kDesignButtons) return kDesignButtons;
  return kUserButtons;
}

// At most one of `dialog` and `window` is set, since RemoveToolBar clears both before another bar
// opens.
struct {
  BarStyle style = BarStyle::kClosed;
  OwnedDialog dialog;          // with the buttons
  WindowRef window = nullptr;  // with the pictures of the menus
  OldZvToolBar pictures;
  // While this is empty the stored setting decides, and a value in `isShown` goes before both.
  std::optional<bool> showsPictures;  // as a method wants it
  std::optional<bool> isShown;        // as a plug-in wants it, whichever it is
  std::vector<PStr<255>> searches;    // that its menu offers
  uint32_t lastRefresh = 0;
  // The height the windows have really made way for. It is apart from `style`, so that one bar can
  // replace another before anything moves.
  int16_t room = 0;    // that the other windows leave it
  int lostHeight = 0;  // of the main window
} gToolBar;

WindowRef Window() {
  if (gToolBar.window) return gToolBar.window;
  return gToolBar.dialog && gToolBar.dialog->form ? gToolBar.dialog->form->GetWindow() : nullptr;
}

constexpr int32_t kDesignPreferences = MenuCommand(kDesignEditMenuId, 15);

// Preferences stand in the application's menu.
bool IsAvailable(int32_t command) {
  if (command == kDesignPreferences) return true;
  int16_t item;
  const MenuRef menu = GetMenuItemOfCommand(command, item);
  uint32_t attributes = 0;
  // A missing menu, a failed query and a hidden item all make the button disappear.
  return menu && GetMenuItemAttributes(menu, item, &attributes) == 0 && !(attributes & kItemHidden);
}

bool IsEnabled(int32_t command) {
  return command == kDesignPreferences ? IsMenuCommandEnabled(nullptr, kPreferencesCommand)
                                       : IsCommandEnabled(command);
}

// Whoever dims the menus, as dialogs do, also gets what the buttons ask for.
bool AreMenusDimmed() {
  constexpr int16_t kFileMenu = 1700, kFileMenuOfDesign = 1400;
  const bool isDesign = gToolBar.style == BarStyle::kDesignButtons;
  const MenuRef menu = GetApplicationMenu(isDesign ? kFileMenuOfDesign : kFileMenu);
  // Item 0 stands for the menu as a whole. A menu that isn't there doesn't count as dimmed.
  return menu && !IsMenuItemEnabled(menu, 0);
}

// Gets shorter where it would reach below the screen, for as long as it stands lower.
void MoveMainWindow(int distance) {
  Rect place = GetWindowGlobalBounds(gMainWindow);
  OffsetRect(&place, 0, distance);
  // With the screen ending at 800 and the window at 790, a move of 55 down would reach 845: 45 are
  // cut off and remembered, and the bottom is 800. The move of 55 up gives 800 - 55 + 45 = 790
  // again.
  if (distance > 0)
    gToolBar.lostHeight = std::clamp(place.bottom - GetMainScreenBounds().bottom, 0, distance);
  place.bottom = static_cast<int16_t>(place.bottom +
                                      (distance > 0 ? -gToolBar.lostHeight : gToolBar.lostHeight));
  SetWindowBounds(gMainWindow, kWindowContentRgn, &place);
  if (gUserEnvironmentIsOn) {
    DispatchWindowMenuEvent(kWindowIdles, 0, gMainWindow, {});
  } else {
    InvalWindowBounds(gMainWindow);
  }
}

bool IsOfProgram(ProcessNumber process) {
  return process == kApplicationProcessNumber || GetProcessKind(process) == kDesignProcess;
}

// The windows of both environments make room, or take it back; also palettes that a dialog
// hides.
void MoveWindowsForToolBar(int distance) {
  ForEachWindowEntry([distance](const WindowEntry& entry) {
    // The main window is left to MoveMainWindow, which also changes its height. The bar itself
    // stays, and so do modal windows.
    const bool moves = IsOfProgram(entry.owner) && entry.window != Window() &&
                       entry.window != gMainWindow && entry.kind != kModalKind;
    if (!moves) return false;
    Rect frame;
    // The frame counts here, not the content, because MoveWindowStructure places the window by its
    // frame.
    GetWindowBounds(entry.window, kWindowStructureRgn, &frame);
    MoveWindowStructure(entry.window, frame.left, static_cast<int16_t>(frame.top + distance));
    // False on both ways, so that the walk goes on to the next window.
    return false;
  });
  MoveMainWindow(distance);
}

void TakeRoom(int16_t height) {
  // From 55 to 30 the distance is -25, and the windows go up. The same height again gives 0 and
  // moves nothing, so this may be called after each change of style.
  const int distance = height - std::exchange(gToolBar.room, height);
  if (distance != 0) MoveWindowsForToolBar(distance);
}

void Press(PView name) {
  const bool isForUser = gToolBar.style == BarStyle::kUserButtons;
  for (const ToolBarButton& button : ButtonsOf(gToolBar.style))
    if (DialogNameEquals(button.name, name))
      PostProcessMessage(isForUser ? kApplicationProcessNumber : kFrontProcess, button.message);
}

constexpr char kSearchField[] = "SearchField", kSearches[] = "_TB_pup_Search";

// The search field has its own ways.
void SearchEverywhere(DialogContext& dialog) {
  if (gToolBar.style != BarStyle::kDesignButtons) return;
  gDesignHost.SearchEverywhere(GetDialogTextVariable(dialog, kSearchField));
}

// What was searched for last is chosen again.
void SearchAgain(DialogContext& dialog) {
  const std::span<const PStr<255>> searches = gDesignHost.GetSearches();
  const int32_t chosen = GetDialogNumVariable(dialog, kSearches);
  // The choice counts from 1, so 3 takes searches[2], and 0 is none. The list is fetched anew and
  // may differ from what the menu was filled with, so a number beyond its end is ignored.
  if (chosen < 1 || chosen > std::ssize(searches)) return;
  SetDialogNumVariable(dialog, kSearches, 0);  // there is no room for its text
  SetDialogTextVariable(dialog, kSearchField, searches[static_cast<size_t>(chosen - 1)]);
  SearchEverywhere(dialog);
}

void ShowSearches(DialogContext& dialog) {
  const std::span<const PStr<255>> searches = gDesignHost.GetSearches();
  // This runs at each refresh of the design buttons. Comparing with the copy leaves the menu and
  // its choice alone until the list changes.
  if (std::ranges::equal(searches, gToolBar.searches)) return;
  gToolBar.searches.assign(searches.begin(), searches.end());
  OwnedValue texts;
  InitTextArrayValue(texts);
  for (const PStr<255>& search : searches) AppendTextArrayElement(texts, search);
  DefineDialogVariable(dialog, kSearches, std::move(texts), true);
  SetDialogNumVariable(dialog, kSearches, 0);  // so that the first one can be chosen, too
}

Rect PlaceOfBar(BarStyle style) {
  Rect place = GetMainScreenBounds();
  place.bottom = static_cast<int16_t>(place.top + HeightOf(style));
  return place;
}

bool OpenButtons(BarStyle style) {
  constexpr int16_t kBarWindow = 2;
  OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  if (!dialog->form) return false;
  // One form holds both sets of buttons, each on its own page, so the page is chosen before it
  // opens.
  dialog->form->SetPage(style == BarStyle::kDesignButtons ? kDesignPage : kUserPage);
  if (!OpenDialogByName(
          *dialog, "ToolBar",
          {.mode = DialogMode::kToolBar, .windowType = kBarWindow, .bounds = PlaceOfBar(style)}))
    return false;
  // Only an open dialog gets here. After a failure the local owner releases it, and gToolBar still
  // says that there is no bar.
  gToolBar.dialog = std::move(dialog);
  // The new dialog has an empty menu. Without this, ShowSearches would find the list unchanged and
  // leave it so.
  gToolBar.searches.clear();
  // Visibility is settled once for each opening, while RefreshButtons keeps looking at what is
  // enabled.
  for (const ToolBarButton& button : ButtonsOf(style))
    ShowDialogVariableObjects(*gToolBar.dialog, button.name, IsAvailable(button.command));
  LinkDialogContext(*gToolBar.dialog,
                    [](DialogContext& dialog, const EventRecord& event, WindowRef) {
                      // The bar's idle events keep it current; RefreshToolBar itself sees to it
                      // that this isn't done too often.
                      if (event.what == kFormIdle) RefreshToolBar();
                      const DialogEventResult result = DialogHandleEvent(dialog, event);
                      if (result.isHit) Press(result.pass.hitName);
                      if (result.isHit && result.pass.hitName.View().starts_with("BtnTB"))
                        SearchEverywhere(dialog);
                      if (result.isHit && DialogNameEquals(result.pass.hitName, kSearches))
                        SearchAgain(dialog);
                      return true;
                    });
  return true;
}

bool OpenMenuPictures() {
  constexpr int16_t kBarWindow = 2;
  gToolBar.window = CreateAppWindow({.content = PlaceOfBar(BarStyle::kMenuPictures),
                                     .title = "ToolBar",
                                     .type = kBarWindow,
                                     .kind = kBarWindow,
                                     .keepOnScreen = false});
  if (!gToolBar.window) return false;
  // The handler and the window of `pictures` are set before the window is shown, so that its first
  // messages can be handled.
  SetWindowKindHandler(kToolBarWindowKind,
                       [](WindowRef, intptr_t, int16_t message, int32_t, const EventRecord* event) {
                         gToolBar.pictures.HandleWindowMessage(message, event);
                       });
  RegisterDialogWindow(gToolBar.window, kToolBarWindowKind);
  gToolBar.pictures.SetWindow(gToolBar.window);
  ShowProcessWindow(gToolBar.window);
  return true;
}

// Leaves the room as it is. The callers settle it with TakeRoom afterwards, so that going from one
// set of buttons to the other, 55 to 55, moves no window.
void RemoveToolBar() {
  gToolBar.style = BarStyle::kClosed;
  gToolBar.dialog = nullptr;  // no window may stand where it is
  gToolBar.pictures.SetWindow(nullptr);
  // Emptied before the window closes, so that whatever asks Window() during that finds no bar.
  if (const WindowRef window = std::exchange(gToolBar.window, nullptr)) CloseProcessWindow(window);
}

void OpenToolBar(BarStyle style) {
  // After a failure the style stays kClosed. The bar then takes no room, and the next
  // UpdateToolBar tries again.
  if (!(style == BarStyle::kMenuPictures ? OpenMenuPictures() : OpenButtons(style))) return;
  gToolBar.style = style;
  FindWindowEntryAndSetState(Window(), false);  // keys are for the window in front
  // Keeps the interval in RefreshToolBar from holding back the first look at the buttons.
  gToolBar.lastRefresh = 0;
  RefreshToolBar();
}

BarStyle WantedStyle() {
  // Quitting goes before every wish and setting.
  if (gSession.quitRequested) return BarStyle::kClosed;
  const ProcessNumber front = GetProcessOfWindow(GetFrontDocumentWindow());
  const auto styleIf = [](bool isWanted, BarStyle style) {
    // A plug-in's wish replaces the condition, not the style: true shows the bar even when the
    // setting is off, but which one still depends on the front process.
    return gToolBar.isShown.value_or(isWanted) ? style : BarStyle::kClosed;
  };
  const bool hasButtons = kToolBarSetting.IsOn();
  if (GetProcessKind(front) == kDesignProcess) return styleIf(hasButtons, BarStyle::kDesignButtons);
  // Process 0 means that no process has a window in front; the user environment then keeps its
  // buttons.
  if (gUserEnvironmentIsOn && (front == kApplicationProcessNumber || front == 0))
    return styleIf(hasButtons, BarStyle::kUserButtons);
  const BarStyle style = styleIf(gToolBar.showsPictures.value_or(kMenuPicturesSetting.IsOn()),
                                 BarStyle::kMenuPictures);
  // The buttons stay, dimmed: without them all windows would jump whenever another process comes to
  // the front.
  const bool hasOwnButtons = gToolBar.style == BarStyle::kUserButtons ||  //
                             gToolBar.style == BarStyle::kDesignButtons;
  // Only when there would be no bar at all: if the menu pictures are wanted, they do replace the
  // buttons.
  const bool keepsThem = style == BarStyle::kClosed && gUserEnvironmentIsOn && hasOwnButtons;
  // Through styleIf once more, so that buttons that the setting or a plug-in has turned off
  // meanwhile still go.
  return keepsThem ? styleIf(hasButtons, gToolBar.style) : style;
}

// Nothing on the bar is for windows of other processes.
bool IsForOtherProcess() {
  const ProcessNumber front = GetProcessOfWindow(GetFrontDocumentWindow());
  // With no window in front, process 0, the buttons stay usable.
  return front != 0 && !IsOfProgram(front);
}

void RefreshButtons() {
  // One reason here dims all buttons together; otherwise each follows its own command.
  const bool areDimmed = AreMenusDimmed() || IsForOtherProcess();
  BeginDialogUpdate(*gToolBar.dialog);
  if (gToolBar.style == BarStyle::kDesignButtons) ShowSearches(*gToolBar.dialog);
  for (const ToolBarButton& button : ButtonsOf(gToolBar.style))
    EnableDialogVariable(*gToolBar.dialog, button.name, !areDimmed && IsEnabled(button.command));
  EndDialogUpdate(*gToolBar.dialog);
}

}  // namespace

void UpdateToolBar() {
  // Other processes can't change the bar themselves. They post kFrontProcessChangedMessage to the
  // application process, as ShowToolBar does.
  if (!IsApplicationProcess()) return;
  const BarStyle wanted = WantedStyle();
  // A bar that no longer begins right below the menu bar is built anew, even in the same style.
  const bool isInPlace = !Window() || GetWindowGlobalBounds(Window()).top == GetMBarHeight();
  if (wanted == gToolBar.style && isInPlace) return;
  RemoveToolBar();
  if (wanted != BarStyle::kClosed) OpenToolBar(wanted);
  // Goes by the style reached, not the one wanted: if the bar couldn't open, the windows get its
  // room back.
  TakeRoom(HeightOf(gToolBar.style));
}

void CloseToolBar() {
  RemoveToolBar();
  TakeRoom(0);
}

void ShowMenuPictures(bool show) {
  // Nothing empties this again, so from the first call on the setting for menu pictures no longer
  // counts.
  gToolBar.showsPictures = show;
  PostProcessMessage(kApplicationProcessNumber, kFrontProcessChangedMessage);
}

void ShowToolBar(bool show) {
  gToolBar.isShown = show;
  PostProcessMessage(kApplicationProcessNumber, kFrontProcessChangedMessage);
}

void RefreshToolBar() {
  constexpr uint32_t kInterval = 6;  // ticks
  const uint32_t now = TickCount();
  // The pictures may be refreshed from any process, the buttons only from the application process.
  const bool canRefresh = gToolBar.window || (gToolBar.dialog && IsApplicationProcess());
  // The difference is unsigned, so it stays right when the tick count wraps around.
  if (!canRefresh || now - gToolBar.lastRefresh < kInterval) return;
  gToolBar.lastRefresh = now;
  gToolBar.window ? gToolBar.pictures.Idle() : RefreshButtons();
}

bool FindToolBarButton(std::string_view name, Rect* global) {
  // Other objects of the form aren't given away. With menu pictures there is no dialog, and the
  // answer is false.
  const bool isIts = name.starts_with("btnTB") || name == kSearchField || name == kSearches;
  if (!gToolBar.dialog || !Window() || !isIts ||
      !FindDialogObjectByVariable(*gToolBar.dialog, name, *global))
    return false;
  const Rect content = GetWindowGlobalBounds(Window());
  // The object's place counts from the content's corner: a top of 5 in a window at 24 becomes 29.
  OffsetRect(global, content.left, content.top);
  return true;
}

void InstallToolBar() {
  gProcessHost.ToolBarWindow = Window;
  gWindowHost.ToolBarHeight = [] { return HeightOf(gToolBar.style); };
  // A process that was cut off has left it open.
  AtDatabaseClose(kReleaseCaches, [](bool) {
    // Comes first: MoveMainWindow then only has the main window redrawn, and sends no idle event
    // to an environment that is closing.
    gUserEnvironmentIsOn = false;
    CloseToolBar();
  });
}

}  // namespace zv
