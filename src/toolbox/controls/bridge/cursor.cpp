#include "toolbox/controls/bridge/cursor.h"

#include <memory>

#include "platform/draw/draw_screen.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/start_steps.h"

namespace zv {
namespace {

std::unique_ptr<VCursor> gCursor;

}  // namespace

void VCursor::SetCursorID(int32_t id) {
  if (id == fID) return;
  fID = id;
  if (id != kKeepCursor) Load();
}

void VCursor::Load() {
  if (fID == kWatchCursor) fID = kCursorWatch;
  fCursor = fID == kArrowCursor ? nullptr : GetCursor(static_cast<int16_t>(fID));
  if (fCursor) {
    SetCursor(*fCursor);
  } else {
    InitCursor();
  }
}

VCursor* GetToolboxCursor() { return gCursor.get(); }

void InstallBridge() {
  AtToolboxStart(
      kStartEngine,
      [] {
        VEngine::Refresh();
        return true;
      },
      VEngine::Forget);
  AtToolboxStart(
      kStartCursor,
      [] {
        gCursor = std::make_unique<VCursor>();
        return true;
      },
      [] { gCursor.reset(); });
}

}  // namespace zv
