#include "forms/model/records/text_metrics.h"

#include <algorithm>

#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

int16_t LineHeight(const TextLook& text) {
  const FontSaver saver;
  UseFontOf(text);
  FontInfo font;
  GetFontInfo(&font);
  return std::max<int16_t>(static_cast<int16_t>(font.ascent + font.descent + font.leading), 1);
}

void UseFontOf(const TextLook& text) {
  TextFont(text.font);
  TextSize(text.size);
  TextFace(text.face);
}

}  // namespace zv
