/*
 * Looks up character widths in pages of 256 entries, allocated on first use and filled with
 * 0xFFFF, the mark that makes GetCharWidth ask the painter to measure.
 */
#include "toolbox/graphics/painter/font_buffer.h"

#include <new>

#include "toolbox/graphics/painter/painter.h"

namespace zv {

uint16_t VFontBuffer::GetCharWidth(UniChar character, VPainter& painter, double factor) {
  constexpr uint16_t kUnknown = 0xFFFF;
  std::unique_ptr<Page>& page = fPages[character / kPageSize];
  if (!page) {
    page.reset(new (std::nothrow) Page);
    if (!page) return 0;
    page->fill(kUnknown);
  }
  uint16_t& width = (*page)[character % kPageSize];
  if (width == kUnknown) width = painter.MeasureChar(character, factor);
  return width;
}

}  // namespace zv
