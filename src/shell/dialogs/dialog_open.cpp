/*
 * Opens and closes the windows of dialogs and remembers where they stood. Opening finds the form
 * and its method, loads them in the dialog's context, chooses bounds and style, makes the window,
 * and lets the form handle kFormOpened before the window is shown. Closing goes the other way: the
 * form hears of it while it still has its window, and only then does the window go. Places are
 * kept in the preferences file under the name of the form, without the height of the tool bar.
 */
#include <algorithm>

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/values/string_list_reference.h"
#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_types.h"
#include "platform/files/process.h"
#include "platform/files/resources.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "shell/progress.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr OSType kPositionType = "x001"_4;
constexpr int16_t kWithoutPlace = -10000;  // a right edge that leaves the place to the window

// --- Where a form's windows open ---

Rect LoadPosition(PView formName) {
  Rect place{};
  if (!OpenPrefsResFile()) return place;
  const Handle stored = Get1NamedResource(kPositionType, PStr<255>(formName));
  // A resource that is too short is ignored, and the empty rectangle tells ChooseBounds that there
  // is no stored place.
  if (stored && GetHandleSize(stored) >= Size{sizeof(beRect)}) place = *HPtr<beRect>(stored);
  ClosePrefsResFile();
  return place;
}

void StorePosition(PView formName, const Rect& place) {
  if (!OpenPrefsResFile()) return;
  const PStr<255> name(formName);
  Handle stored = Get1NamedResource(kPositionType, name);
  // Noted before a new handle is made, since only a new one has to be added to the file. One that
  // is there already is overwritten.
  const bool isNew = !stored;
  if (isNew) stored = NewHandle(sizeof(beRect));
  if (stored) SetHandleSize(stored, sizeof(beRect));
  // When the handle cannot get its size, nothing is written and an older place stays.
  if (stored && MemError() == 0) {
    *HPtr<beRect>(stored) = place;
    if (isNew) AddResource(stored, kPositionType, Unique1ID(kPositionType), name);
    ChangedResource(stored);
    UpdateResFile(CurResFile());
  }
  ClosePrefsResFile();
}

// A negative distance moves up, which SaveDialogPosition uses.
void MoveDown(Rect& bounds, int16_t distance) { OffsetRect(&bounds, 0, distance); }

// Sizes fixed by the form replace those of the rectangle, whose top left corner stays.
void FitToForm(Rect& bounds, const DialogWindowSize& size) {
  if (size.hasFixedWidth) bounds.right = static_cast<int16_t>(bounds.left + size.width);
  if (size.hasFixedHeight) bounds.bottom = static_cast<int16_t>(bounds.top + size.height);
}

constexpr int16_t kTitleBar = 22;

// The user may have left it on a larger screen.
void FitToScreen(Rect& bounds, const DialogWindowSize& size) {
  const Rect screen = GetMainScreenBounds();
  // Limits the size and not the place: with left at 100 on a screen 1440 wide, right may go up to
  // 1540. ChooseBounds then moves the whole window onto the screen.
  const int right = bounds.left + screen.right - screen.left;
  const int bottom = bounds.top + screen.bottom - screen.top - kTitleBar;
  if (!size.hasFixedWidth) bounds.right = static_cast<int16_t>(std::min<int>(bounds.right, right));
  if (!size.hasFixedHeight)
    bounds.bottom = static_cast<int16_t>(std::min<int>(bounds.bottom, bottom));
}

// The usual place of dialogs: a third down the screen.
Rect CentredBounds(const DialogWindowSize& size) {
  constexpr int16_t kMenuBar = 20;
  const Rect screen = GetMainScreenBounds();
  Rect bounds{0, 0, size.height, size.width};
  // On a screen of 1440 by 900 without a tool bar, a dialog of 400 by 300 gets left (1440 - 400) /
  // 2 = 520 and top (900 - 300 - 20) / 3 + 20 = 213.
  OffsetRect(&bounds, static_cast<int16_t>((screen.left + screen.right - size.width) / 2),
             static_cast<int16_t>((screen.bottom - screen.top - size.height - kMenuBar) / 3 +
                                  kMenuBar + gWindowHost.ToolBarHeight()));
  return bounds;
}

// A dialog stands below the title of the window behind it, or over all of it: half a title looks
// like a fault.
int BesideTitle(int top, int content, int last) {
  constexpr int kBelow = 30;
  // With the content of the window behind at 200, a top of 190 stays, while 210 lies within 22 of
  // it and becomes 230, or 200 when 230 is past the last top that fits.
  if (top <= content || top >= content + kTitleBar) return top;
  return content + kBelow <= last ? content + kBelow : content;
}

// Questions stand over the window that they belong to, as far as the screen allows. Wider ones
// would only be pushed to the edge of the screen.
Rect BoundsOverWindow(WindowRef owner, const DialogWindowSize& size) {
  const Rect screen = GetMainScreenBounds();
  const Rect content = GetWindowGlobalBounds(owner);
  Rect seen;
  // Only the part of the window on the screen counts. A window wholly outside it, or narrower than
  // the dialog, leaves the dialog at the usual place.
  if (!SectRect(&content, &screen, &seen) || size.width > content.right - content.left)
    return CentredBounds(size);
  // Puts one part in share of the spare room before the dialog: 300 high within 100 to 700, a
  // share of 3 gives 100 + 300 / 3 = 200, and a share of 2 centres. The lower limit is applied
  // last, so a dialog longer than the screen starts at its beginning.
  const auto place = [](int start, int end, int length, int share, int first, int last) {
    return std::max(std::min(start + (end - start - length) / share, last - length), first);
  };
  const int top =
      place(seen.top, seen.bottom, size.height, 3, screen.top + kTitleBar, screen.bottom);
  Rect bounds{0, 0, size.height, size.width};
  OffsetRect(&bounds, place(seen.left, seen.right, size.width, 2, screen.left, screen.right),
             BesideTitle(top, content.top, screen.bottom - size.height));
  return bounds;
}

// Bounds from the options come first, then the stored place, which questions do not have, then a
// place over the window in front or the usual one.
Rect ChooseBounds(const DialogContext& dialog, const DialogOptions& options,
                  const DialogWindowSize& size) {
  Rect bounds = options.bounds;
  if (EmptyRect(&bounds) && options.mode != DialogMode::kModal) {
    bounds = LoadPosition(dialog.name);
    // Places are stored without the tool bar, so its present height is added back.
    if (!EmptyRect(&bounds)) MoveDown(bounds, gWindowHost.ToolBarHeight());
  }
  if (!EmptyRect(&bounds)) {
    FitToForm(bounds, size);
    FitToScreen(bounds, size);
    MoveWindowRectOnScreen(bounds);
    return bounds;
  }
  // Tested only here, so a stored place wins over leaving the choice to the window.
  if (options.bounds.right == kWithoutPlace) return options.bounds;
  // The window that the dialog belongs to wins over the one that happens to be in front.
  const WindowRef front = dialog.parent ? dialog.parent : GetFrontProcessDocumentWindow();
  const bool isQuestion = options.mode == DialogMode::kModal;
  return isQuestion && front ? BoundsOverWindow(front, size) : CentredBounds(size);
}

// --- The window ---

struct WindowStyle {
  int16_t type;
  int32_t kind;
  bool hasTitle = true;
};

WindowStyle StyleOf(const DialogOptions& options) {
  constexpr int16_t kPlainPalette = 720, kOtherPalette = 722, kPalette = 1984, kBar = 2;
  WindowStyle style{options.windowType, GetNewWindowClass()};
  if (style.type == kPlainPalette || style.type == kOtherPalette) {
    // Has to be read before the next line replaces the type.
    style.hasTitle = style.type != kPlainPalette;
    style.type = options.mode == DialogMode::kToolBar ? kBar : kPalette;
  }
  const bool isPlain = options.windowType == 0 || options.windowType == 8;
  // Only ever raises the kind, so a higher one from GetNewWindowClass stays.
  const auto raise = [&](int32_t kind) { style.kind = std::max(style.kind, kind); };
  if (options.mode == DialogMode::kModal && isPlain) raise(kModalKind);
  if (options.mode == DialogMode::kFloating) raise(kFloatingKind);
  if (options.mode == DialogMode::kToolBar) raise(kToolBarKind);
  return style;
}

PStr<255> TitleOf(DialogContext& dialog, const DialogOptions& options) {
  const PStr<255> own = dialog.form->GetWindowTitle();
  // The form's own title wins over that of the options, and only it is looked up as a reference to
  // a string list.
  if (!own.IsEmpty()) return ResolveStringListReference(own);
  if (options.title) return *options.title;
  const bool isQuestion = options.mode == DialogMode::kModal;  // its form's name says nothing
  return isQuestion ? PStr<255>() : PStr<255>(dialog.name);
}

WindowRef CreateDialogWindow(DialogContext& dialog, const DialogOptions& options) {
  const WindowStyle style = StyleOf(options);
  const PStr<255> title = style.hasTitle ? TitleOf(dialog, options) : PStr<255>();
  // Tool bars show at once and are not held on the screen. Other windows start hidden, and
  // OpenDialogFromForm shows them.
  return CreateAppWindow({
      .content = ChooseBounds(dialog, options, dialog.form->GetWindowSize()),
      .title = title,
      .type = style.type,
      .kind = style.kind,
      .closeBox = options.closeBox,
      .keepOnScreen = options.mode != DialogMode::kToolBar,
      .show = options.mode == DialogMode::kToolBar,
      .sheetParent = dialog.parent,
  });
}

// While the form begins, its methods draw in the new window.
class StCurrentWindow {
 public:
  // Remembers the user as well as the window, so that the window goes back to the same user even
  // if another is current by then.
  explicit StCurrentWindow(WindowRef window) : fUser(CurrentTaskUser()) {
    if (fUser) fBefore = std::exchange(fUser->currentWindow, window);
  }
  ~StCurrentWindow() {
    if (fUser) fUser->currentWindow = fBefore;
  }
  StCurrentWindow(const StCurrentWindow&) = delete;
  StCurrentWindow& operator=(const StCurrentWindow&) = delete;

 private:
  TaskUser* const fUser;
  WindowRef fBefore = nullptr;
};

bool LoadForm(DialogContext& dialog, int16_t formId, int16_t methodId) {
  // Loading runs with the dialog's variables and its resource file, which therefore has to be set
  // before.
  const StDialogContext context(dialog);
  return dialog.form->Load(formId, methodId);
}

}  // namespace

OwnedDialog OpenDialogByName(PView formName, const DialogOptions& options) {
  OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  if (!OpenDialogByName(*dialog, formName, options)) dialog.reset();
  return dialog;
}

// Finds the form by name and takes the code resource with the same id as its method. Without such
// a form the dialog stays closed and the answer is false.
bool OpenDialogByName(DialogContext& dialog, PView formName, const DialogOptions& options) {
  if (options.mode == DialogMode::kModal) PauseProgress();
  const Handle form = GetNamedResource(kFormType, PStr<255>(formName));
  if (!form) {
    DebugStr(PStr<255>("There is no dialog " + std::string(formName)));
    return false;
  }
  int16_t id;
  ResType type;
  Str255 name;
  GetResInfo(form, &id, &type, name);
  const int16_t before = CurResFile();
  dialog.resourceFile = HomeResFile(form);
  // Get1Resource looks only in the current file, so the form's own file is made current for it.
  // Code with the same id in some other file is not taken for the form's method.
  UseResFile(dialog.resourceFile);
  const bool hasMethod = Get1Resource(kCodeType, id) != nullptr;
  UseResFile(before);
  return OpenDialogFromForm(dialog, formName, id, hasMethod ? id : int16_t{0}, options);
}

// Needs a context with a form that is not open yet. On false the caller still owns the context and
// has to drop it or try again.
bool OpenDialogFromForm(DialogContext& dialog, PView formName, int16_t formId, int16_t methodId,
                        const DialogOptions& options) {
  const TaskUser* user = CurrentTaskUser();
  const bool isElsewhere = gDialogForms.ShowElsewhere();
  const bool hasUser = !user || !user->isWeb || isElsewhere;  // else nobody would ever answer
  if (!dialog.form || dialog.isOpen || !hasUser) return false;
  dialog.name = formName;
  dialog.formId = formId;
  dialog.mode = options.mode;
  dialog.updateNesting = 0;
  if (!LoadForm(dialog, formId, methodId)) return false;
  const WindowRef window = CreateDialogWindow(dialog, options);
  if (!window) return false;
  if (GetWindowEntryKind(window) == kHelpKind) SetModalWindow(window);
  RegisterDialogWindow(window, kDialogWindowKind);
  dialog.form->SetWindow(window);
  // Set before kFormOpened is sent, since calls such as GotoDialogObject do nothing on a dialog
  // that is not open and the form's methods may use them.
  dialog.isOpen = true;
  // RunModalPass compares requests to quit with this.
  dialog.openedAt = TickCount();

  // The form's methods may dispose of the dialog while it opens, and isOpen is still read after
  // that.
  const Counted<DialogContext> kept = Counted<DialogContext>::Share(&dialog);
  {
    const StCurrentWindow current(window);
    SendDialogMessage(dialog, kFormOpened);
    if (!dialog.isOpen) return false;  // its methods have closed it
    // Shown after kFormOpened, so that, tool bars apart, a dialog closed by its own methods does
    // not flash up.
    if (!options.hidden && !isElsewhere) {
      ShowProcessWindow(window);
      SelectWindowEntry(window);
    }
  }
  if (std::exchange(dialog.fitsWindowLater, false)) DialogFitToWindow(dialog);
  return true;
}

// Ends the dialog but leaves the window to CloseDialogForm. The form hears of it while its window
// and the link to it still exist, and isOpen is cleared last. A second call does nothing.
void CloseDialogWindow(DialogContext& dialog) {
  if (!dialog.isOpen) return;
  RestoreDimmedMenus(dialog);
  SendDialogMessage(dialog, kFormClosed);
  UnlinkDialogContext(dialog);
  dialog.isOpen = false;
}

void CloseDialogForm(DialogContext& dialog) {
  CloseDialogWindow(dialog);
  const WindowRef window = GetDialogWindow(dialog);
  if (!window) return;
  // The form lets go of the window before it is closed, so that FindDialogOfWindow no longer leads
  // from it to this dialog.
  dialog.form->SetWindow(nullptr);
  CloseProcessWindow(window);
}

Rect SaveDialogPosition(DialogContext& dialog) {
  const WindowRef window = GetDialogWindow(dialog);
  // Questions have no stored place, and an empty rectangle says that nothing was stored.
  if (!window || dialog.mode == DialogMode::kModal) return {};
  Rect content = GetWindowGlobalBounds(window);
  // Takes off what ChooseBounds adds: with a tool bar of 30, a top of 130 is stored as 100 and
  // opens at 130 again, or at 100 when there is no tool bar.
  MoveDown(content, static_cast<int16_t>(-gWindowHost.ToolBarHeight()));
  StorePosition(dialog.name, content);
  return content;
}

// Stores the rectangle as given, so it must come without the tool bar's height, as
// SaveDialogPosition returns it.
void CopyDialogPosition(DialogContext& dialog, const Rect& content) {
  StorePosition(dialog.name, content);
}

}  // namespace zv
