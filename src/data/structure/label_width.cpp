/*
 * Keeps the label width as a big-endian 16-bit number in the first bytes of the entry's layout.
 */
#include "data/structure/label_width.h"

#include <cstring>

namespace zv {

int16_t GetLabelWidth(const FormRecord& entry) {
  be16 width;
  std::memcpy(&width, entry.layout, sizeof width);
  return width;
}

void SetLabelWidth(FormRecord& entry, int16_t width) {
  const be16 stored(width);
  std::memcpy(entry.layout, &stored, sizeof stored);
}

}  // namespace zv
