// The view at the top of each window. It stands around a window that somebody else made and keeps,
// as forms and dialogs do, or makes one of its own.
//
// An event loop passes what comes for its windows to WindowEvents (window_events.h).
#pragma once

#include <cstdint>
#include <memory>

#include "platform/ui/ui_types.h"
#include "toolbox/views/frames/focus_manager.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class DataDrag;
class DropTarget;
class VScreenPainter;
class VTask;

enum class ToolboxWindow : int16_t {
  kOther = 0,  // only of given windows
  kMovableAlert = 1,
  kModalDialog = 2,
  kAlert = 3,
  kPlainMovableAlert = 4,
  kDocument = 5,
  kFloating = 6,
  kDropDown = 7,
  kTip = 8,
};

// What a new window has; kinds without a title ignore it.
struct WindowBoxes {
  bool size = false, zoom = false, close = false;
};

class VWindow : public VView {
 public:
  // Both owners get the messages that the window doesn't handle, and may be null.
  VWindow(MessageTarget* owner, WindowRef window);  // given: never moved, sized or closed here
  VWindow(MessageTarget* owner, ToolboxWindow kind, WindowBoxes boxes = {});  // hidden at first
  ~VWindow() override;

  // Of several around one window the newest; null: none.
  static VWindow* GetOwnerWindow(WindowRef window);
  WindowRef GetWindowRef() override;  // null: its maker has closed it
  ToolboxWindow GetKind() const { return fKind; }
  bool HasSizeBox() const { return fBoxes.size; }
  bool HasTitleBar() const { return fHasTitleBar; }

  void SetTask(VTask* task);  // which serves its events; null: none
  VTask* GetTask() const { return fTask; }
  MessageTarget* GetOwner() const { return fOwner; }
  void DetachOwner(const MessageTarget* owner);  // when it is that one

  // Of its content, in global coordinates. Windows that were given keep theirs.
  void SetPosition(int32_t h, int32_t v, Redraw redraw) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void GetBorderInsets(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const {
    left = fInsets.left, top = fInsets.top, right = fInsets.right, bottom = fInsets.bottom;
  }
  virtual void ToggleZoom();
  void DragWindow();  // from where the mouse is

  void Update();  // draws what an update event asks for

  // A press outside a frame that doesn't let the focus go is swallowed, unless this is off.
  void SetClickGuard(bool on) { fClickGuard = on; }
  // In the window's coordinates, whenever the mouse has moved over the window or left it.
  virtual void TrackMouseOver(VClic& click);

  // What takes the drag at this place (data_drag.h); null: nothing there does.
  virtual DropTarget* FindDropTarget(const DataDrag& drag, Point local);

  // Windows may share one, so that the tab key goes through all of them.
  virtual void SetFocusMgr(VFocusMgr* manager);
  VFocusMgr* GetFocusMgr() override { return fFocusMgr; }

  void UpdateOrigin(bool parentScrolls) override;  // reads the window's place
  void Draw(VPainter&) override {}
  void RefreshRect(int32_t, int32_t, int32_t, int32_t, Redraw) override {}
  void SetName(const VString& name) override;
  VString* GetName() override;
  void SetVisible(bool visible) override;
  void SetActive(bool active) override;
  bool IsWindowHilited() override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void LoseFocus(VFrame* next) override;
  void TakeFocus() override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  VWindow* GetWindow() override { return this; }
  void MarkDestroying() override;
  void PropagateState(bool busy) override;
  bool DispatchClick(VClic& click) override;
  void DispatchWheel(VClic& click) override;
  VCommand* GetCommand(int32_t number) override;
  VPainter* GetPainter() override;
  void ReleasePainter() override;
  bool IsWindow() const override { return true; }

 private:
  struct Insets {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
  };

  void CreateMacWindow(ToolboxWindow kind, WindowBoxes boxes);
  void ReadKind();
  void JoinWindowList();
  void LeaveWindowList();
  void DropFocusMgr();
  void DrawSizeBox(VPainter* painter);
  MessageTarget* TaskTarget() const;
  static OSStatus FollowShowing(EventHandlerCallRef call, EventRef event, void* window);

  VWindow* fNewer = nullptr;  // around the same window
  VWindow* fOlder = nullptr;
  VTask* fTask = nullptr;
  MessageTarget* fOwner;
  std::unique_ptr<VScreenPainter> fPainter;
  bool fPainterIsLent = false;
  WindowBoxes fBoxes;
  bool fHasTitleBar = false, fIsZoomed = false, fClickGuard = true, fIsGiven;
  WindowRef fWindow = nullptr;
  EventHandlerRef fShowHandler = nullptr;  // of a given one, which its maker shows
  ToolboxWindow fKind = ToolboxWindow::kOther;
  VRect fSavedBounds;  // before zooming, global
  Insets fInsets;
  FrameRef fHover;
  VPoint fLastMouse;
  VFocusMgr* fFocusMgr = nullptr;
  VStr<255> fTitle;
};

// In the window's coordinates; null: all of it. `validate` takes the area out of what the window
// must draw, else it is added.
void InvalWindowArea(WindowRef window, const VRect* area, bool validate);
void InvalWindowRegion(WindowRef window, const VRegion* area, bool validate);

}  // namespace zv
