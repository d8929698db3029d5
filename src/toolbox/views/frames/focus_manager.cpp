/*
 * Keeps the focus of a group of frames and tells listeners when it changes. Frames' messages
 * arrive in HandleMessage, which takes the sender for a VFrame without a test. MoveTo sets fFocus
 * before it calls LoseFocus and TakeFocus, because both report back here, and NoteLost and
 * NoteTaken must then find nothing left to do. Asking a frame or notifying listeners may destroy
 * frames, hence the FrameRefs held across such calls.
 */
#include "toolbox/views/frames/focus_manager.h"

#include <algorithm>
#include <utility>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// Set by Activate and by a frame that takes the focus; cleared by Deactivate, the destructor and a
// tab that leaves the area.
VFocusMgr* gActive = nullptr;

void AddOnce(std::vector<VFrame*>& frames, VFrame* frame) {
  if (std::find(frames.begin(), frames.end(), frame) == frames.end()) frames.push_back(frame);
}

bool Has(const std::vector<VFrame*>& frames, const VFrame* frame) {
  return std::find(frames.begin(), frames.end(), frame) != frames.end();
}

// The parameter is the address of the asker's variable, whose type must be exactly Answer: nothing
// is converted.
template <class Answer>
void AnswerTo(intptr_t parameter, Answer answer) {
  *reinterpret_cast<Answer*>(parameter) = answer;
}

// The port of a frame's window, whole, in which its focus works.
class FocusPort {
 public:
  explicit FocusPort(VFrame& frame) {
    const WindowRef window = frame.GetWindowRef();
    CGrafPtr current;
    GetPort(&current);
    if (!window || GetWindowPort(window) == current) return;
    SetPortWindowPort(window);
    Rect bounds;
    ClipRect(GetPortBounds(GetWindowPort(window), &bounds));
  }

 private:
  StPort fBefore;
};

}  // namespace

VFocusMgr::~VFocusMgr() {
  if (gActive == this) gActive = nullptr;
}

VFocusMgr* VFocusMgr::GetActive() { return gActive; }

intptr_t VFocusMgr::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  const auto frame = [sender] { return static_cast<VFrame*>(sender); };
  switch (message) {
    case kQueryFocusManager: AnswerTo(parameter, this); return 1;
    case kCountFocusManagerUser: fUsers += parameter ? 1 : -1; return 1;
    case kQueryFocusManagerUsers: AnswerTo(parameter, fUsers); return 1;
    case kRegisterFocusable:
      if (parameter) {
        AddOnce(fFocusables, frame());
      } else {
        std::erase(fFocusables, frame());
      }
      return 1;
    case kRegisterFocusListener:
      if (parameter) {
        // Signing in again during a notification cancels a removal that still waits.
        std::erase(fLeavingListeners, frame());
        AddOnce(fListeners, frame());
      } else {
        RemoveListener(frame());
      }
      return 1;
    case kBecomeDefaultFocus: fDefault = frame(); return 1;
    case kQueryDefaultFocus: AnswerTo(parameter, fDefault); return 1;
    case kRequestFocus: return Request(frame());
    case kQueryFocus: AnswerTo(parameter, fFocus); return 1;
    case kFocusTaken: NoteTaken(frame()); return 1;
    case kFocusLost: NoteLost(frame()); return 1;
    case kFrameLeaves: Forget(frame()); return 1;
    default: return 0;
  }
}

void VFocusMgr::MergeFrom(VFocusMgr& other) {
  for (VFrame* frame : std::exchange(other.fFocusables, {})) AddOnce(fFocusables, frame);
  for (VFrame* frame : std::exchange(other.fListeners, {})) AddOnce(fListeners, frame);
}

void VFocusMgr::Activate() {
  gActive = this;
  if (fFocus) return;
  if (VFrame* next = fLast && fLast->IsActive() ? fLast.get() : fDefault) MoveTo(next);
}

void VFocusMgr::Deactivate() {
  if (gActive == this) gActive = nullptr;
  const FrameRef focus(fFocus);
  // Asking may destroy the frame, so it is tested again. If it refuses, it keeps the focus, and
  // the next Activate moves nothing.
  if (!focus || !focus->CanResignFocus() || !focus) return;
  fLast = focus;
  MoveTo(nullptr);
}

void VFocusMgr::EnsureFocus() {
  if (fFocus) return;
  if (fDefault) {
    MoveTo(fDefault);
  } else {
    MoveFocus(false);
  }
}

bool VFocusMgr::CanLoseFocus() { return !fFocus || fFocus->CanResignFocus(); }

void VFocusMgr::MoveTo(VFrame* frame) {
  VFrame* old = fFocus;
  const FrameRef oldRef(old), next(frame);
  NotifyFocusChange(old, frame);
  // Null when a listener has destroyed the frame meanwhile.
  fFocus = next.get();
  if (oldRef) oldRef->LoseFocus(next.get());
  if (next) next->TakeFocus();
}

bool VFocusMgr::Request(VFrame* frame) {
  const FrameRef asking(frame);
  if (frame == fFocus || !CanLoseFocus() || !asking) return false;
  MoveTo(frame);
  return true;
}

void VFocusMgr::NoteTaken(VFrame* frame) {
  gActive = this;
  if (frame == fFocus) return;
  const FrameRef old(fFocus);
  if (old) NotifyFocusChange(fFocus, frame);
  // Before LoseFocus: otherwise NoteLost would still find the old focus here, clear it and notify
  // the listeners a second time.
  fFocus = frame;
  if (old) old->LoseFocus(frame);
}

void VFocusMgr::NoteLost(VFrame* frame) {
  if (frame != fFocus) return;
  fFocus = nullptr;
  NotifyFocusChange(frame, nullptr);
}

void VFocusMgr::Forget(VFrame* frame) {
  NoteLost(frame);
  if (frame == fDefault) fDefault = nullptr;
  std::erase(fFocusables, frame);
  RemoveListener(frame);
}

// Erasing during a notification would shift the list under the loop: of A, B, C, if A left in its
// own call, B would move to place 0 and the loop go on with C at 1.
void VFocusMgr::RemoveListener(VFrame* frame) {
  if (fNotifying == 0) {
    std::erase(fListeners, frame);
  } else if (Has(fListeners, frame)) {
    AddOnce(fLeavingListeners, frame);
  }
}

void VFocusMgr::NotifyFocusChange(VFrame* old, VFrame* now) {
  ++fNotifying;
  // By index, with the size read anew, since a listener may add others and so move the vector's
  // storage.
  for (size_t i = 0; i < fListeners.size(); ++i) {
    if (!Has(fLeavingListeners, fListeners[i])) fListeners[i]->FocusChanged(old, now);
  }
  // Notifications nest when a listener moves the focus; the outermost one clears up.
  if (--fNotifying > 0) return;
  for (VFrame* frame : std::exchange(fLeavingListeners, {})) std::erase(fListeners, frame);
}

// Beside the focus, and then from the other end on.
VFrame* VFocusMgr::NextActive(bool backward) const {
  // A step of count - 1 goes back by one without falling below 0: of 5 frames, from 2 to (2 + 4) %
  // 5 = 1. If the focus isn't in the list, the first step lands on 0 forward and on 4 backward.
  // With no frames the loop doesn't run.
  const size_t count = fFocusables.size(), step = backward ? count - 1 : 1;
  const auto focus = std::find(fFocusables.begin(), fFocusables.end(), fFocus);
  size_t place = focus != fFocusables.end() ? focus - fFocusables.begin()
                 : backward                 ? 0
                                            : count - 1;
  for (size_t i = 0; i < count; ++i) {
    place = (place + step) % count;
    if (fFocusables[place]->IsActive()) return fFocusables[place];
  }
  return nullptr;
}

void VFocusMgr::MoveFocus(bool backward) {
  if (!CanLoseFocus()) return;
  if (fFocus) {
    VFocusMgr* responsible = fFocus->GetFocusMgr();
    if (responsible && responsible != this) {
      responsible->MoveFocus(backward);
      return;
    }
  }
  VFrame* next = NextActive(backward);
  if (next && next != fFocus) MoveTo(next);
}

KeyResult VFocusMgr::HandleKey(VKeySwitch& key, bool cycles) {
  KeyResult result = kKeyNotUsed;
  if (fFocus) {
    const FocusPort port(*fFocus);
    result = VFrame::DispatchKeyChain(*fFocus, key);
  }
  if (result != kKeyNotUsed || key.GetKey() != kTabKey) return result;
  if (cycles) {
    // Compared as an address and not followed, as the frame may be gone after the move.
    const VFrame* before = fFocus;
    MoveFocus(key.HasShiftKey());
    return fFocus == before ? kKeyNotUsed : kKeyUsed;
  }
  if (!CanLoseFocus()) return kKeyNotUsed;
  gActive = nullptr;
  // Stored before MoveTo clears it, so that Activate can return to this frame.
  fLast = fFocus;
  if (fFocus) MoveTo(nullptr);
  return key.HasShiftKey() ? kKeyLeavesBackward : kKeyLeavesForward;
}

void VFocusMgr::FocusIdle() {
  if (!fFocus || !fFocus->GetWindowRef()) return;
  const FocusPort port(*fFocus);
  fFocus->FocusIdle();
}

void VFocusMgr::PassToFocus(int32_t code) {
  if (fFocus) fFocus->HandleEventCode(code);
}

}  // namespace zv
