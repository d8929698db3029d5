#include "toolbox/system/files/system_dialog.h"

namespace zv {
namespace {

constexpr int32_t kStackForDialogs = 12000;

// Services of the application; negative: called by the toolbox.
constexpr int16_t kHostBeginSystemDialog = -147;
constexpr int16_t kHostEndSystemDialog = -148;
constexpr int16_t kHostFreeStack = -255;

// Where nobody limits stacks there is room.
bool HasStackFor(int32_t bytes) {
  HostCallBlock block{};
  block.long1 = bytes;
  CallHost(kHostFreeStack, block);
  return block.error == 0 || block.error == -1;
}

void Tell(int16_t selector) {
  HostCallBlock block{};
  CallHost(selector, block);
}

}  // namespace

SystemDialogScope::SystemDialogScope() : fHasRoom(HasStackFor(kStackForDialogs)) {
  if (fHasRoom) Tell(kHostBeginSystemDialog);
}

SystemDialogScope::~SystemDialogScope() {
  if (fHasRoom) Tell(kHostEndSystemDialog);
}

}  // namespace zv
