// All that the menus of a page do, by menu and place: for the bar, for menus under the mouse, for
// keys and for methods.
#pragma once

#include <cstdint>
#include <optional>

#include "chart/menus/page_state.h"

namespace zv {

// None: the item isn't offered, or there is none.
std::optional<CommandState> GetPageCommandState(const PageState& state, int32_t command);
// For methods, whatever the page's own menu method is. False: it isn't possible now. The area may
// be gone afterwards.
bool RunPageCommand(ChartArea& area, int32_t command);

// For the user: a method of the page may do the items in place of the program.
class PageCommands final : public CommandTarget {
 public:
  explicit PageCommands(ChartArea& area) : fArea(area.GetReference()), fState(area) {}

  std::optional<CommandState> GetCommandState(int32_t command) override {
    return GetPageCommandState(fState, command);
  }
  bool DoCommand(int32_t command) override;

  const PageState& GetState() const { return fState; }

 private:
  const int32_t fArea;
  const PageState fState;
};

}  // namespace zv
