// The part of script_manager.h that needs a port. Tools without drawing use the rest.

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/script_manager.h"

namespace zv {

// Without a current port there is no font to ask, and the script is Roman.
int16_t FontScript() {
  CGrafPtr port;
  GetPort(&port);
  return port ? FontToScript(GetPortTextFont(port)) : int16_t{kScriptRoman};
}

// Adds up widths character by character and remembers in `wordEnd` the last place where the line
// may end. If all fits, `width` returns the room that is left; after a break it is unchanged.
int16_t StyledLineBreak(const void* text, int32_t start, int32_t end, Fixed* width,
                        int32_t* offset) {
  const auto* bytes = static_cast<const uint8_t*>(text);
  const TextEncoding encoding = CFStringGetSystemEncoding();
  const int32_t room = *width >> 16;
  int32_t used = 0, wordEnd = start;
  for (int32_t place = start, next; place < end; place = next) {
    next = std::min(end, place + (IsLeadByte(bytes[place], encoding) ? 2 : 1));
    const uint16_t type = CharacterType(bytes + place, 0, kScriptOfSystem) & ~kClassTwoBytes;
    // A line may end before an ideograph as well as behind it.
    if (type == kClassIdeograph) wordEnd = place;
    used += TextWidth(text, place, next - place);
    // Blanks may run over the edge; the next character that isn't blank then causes the break,
    // behind them.
    if (used > room && type != kPunctuationBlank) {
      *offset = wordEnd > start ? wordEnd : std::max(place, std::min(end, start + 1));
      return wordEnd > start ? kBreakWord : kBreakInsideWord;
    }
    if (type == kPunctuationBlank || type == kClassIdeograph) wordEnd = next;
  }
  *offset = end;
  *width = std::max(0, room - used) << 16;
  return kBreakOverflow;
}

}  // namespace zv
