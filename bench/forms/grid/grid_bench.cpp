// A table of 100,000 rows and ten columns, of which 50 rows show, beside Qt's over the same data.
#include <benchmark/benchmark.h>

#include <QAbstractTableModel>
#include <QApplication>
#include <QHeaderView>
#include <QImage>
#include <QPainter>
#include <QScrollBar>
#include <QTableView>
#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "bench/support/hidden_qt.h"
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/grid/install_grids.h"
#include "forms/look/look_manager.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/process/variable_table.h"
#include "lang/values/array_value.h"
#include "net/link/process_status.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/intl_manager.h"

namespace {

// Times drawing, scrolling and sorting a large table in a form's grid and in a QTableView, and for
// the grid also a refresh without changes. TextOf and NumberOf compute the cells, so both sides
// show the same data. Table stores them in process variables and has a form made whose columns
// refer to these by name; Model keeps them in vectors behind a row order. Each benchmark builds
// its own table before the timed loop, so filling and the first showing aren't measured.
constexpr int kRows = 100000, kColumns = 10, kShownRows = 50;
constexpr int16_t kRowHeight = 17, kColumnWidth = 80;

// Texts and numbers take turns.
bool HasTexts(int column) { return column % 2 == 0; }
// Scatters the numbers in a repeatable way: row 0 of column 0 gives 7919, row 12 gives 102947 %
// 100003 = 2944. The divisor is a prime above the number of rows, so no number comes twice in a
// column and sorting meets no ties. The LL is needed because products reach about 7.9 billion, too
// much for a 32-bit int.
int NumberOf(int row, int column) {
  return static_cast<int>((row + 1) * 7919LL * (column + 1) % 100003);
}
std::string TextOf(int row, int column) { return "Item " + std::to_string(NumberOf(row, column)); }

// --- Ours ---

class Table {
 public:
  // The order matters: the toolbox must run before arrays and windows are made, and MakeForm must
  // set the reader before LoadDialogForm asks for a form.
  explicit Table(int rows) {
    Prepare();
    for (int column = 0; column < kColumns; ++column) FillArray(column, rows);
    MakeForm();
    constexpr int16_t kEdge = 40;
    // The order is top, left, bottom, right. The bottom is 40 + 50 * 17 + 40 = 930 and the right
    // 40 + 10 * 80 + 20 = 860, which fits the 1200 by 1000 given to UiTestStart.
    const zv::Rect content{kEdge, kEdge, kEdge + kShownRows * kRowHeight + 40,
                           kEdge + kColumns * kColumnWidth + 20};
    zv::CreateNewWindow(zv::kDocumentWindow, 0, &content, &fWindow);
    zv::ShowWindow(fWindow);
    zv::SetPortWindowPort(fWindow);
    fForm = std::make_unique<zv::VFormContext>(zv::TableDefinition(), false);
    zv::OSErr error;
    fForm->LoadDialogForm(AnyForm(), 0, error);
    fForm->forcedActive = true;
    // The context takes ownership of the form window, which then gets a pointer back to the
    // context.
    fForm->SetWindow(std::make_unique<zv::VFormWindow>(fWindow));
    fForm->GetWindow()->SetContext(fForm.get());
    fForm->PrepareObjectsForRecord();
    // The form from MakeForm holds one object, the list box, so the object found here is its grid.
    fForm->ForEachObject([this](zv::VFormObject& object) {
      object.Attach(0);
      fGrid = dynamic_cast<zv::VFormGrid*>(&object);
      return fGrid != nullptr;
    });
    Draw();
  }

  zv::VFormGrid& Grid() const { return *fGrid; }
  void Draw() const {
    // Marks what shows as stale first, so that a call has something to draw although no value has
    // changed.
    fGrid->InvalidateVisible(true);
    zv::DrawFormFrameNow(*fForm);
  }

 private:
  static void Prepare() {
    static const bool isReady = [] {
      zv::OpenProgramResources();
      zv::InstallTaskUsers();
      zv::InstallLanguageServices();
      zv::AdoptProcess("bench", zv::kMethodProcess);
      zv::UiTestStart(1200, 1000);
      zv::CreateLookManager();
      zv::InstallLooks();
      zv::InstallLanguages();
      zv::ToolboxInit(nullptr, zv::kAmericanEnglish);
      zv::InstallGrids();
      return true;
    }();
    benchmark::DoNotOptimize(isReady);
  }

  // Joins data and form: FillArray stores under this name and MakeForm gives it to the column, so
  // both must use it. Since each Table writes to the same names, two of them can't hold different
  // data at once.
  static std::string NameOf(int column) { return "column" + std::to_string(column); }

  static void FillArray(int column, int rows) {
    zv::OwnedValue array;
    if (HasTexts(column)) {
      zv::InitTextArrayValue(array);
      zv::ResizeArrayValue(array, rows);
      // Array elements count from 1, rows here from 0.
      for (int row = 0; row < rows; ++row)
        zv::SetTextArrayElement(array, row + 1, TextOf(row, column));
    } else {
      zv::InitRealArrayValue(array);
      zv::ResizeArrayValue(array, rows);
      for (int row = 0; row < rows; ++row)
        zv::SetNumericArrayElement(array, row + 1, NumberOf(row, column));
    }
    // The array is moved, not copied; the local value isn't used after this.
    zv::SetVariableByName(zv::kProcessScope, NameOf(column), std::move(array));
  }

  static void MakeForm() {
    // Stands in for reading a stored form: it ignores the handle and builds a new form at each
    // call.
    zv::gFormReader = [](zv::Handle, bool) {
      auto record = std::make_unique<zv::ListBoxRecord>();
      record->bounds = {0, 0, kShownRows * kRowHeight + 17, kColumns * kColumnWidth + 16};
      record->variable = "chosen";
      record->scope = zv::kProcessScope;
      record->settings->horizontalScrollBar = false;
      record->settings->rowHeight = kRowHeight;
      for (int number = 0; number < kColumns; ++number) {
        zv::GridColumn& column = record->settings->columns.emplace_back();
        column.variable.name = NameOf(number);
        column.variable.scope = zv::kProcessScope;
        column.width = kColumnWidth;
        column.header.title = NameOf(number);
      }
      auto form = std::make_unique<zv::FormPageTable>();
      // The list box goes into the part with index 1, so there must be two parts; the first stays
      // empty.
      form->parts.resize(2);
      form->parts[1].push_back(std::move(record));
      return form;
    };
  }

  // It is only asked for; the reader above makes what is shown.
  static int16_t AnyForm() {
    using zv::operator""_4;
    int16_t id;
    zv::ResType type;
    zv::Str255 name;
    // Needs the program's resources open, which Prepare has seen to by the time the constructor
    // gets here.
    zv::GetResInfo(zv::GetIndResource("FOZv"_4, 1), &id, &type, name);
    return id;
  }

  zv::WindowRef fWindow = nullptr;
  std::unique_ptr<zv::VFormContext> fForm;
  // Borrowed from the form, and not to be used after fForm has gone.
  zv::VFormGrid* fGrid = nullptr;
};

// --- Qt's ---

class Model final : public QAbstractTableModel {
 public:
  Model() : fOrder(kRows) {
    std::iota(fOrder.begin(), fOrder.end(), 0);
    for (int column = 0; column < kColumns; ++column) {
      for (int row = 0; row < kRows; ++row) {
        if (HasTexts(column)) {
          fTexts[column].push_back(QString::fromStdString(TextOf(row, column)));
        } else {
          fNumbers[column].push_back(NumberOf(row, column));
        }
      }
    }
  }
  int rowCount(const QModelIndex& = {}) const override { return kRows; }
  int columnCount(const QModelIndex& = {}) const override { return kColumns; }
  QVariant data(const QModelIndex& cell, int role) const override {
    // For other roles, such as fonts and alignment, an empty value makes the view use its
    // defaults.
    if (role != Qt::DisplayRole) return {};
    // Goes from the row shown to the row stored. With fOrder 2, 0, 1 the top row shows stored row
    // 2.
    const int row = fOrder[cell.row()];
    return HasTexts(cell.column()) ? QVariant(fTexts[cell.column()][row])
                                   : QVariant(fNumbers[cell.column()][row]);
  }
  // Sorts only fOrder; the values stay where they are, so one order serves all columns. The two
  // signals around it tell the view that the rows have moved. For a descending sort the operands
  // change places, which keeps the comparison strict and leaves equal rows in their former order.
  void sort(int column, Qt::SortOrder order) override {
    Q_EMIT layoutAboutToBeChanged();
    const auto by = [&](const auto& values) {
      std::stable_sort(fOrder.begin(), fOrder.end(), [&](int a, int b) {
        return order == Qt::AscendingOrder ? values[a] < values[b] : values[b] < values[a];
      });
    };
    HasTexts(column) ? by(fTexts[column]) : by(fNumbers[column]);
    Q_EMIT layoutChanged();
  }

 private:
  std::vector<int> fOrder;
  std::vector<QString> fTexts[kColumns];
  std::vector<double> fNumbers[kColumns];
};

struct QtTable {
  QtTable() {
    view.setModel(&model);
    view.verticalHeader()->hide();
    view.verticalHeader()->setDefaultSectionSize(kRowHeight);
    view.horizontalHeader()->setDefaultSectionSize(kColumnWidth);
    view.resize(kColumns * kColumnWidth + 20, kShownRows * kRowHeight + 40);
    view.show();
    QApplication::processEvents();
  }
  // First member, so that the application exists before the view is made and outlives it.
  zv::HiddenQt qt;
  Model model;
  QTableView view;
};

// --- What is measured ---

void DrawPage(benchmark::State& state) {
  const Table table(kRows);
  for (auto _ : state) table.Draw();
}
BENCHMARK(DrawPage)->Unit(benchmark::kMillisecond);

void DrawPage_Qt(benchmark::State& state) {
  QtTable table;
  // Paints before it returns, so the drawing falls into the timed pass.
  for (auto _ : state) table.view.viewport()->repaint();
}
BENCHMARK(DrawPage_Qt)->Unit(benchmark::kMillisecond);

constexpr int kStep = 3;

void ScrollThreeRows(benchmark::State& state) {
  const Table table(kRows);
  // 3 * 17 = 51 dots, down in one pass and up in the next, so the table stays near its top.
  int way = kStep * kRowHeight;
  for (auto _ : state) {
    table.Grid().GridView().ScrollPanes(0, way);
    way = -way;
  }
}
BENCHMARK(ScrollThreeRows)->Unit(benchmark::kMillisecond);

void ScrollThreeRows_Qt(benchmark::State& state) {
  QtTable table;
  // Makes the scroll bar count in rows, so that a value of 3 means three rows and not three dots.
  table.view.setVerticalScrollMode(QAbstractItemView::ScrollPerItem);
  int row = kStep;
  for (auto _ : state) {
    table.view.verticalScrollBar()->setValue(row);
    // Lets the view carry out the repainting that the new value asked for.
    QApplication::processEvents();
    // Alternates between 3 and 0.
    row = kStep - row;
  }
}
BENCHMARK(ScrollThreeRows_Qt)->Unit(benchmark::kMillisecond);

// Column 0 holds texts, column 1 numbers. Another one mixes the rows before each turn.
constexpr int kMixingColumn = 3;

void Sort(benchmark::State& state) {
  const Table table(kRows);
  // The grid counts columns from 1, so argument 0 becomes column 1.
  const zv::GridSortKey key{static_cast<int32_t>(state.range(0)) + 1, true};
  const zv::GridSortKey mixing{kMixingColumn + 1, true};
  for (auto _ : state) {
    state.PauseTiming();
    // Untimed. Without it, each pass after the first would sort rows that already have the wanted
    // order.
    table.Grid().Sort({&mixing, 1});
    state.ResumeTiming();
    table.Grid().Sort({&key, 1});
  }
}
BENCHMARK(Sort)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void Sort_Qt(benchmark::State& state) {
  QtTable table;
  for (auto _ : state) {
    state.PauseTiming();
    table.model.sort(kMixingColumn, Qt::AscendingOrder);
    state.ResumeTiming();
    // Like the grid's sort, it starts from the order of the mixing column.
    table.model.sort(static_cast<int>(state.range(0)), Qt::AscendingOrder);
  }
}
BENCHMARK(Sort_Qt)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// In which nothing has changed: the number of rows doesn't matter.
void UpdatePass(benchmark::State& state) {
  const Table table(static_cast<int>(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(table.Grid().RefreshValue(false));
}
BENCHMARK(UpdatePass)->Arg(10)->Arg(kRows);

}  // namespace
