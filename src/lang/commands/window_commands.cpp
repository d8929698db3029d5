/*
 * Opens, closes, places, describes and lists windows for methods, which know a window by a number.
 * ReferenceOf makes that number, and WindowOfReference finds the window again by searching the
 * window list, so the number itself is never used as an address. Most handlers get their window
 * from ArgWindow, whose null makes them do nothing or answer with 0 or an empty text. Commands
 * that change a size end in TellOfNewSize, which lets the form follow, and the commands on the
 * order of windows share the filter in IsListed.
 */
#include "lang/commands/window_commands.h"

#include <algorithm>
#include <vector>

#include "data/structure/tables.h"
#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/commands/form_windows.h"
#include "lang/commands/message_commands.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/values/process_windows.h"
#include "lang/values/array_value.h"
#include "platform/ui/ui_windows.h"
#include "plugins/external_windows.h"
#include "resources/lang/window_commands.h"
#include "shell/app_window.h"
#include "shell/dialogs.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// 0 means no window, both in results and in the lists given to methods.
int32_t ReferenceOf(WindowRef window) { return window ? AddrToRef(window) : 0; }

WindowRef WindowOfReference(int32_t reference) {  // null: there is none now
  // The number of a window that has left the list matches nothing, so the caller gets null and no
  // dangling reference.
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    if (ReferenceOf(window) == reference) return window;
  return nullptr;
}

WindowRef FormWindowOf(const CommandParams& params) {
  VFormContext* form = params.statementContext ? params.statementContext->form : nullptr;
  return form ? FindFormWindowRef(*form) : nullptr;
}

// What a command on a window works on. A process that serves the web has none.
WindowRef ArgWindow(const CommandParams& params, int n) {
  const TaskUser* user = CurrentTaskUser();
  if (!user || user->isWeb) return nullptr;
  // Comes before the window is chosen, and so happens even for commands that only read, such as
  // TellTitle.
  gDebugger.CloseTraceWindow();
  // A number that was given decides alone: if its window is gone, the answer is null and not one
  // of the windows below.
  if (HasArg(params, n)) return WindowOfReference(ArgLongint(params, n));
  if (InProgramDialog()) return FormWindowOf(params);
  // The window opened last by this process; currentWindow counts only while the list is empty.
  return user->windows.empty() ? user->currentWindow : user->windows.back().window;
}

// --- Opening and closing ---

void OpenWindow(CommandParams& params) {
  // Without arguments nothing is opened. The window that ArgWindow finds is selected and its
  // number returned, or 0 if there is none.
  if (params.Count() == 0) {
    const WindowRef own = ArgWindow(params, 1);
    if (own) SelectWindowEntry(own);
    return SetResultLongint(params, ReferenceOf(own));
  }
  ProcessWindowOptions options;
  // Methods give left, top, right, bottom, but a Rect starts with top. So 10, 40, 300, 200 become
  // {40, 10, 200, 300}.
  options.content = {ArgInteger(params, 2), ArgInteger(params, 1), ArgInteger(params, 4),
                     ArgInteger(params, 3)};
  UseWindowType(HasArg(params, 5) ? ArgInteger(params, 5) : int16_t{1}, options);
  options.title = PStr<255>(ArgText(params, 6));
  options.closeMethod = PStr<31>(ArgText(params, 7));
  // Called last, so that it finds options that are already filled in from the arguments.
  UseShapeOfNextWindow(options);
  SetResultLongint(params, ReferenceOf(OpenProcessWindow(options)));
}

void OpenWindowOfForm(CommandParams& params) {
  // leading.next is the number of the argument with the form's name, whether or not a table stands
  // before it. The options start one behind it.
  const LeadingTable leading = ArgLeadingTable(params);
  FormWindowOptions options;
  // Numbers fill these places in order, and a star uses up none. After the form, the arguments 8,
  // *, 2 set type to 8, isRemembered to true and horizontal to 2. Further numbers are ignored, as
  // they would run past the three places.
  int32_t* const places[] = {&options.type, &options.horizontal, &options.vertical};
  for (int n = leading.next + 1, i = 0; n <= params.Count(); ++n) {
    if (HasStar(params, n))
      options.isRemembered = true;
    else if (i < 3)
      *places[i++] = ArgLongint(params, n);
  }
  const WindowRef window =
      OpenFormWindow(GetTable(leading.table), ArgText(params, leading.next), options);
  SetResultLongint(params, ReferenceOf(window));
}

// By its number, or by the one that its plug-in gave it.
WindowRef ArgExternalWindow(const CommandParams& params, int n) {
  const int32_t reference = HasArg(params, n) ? ArgLongint(params, n) : 0;
  if (reference == 0) return nullptr;
  const WindowRef window = WindowOfReference(reference);
  // If the number belongs to a window that isn't a plug-in's, it is still tried as a number given
  // by a plug-in.
  return IsExternalWindow(window) ? window : FindExternalWindowByRef(reference);
}

void CloseWindow(CommandParams& params) {
  constexpr int16_t kNotTheTopWindow = 69;
  // Plug-in windows come first and may be closed in any order. The windows of the process itself
  // close only from the top.
  if (const WindowRef external = ArgExternalWindow(params, 1)) {
    CloseExternalWindow(external, ClosedBy::kUser);
    return;
  }
  const TaskUser* user = CurrentTaskUser();
  const auto top = static_cast<int32_t>(user->windows.size());
  // Without an argument the top window is meant; with one, the number has to be that of the top
  // window. With three windows open, top is 3.
  const bool isTop = top > 0 && (!HasArg(params, 1) ||
                                 ReferenceOf(user->windows.back().window) == ArgLongint(params, 1));
  if (isTop)
    CloseProcessWindowsDownTo(top);
  else if (HasArg(params, 1))
    RaiseError(params, kNotTheTopWindow);
}

// --- Place and size ---

void GetPlace(CommandParams& params) {
  const WindowRef window = ArgWindow(params, 5);
  // Without a window the four arguments keep their values.
  if (!window) return;
  const Rect content = GetWindowGlobalBounds(window);
  SetArgumentLongint(params, 1, content.left);
  SetArgumentLongint(params, 2, content.top);
  SetArgumentLongint(params, 3, content.right);
  SetArgumentLongint(params, 4, content.bottom);
}

// The form in it, or whoever has it, follows its new size.
void TellOfNewSize(WindowRef window) {
  // Not every window has an entry. Those without one are only redrawn.
  if (saisierec* entry = EntryOfWindow(window)) entry->window.FitWindow(ResizeEvent::kAfterEvent);
  InvalWindowBounds(window);
}

void SetPlace(CommandParams& params) {
  const WindowRef window = ArgWindow(params, 5);
  if (!window) return;
  // Read before anything moves, since both tests below compare with the old place and size.
  const Rect before = GetWindowGlobalBounds(window);
  const int16_t left = ArgInteger(params, 1), top = ArgInteger(params, 2);
  // A right edge at or left of the left edge gives the width 1: from 50 to 40 would be -10. The
  // height follows the same rule.
  const auto width = static_cast<int16_t>(std::max(ArgInteger(params, 3) - left, 1));
  const auto height = static_cast<int16_t>(std::max(ArgInteger(params, 4) - top, 1));
  SelectWindowEntry(window);
  if (left != before.left || top != before.top) MoveWindow(window, left, top, false);
  // If only the place has changed, the form needn't be fitted or redrawn.
  if (width == before.right - before.left && height == before.bottom - before.top) return;
  SizeWindow(window, width, height, true);
  TellOfNewSize(window);
}

// kPart says which way to zoom. Both ways work only on windows with an entry, and both hand over
// the form's largest size.
template <int16_t kPart>
void Zoom(CommandParams& params) {
  const WindowRef window = ArgWindow(params, 1);
  saisierec* entry = window ? EntryOfWindow(window) : nullptr;
  if (!entry) return;
  const EntrySizeLimits limits = entry->window.GetSizeLimits();
  SelectWindowEntry(window);
  ResizeAppWindow(window, kPart, limits.maximum.h, limits.maximum.v);
  TellOfNewSize(window);
}

// The arguments are changes and not sizes: 20 makes the form's window 20 wider, -20 narrower. The
// window is the one of the statement's own form; no argument can name another.
void ResizeFormWindow(CommandParams& params) {
  const WindowRef window = FormWindowOf(params);
  saisierec* entry = window ? EntryOfWindow(window) : nullptr;
  if (!entry) return;
  const EntrySizeLimits limits = entry->window.GetSizeLimits();
  const Rect content = GetWindowGlobalBounds(window);
  const auto within = [](int size, int change, int16_t minimum, int16_t maximum) {
    // The maximum is applied first and the minimum last, so the minimum wins if the two contradict
    // each other. With limits of 100 and 600, a width of 400 changed by 300 becomes 600, and
    // changed by -350 it becomes 100.
    return static_cast<int16_t>(std::max<int>(std::min<int>(size + change, maximum), minimum));
  };
  const int16_t width = within(content.right - content.left, ArgLongint(params, 1),
                               limits.minimum.h, limits.maximum.h);
  const int16_t height = within(content.bottom - content.top, ArgLongint(params, 2),
                                limits.minimum.v, limits.maximum.v);
  SizeWindow(window, width, height, true);
  TellOfNewSize(window);
}

// --- What a window is and shows ---

void ShowWindowOfArgument(CommandParams& params) {
  if (const WindowRef window = ArgWindow(params, 1)) ShowProcessWindow(window);
}
void HideWindowOfArgument(CommandParams& params) {
  if (const WindowRef window = ArgWindow(params, 1)) HideProcessWindow(window);
}

void TellKind(CommandParams& params) {
  // Several inner kinds share one number for methods: tool bars and floating windows both give 14,
  // and modal windows and the document kinds 5 and 6 give 9. Other kinds give 0.
  constexpr int32_t kDocument = 8, kPalette = 14, kDialog = 9;
  const WindowRef window = ArgWindow(params, 1);
  switch (window ? GetWindowEntryKind(window) : int32_t{0}) {
    case kDocumentKind: return SetResultLongint(params, kDocument);
    case kToolBarKind:
    case kFloatingKind: return SetResultLongint(params, kPalette);
    case kModalKind:
    case kDocumentKind5:
    case kDocumentKind6: return SetResultLongint(params, kDialog);
    default: return SetResultLongint(params, 0);
  }
}

void TellProcess(CommandParams& params) {
  SetResultLongint(params, GetProcessOfWindow(ArgWindow(params, 1)));
}

void TellTitle(CommandParams& params) {
  // Starts with the length 0, so that without a window the result is an empty text.
  Str255 title = {0};
  if (const WindowRef window = ArgWindow(params, 1)) GetWTitle(window, title);
  SetResultText(params, PView(title));
}

void SetTitle(CommandParams& params) {
  // The title is argument 1 here, so the window is argument 2.
  if (const WindowRef window = ArgWindow(params, 2))
    SetWindowTitleIfChanged(window, PStr<255>(ArgText(params, 1)));
}

void RedrawWindow(CommandParams& params) {
  if (const WindowRef window = ArgWindow(params, 1)) InvalWindowBounds(window);
}

void Erase(CommandParams& params) {
  if (const WindowRef window = ArgWindow(params, 1)) EmptyTextWindow(window);
}

// --- Their order ---

enum class Palettes : bool { kLeftOut, kIncluded };

bool IsListed(WindowRef window, Palettes palettes) {
  constexpr uint32_t kUnlistedClass = 21;
  // Set beforehand, so that the test below doesn't read a random value if the call gives no class.
  uint32_t windowClass = 0;
  GetWindowClass(window, &windowClass);
  // These windows are left out even when palettes are included: hidden ones, those of the unlisted
  // class and the tool bar of the process host.
  if (windowClass == kUnlistedClass || !IsWindowVisible(window) ||
      window == gProcessHost.ToolBarWindow())
    return false;
  const int32_t kind = ClassifyWindow(window);
  const bool isPalette = kind == kToolBarKind || kind == kFloatingKind || kind == kHelpKind;
  return palettes == Palettes::kIncluded || !isPalette;
}

// Begins with the window it is given, so to go on a caller has to pass the next one, or it would
// get the same window again. Null gives null.
WindowRef FirstListed(WindowRef from, Palettes palettes) {
  while (from && !IsListed(from, palettes)) from = GetNextWindow(from);
  return from;
}

Palettes ArgPalettes(const CommandParams& params, int n) {
  return HasStar(params, n) ? Palettes::kIncluded : Palettes::kLeftOut;
}

void ListWindows(CommandParams& params) {
  // Gathered first because the array has to be prepared with its final count before numbers can be
  // put into it.
  std::vector<WindowRef> windows;
  const Palettes palettes = ArgPalettes(params, 2);
  for (WindowRef window = FirstListed(GetWindowList(), palettes); window;
       window = FirstListed(GetNextWindow(window), palettes))
    windows.push_back(window);
  const auto count = static_cast<int32_t>(windows.size());
  TypedValue* array = PrepareNumericArrayArgument(params, 1, count);
  // Nothing is written if the array could not be prepared. The first window of the list goes to
  // element 1.
  for (int32_t i = 0; array && i < count; ++i)
    SetNumericArrayElement(*array, i + 1, ReferenceOf(windows[static_cast<size_t>(i)]));
}

// Leaves palettes out unless there is a star. TellNext has no such choice and includes them.
void TellFront(CommandParams& params) {
  SetResultLongint(params, ReferenceOf(FirstListed(GetWindowList(), ArgPalettes(params, 1))));
}

void TellNext(CommandParams& params) {
  const WindowRef window = ArgWindow(params, 1);
  SetResultLongint(
      params, window ? ReferenceOf(FirstListed(GetNextWindow(window), Palettes::kIncluded)) : 0);
}

void FindWindowAt(CommandParams& params) {
  WindowRef window = nullptr;
  // A Point starts with the vertical coordinate, but methods give the horizontal one first, hence
  // 2 before 1.
  const int16_t part = FindWindow({ArgInteger(params, 2), ArgInteger(params, 1)}, &window);
  // The part that was hit is written only if a third argument is there to take it. The result is 0
  // when no window is at that place.
  if (HasArg(params, 3)) SetArgumentLongint(params, 3, part);
  SetResultLongint(params, ReferenceOf(window));
}

void TellFormWindow(CommandParams& params) {
  SetResultLongint(params, ReferenceOf(FormWindowOf(params)));
}

// The one under the mouse, for as long as the button is down.
void Drag(CommandParams&) {
  const TaskUser* user = CurrentTaskUser();
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef window = nullptr;
  FindWindow(mouse, &window);
  // The window is whichever one lies under the mouse, not one that the process has chosen, and a
  // process that serves the web moves none.
  if (window && user && !user->isWeb) DragWindow(window, mouse, nullptr);
}

}  // namespace

void InstallWindowCommands() {
  RegisterCommand(kOpenWindowCommand, OpenWindow);
  RegisterCommand(kOpenFormWindowCommand, OpenWindowOfForm);
  RegisterCommand(kCloseWindowCommand, CloseWindow);
  RegisterCommand(kShowWindowCommand, ShowWindowOfArgument);
  RegisterCommand(kHideWindowCommand, HideWindowOfArgument);
  RegisterCommand(kGetWindowPlaceCommand, GetPlace);
  RegisterCommand(kSetWindowPlaceCommand, SetPlace);
  RegisterCommand(kWindowKindCommand, TellKind);
  RegisterCommand(kWindowProcessCommand, TellProcess);
  RegisterCommand(kWindowTitleCommand, TellTitle);
  RegisterCommand(kSetWindowTitleCommand, SetTitle);
  // In the Toolbox, zooming out means the large state and zooming in the small one, so maximizing
  // takes kInZoomOut.
  RegisterCommand(kMaximizeWindowCommand, Zoom<kInZoomOut>);
  RegisterCommand(kMinimizeWindowCommand, Zoom<kInZoomIn>);
  RegisterCommand(kRedrawWindowCommand, RedrawWindow);
  RegisterCommand(kEraseWindowCommand, Erase);
  RegisterCommand(kWindowListCommand, ListWindows);
  RegisterCommand(kFrontWindowCommand, TellFront);
  RegisterCommand(kNextWindowCommand, TellNext);
  RegisterCommand(kFindWindowCommand, FindWindowAt);
  RegisterCommand(kFormWindowCommand, TellFormWindow);
  RegisterCommand(kResizeFormWindowCommand, ResizeFormWindow);
  RegisterCommand(kDragWindowCommand, Drag);
}

}  // namespace zv
