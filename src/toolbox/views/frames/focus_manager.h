// Decides which frame of a window gets the keys. Frames talk to it by messages, which their window
// passes on; see VFrame for what they call.
#pragma once

#include <vector>

#include "toolbox/views/frames/frame.h"

namespace zv {

class VFocusMgr : public VObject {
 public:
  explicit VFocusMgr(MessageTarget* owner) : fOwner(owner) {}
  ~VFocusMgr() override;
  VFocusMgr(const VFocusMgr&) = delete;
  VFocusMgr& operator=(const VFocusMgr&) = delete;

  // That of the window that the user works in; null: none.
  static VFocusMgr* GetActive();
  MessageTarget* GetOwner() const { return fOwner; }

  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter);
  void MergeFrom(VFocusMgr& other);  // which is left without frames

  void Activate();    // the last focus, or the default one, gets the keys again
  void Deactivate();  // asks the focus first, so that it can store what was typed
  void EnsureFocus();
  void RememberFocus(VFrame* frame) { fLast = frame; }  // for the next Activate

  VFrame* GetFocus() const { return fFocus; }
  bool CanLoseFocus();
  void MoveFocus(bool backward);  // to the next active frame, or to the one before
  // With `cycles` the tab key goes round in the window, else it leaves the area.
  KeyResult HandleKey(VKeySwitch& key, bool cycles);
  void FocusIdle();
  void PassToFocus(int32_t code);

 private:
  void NotifyFocusChange(VFrame* old, VFrame* now);
  void MoveTo(VFrame* frame);  // null: nobody has it
  bool Request(VFrame* frame);
  void NoteTaken(VFrame* frame);
  void NoteLost(VFrame* frame);
  void Forget(VFrame* frame);
  void RemoveListener(VFrame* frame);
  VFrame* NextActive(bool backward) const;

  MessageTarget* fOwner;
  int32_t fUsers = 1;
  int32_t fNotifying = 0;
  // Frames say when they leave, so none of these is ever left behind.
  VFrame* fFocus = nullptr;
  VFrame* fDefault = nullptr;
  std::vector<VFrame*> fFocusables;  // in the order of the tab key
  std::vector<VFrame*> fListeners, fLeavingListeners;
  FrameRef fLast;  // had the focus when the window lost it
};

}  // namespace zv
