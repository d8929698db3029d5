/*
 * Carries out commands about the screens, the mouse and keyboard, made-up events, a pop-up menu,
 * the system and the look of the interface. Most read their arguments, ask the toolbox and answer
 * in the result or in the arguments. The posting commands build an event and choose the process
 * that gets it, which is the current one if nothing else decides. SetLook stores its choice in
 * gSettings, where TellLook reads it back, and marks the visible windows to be drawn again.
 */
#include "lang/commands/screen_commands.h"

#include <algorithm>

#include "data/structure/structure_prefs.h"
#include "forms/look/look_manager.h"
#include "forms/model/runtime/form_window.h"
#include "lang/commands/menu_item_text.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/base/clock.h"
#include "platform/base/machine.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/lang/screen_commands.h"
#include "shell/app_window.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

// --- Screens ---

template <int16_t Rect::*kEdge>
void TellScreenEdge(CommandParams& params) {
  // The right and bottom edges serve as width and height, which is right because the main screen
  // begins at 0, 0.
  SetResultLongint(params, GetMainScreenBounds().*kEdge);
}

// The main one in place of one that isn't there.
GDHandle ArgScreen(const CommandParams& params, int n) {
  // Screens count from 1, and a missing argument, 0 or a negative number gives the first in the
  // list. With two screens, 2 takes one step to the second, while 3 runs off the end and gives the
  // main one.
  GDHandle screen = GetDeviceList();
  for (int32_t left = HasArg(params, n) ? ArgLongint(params, n) : 0; screen && left > 1; --left)
    screen = GetNextDevice(screen);
  return screen ? screen : GetMainDevice();
}

void CountScreens(CommandParams& params) {
  int32_t count = 0;
  for (GDHandle screen = GetDeviceList(); screen; screen = GetNextDevice(screen)) ++count;
  SetResultLongint(params, count);
}

void GetScreenPlace(CommandParams& params) {
  // Copied out of the device's record, so the four edges belong together whatever happens while
  // the arguments are set.
  const Rect bounds = (*ArgScreen(params, 5))->rect;
  SetArgumentLongint(params, 1, bounds.left);
  SetArgumentLongint(params, 2, bounds.top);
  SetArgumentLongint(params, 3, bounds.right);
  SetArgumentLongint(params, 4, bounds.bottom);
}

bool IsInColour(GDHandle screen) {
  // The number of the attribute to test, not a value of it.
  constexpr int16_t kInColour = 0;
  return TestDeviceAttribute(screen, kInColour);
}

void GetScreenDepth(CommandParams& params) {
  const GDHandle screen = ArgScreen(params, 3);
  SetArgumentLongint(params, 1, GetPixDepth((*screen)->map));
  SetArgumentLongint(params, 2, IsInColour(screen));
}

void SetScreenDepth(CommandParams& params) {
  // Says which flag the colour value is meant for; the same mask must go to HasDepth and SetDepth.
  constexpr int16_t kColourFlag = 1;
  const GDHandle screen = ArgScreen(params, 3);
  const int16_t depth = ArgInteger(params, 1);
  // Without the second argument the screen keeps its present choice between colour and grey.
  const int16_t colour =
      HasArg(params, 2) ? ArgInteger(params, 2) : static_cast<int16_t>(IsInColour(screen));
  // A depth the screen doesn't offer is passed over without an error.
  if (HasDepth(screen, depth, kColourFlag, colour)) SetDepth(screen, depth, kColourFlag, colour);
}

void TellMenuBarHeight(CommandParams& params) { SetResultLongint(params, GetMBarHeight()); }
void TellMenuBarScreen(CommandParams& params) { SetResultLongint(params, 1); }

// --- Mouse and keyboard ---

void TellMilliseconds(CommandParams& params) {
  // The nanoseconds in one millisecond. The result has only 32 bits, so it turns negative after
  // about 24.8 days of running and later starts again from 0.
  constexpr uint64_t kNanoseconds = 1'000'000;
  SetResultLongint(params, static_cast<int32_t>(UpTime() / kNanoseconds));
}

void GetMousePlace(CommandParams& params) {
  constexpr uint32_t kLastButton = 3;
  Point mouse;
  // With a star the place is in global coordinates, otherwise in those of the current port.
  HasStar(params, 4) ? GetGlobalMouse(&mouse) : GetMouse(&mouse);
  const uint32_t button = GetCurrentEventButtonState();
  SetArgumentLongint(params, 1, mouse.h);
  // The state has one bit for each button: 1 is the first, 2 the second, 3 both. As soon as a
  // further button is down, as in 4 or 5, the method gets 0.
  SetArgumentLongint(params, 2, mouse.v);
  SetArgumentLongint(params, 3, button <= kLastButton ? static_cast<int32_t>(button) : 0);
}

void SetCursorOfArgument(CommandParams& params) {
  const int16_t id = HasArg(params, 1) ? ArgInteger(params, 1) : int16_t{0};
  const CursHandle cursor = id ? GetCursor(id) : nullptr;
  // 0 or no argument calls for the standard cursor by passing null. A number without a cursor
  // resource changes nothing, which is why the two null cases are kept apart.
  if (id == 0 || cursor) UpdateCursor(cursor, nullptr);
}

// The two keys are the left and right ones of the same name. A key without a twin is given twice.
template <uint8_t kKey, uint8_t kOtherKey>
void TellWhetherDown(CommandParams& params) {
  KeyMap keys;
  GetKeys(keys);
  // The map has one bit for each key, eight to a byte from the lowest bit up: key 58 is bit 2 of
  // byte 7.
  const auto isDown = [&](uint8_t key) { return (keys[key / 8] >> (key % 8) & 1) != 0; };
  SetResultBoolean(params, isDown(kKey) || isDown(kOtherKey));
}

// --- Events, as if the user had made them ---

uint8_t KeyCodeForCharacter(uint8_t character) {  // 0: no key types it
  // The plain and the shifted character of a key both lead to its code, so the code alone doesn't
  // tell whether shift is down; that has to come with the modifiers. Named keys are searched only
  // when no typing key fits.
  const auto typed = std::ranges::find_if(kTypingKeys, [=](const TypingKey& key) {
    return static_cast<uint8_t>(key.plain) == character ||
           static_cast<uint8_t>(key.shifted) == character;
  });
  if (typed != std::end(kTypingKeys)) return typed->code;
  const auto named = std::ranges::find(kNamedKeys, character, &NamedKey::character);
  return named == std::end(kNamedKeys) ? uint8_t{0} : named->code;
}

// Below 0: the code of a function key.
intptr_t MessageOfKey(int32_t character) {
  // The message holds the key code in its second byte and the character in the lowest. -122 gives
  // key code 0x7A with the character 16 that function keys share, so 0x7A10. A character 13 found
  // under key code 36 gives 0x240D.
  constexpr intptr_t kFunctionKey = 16;
  if (character < 0) return (-character & 0xFF) << 8 | kFunctionKey;
  const auto code = static_cast<uint8_t>(character);
  return static_cast<intptr_t>(KeyCodeForCharacter(code)) << 8 | code;
}

ProcessNumber ReceiverOfKey(const EventRecord& event) {
  // The process that gets all events comes first, then the owner of the window to which this key
  // would go, and the current process only if that window has none.
  if (const ProcessNumber all = GetEventCallProcess()) return all;
  const ProcessNumber owner = GetProcessOfWindow(GetEventTargetWindow(event));
  return owner ? owner : gProcesses.Current();
}

void PostKey(CommandParams& params) {
  const EventRecord event{.what = kKeyDown,
                          .message = MessageOfKey(ArgLongint(params, 1)),
                          .when = TickCount(),
                          .modifiers = static_cast<uint16_t>(ArgLongint(params, 2))};
  // A process named by the method is used as it is; the search for a receiver is made only without
  // one.
  PostProcessEvent(event, HasArg(params, 3) ? ArgLongint(params, 3) : ReceiverOfKey(event));
}

WindowRef FrontWindowOf(ProcessNumber process) {
  // The list runs from front to back, so the first visible window of the process is its frontmost.
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    if (IsWindowVisible(window) && GetProcessOfWindow(window) == process) return window;
  return nullptr;
}

void PostClick(CommandParams& params) {
  // A Point holds the vertical part first, while methods give the horizontal one first, hence
  // argument 2 before 1.
  Point where{ArgInteger(params, 2), ArgInteger(params, 1)};
  // The star may stand in place of the process or after it. Without a star the place is local to a
  // window: the front one of the named process, or else the form's. With a star it is global, and
  // a named process only limits who may own the window there.
  const bool isGlobal = HasStar(params, 3) || HasStar(params, 4);
  const bool namesProcess = HasArg(params, 3) && !HasStar(params, 3);
  ProcessNumber process = namesProcess ? ArgLongint(params, 3) : gProcesses.Current();
  WindowRef expected = nullptr;
  if (!isGlobal) {
    VFormContext* form = params.statementContext ? params.statementContext->form : nullptr;
    expected = namesProcess ? FrontWindowOf(process) : form ? FindFormWindowRef(*form) : nullptr;
    // A local place means nothing without its window, so no click is posted.
    if (!expected) return;
    // LocalToGlobal works from the current port, so the window's port is made current for this
    // block alone.
    const StPort port(GetWindowPort(expected));
    LocalToGlobal(&where);
  }
  WindowRef under = nullptr;
  FindWindow(where, &under);
  const ProcessNumber owner = GetProcessOfWindow(under);
  // The click is dropped unless the window that lies at that point is the one meant: a covered
  // window doesn't get it, nor does another process's window when one was named.
  if (!under || (expected && under != expected) || (isGlobal && namesProcess && owner != process))
    return;
  // For a global place the owner of the window gets the click, whoever that is.
  if (isGlobal) process = owner;
  PostProcessEvent({.what = kMouseDown, .when = TickCount(), .where = where}, process);
}

void PostAnyEvent(CommandParams& params) {
  const auto what = static_cast<uint16_t>(ArgLongint(params, 1));
  // Others carry addresses, which no method may make up.
  if (what < kMouseDown || what > kAutoKey) return;
  const int32_t message = ArgLongint(params, 2);
  // Only for a key press is the message a character that must be turned into key code and
  // character; otherwise it goes on unchanged. The place again comes as horizontal, then vertical.
  PostProcessEvent({.what = what,
                    .message = what == kKeyDown ? MessageOfKey(message) : message,
                    .when = static_cast<uint32_t>(ArgLongint(params, 3)),
                    .where = {ArgInteger(params, 5), ArgInteger(params, 4)},
                    .modifiers = static_cast<uint16_t>(ArgLongint(params, 6))},
                   HasArg(params, 7) ? ArgLongint(params, 7) : gProcesses.Current());
}

// --- Pop-up menu ---

void PopUp(CommandParams& params) {
  constexpr int16_t kMenuId = 2499;  // below those of the database
  constexpr uint8_t kNoTitle[] = {0};
  const TaskUser* user = CurrentTaskUser();
  // Stands for no choice, and is what each early return leaves.
  SetResultLongint(params, 0);
  if (!user || user->isWeb) return;  // nobody is there to choose
  Point place;
  if (HasArg(params, 4)) {
    // A given place is local to the current port and has to be converted; the mouse's place is
    // global already, as PopUpMenuSelect needs it.
    place = {ArgInteger(params, 4), ArgInteger(params, 3)};
    LocalToGlobal(&place);
    place.v = static_cast<int16_t>(place.v + 4);
  } else {
    GetGlobalMouse(&place);
    place = {static_cast<int16_t>(place.v + 1), static_cast<int16_t>(place.h + 1)};
  }
  // The menu holds up this process until the user has chosen, so what is still to be drawn in the
  // form is drawn before.
  if (VFormContext* form = params.statementContext ? params.statementContext->form : nullptr)
    DrawFormFrameNow(*form);
  const MenuRef menu = NewMenu(kMenuId, kNoTitle);
  AppendMenuItemsFromText(menu, ArgText(params, 1));
  const int32_t count = CountMenuItems(menu),
                chosen = HasArg(params, 2) ? ArgLongint(params, 2) : 1;
  // An empty menu is freed before it enters the menu list, and the result stays 0. The clamp below
  // also relies on this, as its upper bound must not be less than 1.
  if (count == 0) return DisposeMenu(menu);
  // With five items, 0 starts at the first and 9 at the fifth.
  const auto first = static_cast<int16_t>(std::clamp(chosen, 1, count));
  // A pop-up menu has to be in the menu list but not in the menu bar, which is what this place
  // means. It must leave the list again before it is disposed of, or the list would keep a menu
  // that is gone.
  InsertMenu(menu, kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelect(menu, place.v, place.h, first);
  DeleteMenu(kMenuId);
  DisposeMenu(menu);
  // The low half is the item and the high half the menu: item 3 comes as 0x09C30003 and is told as
  // 3. Without a choice the item is 0.
  SetResultLongint(params, choice & 0xFFFF);
}

// --- The system and the looks ---

void TellSystem(CommandParams& params) {
  constexpr int32_t kUnknownProcessor = 1, kMachine = 406;
  // Stays the answer if the system doesn't know the processor.
  int32_t processor = kUnknownProcessor;
  Gestalt("sysa"_4, &processor);
  const int32_t facts[] = {processor, VSystem::GetOSVersion(), kMachine, GetSystemScriptCode()};
  // The first missing argument ends the answers, so only the leading ones are filled in.
  for (int n = 1; n <= 4 && HasArg(params, n); ++n) SetArgumentLongint(params, n, facts[n - 1]);
}

// Structures of today have one look.
void SetLook(CommandParams& params) {
  constexpr uint8_t kFirstWithOneLook = 15;
  constexpr int32_t kLastLook = 5;
  const StructurePrefs* structure = GetStructurePrefs();
  const int32_t code = ArgLongint(params, 1);
  // Methods count the looks from 0 and the setting from 1: codes 0 to 4 become 1 to 5, and -1
  // stays -1. Code 5 isn't shifted and would pass for look 5, so it needs the test of the code
  // itself below.
  const int32_t look = code >= 0 && code < kLastLook ? code + 1 : code;
  if (!structure || structure->version >= kFirstWithOneLook || look < -1 || look > kLastLook ||
      look == gSettings.look || code >= kLastLook)
    return;
  // The setting comes first, then the look and the colours that follow from it, and last the
  // windows, so that they are drawn again with everything in place.
  gSettings.look = static_cast<int16_t>(look);
  SelectLook(gSettings.look);
  UpdateInterfaceColors();
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    if (IsWindowVisible(window)) InvalWindowBounds(window);
}

void TellLook(CommandParams& params) {
  // The reverse of the shift in SetLook: 1 to 5 are told as 0 to 4, while 0 and below are told as
  // they are.
  SetResultLongint(params, gSettings.look > 0 ? gSettings.look - 1 : gSettings.look);
}

}  // namespace

void InstallScreenCommands() {
  RegisterCommand(kGetScreenDepthCommand, GetScreenDepth);
  RegisterCommand(kSetScreenDepthCommand, SetScreenDepth);
  RegisterCommand(kMenuBarHeightCommand, TellMenuBarHeight);
  RegisterCommand(kShortcutKeyDownCommand, TellWhetherDown<kKeyCommand, kKeyCommand>);
  // This test and the one before it serve a second command each further down, so a change of keys
  // has to be made in both places.
  RegisterCommand(kAlternateKeyDownCommand, TellWhetherDown<kKeyOption, kKeyRightOption>);
  RegisterCommand(kSystemInformationCommand, TellSystem);
  RegisterCommand(kSetInterfaceLookCommand, SetLook);
  RegisterCommand(kInterfaceLookCommand, TellLook);
  RegisterCommand(kScreenWidthCommand, TellScreenEdge<&Rect::right>);
  RegisterCommand(kScreenHeightCommand, TellScreenEdge<&Rect::bottom>);
  RegisterCommand(kCountScreensCommand, CountScreens);
  RegisterCommand(kGetScreenPlaceCommand, GetScreenPlace);
  RegisterCommand(kMenuBarScreenCommand, TellMenuBarScreen);
  RegisterCommand(kMillisecondsCommand, TellMilliseconds);
  RegisterCommand(kGetMouseCommand, GetMousePlace);
  RegisterCommand(kSetCursorCommand, SetCursorOfArgument);
  RegisterCommand(kShiftDownCommand, TellWhetherDown<kKeyShift, kKeyRightShift>);
  RegisterCommand(kControlDownCommand, TellWhetherDown<kKeyControl, kKeyRightControl>);
  RegisterCommand(kOptionDownCommand, TellWhetherDown<kKeyOption, kKeyRightOption>);
  RegisterCommand(kCommandDownCommand, TellWhetherDown<kKeyCommand, kKeyCommand>);
  RegisterCommand(kCapsLockDownCommand, TellWhetherDown<kKeyCapsLock, kKeyCapsLock>);
  RegisterCommand(kPostKeyCommand, PostKey);
  RegisterCommand(kPostClickCommand, PostClick);
  RegisterCommand(kPostEventCommand, PostAnyEvent);
  RegisterCommand(kPopUpMenuCommand, PopUp);
}

}  // namespace zv
