// What stands on every printed page of a design: above the title of the window, the page and the
// date, below them a line.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Both draw in the current port and answer how high they are. `page`: the paper that may be printed
// on. The design goes between them. The preferences of the database can do without the upper one.
int16_t DrawPrintHeader(const Rect& page, int32_t pageNumber, PView title);
int16_t DrawPrintFooter(const Rect& page);

}  // namespace zv
