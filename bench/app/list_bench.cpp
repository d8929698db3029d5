// A list of 100000 records, 50 rows of 10 fields at a time: the whole program with its server,
// beside Qt's table view, which has SQLite in its own process.

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QHeaderView>
#include <QScrollBar>
#include <QSqlQuery>
#include <QSqlTableModel>
#include <QTableView>
#include <functional>

#include "app/application_init.h"
#include "app/install.h"
#include "bench/support/servers.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/list/list_records.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "net/components/component_table.h"
#include "net/link/database_open.h"
#include "platform/ui/ui_host.h"
#include "plugins/host_entry.h"
#include "shell/app_window.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

constexpr int kRecords = 100000, kRows = 50, kColumns = 10;
constexpr int kRowHeight = 20, kColumnWidth = 100, kHeaderHeight = 22, kScrollBar = 15;
constexpr int kWidth = kColumns * kColumnWidth + kScrollBar;
constexpr int kHeight = kHeaderHeight + kRows * kRowHeight + kScrollBar;

// Every second column holds numbers.
bool IsText(int column) { return column % 2 == 1; }
std::string ColumnName(int column) { return "Column" + std::to_string(column); }
std::string Cell(int record, int column) {
  return (IsText(column) ? "Text " : "") + std::to_string(record * (column + 1));
}

template <class Part>
std::string ForColumns(const char* separator, Part part) {
  std::string text = part(0);
  for (int column = 1; column < kColumns; ++column) text += separator + part(column);
  return text;
}

std::string WriteDatabase() {
  std::ofstream data(Folder() + "/rows.csv"), form(Folder() + "/rows.form");
  data << ForColumns(",", ColumnName) << '\n';
  for (int record = 0; record < kRecords; ++record)
    data << ForColumns(",", [=](int column) { return Cell(record, column); }) << '\n';

  form << "form \"List\"\nmarkers header 22 detail 42 break 42 footer 42\n";
  // Rows that cover the background can be moved instead of being drawn again.
  form << "rect - at 0,22 " << kColumns * kColumnWidth << "x20 back=FFFFFF pen=0 fill=2\n";
  form << ForColumns("", [](int column) {
    const std::string name = ColumnName(column), left = std::to_string(column * kColumnWidth + 4);
    return "text - \"" + name + "\" at " + left + ",3 92x16\n" +  //
           "field " + name + " at " + left + ",24 92x16 readonly border=none transparent\n";
  });

  const auto field = [](int column) {
    return "  field " + std::to_string(column + 1) + " \"" + ColumnName(column) +
           (IsText(column) ? "\" alpha 20\n" : "\" longint\n");
  };
  return "database \"Rows\"\ntable 1 \"Rows\"\n" + ForColumns("", field) +
         "form 1 \"List\" output from rows.form\n"
         "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from rows.csv\n";
}

// The work is done by its application process, which has the list.
class Program {
 public:
  static void Do(std::function<void(saisierec_list&)> work) {
    static Program program;
    for (gWork = std::move(work); gWork;) MainLoop();
  }

 private:
  Program() : fServer(WriteDatabase(), ZV_FORMCOMP) {
    setenv("ZV_SCREEN", "1280x1200,headless", 1);
    Require(HostStart(), "the screen");
    InstallProgram();
    ToolboxInit(PluginCallback, kAmericanEnglish);
    Require(LoadByteSwapTemplates() == 0 && LoadNetworkComponents(), "the start");
    InitApplication();
    InitScheduler();
    gPort = fServer.Port();
    StartProcess({.main = ServeList, .name = "Application", .kind = kApplicationProcess});
  }

  static void ServeList() {
    Require(OpenDatabase({"", "127.0.0.1," + std::to_string(gPort), kZvNetTcpKind}), "opening");
    SelectAllRecords(1);
    const auto list = std::make_unique<saisierec_list>(GetTable(1));
    list->highlightMode = HighlightMode::kSeveral;
    list->showScrollBars = true;
    list->SetWindow(std::make_unique<VFormWindow>(
        CreateAppWindow({.content = {60, 10, 60 + kHeight, 10 + kWidth}, .show = true})));
    RecordEntrySendMessage(*list, kFormOpened);
    for (;; gProcesses.Yield()) {
      if (!gWork) continue;
      const WholePortClip port(*list);
      gWork(*list);
      gWork = nullptr;
    }
  }

  static inline std::function<void(saisierec_list&)> gWork;
  static inline uint16_t gPort = 0;
  ZvServer fServer;
};

void DrawRows(benchmark::State& state) {
  Program::Do([&](saisierec_list& list) {
    for (auto _ : state) {
      RecordEntryInvalWindow(list);
      DrawFormFrameNow(list);
    }
  });
}
BENCHMARK(DrawRows)->UseRealTime()->Unit(benchmark::kMillisecond);

// So many rows further each time.
void ScrollRows(benchmark::State& state) {
  Program::Do([&](saisierec_list& list) {
    const auto step = static_cast<int32_t>(state.range(0)) * kRowHeight;
    for (auto _ : state) {
      list.ScrollToV((list.GetScrollV() + step) % list.GetMaxScrollV(), true,
                     VFormContext::ScrollDrawing::kNow);
    }
  });
}
BENCHMARK(ScrollRows)->Arg(1)->Arg(kRows)->UseRealTime()->Unit(benchmark::kMillisecond);

class QtTable {
 public:
  static QTableView& View() {
    static QtTable& table = *new QtTable;  // Qt doesn't end well after main
    return table.fView;
  }

 private:
  QtTable() {
    fModel.setTable("rows");
    fModel.select();
    fView.setModel(&fModel);
    fView.verticalHeader()->hide();
    fView.verticalHeader()->setMinimumSectionSize(kRowHeight);
    fView.verticalHeader()->setDefaultSectionSize(kRowHeight);
    fView.horizontalHeader()->setDefaultSectionSize(kColumnWidth);
    fView.resize(kWidth, kHeight);
    fView.show();
    QApplication::processEvents();
  }

  static int& Arguments() {
    static int count = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return count;
  }
  static QSqlDatabase FillDatabase() {
    QSqlDatabase database = QSqlDatabase::addDatabase("QSQLITE");
    database.setDatabaseName((Folder() + "/rows.sqlite").c_str());
    Require(database.open(), "SQLite");
    const auto run = [](const std::string& sql) { Require(QSqlQuery().exec(sql.c_str()), "SQL"); };
    run("begin");
    run("create table rows(" + ForColumns(",", ColumnName) + ")");
    for (int record = 0; record < kRecords; ++record) {
      const auto value = [=](int column) {
        return IsText(column) ? "'" + Cell(record, column) + "'" : Cell(record, column);
      };
      run("insert into rows values(" + ForColumns(",", value) + ")");
    }
    run("commit");
    return database;
  }

  QApplication fApplication{Arguments(), nullptr};
  QSqlTableModel fModel{nullptr, FillDatabase()};
  QTableView fView;
};

void DrawRows_Qt(benchmark::State& state) {
  QTableView& view = QtTable::View();
  for (auto _ : state) view.viewport()->repaint();
}
BENCHMARK(DrawRows_Qt)->UseRealTime()->Unit(benchmark::kMillisecond);

void ScrollRows_Qt(benchmark::State& state) {
  QScrollBar& bar = *QtTable::View().verticalScrollBar();
  for (auto _ : state) {
    bar.setValue((bar.value() + static_cast<int>(state.range(0))) % (kRecords - kRows));
    QApplication::processEvents();
  }
}
BENCHMARK(ScrollRows_Qt)->Arg(1)->Arg(kRows)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
