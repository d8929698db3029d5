/*
 * Registers the commands of all subjects: each listed function returns its table, which goes
 * straight to RegisterChartCommands.
 */
#include "chart/commands/chart_commands.h"

namespace zv {

void InstallChartCommands() {
  for (const auto commands :
       {WholePageCommands, PageFileCommands, EditionCommands, PageMenuCommands, NewChartCommands,
        AxisCommands, ScaleCommands, PartCommands, ChartOptionCommands, ShapeCommands,
        ObjectCommands, TextCommands, ColourCommands})
    RegisterChartCommands(commands());
}

}  // namespace zv
