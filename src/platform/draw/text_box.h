// The text box: draws or measures one Unicode text at once, without an object for it.
#pragma once

#include <string_view>

#include "platform/base/types.h"
#include "platform/draw/fonts.h"

namespace zv {

using ATSUStyle = TextStyle*;
using ATSUFontID = uint32_t;

OSStatus ATSUCreateStyle(ATSUStyle* style);  // system font, 12, plain, black
OSStatus ATSUDisposeStyle(ATSUStyle style);
OSStatus ATSUClearStyle(ATSUStyle style);  // as it was made
// The member of a family that has the face: bold and italic belong to it.
OSStatus ATSUFONDtoFontID(FMFontFamily family, uint8_t face, ATSUFontID* font);

enum ATSUAttribute : uint32_t {
  kATSUFont = 1,
  kATSUSize = 2,
  kATSUColor = 4,
  kATSUBold = 8,
  kATSUItalic = 16,
  kATSUUnderline = 32,
};
struct ATSUAttributes {
  ATSUFontID font = 0;
  Fixed size = 0;
  RGBColor color{};
  Boolean bold = false, italic = false, underline = false;
};
// `which` says what to set.
OSStatus ATSUSetAttributes(ATSUStyle style, uint32_t which, const ATSUAttributes& attributes);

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
