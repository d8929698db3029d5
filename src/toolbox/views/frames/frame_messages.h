// What frames, windows and dialogs tell each other by number. A message goes up from frame to
// frame, then to the window, its owner and its task, until one of them answers; 0 when nobody does.
// Numbers above 0 are commands.
#pragma once

#include <cstdint>

#include "toolbox/core/object.h"

namespace zv {

class VCommand;

class MessageTarget {
 public:
  virtual intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) = 0;
  virtual VCommand* GetCommand(int32_t number) = 0;  // null: there is no such command

 protected:
  ~MessageTarget() = default;
};

enum FrameMessage : int32_t {
  // Focus. The parameters of queries point to a result.
  kQueryFocusManager = -2000,
  kCountFocusManagerUser = -1998,  // not 0: one more, 0: one less
  kQueryFocusManagerUsers = -1997,
  kRegisterFocusable = -1996,  // 1 or 0
  kRegisterFocusListener = -1995,
  kBecomeDefaultFocus = -1994,
  kQueryDefaultFocus = -1993,
  kRequestFocus = -1992,  // answers whether the sender got it
  kQueryFocus = -1991,
  kFocusTaken = -1990,
  kFocusLost = -1989,  // parameter: the frame that gets it, or 0
  kFirstFocusMessage = kQueryFocusManager,
  kLastFocusMessage = kFocusLost,

  kListSelectionChanged = -1000,
  kFrameLeaves = -999,  // it is being destroyed, or gets another parent
  kDeactivateWindow = -998,
  kActivateWindow = -997,
  kQueryWindowActive = -995,
  kCloseRequest = -994,
  kStopIdleWork = -993,
  kStartBarDrag = -992,

  // Scrolling, in pixels.
  kScrollH = -989,
  kScrollV = -988,
  kScrollBoth = -987,  // packed, see PackPair
  kQueryHoverFrame = -984,
  kLayOutScrollBars = -983,  // parameter: a Redraw
  kDragSplitBox = -978,
  kDragSplitBar = -977,
  kMoveSplit = -976,
  kJoinPanes = -975,
  kQueryFocusedScrolledView = -974,
  kDrawGrowIcon = -973,  // parameter: a painter, or 0 for the window's own
  kScrollsBegin = -972,  // several will follow
  kScrollsEnd = -971,
  kToolBarsChanged = -970,
};

// Two numbers of 16 bits in one parameter.
constexpr intptr_t PackPair(int32_t high, int32_t low) {
  return static_cast<int32_t>(static_cast<uint32_t>(high) << 16 | (low & 0xFFFF));
}
constexpr int16_t HighOfPair(intptr_t pair) { return static_cast<int16_t>(pair >> 16); }
constexpr int16_t LowOfPair(intptr_t pair) { return static_cast<int16_t>(pair); }

}  // namespace zv
