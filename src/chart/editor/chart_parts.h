// What higher rooms add to pages: commands of the language, and menus.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ChartArea;
class ChartDocument;
class ChartRecord;
struct ChartObject;

// A call of a command by a method. `parameters` are the addresses of cells, see zvplugin.h.
struct ChartCall {
  int16_t number = 0;
  void** parameters = nullptr;
  int32_t* result = nullptr;
  ChartArea* area = nullptr;  // of commands that work on one; it may go while the command runs
};

struct ChartCommand {
  int16_t number;
  bool worksOnArea;  // its first parameter names the area, which is found and whose undo ends
  int16_t (*run)(ChartCall& call);  // answers 0, or the number of an error in 'STR#' 14521
};
// At start-up.
void RegisterChartCommands(std::span<const ChartCommand> commands);
const ChartCommand* FindChartCommand(int16_t number);  // null: there is none

// What can be done with a selected chart, beside its looks.
struct ChartItem {
  PStr<63> title;
  bool (*isPossible)(const ChartRecord& chart);
  void (*run)(ChartArea& area, const ChartObject& chart);  // the area may go meanwhile
};

// Until somebody fills it in, pages have no menus of their own.
struct ChartMenus {
  std::span<const MenuRef> (*all)() = [] { return std::span<const MenuRef>(); };
  // Enabled, checked, "Undo Move": whenever the page or its selection has changed.
  void (*mark)(ChartDocument& document) = [](ChartDocument&) {};
  // A menu and an item of it. The area may go meanwhile.
  void (*run)(ChartArea& area, int32_t command) = [](ChartArea&, int32_t) {};
  std::vector<ChartItem> (*chartItems)() = [] { return std::vector<ChartItem>(); };
  // Another kind for the selected chart, or a new chart.
  void (*pressChartButton)(ChartArea& area) = nullptr;  // null: it can't be pressed
  // A double click on an object, or a press with the other mouse button.
  void (*openDialog)(ChartArea& area, const ChartObject& object) = [](ChartArea&,
                                                                      const ChartObject&) {};
  // The editor fills it in with a menu of its own.
  void (*showContextMenu)(ChartArea& area) = [](ChartArea&) {};
};
inline constinit ChartMenus gChartMenus;

}  // namespace zv
