// What designers see of a page in their form: where it will be kept.
#pragma once

#include "zvdesign.h"

namespace zv {

void DrawDesignedPage(const ZvAreaBlock& area);

}  // namespace zv
