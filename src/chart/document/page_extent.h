// How large a page is.
#pragma once

#include "chart/document/chart_object.h"
#include "chart/document/page_settings.h"

namespace zv {

constexpr int32_t kMostExtent = 3500 * kUnitsPerPixel, kLeastExtent = 72 * kUnitsPerPixel;

// From the top left corner, which stays. It goes on as far as there are objects.
void SetExtent(PageFormat& format, int64_t width, int64_t height, const ChartObjectList& objects);

}  // namespace zv
