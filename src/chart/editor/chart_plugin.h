// The plug-in that serves pages: areas, windows, and the commands of the language.
#pragma once

#include <cstdint>

namespace zv {

constexpr int16_t kChartPlugin = 14500;  // also its list of commands

void ChartPluginMain(int32_t selector, void* params, intptr_t* data, void* result);

}  // namespace zv
