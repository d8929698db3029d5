/*
 * Opens, runs and closes dialogs through calls of the application by selector. A modal dialog
 * loops in Open, pass after pass, until fRunning is cleared or a pass can't be run; a modeless one
 * returns at once and is driven by HandleObjectHit. Both hand what came back to FinishPass, which
 * tells the subclass and settles whether the dialog ends. As a handler may delete its dialog, a
 * list of the living ones is asked before the pointer is used again.
 */
#include "toolbox/controls/dialogs/dialog.h"

#include <algorithm>

#include "platform/ui/ui_windows.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

// -1 means that no kind was chosen: Open then takes 5, OpenModeless 722 or 0.
constexpr int16_t kUsualKind = -1, kModalKind = 5, kFloatingKind = 722;
constexpr intptr_t kHidesFirst = "6565"_4;  // byte 9 says whether the window stays hidden

std::vector<VDialZv*>& Dialogs() {
  static std::vector<VDialZv*> dialogs;
  return dialogs;
}

// Compares addresses without following them, so a pointer to a deleted dialog may be passed.
bool IsAlive(const VDialZv* dialog) {
  return std::find(Dialogs().begin(), Dialogs().end(), dialog) != Dialogs().end();
}

Rect ToRect(const VRect& bounds) {
  Rect rect;
  bounds.ToQDRect(rect);
  return rect;
}

// Windows with the key are not found by it while the dialog runs.
class HiddenWindowKey {
 public:
  explicit HiddenWindowKey(OSType key) : fKey(key) { Exchange(false); }
  ~HiddenWindowKey() { Exchange(true); }
  // A copy would give the key back twice, the first time too early.
  HiddenWindowKey(const HiddenWindowKey&) = delete;
  HiddenWindowKey& operator=(const HiddenWindowKey&) = delete;

 private:
  void Exchange(bool back) const {
    if (!fKey) return;
    DialogCall call(fKey);
    call.long2 = "DLZv"_4;
    call.flag1 = back;
    call.Do(kZvExchangeWindowKey);
  }
  OSType fKey;
};

}  // namespace

// What a pass of the form has brought.
struct VDialZv::Pass {
  explicit Pass(const DialogCall& call) : ended(call.flag2), cancelled(call.flag1) {
    object.FromPString(PView(call.name));
  }
  // Names that begin with "+" stand for the dialog itself.
  bool HitObject() const { return !object.IsEmpty() && object.GetCharAt(1) != u'+'; }

  VStr<80> object;
  bool ended, cancelled;
};

// Leaves the object's address with the context, where FindByContext fetches it.
VDialZv::VDialZv(VFrame* owner, const char* formName, bool hasOwnVariables)
    : fOwner(owner), fFormName(formName), fWindowKind(kUsualKind) {
  DialogCall create(0);
  create.Do(hasOwnVariables ? kZvNewDialog : kZvNewProcessDialog);
  fContext = create.long1;
  DialogCall bind(fContext);
  bind.long2 = reinterpret_cast<intptr_t>(this);
  bind.Do(kZvSetDialogKey);
  Dialogs().push_back(this);
}

VDialZv::~VDialZv() {
  // Goes first, so that a lookup during the disposal answers null.
  std::erase(Dialogs(), this);
  DialogCall(fContext).Do(kZvDisposeDialog);
}

VDialZv* VDialZv::FindByContext(intptr_t context) {
  DialogCall call(context);
  call.Do(kZvDialogKey);
  auto* dialog = reinterpret_cast<VDialZv*>(call.long2);
  return IsAlive(dialog) ? dialog : nullptr;
}

void VDialZv::TellOwner(int32_t message) {
  if (fOwner) fOwner->HandleMessage(this, message, 0);
}

bool VDialZv::OpenForm(DialogMode mode, bool hidesFirst) {
  // Has to live until the call returns, since only its address is passed.
  const Rect bounds = ToRect(fBounds);
  DialogCall call(fContext);
  call.long4 = fContext;
  // A name that doesn't fit is cut, with one byte kept for the zero.
  const size_t length = std::min(fFormName.size(), sizeof call.text - 1);
  std::copy_n(fFormName.data(), length, call.text);  // ended by a zero
  fTitle.ToPString(call.Name());
  call.long2 = reinterpret_cast<intptr_t>(&bounds);
  call.long3 = fWindowKind;
  call.shortArg3 = static_cast<int16_t>(mode);
  call.flag1 = fHasCloseBox;
  call.flag2 = hidesFirst;
  call.long5 = kHidesFirst;
  if (!call.Do(kZvOpenDialog) || !call.long1) return false;
  // The answer replaces the context from the constructor, and later calls must use it.
  fContext = call.long1;
  fState = kOpen;
  DialogCall window(fContext);
  window.Do(kZvDialogWindow);
  fWindow = reinterpret_cast<WindowRef>(window.long2);
  return true;
}

// Init runs before the form exists, Loaded between the form and its window's showing. If either
// refuses, no pass runs and the answer is false.
bool VDialZv::Open(OSType windowKey, DialogMode mode) {
  TellOwner(kDeactivateWindow);
  fAccepted = false;
  // IsOpen is still false in this state, and BeginUpdate does nothing.
  fState = kOpening;
  fRunning = Init();
  fState = kClosed;
  bool isOpen = false;
  if (fRunning) {
    const HiddenWindowKey key(windowKey);
    if (fWindowKind == kUsualKind) fWindowKind = kModalKind;
    isOpen = OpenForm(mode, true);
    if (isOpen) {
      fRunning = Loaded();
      EndUpdate();
      if (fRunning && fWindow) {
        ShowWindow(fWindow);
        SelectWindow(fWindow);
      }
      while (fRunning && RunPass()) {
      }
      if (fAccepted) Accepted();
    }
  }
  // Called even when Init refused or the form didn't open, so an override can't count on a window.
  Closing();
  fWindow = nullptr;
  if (isOpen) DialogCall(fContext).Do(kZvCloseDialog);
  fState = kClosed;
  TellOwner(kActivateWindow);
  return fAccepted;
}

// False: the application runs no forms.
bool VDialZv::RunPass() {
  DialogCall call(fContext);
  call.long2 = reinterpret_cast<intptr_t>(&VDialZv::DispatchFormEvent);
  call.long3 = kNativeCode;
  if (!call.Do(kZvRunDialog)) return false;
  FinishPass(Pass(call));
  return true;
}

void VDialZv::FinishPass(const Pass& pass) {
  // Read before the handlers run, as they may turn the page.
  const int16_t page = GetCurrentPage();
  if (pass.HitObject()) ObjectHit(pass.object, page);
  // ObjectHit may have deleted the dialog; no member may be touched before this.
  if (!IsAlive(this)) return;
  // After End was called in ObjectHit, fRunning is false and the outcome stands: DoAccept and
  // DoCancel are not asked.
  if (fRunning && pass.ended) {
    // Set beforehand, so it must be taken back on refusal: if DoAccept answers false, fRunning
    // becomes true and fAccepted false again.
    fAccepted = !pass.cancelled;
    fRunning = fAccepted ? !DoAccept(pass.object, page) : !DoCancel(pass.object, page);
    if (!IsAlive(this)) return;
    if (fRunning) fAccepted = false;
  }
  EndUpdate();
}

// Here the answer takes the constructor's argument, and the context travels in the handle field.
void VDialZv::End(bool accepts) {
  DialogCall call(accepts);
  call.handle = fContext;
  call.Do(kZvEndDialog);
  fRunning = false;
  fAccepted = accepts;
}

bool VDialZv::OpenModeless(int32_t value, bool floats) {
  fState = kOpening;
  fRunning = Init();
  fState = kClosed;
  if (fRunning) {
    if (fWindowKind == kUsualKind) fWindowKind = floats ? kFloatingKind : int16_t{0};
    // A subclass that calls itself floating becomes a tool bar, whatever `floats` says.
    const DialogMode mode = IsFloating() ? DialogMode::kToolBar
                            : floats     ? DialogMode::kFloating
                                         : DialogMode::kPlain;
    fRunning = OpenForm(mode, true) && Loaded();
    EndUpdate();
  }
  if (fRunning) {
    ShowWindow(fWindow);
    SelectWindow(fWindow);
    DialogCall link(fContext);
    link.long2 = reinterpret_cast<intptr_t>(&VDialZv::HandleObjectHit);
    link.long3 = GetKind();
    link.long4 = value;
    link.Do(kZvMakeModeless);
    return true;
  }
  // Only a failed opening gets here. The exchange empties fLists, so no list is disposed of twice.
  // Closing and BeforeDelete are not called.
  for (const std::string& list : std::exchange(fLists, {})) {
    DialogCall(fContext, list).Do(kZvDisposeList);
  }
  // True when the form opened but Loaded refused.
  if (IsOpen()) DialogCall(fContext).Do(kZvSaveAndCloseDialog);
  fState = kClosed;
  fWindow = nullptr;
  return false;
}

// The hooks are called here because virtual calls from the base destructor no longer reach the
// subclass. The dialog must come from new, and callers may not touch it afterwards.
void VDialZv::Tear(int16_t selector) {
  Closing();
  BeforeDelete();
  DialogCall(fContext).Do(selector);
  delete this;
}

void VDialZv::SavePositionAndDelete() { Tear(kZvSaveAndCloseDialog); }
void VDialZv::CloseAndDelete() { Tear(kZvCloseModeless); }

bool VDialZv::HandleObjectHit(intptr_t context, const EventRecord* event) {
  VDialZv* dialog = FindByContext(context);
  if (!dialog) return false;
  DialogCall call(context);
  call.long2 = reinterpret_cast<intptr_t>(&VDialZv::DispatchFormEvent);
  call.long3 = reinterpret_cast<intptr_t>(event);
  call.Do(kZvDialogEvent);
  // Zero hands the event back as not handled.
  if (!call.long5) return false;
  // Handlers that ran during the call may have deleted the dialog; the event still counts as
  // handled.
  if (!IsAlive(dialog)) return true;
  // Set for each event: a floating dialog stays after it ended, and FinishPass would ignore its
  // next end.
  dialog->fRunning = true;
  Pass pass(call);
  // Without a name ObjectHit is skipped, while the end of the dialog is still dealt with.
  if (!call.shortArg3) pass.object.Clear();
  dialog->FinishPass(pass);
  if (IsAlive(dialog) && !dialog->fRunning && !dialog->IsFloating()) {
    dialog->SavePositionAndDelete();
  }
  return true;
}

// Has no effect once there is a window. A kind chosen here keeps the opening methods from putting
// in their own.
void VDialZv::SetWindowType(ToolboxWindow type, bool grows, bool zooms, bool hasCloseBox) {
  if (fWindow) return;
  fHasCloseBox = hasCloseBox;
  switch (type) {
    case ToolboxWindow::kMovableAlert: fWindowKind = 1; break;
    case ToolboxWindow::kModalDialog: fWindowKind = 5; break;
    case ToolboxWindow::kAlert: fWindowKind = 2; break;
    case ToolboxWindow::kPlainMovableAlert: fWindowKind = 3; break;
    case ToolboxWindow::kDocument:
      fWindowKind = static_cast<int16_t>(grows ? (zooms ? 8 : 0) : (zooms ? 12 : 4));
      break;
    case ToolboxWindow::kFloating:
    case ToolboxWindow::kDropDown:
      // With both boxes 1984 + 2 + 4 = 1990, with neither 1984.
      fWindowKind = static_cast<int16_t>(1984 + (grows ? 2 : 0) + (zooms ? 4 : 0));
      break;
    default: break;
  }
}

// Before opening, the bounds wait for OpenForm. Later only the window changes, and fBounds is
// stale until StoreWindowRect.
void VDialZv::SetWindowBounds(const VRect& bounds) {
  if (!fWindow) {
    fBounds = bounds;
    return;
  }
  const Rect place = ToRect(bounds);
  MoveWindow(fWindow, place.left, place.top, false);
  SizeWindow(fWindow, static_cast<int16_t>(place.right - place.left),
             static_cast<int16_t>(place.bottom - place.top), true);
}

bool VDialZv::GetWindowSize(int32_t& width, int32_t& height) const {
  if (!fWindow) return false;
  Rect bounds;
  GetWindowPortBounds(fWindow, &bounds);
  width = bounds.right - bounds.left;
  height = bounds.bottom - bounds.top;
  return true;
}

// With a window of 400 by 200, (-1, 300) asks for 400 by 300. Without a window nothing happens.
void VDialZv::ResizeWindow(int32_t width, int32_t height) {
  int32_t widthNow, heightNow;
  if (!GetWindowSize(widthNow, heightNow)) return;
  DialogCall call(fContext);
  call.long2 = width == -1 ? widthNow : width;
  call.long3 = height == -1 ? heightNow : height;
  call.Do(kZvResizeDialog);
}

// Also refreshes fBounds, which the next OpenForm uses. Once the window is gone, the last stored
// place is answered.
const VRect& VDialZv::StoreWindowRect() {
  int32_t width, height;
  if (GetWindowSize(width, height)) {
    Rect content;
    GetWindowBounds(fWindow, kWindowContentRgn, &content);
    fBounds = VRect(content.left, content.top, width, height);
  }
  return fBounds;
}

void VDialZv::SetTitle(const VString& title) {
  fTitle = title;
  if (!fWindow) return;
  PStr<255> text;
  title.ToPString(text);
  SetWTitle(fWindow, text);
}

void VDialZv::Show(bool visible) {
  fHidden = !visible;
  if (fWindow) visible ? ShowWindow(fWindow) : HideWindow(fWindow);
}

void VDialZv::Select() {
  if (IsOpen() && !fHidden && fWindow) SelectWindow(fWindow);
}

int16_t VDialZv::GetCurrentPage() {
  DialogCall call(fContext);
  call.Do(kZvDialogPage);
  return static_cast<int16_t>(call.long2);
}

void VDialZv::GotoPage(int16_t page) {
  DialogCall call(fContext);
  call.long2 = page;
  call.Do(kZvGoToDialogPage);
}

void VDialZv::GetFormName(VString& name) {
  DialogCall call(fContext);
  call.Do(kZvDialogForm);
  // Length-prefixed here, unlike the zero-ended name that OpenForm puts in the same field.
  name.FromPString(call.text);
}

void VDialZv::SetTimer(int32_t ticks, uint32_t start) {
  DialogCall call(fContext);
  call.long2 = ticks;
  call.long3 = start;
  call.Do(kZvSetDialogTimer);
}

// Doesn't nest: a second call does nothing, and the first EndUpdate shows everything.
void VDialZv::BeginUpdate() {
  if (fState != kOpen) return;
  fState = kUpdating;
  DialogCall(fContext).Do(kZvHoldUpdates);
}

void VDialZv::EndUpdate() {
  // Lets FinishPass call this after every event, whether or not an update was begun.
  if (fState != kUpdating) return;
  fState = kOpen;
  DialogCall(fContext).Do(kZvShowUpdates);
}

VPlugIn* VDialZv::GetArea(const char* name) {
  VStr<80> area;
  area.FromPString(PView(name));
  return VPlugIn::Find(fWindow, area);
}

// The first match wins if several have the command. The dialog keeps ownership.
VShortcut* VDialZv::FindShortcut(int32_t command) const {
  for (const auto& shortcut : fShortcuts) {
    if (shortcut->GetCommandNumber() == command) return shortcut.get();
  }
  return nullptr;
}

}  // namespace zv
