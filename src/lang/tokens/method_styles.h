// How methods are drawn, wherever their text shows, and what their editor does for the user. The
// settings are those of the program's user.
#pragma once

#include <array>
#include <cstdint>

#include "lang/tokens/token_text.h"
#include "toolbox/core/pstring.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

struct MethodTextStyle {
  uint8_t red = 0, green = 0, blue = 0;
  uint8_t face = 0;  // FontFace bits; bold, italic and underline show

  int32_t Color() const { return red | green << 8 | blue << 16; }  // as painters have it
  bool operator==(const MethodTextStyle&) const = default;
};

struct MethodEditorSettings {
  static constexpr size_t kClasses = 14;
  std::array<MethodTextStyle, kClasses> styles;  // by DisplayClass
  bool showsLineNumbers = false, foldsBlocks = true, dragsText = true, completesNames = true;
  int32_t indentStep = 20;  // pixels, 0 to 255

  const MethodTextStyle& StyleOf(DisplayClass display) const {
    return styles[static_cast<size_t>(display)];
  }
  bool operator==(const MethodEditorSettings&) const = default;
};
// Grows when the user has chosen others, or another font: what shows methods draws itself anew.
inline uint32_t gMethodStyleChanges = 0;

const MethodEditorSettings& GetMethodEditorSettings();
OSErr SaveMethodTextStyles(const MethodEditorSettings& settings);

struct MethodTextFont {
  PStr<255> name;
  int16_t size = 0;
};
const MethodTextFont& GetMethodTextFont();
// An empty name: that of the number counts.
void SetMethodTextFontPrefs(PView name, int16_t number, int16_t size);
void SetPainterMethodFont(VPainter& painter, double scale = 1);

// Face and colour of one class, for text that is drawn next.
void SetPainterMethodStyle(VPainter& painter, DisplayClass display);

}  // namespace zv
