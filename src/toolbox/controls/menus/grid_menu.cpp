/*
 * Draws and tracks menus made of grids of cells, with an optional strip below them and named
 * choices at the end. Items are numbered through from 1: the cells of each grid row by row, then
 * the choices; PlaceOf and RectOf turn such a number into a grid, a cell and a rectangle, and
 * drawing, mouse and keys all go by them. The system calls Define, which finds the object by its
 * menu and passes the message to Answer. Derived classes draw the cells and the strip, from
 * palettes and patterns in the host's resource file.
 */
#include "toolbox/controls/menus/grid_menu.h"

#include <algorithm>
#include <map>

#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/menu_place.h"
#include "platform/ui/menu_steps.h"
#include "resources/toolbox/menus.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/value_array.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 6, kLineHeight = 20;
constexpr int16_t kPalette = 9000, kPatterns = 9000;

// Of all processes: each menu finds its own.
std::map<MenuRef, VCustomMenu*>& Menus() {
  static auto* menus = new std::map<MenuRef, VCustomMenu*>;  // menus of others go after all exits
  return *menus;
}

// A negative distance widens the rectangle, as the frames around cells need.
Rect Inset(const Rect& rect, int distance) {
  Rect inner = rect;
  InsetRect(&inner, static_cast<int16_t>(distance), static_cast<int16_t>(distance));
  return inner;
}

void Frame(const Rect& rect, int pen, const RGBColor& colour) {
  const StPortColors colours(colour, kWhiteRGB);
  PenNormal();
  PenSize(static_cast<int16_t>(pen), static_cast<int16_t>(pen));
  FrameRect(&rect);
  PenNormal();
}

void DrawLine(const Rect& place, int32_t state, std::string_view text) {
  CGrafPtr port;
  GetPort(&port);
  VPainter painter(port);
  const VText shown{PView(text)};
  painter.DrawLabelBox(kMenuItemElement, state, place.left, place.top, place.right - place.left,
                       place.bottom - place.top, &shown, nullptr);
}

// Answers a copy that the caller owns, so that it can be released without touching the resource
// itself. Null if there is no host file or it lacks the resource.
OwnedHandle LoadOwnResource(ResType type, int16_t id) {
  VMacResFile* file = VEngine::GetHostResFile();
  const Handle found = file ? file->GetResource(type, id) : nullptr;
  return OwnedHandle(found ? NewHandleOf(*found, size_t(GetHandleSize(found))) : nullptr);
}

}  // namespace

VCustomMenu::VCustomMenu(int16_t id, std::vector<MenuGrid> grids, std::vector<std::string> choices)
    : fGrids(std::move(grids)), fChoices(std::move(choices)), fId(id) {
  // ID 0 asks for a free one: the first from 1 on that no menu in the menu list has.
  if (fId == 0) do
      ++fId;
    while (GetMenuHandle(fId));
  if (CreateCustomMenu(Define, fId, 0, &fMenu) != 0) return;
  // From here on messages reach this object. Those sent while the menu was being created find
  // nobody in Define and are dropped.
  Menus()[fMenu] = this;
  SetMenuTitle(fMenu, PStr<1>(" "));
}

VCustomMenu::~VCustomMenu() {
  // The entry goes before the menu does, so that a message sent during the release can't reach an
  // object whose derived part is gone already.
  Menus().erase(fMenu);
  if (fMenu) ReleaseMenu(fMenu);
}

int32_t VCustomMenu::PopUp(Point place) {
  if (!fMenu) return 0;
  // The menu is in the menu list only while it is up. A submenu entry keeps it out of the bar
  // itself.
  InsertMenu(fMenu, kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelect(fMenu, place.v, place.h, 0);
  DeleteMenu(fId);
  // The upper half is the menu's ID, which the caller doesn't need. What remains is the item, or 0
  // if nothing was chosen.
  return choice & 0xFFFF;
}

int32_t VCustomMenu::PopUpBelow(const Rect& control) {
  return PopUp(PlaceMenuAt(fMenu, control, MenuSide::kBelow));
}

// --- Items ---

int32_t VCustomMenu::CountCells() const {
  int32_t count = 0;
  for (const MenuGrid& grid : fGrids) count += grid.columns * grid.rows;
  return count;
}

// Turns a number that runs through all grids into a grid and a cell from 1. With two grids of 256
// cells, item 300 is cell 44 of the second. A choice, such as item 513, gives the number of grids
// and cell 0, and callers tell choices by that 0.
VCustomMenu::Place VCustomMenu::PlaceOf(int32_t item) const {
  for (size_t grid = 0; grid < fGrids.size(); ++grid) {
    const int32_t cells = fGrids[grid].columns * fGrids[grid].rows;
    if (item <= cells) return {grid, item};
    item -= cells;
  }
  return {fGrids.size(), 0};
}

// Marks of cells stand around them, so that the outer cells have room for theirs.
int32_t VCustomMenu::TopOf(size_t which) const {
  // For a grid this is where its margin begins, just below its title. For the number of grids it
  // is where the choices begin, below the strip. Six rows of 14 with gaps of 4 take 2 * 6 + 6 * 18
  // - 4 = 116, since no gap follows the last row.
  int32_t top = 0;
  for (size_t i = 0; i <= which && i < fGrids.size(); ++i) {
    const MenuGrid& grid = fGrids[i];
    if (!grid.title.IsEmpty()) top += kLineHeight;
    if (i < which) top += 2 * kMargin + grid.rows * (grid.cellHeight + grid.gap) - grid.gap;
  }
  return which < fGrids.size() ? top : top + GetStripHeight();
}

int32_t VCustomMenu::Width() const {
  // The widest grid decides; the choices have no say. Six columns of 30 with gaps of 4 make 12 + 6
  // * 34 - 4 = 212.
  int32_t width = 0;
  for (const MenuGrid& grid : fGrids)
    width =
        std::max(width, 2 * kMargin + grid.columns * (grid.cellWidth + grid.gap) - int{grid.gap});
  return width;
}

int32_t VCustomMenu::Height() const {
  return TopOf(fGrids.size()) + static_cast<int32_t>(fChoices.size()) * kLineHeight;
}

Rect VCustomMenu::RectOf(int32_t item, const Rect& menu) const {
  // Item 0 and numbers past the end get an empty rectangle, which Answer passes on when no item is
  // under the mouse.
  if (item < 1 || item > CountItems()) return {};
  const auto [grid, cell] = PlaceOf(item);
  int32_t left = menu.left, top = menu.top + TopOf(grid);
  int32_t width = menu.right - menu.left, height = kLineHeight;
  if (cell == 0) {
    // Choices count on from the last cell: after 256 cells, item 258 is the second choice and
    // stands one line below the first.
    top += (item - CountCells() - 1) * kLineHeight;
  } else {
    const MenuGrid& own = fGrids[grid];
    // In six columns of 30 by 16 with gaps of 4, cell 8 is in column 1 and row 1, counted from 0:
    // 6 + 34 = 40 from the left and 6 + 20 = 26 below the grid's top.
    left += kMargin + (cell - 1) % own.columns * (own.cellWidth + own.gap);
    top += kMargin + (cell - 1) / own.columns * (own.cellHeight + own.gap);
    width = own.cellWidth;
    height = own.cellHeight;
  }
  return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
          static_cast<int16_t>(left + width)};
}

int32_t VCustomMenu::ItemAt(Point point, const Rect& menu) const {
  // Margins, gaps, titles and the strip belong to no item and give 0.
  for (int32_t item = 1; item <= CountItems(); ++item) {
    const Rect place = RectOf(item, menu);
    if (PtInRect(point, &place)) return item;
  }
  return 0;
}

// From the edge of a grid on into what stands beside it.
int32_t VCustomMenu::Step(int32_t item, int16_t right, int16_t down) const {
  // With nothing marked yet, the keys start at the current cell of the first grid that has one, or
  // else at the first item.
  if (item == 0) {
    int32_t before = 0;
    for (const MenuGrid& grid : fGrids) {
      if (grid.current != 0) return before + grid.current;
      before += grid.columns * grid.rows;
    }
    return CountItems() > 0 ? 1 : 0;
  }
  const auto [grid, cell] = PlaceOf(item);
  // Among the choices only up and down count. Up from the first choice leads to the last cell of
  // the grid above, as its number is one less.
  if (cell == 0) return std::clamp(item + down, 1, CountItems());
  const MenuGrid& own = fGrids[grid];
  const MenuStep step{right, down};
  const int32_t next = StepInGrid(step, cell, own.columns, own.columns * own.rows);
  // The same cell back means that the step met the edge of the grid. Sideways the mark then stays;
  // up and down it goes on into the neighbour.
  if (next != cell || down == 0) return item + next - cell;
  // In the second of two grids of 256, first is 257 and last is 512. Up from the top row goes to
  // 256, the last cell of the first grid, whatever the column; down from the bottom row goes to
  // 513 if there is a choice, and otherwise stays.
  const int32_t first = item - cell + 1, last = first + own.columns * own.rows - 1;
  if (down > 0) return std::min(last + 1, CountItems() > last ? last + 1 : item);
  return first > 1 ? first - 1 : item;
}

// --- Drawing ---

void VCustomMenu::DrawItem(int32_t item, const Rect& menu, bool isMarked) {
  constexpr RGBColor kGrey{0x8000, 0x8000, 0x8000};
  const Rect place = RectOf(item, menu);
  const auto [grid, cell] = PlaceOf(item);
  if (cell == 0) {
    DrawLine(place, isMarked ? kElementPushed : kElementNormal,
             fChoices[size_t(item - CountCells() - 1)]);
    return;
  }
  const bool isCurrent = cell == fGrids[grid].current;
  {
    const StPortColors plain(kBlackRGB, kWhiteRGB);
    // The two pixels around the cell are erased with it, since the frames stand there. This is how
    // an old mark disappears when the item is drawn unmarked.
    const Rect around = Inset(place, -2);
    EraseRect(&around);
    DrawCell(grid, cell, place);
  }
  if (isCurrent) Frame(Inset(place, -2), 1, kGrey);
  // Last, as it covers the grey frame of a current cell. A pen of 2 on a rectangle widened by 2
  // fills just the ring and leaves the cell itself free.
  if (isMarked) Frame(Inset(place, -2), 2, kBlackRGB);
}

void VCustomMenu::ShowStrip(const Rect& menu, int32_t markedItem) {
  const int32_t height = GetStripHeight();
  if (height == 0) return;
  // TopOf includes the strip here, so this is its lower end. A strip of 24 is drawn 18 high, with
  // a margin left below it.
  const auto bottom = static_cast<int16_t>(menu.top + TopOf(fGrids.size()));
  DrawStrip({static_cast<int16_t>(bottom - height), static_cast<int16_t>(menu.left + kMargin),
             static_cast<int16_t>(bottom - kMargin), static_cast<int16_t>(menu.right - kMargin)},
            markedItem);
}

void VCustomMenu::Draw(const Rect& menu) {
  {
    const StPortColors plain(kBlackRGB, kWhiteRGB);
    EraseRect(&menu);
  }
  for (size_t i = 0; i < fGrids.size(); ++i) {
    if (fGrids[i].title.IsEmpty()) continue;
    // TopOf has counted the title's line already, so the title ends here and begins one line
    // higher.
    const auto bottom = static_cast<int16_t>(menu.top + TopOf(i));
    const Rect line{static_cast<int16_t>(bottom - kLineHeight), menu.left, bottom, menu.right};
    DrawLine(line, kElementDisabled, fGrids[i].title.View());
  }
  for (int32_t item = 1; item <= CountItems(); ++item) DrawItem(item, menu, false);
  ShowStrip(menu, 0);
}

// --- The menu's definition ---

void VCustomMenu::Define(int16_t message, MenuRef menu, Rect* rect, Point point, void* data) {
  // Runs for each menu with this definition. One that isn't registered, or not any more, is left
  // alone.
  if (const auto found = Menus().find(menu); found != Menus().end())
    found->second->Answer(message, *rect, point, data);
}

void VCustomMenu::Answer(int16_t message, Rect& rect, Point point, void* data) {
  switch (message) {
    case kMenuSize:
      SetMenuWidth(fMenu, static_cast<int16_t>(Width()));
      SetMenuHeight(fMenu, static_cast<int16_t>(Height()));
      break;
    case kMenuPopUp:
      // The menu opens with its top left corner at the given point.
      rect = {point.v, point.h, static_cast<int16_t>(point.v + Height()),
              static_cast<int16_t>(point.h + Width())};
      break;
    case kMenuDraw: Draw(rect); break;
    case kMenuFindItem: {
      // What data points to depends on the message, so each case casts it to its own type.
      auto& found = *static_cast<MenuTrackingData*>(data);
      found.itemSelected = static_cast<uint16_t>(ItemAt(point, rect));
      found.itemRect = RectOf(found.itemSelected, rect);
      break;
    }
    case kMenuStep: {
      auto& step = *static_cast<MenuStep*>(data);
      step.item = static_cast<uint16_t>(Step(step.item, step.right, step.down));
      step.itemRect = RectOf(step.item, rect);
      break;
    }
    case kMenuHiliteItem: {
      const auto& change = *static_cast<MenuHiliteData*>(data);
      // The old item is cleared before the new one is marked: erasing takes in the ring around a
      // cell and could otherwise cut into a neighbour's fresh frame. The strip follows, as it
      // shows the marked item.
      if (change.previousItem) DrawItem(change.previousItem, rect, false);
      if (change.newItem) DrawItem(change.newItem, rect, true);
      ShowStrip(rect, change.newItem);
      break;
    }
    default: break;
  }
}

// --- Colours ---

std::vector<uint32_t> LoadMenuColours() {
  constexpr size_t kHeader = 16, kRestOfEntry = 10;
  std::vector<uint32_t> colours;
  const OwnedHandle palette = LoadOwnResource("pltt"_4, kPalette);
  if (!palette) return colours;
  ByteReader reader(*palette.get(), size_t(GetHandleSize(palette.get())));
  const int32_t count = reader.S16();
  // The count is the first two bytes of a header of 16. Each entry then has three channels of 16
  // bits and 10 more bytes, which are skipped.
  reader.Skip(kHeader - sizeof(int16_t));
  for (int32_t i = 0; i < count; ++i) {
    // Only the upper byte of each channel is kept, with red lowest: 0xFFFF, 0x8000, 0 becomes
    // 0x0080FF. The three reads must stay in this order.
    const uint32_t red = reader.U16() >> 8, green = reader.U16() >> 8, blue = reader.U16() >> 8;
    reader.Skip(kRestOfEntry);
    // An entry that is cut short ends the list; the whole ones before it stay.
    if (!reader.Ok()) break;
    colours.push_back(red | green << 8 | blue << 16);
  }
  return colours;
}

int32_t CellOfColour(uint32_t colour) {
  const std::vector<uint32_t> colours = LoadMenuColours();
  // If the palette has a colour twice, the first cell counts. 0 means that it isn't there, which
  // is no cell's number.
  const auto found = std::ranges::find(colours, colour);
  return found == colours.end() ? 0 : static_cast<int32_t>(found - colours.begin()) + 1;
}

namespace {

constexpr MenuGrid kColourGrid{.columns = 16, .rows = 16};
// ValueOf takes items above kCells for choices, so that number has to agree with the grid drawn.
static_assert(kColourGrid.columns * kColourGrid.rows == VColorMenu::kCells);

bool HasValue(const VCommand& command) {
  return command.GetValue() && !command.GetValue()->IsNull();
}

void PaintColour(uint32_t colour, const Rect& place) {
  const StPortColors own(RGBFromLong(static_cast<int32_t>(colour)), kWhiteRGB);
  PaintRect(&place);
}

void DrawColour(int32_t cell, const Rect& place) {
  const std::vector<uint32_t> colours = LoadMenuColours();
  // Cells past the end of the palette are painted black.
  PaintColour(size_t(cell) <= colours.size() ? colours[size_t(cell - 1)] : 0, place);
}

constexpr MenuGrid kPatternCells{
    .columns = 6, .rows = 6, .cellWidth = 30, .cellHeight = 16, .gap = 4};

void DrawPattern(int32_t cell, const Rect& place) {
  Pattern pattern;
  // Cell 1 has no pattern by its number, so it shows the text below, as does a cell that the list
  // doesn't reach.
  if (GetMenuPattern(cell, pattern)) {
    FillRect(&place, &pattern);
    FrameRect(&place);
    return;
  }
  FrameRect(&place);
  CGrafPtr port;
  GetPort(&port);
  VPainter painter(port);
  constexpr double kSmall = 9;
  painter.SetFontByIndex(kSmallMenuFont);
  painter.SetTextSize(kSmall);
  painter.DrawTextBox(VText(PView(GetIndexedString(kNoColourText))), kAlignCenter, kAlignCenter,
                      place.left, place.top, place.right - place.left, place.bottom - place.top,
                      true);
}

}  // namespace

VColorMenu::VColorMenu(uint32_t current, std::vector<std::string> choices)
    : VCustomMenu(0, {kColourGrid}, std::move(choices)) {
  ShowCurrent(current);
}

VColorMenu::VColorMenu(const VCommand& command)
    : VColorMenu(HasValue(command) ? static_cast<uint32_t>(command.GetLong()) : kNamedColour,
                 NamesOfChoices(command)) {}

void VColorMenu::ShowCurrent(uint32_t colour) {
  // The colour is kept besides its cell, so that the strip can show one that the palette lacks.
  fCurrent = colour;
  SetCurrent(0, CellOfColour(colour));
}

uint32_t VColorMenu::ValueOf(int32_t item) const {
  const std::vector<uint32_t> colours = LoadMenuColours();
  // The first choice, item 257, gives kNamedColour | 1, the second kNamedColour | 2. Item 0 and
  // cells past the palette give 0.
  if (item > kCells) return kNamedColour | static_cast<uint32_t>(item - kCells);
  return item >= 1 && size_t(item) <= colours.size() ? colours[size_t(item - 1)] : 0;
}

void VColorMenu::DrawCell(size_t, int32_t cell, const Rect& place) { DrawColour(cell, place); }

int32_t VColorMenu::GetStripHeight() const { return 24; }

// A choice with a name has no colour to show.
void VColorMenu::DrawStrip(const Rect& place, int32_t markedItem) {
  constexpr uint32_t kLastColour = 0xFFFFFF;
  const auto middle = static_cast<int16_t>((place.left + place.right) / 2);
  const Rect current{place.top, place.left, place.bottom, middle},
      marked{place.top, middle, place.bottom, place.right};
  // The left half shows the current colour, the right half the marked one. Values above 0xFFFFFF
  // are cut to white, and the right half is white too while nothing is marked.
  PaintColour(std::min(fCurrent, kLastColour), current);
  PaintColour(markedItem ? std::min(ValueOf(markedItem), kLastColour) : kLastColour, marked);
  Frame(place, 1, kBlackRGB);
}

// --- Commands ---

bool ChooseValue(VCommand& command, int32_t value) {
  // Choosing the value that is there already changes nothing and answers false. A command without
  // a value is set even to 0.
  if (HasValue(command) && command.GetLong() == value) return false;
  command.SetLong(nullptr, value, Redraw::kNow);
  return true;
}

std::vector<std::string> NamesOfChoices(const VCommand& command) {
  std::vector<std::string> names;
  const VValueMultiple* choices = command.GetChoices();
  const int32_t count = choices && choices->IsArray() ? choices->GetCount() : 0;
  // The elements count from 1, so the name at index 0 belongs to element 1, the first choice. A
  // value that isn't an array gives no names.
  for (int32_t i = 1; i <= count; ++i) {
    VText name;
    choices->CopyTo(name, i);
    names.emplace_back(std::string_view(ByteView(name)));
  }
  return names;
}

// --- Patterns ---

bool GetMenuPattern(int32_t number, Pattern& pattern) {
  const OwnedHandle list = LoadOwnResource("PAT#"_4, kPatterns);
  if (number < 2 || !list) return false;
  ByteReader reader(*list.get(), size_t(GetHandleSize(list.get())));
  // Patterns have the numbers from 2 on, as cell 1 is the one without. Number 5 needs a count of
  // at least 4, and 3 patterns are skipped to reach it.
  if (number - 1 > reader.S16()) return false;
  reader.Skip(size_t(number - 2) * sizeof pattern);
  pattern = reader.Get<Pattern>();
  // False also if the resource ends before the pattern does; what was written to it then doesn't
  // count.
  return reader.Ok();
}

VPatternMenu::VPatternMenu(int32_t current) : VCustomMenu(0, {kPatternCells}) {
  SetCurrent(0, current);
}

void VPatternMenu::DrawCell(size_t, int32_t cell, const Rect& place) { DrawPattern(cell, place); }

// --- Menus of the bar ---

namespace {

class BarMenu final : public VCustomMenu {
 public:
  BarMenu(int16_t id, GridMenuKind kind) : VCustomMenu(id, GridsOf(kind)), fKind(kind) {}

 private:
  // Static, because it runs for the base's constructor, before fKind is set.
  static std::vector<MenuGrid> GridsOf(GridMenuKind kind) {
    constexpr MenuGrid kLines{.columns = 1, .rows = 6, .cellWidth = 96, .cellHeight = 14, .gap = 4};
    if (kind == GridMenuKind::kLineWidths) return {kLines};
    MenuGrid first = kColourGrid, second = kColourGrid;
    first.title = GetIndexedString(kTextAndLinesText);
    second.title = GetIndexedString(kBackgroundText);
    // Items 1 to 256 are the first grid and 257 to 512 the second, so the item alone tells which
    // of the two was meant.
    return {first, second};
  }

  void DrawCell(size_t, int32_t cell, const Rect& place) override {
    fKind == GridMenuKind::kLineWidths ? DrawWidth(cell, place) : DrawColour(cell, place);
  }

  // A hair line, widths of 1 to 4, and others.
  static void DrawWidth(int32_t cell, const Rect& place) {
    constexpr RGBColor kGrey{0x8000, 0x8000, 0x8000};
    if (cell == 6)
      return DrawLine(place, kElementNormal, GetIndexedString(kOtherColourText).View());
    // Cells 1 and 2 are both one pixel wide and differ by colour, grey for the hair line. Cells 3
    // to 5 are 2 to 4 wide.
    const int32_t width = std::max(cell - 1, 1);
    // Centred in the cell: a width of 4 in a height of 14 leaves 5 above and 5 below.
    const int32_t top = (place.top + place.bottom - width) / 2;
    const Rect line{static_cast<int16_t>(top), place.left, static_cast<int16_t>(top + width),
                    place.right};
    const StPortColors own(cell == 1 ? kGrey : kBlackRGB, kWhiteRGB);
    PaintRect(&line);
  }

  const GridMenuKind fKind;
};

}  // namespace

std::unique_ptr<VCustomMenu> NewCustomMenu(int16_t id, GridMenuKind kind) {
  return std::make_unique<BarMenu>(id, kind);
}

}  // namespace zv
