/*
 * Counts typed characters against a fixed word and shows a centred picture once the word is
 * complete. ClearTypedKeys starts a new attempt and NoteTypedKey advances it by one character, so
 * both counters must change together.
 */
#include "lang/interp/scheduler/hidden_picture.h"

#include <string_view>

#include "lang/interp/scheduler/window_table.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr std::string_view kWord = "vrabu";
constexpr int kLongestText = 20;

// Only how much was typed since the last click, and how much of it is the word: what users type may
// be a password.
int gTyped = 0;
// Equal to gTyped as long as each character so far has fitted. After one wrong character gTyped
// stays ahead, and no match is possible until ClearTypedKeys.
int gMatching = 0;

Rect CenterOnScreen(const Rect& frame) {
  const Rect screen = (*GetMainDevice())->rect;
  const int width = frame.right - frame.left, height = frame.bottom - frame.top;
  const int left = (screen.left + screen.right - width) / 2;
  // A screen from 0 to 600 and a picture 200 high give (0 + 600 - 200) / 2 = 200.
  const int top = (screen.top + screen.bottom - height) / 2;
  return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
          static_cast<int16_t>(left + width)};
}

void ShowHiddenPicture() {
  const PicHandle picture = reinterpret_cast<PicHandle>(GetResourceErr("ISO "_4, 254));
  if (!picture) return;
  const Rect content = CenterOnScreen((*picture)->frame);
  const StPort port;
  WindowRef window = nullptr;
  if (CreateNewWindow(kUtilityWindow, 0, &content, &window) != 0) return;
  RegisterWindow(window);
  ShowWindow(window);
  SetPortWindowPort(window);
  Rect bounds;
  DrawPictureKeepReserve(picture, *GetWindowPortBounds(window, &bounds));
  while (IsShiftKeyDown()) {
  }
  CloseProcessWindow(window);
}

}  // namespace

void ClearTypedKeys() { gTyped = gMatching = 0; }

void NoteTypedKey(uint8_t character) {
  // Stops the count from growing without end; the word is decided long before 20 characters.
  if (gTyped >= kLongestText) return;
  // Setting bit 0x20 turns a capital into its small letter: V, 0x56, becomes v, 0x76. The last
  // letter needs this, as Shift is down.
  const bool matches = gMatching == gTyped && gMatching < std::ssize(kWord) &&
                       (character | 0x20) == kWord[gMatching];
  ++gTyped;
  if (!matches) return;
  if (++gMatching == std::ssize(kWord) && IsShiftKeyDown()) ShowHiddenPicture();
}

}  // namespace zv
