// Drawing that appears at once: it goes to memory, and the last end copies it to the port.
//
// Pairs of a begin and an end nest. One process draws so at a time; meanwhile the pairs of others
// do nothing, and they draw directly. Windows keep what is drawn in them until the screen is
// refreshed, so the program runs with this switched off.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

enum OffscreenMode : int16_t {
  kOffscreenOff = -3,
  kOffscreenOn = 0,
};
// From the next outermost begin on. Answers the previous one.
int16_t SetOffscreenMode(int16_t mode);
int16_t GetOffscreenMode();

void BeginOffscreenInPort(const Rect& rect);  // of the current port
void EnterOffscreenDrawing(const Rect& rect, CGrafPtr port);
void EndOffscreenDrawing();
void AbandonOffscreenDrawing();  // an end that shows nothing

CGrafPtr GetCurrentOffscreen();  // null: drawing goes to the port
// The real port when the running process draws in memory, else the one given.
CGrafPtr GetOffscreenTargetPort(CGrafPtr port);

}  // namespace zv
