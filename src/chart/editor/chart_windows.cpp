#include "chart/editor/chart_windows.h"

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_plugin.h"
#include "chart/editor/looks/page_menu.h"
#include "plugins/built_in_plugins.h"
#include "plugins/external_windows.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

ChartArea* OpenChartWindow() {
  constexpr int16_t kWindowCommand = 1;
  return FindChartArea(OpenExternalWindow(GetIndexedString(kChartPlugin, kWindowCommand)));
}

ChartArea* FindChartArea(WindowRef window) {
  return window ? ChartArea::Find(GetExternalWindowReference(window)) : nullptr;
}

void InstallChartEditor() {
  gChartMenus.showContextMenu = PopUpPageMenu;
  RegisterBuiltInPlugin({.name = "Zv Chart",
                         .id = kChartPlugin,
                         .commandList = kChartPlugin,
                         .entry = ChartPluginMain});
}

}  // namespace zv
