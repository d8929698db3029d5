#include "chart/commands/chart_commands.h"

namespace zv {

void InstallChartCommands() {
  for (const auto commands : {NewChartCommands, AxisCommands, ScaleCommands, PartCommands,
                              ChartOptionCommands, ShapeCommands, ObjectCommands, ColourCommands})
    RegisterChartCommands(commands());
}

}  // namespace zv
