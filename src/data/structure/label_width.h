// How wide the cells are in which a form prints its rows as labels. Designers set it; it lies in
// the form's entry in its table's list.
#pragma once

#include <cstdint>

#include "net/protocol/structure_records.h"

namespace zv {

int16_t GetLabelWidth(const FormRecord& entry);
void SetLabelWidth(FormRecord& entry, int16_t width);

}  // namespace zv
