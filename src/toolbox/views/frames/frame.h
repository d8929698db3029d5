// Rectangles of a window: they draw themselves, take clicks and keys, and send messages up to the
// views that they stand in. Controls, lists, editors and all other views derive from VFrame or
// VView (view.h).
//
// Points are in the frame's own coordinates unless something else is said. What a frame can't do
// itself, such as lending a painter, it asks of its parent.
//
// A frame joins its parent when it is made, and belongs to it from then on; one without a parent
// belongs to its maker. Anybody may delete a frame at any time: use DestroyFrame, and hold frames
// that are not your own by FrameRef.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/ui/ui_types.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/region.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/views/frames/click.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {

class DataDrag;
class DropTarget;
class ResourceSource;
class VFocusMgr;
class VFrame;
class VKeySwitch;
class VLookHandler;
class VPainter;
class VShortcut;
class VView;
class VWindow;

enum class Redraw : int32_t {
  kNone = 0,
  kLater = 1,     // with the next update of the window
  kNow = 2,       // later, when the window's painter is in use
  kByParent = 3,  // as the views above decide
};

// What became of a key.
enum KeyResult : int32_t {
  kKeyUsed = 0,
  kKeyNotUsed = 1,
  kKeyLeavesForward = 2,  // and the focus shall leave the area
  kKeyLeavesBackward = 3,
};

// Standard commands of the Edit menu; their bits in an edit state are in the same order.
enum EditCommand : int32_t {
  kEditUndo = 1,
  kEditRedo,
  kEditCut,
  kEditCopy,
  kEditPaste,
  kEditClear,
  kEditSelectAll,
};
constexpr int32_t EditBit(EditCommand command) { return 1 << (command - 1); }

constexpr int16_t kParentsLook = -2;

// A frame of somebody else's: null as soon as its destruction begins. Test it after every call that
// may have run foreign code.
class FrameRef {
 public:
  FrameRef() = default;
  FrameRef(VFrame* frame);

  VFrame* get() const { return fFrame ? *fFrame : nullptr; }
  VFrame* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }
  bool operator==(const VFrame* frame) const { return get() == frame; }

 private:
  std::shared_ptr<VFrame*> fFrame;
};

class VFrame : public VObject, public FrameGeometry, public MessageTarget {
 public:
  // Without bounds the frame covers its parent.
  explicit VFrame(VView* parent, const VRect* bounds = nullptr);
  ~VFrame() override;
  VFrame(const VFrame&) = delete;
  VFrame& operator=(const VFrame&) = delete;

  // A copy in the new parent. `measure`: for those whose size depends on texts; may be null.
  virtual VFrame* Clone(VView* parent, VPainter* measure) const;
  virtual void CopyFrom(VView* parent, const VFrame& source, VPainter* measure);

  virtual int32_t GetKindCode() const { return 0; }
  virtual bool IsView() const { return false; }
  virtual bool IsControl() const { return false; }
  virtual bool IsWindow() const { return false; }

  int32_t GetID() const { return fID; }
  void SetID(int32_t id) { fID = id; }
  // The name is the frame's; null when it never had one.
  virtual VString* GetName() { return fName.get(); }
  virtual void SetName(const VString& name);
  virtual void SetNameFromPString(PView name);
  virtual void SetNameFromCString(const char* name);  // null: empty

  // --- Place ---

  virtual void SetPosition(int32_t h, int32_t v, Redraw redraw);  // in the parent
  virtual void SetSize(int32_t width, int32_t height, Redraw redraw);
  int32_t GetWidth() const { return fWidth; }
  int32_t GetHeight() const { return fHeight; }
  void GetPosition(int32_t& h, int32_t& v) const { h = fPositionH, v = fPositionV; }
  void GetOrigin(int32_t& h, int32_t& v) const { h = fOriginH, v = fOriginV; }  // in the window
  void SetPointToOrigin(VPoint& point) const { point.Set(fOriginH, fOriginV); }
  void GetScreenOrigin(int32_t& h, int32_t& v) const;
  void GetScreenOriginPoint(VPoint& point) const;
  FramePlace GetPlace() const override;

  // After the parent has moved or scrolled.
  virtual void UpdateOrigin(bool parentScrolls);
  virtual bool HasScrollOffset() const { return false; }  // its content can be scrolled
  virtual void GetScrollOffset(int32_t& h, int32_t& v) const { h = v = 0; }

  virtual bool ContainsLocalPoint(const VPoint& point) const;
  virtual bool ContainsPoint(const VPoint& inParent) const;
  virtual void GetMouseLocal(int32_t& h, int32_t& v) const;
  // From one frame into another; null: to the screen.
  static void ConvertPoint(const VFrame& from, const VFrame* to, VPoint& point);
  static bool FramesOverlap(const VFrame& a, const VFrame& b);  // or touch; of one parent
  bool TouchesGrowBox() const;  // of its window, with its bottom right corner

  // --- The tree ---

  VView* GetParent() const { return fParent; }
  virtual void SetParent(VView* parent);
  virtual void AttachTo(VView* parent);  // the same without a word to anybody
  static bool IsAncestorOf(const VFrame& frame, const VView& view, bool directOnly = false);
  virtual VWindow* GetWindow();
  virtual WindowRef GetWindowRef();  // null: not in a window yet

  // Begins the end of a frame: from now on references to it are null.
  virtual void MarkDestroying();
  virtual bool IsDestroying() const { return fIsDestroying; }

  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

  // --- State ---

  virtual void SetVisible(bool visible);
  virtual bool IsVisible() const { return fVisible && !fSuspended; }
  bool IsShown() const { return fVisible; }  // also inside a hidden view
  virtual void SetSuspended(bool suspended) { fSuspended = suspended; }
  virtual void SetEnabled(bool enabled) { fEnabled = enabled; }
  bool IsEnabled() const { return fEnabled; }
  // What lies under the frame shows through.
  virtual void SetTransparent(bool transparent) { fTransparent = transparent; }
  // Takes clicks, and may be the target of the focus.
  virtual void SetFocusable(bool focusable) { fFocusable = focusable; }
  virtual bool IsFocusable() const { return fFocusable; }

  // --- Drawing ---

  virtual void Draw(VPainter& painter);     // its own content
  virtual void DrawAll(VPainter& painter);  // with all frames inside, as far as it is visible

  virtual void Refresh(Redraw redraw);
  virtual void RefreshRect(int32_t h, int32_t v, int32_t width, int32_t height, Redraw redraw);
  virtual void RefreshChild(VFrame& child);
  virtual void RefreshArea(const VRect& inWindow);
  // Null: all of the window. `validate`: it needs no update any more.
  virtual void InvalidateWindowRect(WindowRef window, const VRect* rect, bool validate);
  // What no other frame covers, in the window's coordinates.
  virtual void GetVisibleRegion(VRegion& region);
  // Moves the pixels; the region becomes what has to be drawn anew.
  virtual void Scroll(int32_t dh, int32_t dv, VRegion& exposed);

  // The window's, with its origin at this frame's; one frame of a window draws at a time. Null:
  // another one does. Give it back: see PainterLease.
  virtual VPainter* GetPainter();
  virtual void ReleasePainter();

  virtual void SetLookID(int16_t id) { fLookID = id; }
  int16_t GetLookID() const { return fLookID; }
  VLookHandler* GetLookHandler() const;  // of the nearest view with a look; null at start-up
  // In the whole frame, or in the rectangle; see BoxAlignment.
  void DrawTextInRect(VPainter& painter, const VString& text, int32_t horizontal, int32_t vertical,
                      const VRect* rect = nullptr);

  // --- Mouse. Handlers answer whether they took the click. ---

  virtual bool DispatchClick(VClic& click);
  virtual bool HandleClick(VClic&) { return false; }
  virtual bool HandleContextClick(VClic&) { return false; }
  virtual bool HandleMouseUp(VClic&) { return false; }
  virtual bool HandleContextMouseUp(VClic&) { return false; }
  virtual void DispatchWheel(VClic& click) { HandleWheel(click); }
  virtual void HandleWheel(VClic& click);

  // The deepest one that takes the point, or null.
  virtual VFrame* HitTest(const VPoint& point);
  virtual VFrame* GetFocusTarget(const VPoint& point, bool focusableOnly);

  virtual void MouseMoved(VClic& click, bool entered);
  virtual void MouseWithin(VClic& click) { AdjustCursor(click); }
  virtual void MouseLeave() {}
  virtual void AdjustCursor(VClic& click);
  virtual int32_t GetCursorID(const VPoint&) const { return fCursorID; }  // see VCursor
  int32_t GetStoredCursorID() const { return fCursorID; }
  virtual void SetCursorID(int32_t id) { fCursorID = id; }

  // While the button is down, for frames that follow the mouse.
  virtual bool FollowsMouse() const { return false; }
  virtual void TrackMouse(VClic&) {}
  virtual void TrackWhileDown(VClic& click) { TrackMouse(click); }

  // What takes the drag over this frame (data_drag.h); null: nothing does, the view below is asked.
  virtual DropTarget* GetDropTarget(const DataDrag&) { return nullptr; }
  // Of what lies under the resting mouse. False: there is nothing to say.
  virtual bool GetTip(VString& /*text*/) { return false; }

  // A menu of the file at a place of the frame. Answers the item, 0 for none.
  virtual int32_t PopUpContextMenu(ResourceSource& file, int16_t menu, int32_t h, int32_t v);

  // --- Keys and the focus ---

  virtual KeyResult HandleKey(VKeySwitch&) { return kKeyNotUsed; }
  // To the frame, then along its chain of handlers, until one uses it.
  static KeyResult DispatchKeyChain(VFrame& frame, VKeySwitch& key);
  void SetNextKeyHandler(VFrame* frame) { fNextKeyHandler = frame; }
  virtual void HandleEventCode(int32_t) {}

  virtual void SetActive(bool active);  // the tab key stops at active frames, in this order
  virtual bool IsActive() const { return IsVisible() && fActive; }
  bool HasFocus() const { return fFocused; }
  virtual bool RequestFocus();  // answers whether the frame has it now
  virtual void TakeFocus();
  virtual void LoseFocus(VFrame* next);  // null: nobody gets it
  virtual bool CanResignFocus() { return true; }
  virtual void FocusIdle() {}  // it has the focus, and nothing happens

  virtual void SetFocusListener(bool listens);
  virtual void FocusChanged(VFrame* /*old*/, VFrame* /*now*/) {}
  virtual VFocusMgr* GetFocusMgr();
  virtual void MakeDefaultFocus();
  virtual VFrame* GetDefaultFocus();
  virtual VFrame* GetFocusFrame();

  // --- The window ---

  virtual bool IsWindowHilited();
  virtual void WindowActivated(bool /*active*/) {}
  virtual void PropagateWindowActivated(bool active) { WindowActivated(active); }
  // At idle time, and busy before clicks and updates.
  virtual void Idle(bool /*busy*/) {}
  virtual void PropagateState(bool busy) { Idle(busy); }

  // --- Commands and editing ---

  VCommand* GetCommand(int32_t number) override;
  virtual VShortcut* GetShortcut(int32_t command);
  // These do nothing, or answer 0 or an empty text, when there is no such command.
  void SetCommandEnabled(int32_t number, bool enabled);
  void GetCommandName(VString& name, int32_t number);
  const VString* GetCommandNamePtr(int32_t number);
  void SetCommandLong(int32_t number, int32_t value);
  int32_t GetCommandLong(int32_t number);
  void SetCommandValue(int32_t number, const VValue& value);
  void GetCommandText(VString& text, int32_t number);

  virtual bool AcceptsScrapType(OSType) const { return false; }
  virtual int32_t GetEditState() { return 0; }  // EditBits of what can be done now
  virtual bool IsEditTarget() const { return false; }
  virtual void GetUndoText(VString& text) const;
  virtual void GetRedoText(VString& text) const;

 protected:
  void SetFocused(bool focused) { fFocused = focused; }
  bool fActive = false;  // for windows: not a stop of the tab key, but the host's mark

  VView* fParent;
  int32_t fPositionH = 0, fPositionV = 0;
  int32_t fWidth = 0, fHeight = 0;
  int32_t fOriginH = 0, fOriginV = 0;
  bool fVisible = true;

 private:
  friend class FrameRef;
  void SetOwnName(const VString& name);
  bool DrawAtOnce(const VRegion& visible);  // false: another frame draws

  bool fEnabled = true, fSuspended = false, fTransparent = false;
  bool fFocused = false, fFocusable = true, fIsDestroying = false;
  int16_t fLookID = kParentsLook;
  int32_t fID = 0, fCursorID = 0;
  std::unique_ptr<VString> fName;
  std::shared_ptr<VFrame*> fSelf;  // made for the first reference
  FrameRef fNextKeyHandler;
};

// The way to delete a frame. Null is allowed.
void DestroyFrame(VFrame* frame);

// Draws in a frame outside an update: what it shows appears at once. Empty while another frame
// draws; the caller then invalidates.
class PainterLease {
 public:
  explicit PainterLease(VFrame& frame);
  ~PainterLease();
  PainterLease(const PainterLease&) = delete;
  PainterLease& operator=(const PainterLease&) = delete;

  explicit operator bool() const { return fPainter != nullptr; }
  VPainter* operator->() const { return fPainter; }
  VPainter& operator*() const { return *fPainter; }

 private:
  FrameRef fFrame;
  VPainter* fPainter = nullptr;
};

}  // namespace zv
