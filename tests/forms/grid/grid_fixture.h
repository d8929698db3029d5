// A list box of five products in a window, whose methods note what they hear of.
#pragma once

#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/grid/install_grids.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {

class GridTest : public ControlTest {
 protected:
  static constexpr int kRowHeight = 20, kHeader = 17;

  // The record must exist before columns are added, because Settings goes through it. The methods
  // 2000 and 2001 append to seen, which therefore starts as an empty text.
  GridTest() {
    InstallGrids();
    FormTest::Set("seen", TextValue(""));
    WriteCode(2000, "seen:=seen+\"box \"");
    WriteCode(2001, "seen:=seen+\"price \"");
    AddListBox();
    AddColumn("names", 100, GridArrayKind::kText);
    AddColumn("prices", 60, GridArrayKind::kReal).objectMethod = 2001;
    Settings().columns.back().eventMask = ~uint64_t{0};
    AddColumn("stock", 40, GridArrayKind::kBoolean);
    FormTest::Set("names", TextArray({"Lamp", "Chair", "Desk", "Shelf", "Bed"}));
    FormTest::Set("prices", RealArray({30, 20, 50, 10, 40}));
    OwnedValue stock;
    InitBooleanArrayValue(stock);
    for (const bool isThere : {true, false, true, false, true})
      AppendBooleanArrayElement(stock, isThere);
    FormTest::Set("stock", std::move(stock));
  }

  void AddListBox() {
    record = &FormTest::Add<ListBoxRecord>(1, "list", At(10, 10, 140, 300));
    record->variable = "chosen";
    record->scope = kProcessScope;
    record->objectMethod = 2000;
    record->eventMask = ~uint64_t{0};
    Settings().rowHeight = kRowHeight;
  }
  // Drops the running context before the form is replaced under it. AddListBox then points record
  // into the new form, which has no columns yet.
  void StartNewForm() {
    context.reset();
    form = std::make_unique<FormPageTable>();
    AddListBox();
  }

  static VariableRef Named(PView name) {
    VariableRef variable;
    variable.name = name;
    variable.scope = kProcessScope;
    return variable;
  }
  // Name, variable and title are the same word; the header's name and variable get "h_" before it.
  // Finish with the reference before another column is added, since that may move it.
  GridColumn& AddColumn(PView name, int16_t width, GridArrayKind kind) {
    GridColumn& column = Settings().columns.emplace_back();
    column.name = name;
    column.variable = Named(name);
    column.kind = kind;
    column.width = width;
    column.header.title = name;
    column.header.name = std::string("h_") + std::string(name);
    column.header.variable = Named(std::string("h_") + std::string(name));
    return column;
  }
  ListBoxSettings& Settings() { return *record->settings; }
  VFormGrid& Grid() { return static_cast<VFormGrid&>(Object("list")); }
  VFormGridView& View() { return Grid().GridView(); }

  // In a cell; row 0: its header.
  void PressCell(int32_t column, int32_t row, int h = 30) {
    // A header has no row of its own here, so row 1 gives its horizontal place.
    const VRect cell = View().GetCellRect(column, std::max(row, 1));
    // Cells count from below the header: row 2 of an unscrolled list is pressed at 17 + 20 + 5 =
    // 42, a header at 5.
    const int v = row == 0 ? 5 : View().GetHeaderHeight() + cell.GetY() + 5;
    Press("list", {static_cast<int16_t>(v), static_cast<int16_t>(cell.GetX() + h)});
  }
  std::string Selected() {
    std::string rows;
    // Rows 2 and 5 give "25", which is clear only while there are fewer than ten rows.
    for (int32_t row = 1; row <= Grid().Rows().Count(); ++row)
      if (Grid().Rows().IsSelected(row)) rows += std::to_string(row);
    return rows;
  }
  static std::string Names() {
    std::string all;
    // One letter for each row from the top, "LCDSB" for the products as they are set up.
    for (int32_t row = 1; row <= GetArraySize(Variable("names")); ++row)
      all += ArrayElementText(Variable("names"), row).substr(0, 1);
    return all;
  }
  static Counted<VFormObjectRef> Part(PView name) { return VFormObjectRef::OfName(name); }

  ListBoxRecord* record;
};

}  // namespace zv
