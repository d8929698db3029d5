// The text box: draws or measures one Unicode text at once, without an object for it.
#pragma once

#include <string_view>

#include "platform/base/types.h"
#include "platform/draw/fonts.h"

namespace zv {

struct TXNTextBoxOptions {
  double flushness = 0;  // 0 left, 0.5 centre, 1 right
  Boolean noWrap = false;
  Boolean measureOnly = false;
  Boolean keepBox = false;
};
// Draws from the top of the box over what is there, clipped by the port alone. Unless told to keep
// it, `box` becomes the bounds of the text. Blanks at the end of a line don't count, but for all
// but the last one of an underlined text.
OSStatus TXNDrawUnicodeTextBox(std::u16string_view text, Rect* box, const TextStyle* style,
                               const TXNTextBoxOptions& options);

}  // namespace zv
