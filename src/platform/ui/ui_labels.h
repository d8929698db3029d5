// Short texts of the platform's own elements: titles, menu items, alerts, tags.
#pragma once

#include <string>
#include <string_view>

#include "platform/draw/text_layout.h"
#include "platform/files/text_utils.h"

struct _cairo;

namespace zv {

void CopyToPString(std::u16string_view text, StringPtr out);

int LabelWidth(std::u16string_view text, const TextStyle& style);
int LabelHeight(const TextStyle& style);
// One line, centred in the height of the box; shortened with "…" when it is too wide.
void DrawLabel(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box,
               TextAlign align = TextAlign::kLeft);

// The same, but in several lines when the box has room for them.
void DrawCaption(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box,
                 TextAlign align);

// A text of several lines: measured, then drawn from the top of the box.
int WrappedHeight(std::u16string_view text, const TextStyle& style, int width);
void DrawWrapped(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box);

// Sets the source colour of a cairo context.
void SetCairoColor(_cairo* cr, uint32_t pixel, double alpha = 1);

}  // namespace zv
