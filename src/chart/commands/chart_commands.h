// The commands with which methods make and change pages and charts. Their lines stand in
// resources/lang/chart_commands.rtx; each routine is a few lines on a ChartCall.
#pragma once

#include <span>

#include "chart/editor/chart_parts.h"

namespace zv {

void InstallChartCommands();

// By subject.
std::span<const ChartCommand> WholePageCommands();
std::span<const ChartCommand> PageFileCommands();
std::span<const ChartCommand> EditionCommands();
std::span<const ChartCommand> PageMenuCommands();
std::span<const ChartCommand> NewChartCommands();
std::span<const ChartCommand> AxisCommands();
std::span<const ChartCommand> ScaleCommands();
std::span<const ChartCommand> PartCommands();
std::span<const ChartCommand> ChartOptionCommands();
std::span<const ChartCommand> ShapeCommands();
std::span<const ChartCommand> ObjectCommands();
std::span<const ChartCommand> TextCommands();
std::span<const ChartCommand> ColourCommands();

}  // namespace zv
