// Texts of forms that follow a style of their database (data/assets/style_sheets.h).
#pragma once

#include <cstdint>
#include <optional>

#include "forms/model/layout/layout_object.h"

namespace zv {

// The font and size of the style, its face and the text's own. Without a style as it is.
TextLook LookWithStyle(TextLook own, int16_t styleSheet);
// As the object shows. Null: it has no text.
std::optional<TextLook> ShownTextLook(const LayoutObject& object);
// The text looks as before, and follows no style from now on.
void LeaveStyle(LayoutObject& object);

// After it was read: when lines of its style have grown since it was stored, the object grows too.
void FitToStyle(LayoutObject& object, const ObjectStreamReadState& state);

}  // namespace zv
