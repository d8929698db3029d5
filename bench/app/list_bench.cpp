// A list of 100000 records, 50 rows of 10 fields at a time, and a record that it opens: the whole
// program with its server, beside Qt's table view, which has SQLite in its own process.

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QFormLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QScrollBar>
#include <QSqlQuery>
#include <QSqlRecord>
#include <QSqlTableModel>
#include <QTableView>

#include "bench/app/program.h"
#include "bench/support/hidden_qt.h"
#include "bench/support/servers.h"
#include "bench/support/slow_line.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

// Measures a complete drawing of the list, with its rows already there.
void DrawRows(benchmark::State& state) {
  DoInProgram([&](saisierec_list& list) {
    for (auto _ : state) {
      // Without this the window would have nothing to update from the second round on.
      list.window.Invalidate();
      DrawFormFrameNow(list);
    }
  });
}
BENCHMARK(DrawRows)->UseRealTime()->Unit(benchmark::kMillisecond);

// So many rows further each time.
void ScrollRows(benchmark::State& state) {
  DoInProgram([&](saisierec_list& list) {
    // Scrolling is in pixels: one row is 20, a page of 50 rows is 1000.
    const auto step = static_cast<int32_t>(state.range(0)) * kRowHeight;
    for (auto _ : state) {
      // The remainder brings the list back to the top once it has passed the end, so the loop can
      // run for any number of iterations.
      list.ScrollToV((list.GetScrollV() + step) % list.GetMaxScrollV(), true,
                     VFormContext::ScrollDrawing::kNow);
    }
  });
}
BENCHMARK(ScrollRows)->Arg(1)->Arg(kRows)->UseRealTime()->Unit(benchmark::kMillisecond);

// The server stands in another town: a page costs the way there and back, and little else.
constexpr int kDelay = 20;

void ScrollPage_Slow(benchmark::State& state) {
  DoInProgram([&](saisierec_list& list) {
    // The delay is shared by all slow lines. It is set inside the work, after the program has
    // started and opened its database, so the start isn't slowed down.
    SlowLine::milliseconds = kDelay;
    for (auto _ : state) {
      list.ScrollToV((list.GetScrollV() + kRows * kRowHeight) % list.GetMaxScrollV(), true,
                     VFormContext::ScrollDrawing::kNow);
    }
    // Benchmarks that run later in the same program use the same line and must find it fast again.
    SlowLine::milliseconds = 0;
  });
}
BENCHMARK(ScrollPage_Slow)->UseRealTime()->Unit(benchmark::kMillisecond);

// The server thinks for long, and a key waits until its answer is there. What counts is the time of
// the processor.
void ScrollPage_Silent(benchmark::State& state) {
  constexpr int kSilence = 500;
  DoInProgram([&](saisierec_list& list) {
    SlowLine::milliseconds = kSilence;
    for (auto _ : state) {
      // Posted before each scroll, so that input is pending for the whole time that the answer
      // takes.
      HostPostInput({.kind = HostInputKind::kKeyUp});
      list.ScrollToV((list.GetScrollV() + kRows * kRowHeight) % list.GetMaxScrollV(), true,
                     VFormContext::ScrollDrawing::kNow);
    }
    SlowLine::milliseconds = 0;
    // The keys were only there to wait; they must not reach the benchmarks that follow.
    FlushProcessEvents();
  });
}
// The number of iterations is fixed, as the elapsed time is mostly silence and says little about
// how many are needed.
BENCHMARK(ScrollPage_Silent)->UseRealTime()->Iterations(4)->Unit(benchmark::kMillisecond);

// Until nothing is left to be drawn, and all of it is on the screen.
void ServeUntilShown(saisierec_list& list) {
  // The body runs at least once, so an event that is already waiting gets handled even if no
  // update is pending yet. INT64_MAX means that no presentation is due.
  do {
    EventRecord event;
    if (ProcGetNextEvent(kEveryEvent, event, 0)) RecordEntryHandleEvent(list, event);
    HostPresent();
  } while (WindowHasPendingUpdate(list.GetEntryWindow()) ||
           HostMicrosecondsToPresent() != INT64_MAX);
}

void OpenRecord(benchmark::State& state) {
  constexpr int64_t kFrame = 8000;  // microseconds; nobody opens the next one before he sees this
  DoInProgram([&](saisierec_list& list) {
    // Clears away what earlier work has left to draw, which would otherwise be charged to the
    // first record.
    ServeUntilShown(list);
    for (auto _ : state) {
      Require(list.OpenRecord(0, true, 1), "the record");
      // Belongs to the measured time: the record counts as open when it can be seen, not when the
      // call returns.
      ServeUntilShown(list);
      state.PauseTiming();
      // Closing the entry, drawing the list again and waiting for a frame are kept out of the
      // timing. Each round thus starts from the same settled list.
      list.child->CancelEntry();
      RecordEntryCloseChildEntry(list);
      ServeUntilShown(list);
      HostWaitForChange(kFrame);
      state.ResumeTiming();
    }
  });
}
BENCHMARK(OpenRecord)->UseRealTime()->Unit(benchmark::kMillisecond);

// Only fetched, with one query.
void FetchPage_Postgres_Slow(benchmark::State& state) {
  // The library may call this function several times while it looks for a number of iterations.
  // The server and its line are kept across these calls.
  static Postgres postgres;
  static const SlowLine line(PostgresServer::kPort);
  // Connects to the port of the line instead of the server's own, so that every query passes
  // through the delay.
  PGconn* link = PQconnectdb(
      ("host=127.0.0.1 dbname=postgres user=bench port=" + std::to_string(line.Port())).c_str());
  const auto run = [link](const std::string& sql) {
    PGresult* result = PQexec(link, sql.c_str());
    // A statement without a result answers PGRES_COMMAND_OK; a select has to bring at least one
    // row.
    Require(PQresultStatus(result) == PGRES_COMMAND_OK || PQntuples(result) > 0, sql.c_str());
    PQclear(result);
  };
  // An earlier call may have left its table on the same server.
  run("drop table if exists rows");
  run("create table rows(id int primary key, " +
      ForColumns(",",
                 [](int column) {
                   return ColumnName(column) + (IsText(column) ? " varchar(20)" : " int");
                 }) +
      ")");
  run("insert into rows select n, " +
      ForColumns(",",
                 [](int column) {
                   // Gives the values of Cell: record 5 has 5 * 2 = 10 in column 1, and as
                   // multiplication binds more tightly than ||, the text becomes 'Text 10'.
                   const std::string number = "n * " + std::to_string(column + 1);
                   return IsText(column) ? "'Text ' || " + number : number;
                 }) +
      " from generate_series(0, " + std::to_string(kRecords - 1) + ") n");
  // Set only now, so that connecting and filling the table run at full speed.
  SlowLine::milliseconds = kDelay;
  int first = 0;
  for (auto _ : state) {
    // Starts at a key instead of skipping rows by an offset, so a page far down costs no more than
    // the first.
    run("select * from rows where id >= " + std::to_string(first) + " order by id limit " +
        std::to_string(kRows));
    // Goes up in steps of 50 and returns to 0 on reaching 99950. The last page asked for starts at
    // 99900, so all pages are full.
    first = (first + kRows) % (kRecords - kRows);
  }
  SlowLine::milliseconds = 0;
  PQfinish(link);
}
BENCHMARK(FetchPage_Postgres_Slow)->UseRealTime()->Unit(benchmark::kMillisecond);

// One table view, shared by the Qt benchmarks and built when the first of them asks for it. The
// order of its members matters: the application has to exist before the model and the view, and
// the database is filled before the model is made.
class QtTable {
 public:
  static QTableView& View() { return Get().fView; }
  static QSqlRecord Record(int row) { return Get().fModel.record(row); }

 private:
  static QtTable& Get() {
    static QtTable& table = *new QtTable;  // Qt doesn't end well after main
    return table;
  }

  QtTable() {
    fModel.setTable("rows");
    fModel.select();
    // The view gets the row height, column width and outer size of the program's list, so both
    // draw a comparable number of cells.
    fView.setModel(&fModel);
    fView.verticalHeader()->hide();
    fView.verticalHeader()->setMinimumSectionSize(kRowHeight);
    fView.verticalHeader()->setDefaultSectionSize(kRowHeight);
    fView.horizontalHeader()->setDefaultSectionSize(kColumnWidth);
    fView.resize(kWidth, kHeight);
    fView.show();
    // Lets the view be laid out and painted once before anything is measured.
    QApplication::processEvents();
  }

  static QSqlDatabase FillDatabase() {
    QSqlDatabase database = QSqlDatabase::addDatabase("QSQLITE");
    database.setDatabaseName((Folder() + "/rows.sqlite").c_str());
    Require(database.open(), "SQLite");
    // A query without arguments uses the default connection, which is the one that addDatabase has
    // just made.
    const auto run = [](const std::string& sql) { Require(QSqlQuery().exec(sql.c_str()), "SQL"); };
    // One transaction around all 100000 insertions; otherwise SQLite would commit each of them to
    // the file by itself.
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

  HiddenQt fQt;
  QSqlTableModel fModel{nullptr, FillDatabase()};
  QTableView fView;
};

void DrawRows_Qt(benchmark::State& state) {
  QTableView& view = QtTable::View();
  // repaint draws before it returns, whereas update would only ask for a later drawing. The cells
  // are on the viewport, not on the view itself.
  for (auto _ : state) view.viewport()->repaint();
}
BENCHMARK(DrawRows_Qt)->UseRealTime()->Unit(benchmark::kMillisecond);

void ScrollRows_Qt(benchmark::State& state) {
  QScrollBar& bar = *QtTable::View().verticalScrollBar();
  for (auto _ : state) {
    // The bar counts rows, so the argument needs no conversion into pixels.
    bar.setValue((bar.value() + static_cast<int>(state.range(0))) % (kRecords - kRows));
    QApplication::processEvents();
  }
}
BENCHMARK(ScrollRows_Qt)->Arg(1)->Arg(kRows)->UseRealTime()->Unit(benchmark::kMillisecond);

void OpenRecord_Qt(benchmark::State& state) {
  QTableView& view = QtTable::View();
  for (auto _ : state) {
    // A child of the view that is resized to cover it, much as the program shows a record in place
    // of its list.
    QWidget form(&view);
    form.setAutoFillBackground(true);
    QFormLayout fields(&form);
    // Fetched from the model in each round, so that this is part of opening the record.
    const QSqlRecord record = QtTable::Record(0);
    for (int column = 0; column < kColumns; ++column)
      fields.addRow(record.fieldName(column), new QLineEdit(record.value(column).toString()));
    form.resize(view.size());
    form.show();
    QApplication::processEvents();
    // Hiding the form uncovers the view, which has to be painted again; that isn't counted.
    state.PauseTiming();
    form.hide();
    QApplication::processEvents();
    state.ResumeTiming();
  }
}
BENCHMARK(OpenRecord_Qt)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
