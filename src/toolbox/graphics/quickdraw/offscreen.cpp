/*
 * Keeps one offscreen world for the whole program and sends drawing into it between a begin and
 * its end. The outermost begin makes the world, copies the port's font and colours to it and
 * records the running process as owner; nested ones only count. The end that brings the count to 0
 * returns to the target port, copies the pixels if asked, and frees the world for the next
 * process.
 */
#include "toolbox/graphics/quickdraw/offscreen.h"

#include <utility>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/processes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

class SharedOffscreen final : public ProcessClaim {
 public:
  int16_t requestedMode = kOffscreenOff;

  void Enter(const Rect& rect, CGrafPtr port);
  void Leave(bool show);
  void ReleaseAllOf(ProcessNumber process) override;

  bool IsMine() const { return fOwner == gProcesses.Current(); }
  CGrafPtr World() const { return fWorld.get(); }
  CGrafPtr Target() const { return fTarget; }

 private:
  static constexpr ProcessNumber kNobody = -1;

  bool Open(const Rect& rect, CGrafPtr port);
  void Close();

  ProcessNumber fOwner = kNobody;
  int fDepth = 0;
  OwnedWorld fWorld;
  CGrafPtr fTarget = nullptr;
  Rect fRect{};
};

SharedOffscreen gOffscreen;

void SharedOffscreen::Enter(const Rect& rect, CGrafPtr port) {
  if (fOwner != kNobody && !IsMine()) return;
  // The mode matters only at depth 0, so switching it off inside a pair leaves the open world in
  // use until its last end.
  if (fDepth == 0 && requestedMode == kOffscreenOff) return;
  if (fDepth > 0) {
    ++fDepth;
    // Something may have changed the port since the outer begin; drawing meant for the target goes
    // back to memory.
    if (port == fTarget) SetGWorld(World(), nullptr);
  } else if (Open(rect, port)) {
    fDepth = 1;
    fOwner = gProcesses.Current();
    NoteHeldBy(fOwner);
  }
}

bool SharedOffscreen::Open(const Rect& rect, CGrafPtr port) {
  fWorld = MakeWorld(rect);
  if (!fWorld) return false;
  fTarget = port;
  fRect = rect;
  // SavePortColors reads the current port, so the target must be current first. The new world is
  // erased before it gets these colours, and thus in its own background.
  SetPort(port);
  const PortColors colours = SavePortColors();
  SetGWorld(World(), nullptr);
  EraseRect(&rect);
  SetTextFont(GetPortTextFont(port));
  TextSize(GetPortTextSize(port));
  TextFace(GetPortTextFace(port));
  SetPortColors(colours);
  return true;
}

void SharedOffscreen::Leave(bool show) {
  // Ends of a process that doesn't own the world stop here before they count. For the owner, two
  // begins and two ends give depths 1, 2, 1, 0.
  if (!IsMine() || --fDepth > 0) return;
  SetGWorld(fTarget, nullptr);
  if (show) {
    // CopyBits tints with the colours of the current port; black on white leaves the pixels as
    // they were drawn.
    SetPortColors({kWhiteRGB, kBlackRGB});
    CopyBits(GetPortBitMapForCopyBits(World()), GetPortBitMapForCopyBits(fTarget), &fRect, &fRect,
             kSrcCopy, nullptr);
  }
  Close();
}

void SharedOffscreen::Close() {
  fWorld.reset();
  fTarget = nullptr;
  fDepth = 0;
  NoteFreedBy(std::exchange(fOwner, kNobody));
}

// Nothing is copied to the target here, and the depth is dropped whatever it was.
void SharedOffscreen::ReleaseAllOf(ProcessNumber process) {
  if (fOwner == process) Close();
}

}  // namespace

int16_t SetOffscreenMode(int16_t mode) { return std::exchange(gOffscreen.requestedMode, mode); }

int16_t GetOffscreenMode() { return gOffscreen.requestedMode; }

void BeginOffscreenInPort(const Rect& rect) {
  CGrafPtr port;
  GetPort(&port);
  // Inside a pair the current port is the world itself. Its target is passed instead, so that
  // Enter recognises the nested begin.
  EnterOffscreenDrawing(rect, port == gOffscreen.World() ? gOffscreen.Target() : port);
}

void EnterOffscreenDrawing(const Rect& rect, CGrafPtr port) { gOffscreen.Enter(rect, port); }

void EndOffscreenDrawing() { gOffscreen.Leave(true); }

void AbandonOffscreenDrawing() { gOffscreen.Leave(false); }

CGrafPtr GetCurrentOffscreen() { return gOffscreen.IsMine() ? gOffscreen.World() : nullptr; }

CGrafPtr GetOffscreenTargetPort(CGrafPtr port) {
  return port && port == GetCurrentOffscreen() ? gOffscreen.Target() : port;
}

}  // namespace zv
