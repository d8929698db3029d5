// How large tables are drawn in the plan of a structure: as boxes with a title and a row for each
// field. Their places are stored with the tables.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

struct StructureMetrics {
  int16_t font = 0, size = 0;
  int16_t titleHeight = 0, rowHeight = 0, lineHeight = 0;
  int16_t margin = 0;  // at each side of a row
};
const StructureMetrics& ComputeStructureMetrics();

int16_t MeasureStructureText(PView text, uint8_t face);  // face: FontFace bits

}  // namespace zv
