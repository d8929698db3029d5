// The cursors that need no resource.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

enum class CursorImage : uint8_t {
  arrow,
  iBeam,
  cross,
  plus,
  watch,
  copyArrow,
  closedHand,
  openHand,
  resizeLeftRight,
};

const Cursor& BuiltInCursor(CursorImage image);

}  // namespace zv
