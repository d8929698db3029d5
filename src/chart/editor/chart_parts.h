// What higher rooms add to pages: commands of the language, and menus.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/ui/menu_row.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ChartArea;
class ChartCall;
class ChartDocument;
struct ChartObject;

// Of the language; see chart_call.h.
struct ChartCommand {
  int16_t number;
  int16_t (*run)(ChartCall& call);
  int firstAnswer = 0;      // from this parameter on the command answers in them; 0: in none
  bool worksOnArea = true;  // its first parameter names the page
};
// At start-up.
void RegisterChartCommands(std::span<const ChartCommand> commands);
const ChartCommand* FindChartCommand(int16_t number);  // null: there is none

// Until somebody fills it in, pages have no menus. The area may go while an item is done.
struct ChartMenus {
  // For a page in a window of its own, which comes to the front or leaves it.
  void (*showInBar)(ChartArea& area, bool isInFront) = [](ChartArea&, bool) {};
  void (*updateBar)(ChartArea& area) = [](ChartArea&) {};
  // A choice in the bar. False: it isn't for pages.
  bool (*run)(ChartArea& area, int32_t command) = [](ChartArea&, int32_t) { return false; };
  // Above a page in a form: the titles, and the menu that opens there. It answers the command that
  // was chosen, to be run; 0: none.
  struct Title {
    PStr<63> text;
    bool isPossible = true;  // something in its menu
    bool operator==(const Title&) const = default;
  };
  std::vector<Title> (*getTitles)(ChartArea& area) = [](ChartArea&) {
    return std::vector<Title>();
  };
  int32_t (*popUp)(ChartArea& area, MenuRow& row) = [](ChartArea&, MenuRow&) { return 0; };
  // With Ctrl and Shift, as those with Ctrl alone are the form's. False: no item has it.
  bool (*takeKey)(ChartArea& area, char key) = [](ChartArea&, char) { return false; };
  // Another kind for the selected chart, or a new chart.
  void (*pressChartButton)(ChartArea& area) = nullptr;  // null: it can't be pressed
  // A double click on an object, or a press with the other mouse button.
  void (*openDialog)(ChartArea& area, const ChartObject& object) = [](ChartArea&,
                                                                      const ChartObject&) {};
  // For the text that is written, under the mouse.
  void (*chooseField)(ChartArea& area, bool ofAllTables) = [](ChartArea&, bool) {};
  // Those of records show them as they are now. The page doesn't count as changed.
  void (*updateCharts)(ChartDocument& page) = [](ChartDocument&) {};
  void (*showContextMenu)(ChartArea& area, Point onScreen) = [](ChartArea&, Point) {};
};
inline constinit ChartMenus gChartMenus;

}  // namespace zv
