/*
 * Opens the windows that methods ask for and keeps them as a stack on the user of the running
 * process. ShapeOfForm loads a form to learn its size and title, from which OpenFormWindow works
 * out a type and a place; windows opened without a form may borrow the shape left by
 * ShapeNextWindow. Both ways are meant to end in OpenProcessWindow, which saves the state of the
 * window below before the new one becomes current. MayWaitWithForm stands apart and answers
 * whether a dialog may run at all.
 */
#include "lang/commands/form_windows.h"

#include <algorithm>
#include <cstdlib>

#include "data/structure/form_reference.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/window_positions.h"
#include "lang/commands/message_commands.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "shell/app_window.h"
#include "shell/session.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Set by ShapeNextWindow, read by UseShapeOfNextWindow and cleared by OpenProcessWindow, so a
// shape serves one window at most.
PerRun<std::optional<FormShape>> gNextShape;

constexpr bool IsPalette(int type) {
  return (type >= 720 && type <= 735) || (type >= 1984 && type <= 1999);
}

// Expects the type without its sign. Besides returning the type to create, it may set the kind and
// the parent: 33 becomes a modal 8 with a parent if the form is resizable, otherwise a modal 1.
int16_t TypeOfFormWindow(int32_t type, bool isResizable, ProcessWindowOptions& options) {
  switch (type) {
    case 1: return 1;
    case 5:
      if (isResizable) options.kind = kModalKind;
      return isResizable ? 8 : 5;
    case 32: options.kind = kHelpKind; return 32;
    case 33:
    case 34:
      options.kind = kModalKind;
      options.parent = GetFrontProcessDocumentWindow();
      return isResizable ? 8 : 1;
    case 720:
    case 1984: return isResizable ? 1990 : 1984;
    default: return isResizable ? 8 : 4;
  }
}

// A coordinate and the size of the window, on a screen that goes from `start` to `end`.
int16_t Place(int32_t code, int32_t size, int32_t start, int32_t end) {
  constexpr int32_t kMargin = 4;
  switch (code) {
    case kHorizontallyCentred:
    // A width of 400 on a screen from 100 to 1100 starts at 100 + (1000 - 400) / 2 = 400. A window
    // larger than the screen starts before its edge by half the excess.
    case kVerticallyCentred: return ClampToWord(start + (end - start - size) / 2);
    case kAtLeft:
    case kAtTop: return ClampToWord(start + kMargin);
    case kAtRight:
    // With the same numbers: 1100 - 4 - 400 = 696.
    case kAtBottom: return ClampToWord(end - kMargin - size);
    // Anything else is the coordinate itself. The codes start at 0x10000, beyond what 16 bits
    // hold, so they cannot be mistaken for a place that fits.
    default: return ClampToWord(code);
  }
}

// The frame stands at the edge, not the content.
void MoveFrameToEdges(WindowRef window, const FormWindowOptions& options, const Rect& screen) {
  Rect frame;
  GetWindowBounds(window, kWindowStructureRgn, &frame);
  // Place has put the content a margin away from the edge. Only the left and top codes are
  // corrected here; any other coordinate keeps the frame where it is.
  const int16_t left = options.horizontal == kAtLeft ? screen.left : frame.left;
  const int16_t top = options.vertical == kAtTop ? screen.top : frame.top;
  if (left != frame.left || top != frame.top) MoveWindowStructure(window, left, top);
}

}  // namespace

std::optional<FormShape> ShapeOfForm(TableDefinition table, PView name) {
  const int16_t position = FindTableFormByName(table, name);
  if (position == 0) return {};
  FormReference reference;
  InitFormReference(reference, table);
  SetFormReferenceFromList(reference, position);
  VFormContext form(table, false);
  // A form that is listed but does not load also gives none.
  if (!form.LoadForm(reference, false)) return {};
  // The size is computed from the current chain, so the page must be chosen first.
  form.SetCurrentPage(1);
  const FormPageTable& pages = *form.GetForm();
  const VFormContext::Size size = ComputeFormWindowSize(pages, form.CurrentChain());
  // A form with only one fixed dimension still counts as resizable; fixing both makes it fixed,
  // whatever its flag says.
  const bool isFixed =
      !pages.size.isResizable || (pages.size.hasFixedWidth && pages.size.hasFixedHeight);
  return FormShape{.width = ClampToWord(size.width),
                   .height = ClampToWord(size.height),
                   .isResizable = !isFixed,
                   .hasFixedWidth = pages.size.hasFixedWidth,
                   .hasFixedHeight = pages.size.hasFixedHeight,
                   .title = form.GetWindowTitle(),
                   .id = form.GetFormId(),
                   .pages = pages.PageCount()};
}

// An unknown form clears a shape that was set before.
void ShapeNextWindow(TableDefinition table, PView form) { *gNextShape = ShapeOfForm(table, form); }

void UseShapeOfNextWindow(ProcessWindowOptions& options) {
  const std::optional<FormShape>& shape = *gNextShape;
  if (!shape) return;
  // An empty rectangle keeps its left and top and only gains a size: at left 50 with a width of
  // 300, right becomes 350. A rectangle with a size is left alone, though the title may still be
  // filled in.
  if (Rect& place = options.content; EmptyRect(&place)) {
    place.right = ClampToWord(place.left + shape->width);
    place.bottom = ClampToWord(place.top + shape->height);
  }
  if (options.title.IsEmpty()) options.title = shape->title;
}

void UseWindowType(int16_t type, ProcessWindowOptions& options) {
  constexpr int kValue16 = 16, kValue4 = 4;
  int absolute = std::abs(type);
  // The bit 16 is exchanged for 4, so 16 becomes 4 and 24 becomes 12. Palettes must be spared: 720
  // contains that bit and would turn into 708.
  if (!IsPalette(absolute) && absolute != 32 && absolute != 33 && absolute != 34 &&
      absolute & kValue16)
    absolute = (absolute & ~kValue16) | kValue4;
  options.type = static_cast<int16_t>(absolute);
  options.kind = kDocumentKind;
  if (absolute == 1 || absolute == 5) {
    options.kind = kModalKind;
  } else if (absolute == 9) {
    options.kind = kModalKind;
    options.type = 5;
  } else if (absolute == 32) {
    options.kind = kHelpKind;
  } else if (absolute == 33 || absolute == 34) {
    options.kind = kModalKind;
    options.type = absolute == 33 ? 1 : 8;
    options.parent = GetFrontProcessDocumentWindow();
  } else if (type < 0 && (IsPalette(absolute) || absolute == 2 || absolute == 3)) {
    // The sign matters only for these types: -720 floats, while 720 is a document window, and -8
    // is the same as 8.
    options.kind = kFloatingKind;
  }
}

bool MayWaitWithForm(const CommandParams& params) {
  constexpr int16_t kWhileDrawingError = 79;
  // A web user counts only while the browser host shows forms.
  const bool hasUser = !CurrentTaskUser()->isWeb || gBrowserHost.ShowsForms();
  // Nobody answers it on the way out. The exit method goes on without.
  if (gSession.quitRequested && gProcesses.Current() != gSession.exitProcess)
    gProcesses.RequestStop(gProcesses.Current());
  // Stopping and having no user are answered quietly; only the drawing case below raises an error.
  if (gProcesses.MustStop() || !hasUser) return false;
  if (!IsProcessDrawing(gProcesses.Current())) return true;
  RaiseError(params, kWhileDrawingError);
  return false;
}

WindowRef OpenProcessWindow(const ProcessWindowOptions& options) {
  TaskUser* user = CurrentTaskUser();
  if (!user || user->isWeb) return nullptr;
  gDebugger.CloseTraceWindow();
  // The shape is dropped even if no window can be made, so options must be filled from it before
  // this call.
  gNextShape->reset();
  // A close method brings a close box with it, even if the options did not ask for one.
  const WindowRef window =
      CreateAppWindow({.content = options.content,
                       .title = options.title,
                       .type = options.type,
                       .kind = options.kind,
                       .closeBox = options.closeBox || !options.closeMethod.IsEmpty(),
                       .fitToScreen = true,
                       .show = true,
                       .sheetParent = options.parent});
  if (!window) return nullptr;
  // The first window notes which one was current before the stack began. Later ones store the
  // locks of the window below, and whether it may come to the front, in its own entry.
  if (user->windows.empty()) {
    user->windowBefore = user->currentWindow;
  } else {
    StackedWindow& below = user->windows.back();
    below.locks = user->windowLocks;
    below.mayBeInFront = IsWindowEntryFrontable(below.window);
  }
  // The new window starts without locks; those of the one below have just been put away.
  user->windowLocks = 0;
  const Rect wanted = options.content, given = GetWindowGlobalBounds(window);
  // Fitting to the screen may have shrunk the window. Only sizes are compared, so a window that
  // was merely moved is not cut.
  const bool isCut = given.right - given.left < wanted.right - wanted.left ||
                     given.bottom - given.top < wanted.bottom - wanted.top;
  user->windows.push_back(
      {.window = window, .closeMethod = options.closeMethod, .isCut = isCut});
  user->currentWindow = window;
  // The colours and the emptying below apply to the port of the new window, so it must be set
  // first.
  const StPort port(GetWindowPort(window));
  gWindowHost.SetLookColours();
  EmptyTextWindow(window);
  return window;
}

WindowRef OpenFormWindow(TableDefinition table, PView form, const FormWindowOptions& options) {
  const std::optional<FormShape> shape = table ? ShapeOfForm(table, form) : std::nullopt;
  if (!shape) return nullptr;
  ProcessWindowOptions window{.title = shape->title};
  // This call also fills in the kind and parent, not just the type.
  window.type = TypeOfFormWindow(std::abs(options.type), shape->isResizable, window);
  window.closeBox = window.type != 32;

  const Rect screen = GetMainScreenBounds();
  std::optional<Rect> remembered;
  if (options.isRemembered) remembered = RememberFormWindowPosition(shape->id, GetCurrentUserId());
  // A remembered rectangle brings its own size, so the size of the form is not used; it is only
  // moved onto the screen.
  if (remembered) {
    window.content = *remembered;
    MoveWindowRectOnScreen(window.content);
  } else {
    const int16_t left = Place(options.horizontal, shape->width, screen.left, screen.right);
    const int16_t top = Place(options.vertical, shape->height, screen.top, screen.bottom);
    window.content = {top, left, ClampToWord(top + shape->height),
                      ClampToWord(left + shape->width)};
  }
  const WindowRef opened = OpenProcessWindow(window);
  // A remembered place is where the user left the window, so it is not pulled to an edge.
  if (opened && !remembered) MoveFrameToEdges(opened, options, screen);
  return opened;
}

}  // namespace zv
