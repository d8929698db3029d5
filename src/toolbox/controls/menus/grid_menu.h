// Menus whose items are cells of a grid: colours, patterns, lines. They are chosen from by mouse
// and by keys, under a control or as a menu of the bar.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/draw/draw_bits.h"
#include "platform/ui/ui_menus.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VCommand;

// Cells are counted row by row, from 1. A menu may have several grids, one below the other.
struct MenuGrid {
  int16_t columns = 1, rows = 1;
  int16_t cellWidth = 8, cellHeight = 8, gap = 2;
  PStr<63> title = {};  // a line above; empty: none
  int32_t current = 0;  // gets a frame; 0: none
};

class VCustomMenu {
 public:
  // Below the grids stand the named choices, one a line. They go on counting.
  VCustomMenu(int16_t id, std::vector<MenuGrid> grids, std::vector<std::string> choices = {});
  virtual ~VCustomMenu();
  VCustomMenu(const VCustomMenu&) = delete;
  VCustomMenu& operator=(const VCustomMenu&) = delete;

  MenuRef GetMenu() const { return fMenu; }  // for menu bars, which retain it
  void SetCurrent(size_t grid, int32_t cell) { fGrids[grid].current = cell; }

  // On the screen. Answers the number of the item; 0: nothing was chosen.
  int32_t PopUp(Point place);
  int32_t PopUpBelow(const Rect& control);  // above it when only there is room

 protected:
  // In the current port; the rectangle is white.
  virtual void DrawCell(size_t grid, int32_t cell, const Rect& place) = 0;
  // Below the grids, as long as `height` isn't 0. Item 0: none is marked.
  virtual int32_t GetStripHeight() const { return 0; }
  virtual void DrawStrip(const Rect& /*place*/, int32_t /*markedItem*/) {}

 private:
  struct Place {
    size_t grid = 0;
    int32_t cell = 0;  // 0: a named choice
  };

  static void Define(int16_t message, MenuRef menu, Rect* rect, Point point, void* data);
  void Answer(int16_t message, Rect& rect, Point point, void* data);

  int32_t CountCells() const;
  int32_t CountItems() const { return CountCells() + static_cast<int32_t>(fChoices.size()); }
  Place PlaceOf(int32_t item) const;
  int32_t TopOf(size_t grid) const;  // below its title; behind the last one: of the choices
  int32_t Width() const;
  int32_t Height() const;
  Rect RectOf(int32_t item, const Rect& menu) const;
  int32_t ItemAt(Point point, const Rect& menu) const;  // 0: none
  int32_t Step(int32_t item, int16_t right, int16_t down) const;
  void Draw(const Rect& menu);
  void DrawItem(int32_t item, const Rect& menu, bool isMarked);
  void ShowStrip(const Rect& menu, int32_t markedItem);

  MenuRef fMenu = nullptr;
  std::vector<MenuGrid> fGrids;
  const std::vector<std::string> fChoices;
  int16_t fId;
};

// Colours of the palette that users choose from, 0x00BBGGRR. Below them show the current one and
// the one that is marked.
class VColorMenu final : public VCustomMenu {
 public:
  static constexpr int32_t kCells = 256;
  // A choice with a name is stored as its number with this above it.
  static constexpr uint32_t kNamedColour = 0xFF000000;

  explicit VColorMenu(uint32_t current, std::vector<std::string> choices = {});
  explicit VColorMenu(const VCommand& command);  // its value, and the choices that it offers
  uint32_t ValueOf(int32_t item) const;
  void ShowCurrent(uint32_t colour);  // kNamedColour: there is none

 private:
  void DrawCell(size_t grid, int32_t cell, const Rect& place) override;
  int32_t GetStripHeight() const override;
  void DrawStrip(const Rect& place, int32_t markedItem) override;

  uint32_t fCurrent = 0;
};

// The patterns of the program; 1 is none.
class VPatternMenu final : public VCustomMenu {
 public:
  static constexpr int32_t kCount = 36;

  explicit VPatternMenu(int32_t current);

 private:
  void DrawCell(size_t grid, int32_t cell, const Rect& place) override;
};

// False: the command has that value already, and nobody need hear of it.
bool ChooseValue(VCommand& command, int32_t value);
// The names of what a command offers.
std::vector<std::string> NamesOfChoices(const VCommand& command);

std::vector<uint32_t> LoadMenuColours();                // empty: there is no palette
int32_t CellOfColour(uint32_t colour);                  // 0: no cell has it
bool GetMenuPattern(int32_t number, Pattern& pattern);  // false: "none", or there is no such one

// Further ones of menu bars. Two grids of colours are those of lines and of what lies behind them.
enum class GridMenuKind : uint8_t { kTwoColours, kLineWidths };
std::unique_ptr<VCustomMenu> NewCustomMenu(int16_t id, GridMenuKind kind);

}  // namespace zv
