// 10000 sorted rows with the sums of their groups as PDF, by a form with seven fields and by a
// quick report with four: beside the same rows from SQLite through groff. 10000 labels of three
// lines, beside ReportLab.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "bench/app/program.h"
#include "bench/support/servers.h"
#include "data/records/client_sort.h"
#include "data/records/selection.h"
#include "forms/print/form_printer.h"
#include "labels/label_document.h"
#include "labels/label_elements.h"
#include "labels/label_printing.h"
#include "platform/files/catalog.h"
#include "report/model/report_document.h"
#include "report/run/report_run.h"
#include "shell/printing/print_job.h"

namespace zv {
namespace {

// Answers the path.
std::string PrintToPdf(const std::string& name) {
  // These settings are global and stay in force for the printing that follows, so each benchmark
  // calls this before its loop with a file name of its own.
  GetPrintOptions().hidesProgress = true;
  PrintRecord& record = GetJobPrintRecord();
  record.destination = kPrintToPdfFile;
  const std::string path = Folder() + "/" + name;
  record.destinationPath.assign(path.begin(), path.end());
  return path;
}

void PrintSales(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    SelectAllRecords(kSales);
    // Region, then Firm. The form has breaks for groups, and a group is complete only if its
    // records stand together. Sorting is done once and isn't timed.
    AddSortCriterion(kSales, {.field = 1});
    AddSortCriterion(kSales, {.field = 2});
    Require(SortSelection(kSales), "sorting");
    const std::string path = PrintToPdf("sales.pdf");
    for (auto _ : state) PrintFormRecords(kSales, {.withoutDialogs = true, .keepSettings = true});
    // A rough check that something was printed: the file must have more than 10000 bytes, one for
    // each sale.
    Require(std::filesystem::file_size(path) > kSaleCount, "printing");
  });
}
BENCHMARK(PrintSales)->UseRealTime()->Unit(benchmark::kMillisecond);

void PrintReport(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    SelectAllRecords(kSales);
    CQR_Document report(kSales);
    // Each column is inserted at the present count, which puts it behind those that are already
    // there.
    for (const char* field : {"[Sales]Region", "[Sales]Firm", "[Sales]Item", "[Sales]Amount"})
      report.InsertColumn(report.CountColumns(), CQR_Data_Ref::FromText(kSales, field));
    // The report carries its own order, Region and then Firm, while the form relies on a selection
    // that is sorted beforehand.
    report.SetSortOrder({1, 2});
    for (const int row : {1, 2}) report.CellAt(3, row)->statistics = kQRSum;
    // Set before the first run, so that no question for settings can hold up the loop.
    report.asksForSettings = false;
    const std::string path = PrintToPdf("report.pdf");
    for (auto _ : state) Require(RunReport(report) == 0, "running the report");
    Require(std::filesystem::file_size(path) > kSaleCount, "printing the report");
  });
}
BENCHMARK(PrintReport)->UseRealTime()->Unit(benchmark::kMillisecond);

// As methods name documents.
PStr<255> WriteLabel() {
  Label label;
  for (const int16_t field : {1, 2, 4}) {
    // A Point has its vertical part first. Fields 1, 2 and 4, which are Region, Firm and Item,
    // thus start at heights 18, 26 and 42, all 10 from the left.
    const Point place{static_cast<int16_t>(10 + 8 * field), 10};
    AddFieldElement(label, {}, {.table = kSales, .field = field}, kAlphaField, place);
  }
  const std::string path = Folder() + "/sales.labels";
  // The temporary stream is closed at the end of this statement. The file has to exist by then,
  // because a reference is made from its path next.
  std::ofstream(path, std::ios::binary) << WriteLabelDocument(label);
  FSRef file;
  std::u16string name;
  Require(FSPathMakeRef(path, &file) == 0 && ColonPathOfRef(file, &name) == 0, "the path");
  return PView(std::string(name.begin(), name.end()));
}

void PrintLabels(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    SelectAllRecords(kSales);
    const PStr<255> document = WriteLabel();
    const std::string path = PrintToPdf("labels.pdf");
    for (auto _ : state) {
      // Set again before every printing, not just once ahead of the loop.
      GetPrintOptions().settingsAreChosen = true;
      // The prefix is needed: without it the name would mean the benchmark function around this
      // call, which hides the one of the labels.
      zv::PrintLabels(kSales, {.withoutDialogs = true, .keepSettings = true, .document = document});
    }
    Require(std::filesystem::file_size(path) > kSaleCount, "printing the labels");
  });
}
BENCHMARK(PrintLabels)->UseRealTime()->Unit(benchmark::kMillisecond);

// Two across and seven down, as new labels stand.
constexpr char kReportLabScript[] = R"(
import csv, sys
from reportlab.pdfgen import canvas
page = canvas.Canvas(sys.argv[2], pagesize=(595, 842))
for i, row in enumerate(csv.DictReader(open(sys.argv[1]))):
  place = i % 14
  if i and not place: page.showPage()
  if not place: page.setFont('Helvetica', 9)
  x, y = 28 + place % 2 * 270, 800 - place // 2 * 113
  for line, field in enumerate(('Region', 'Firm', 'Item')):
    page.drawString(x, y - 12 * line, row[field])
page.save()
)";

// The script puts 14 labels on a page, so 10000 need 715 pages. Label 17 has place 3: x is 28 +
// 270 = 298 and y is 800 - 113 = 687, with its other lines at 675 and 663.
void PrintLabels_ReportLab(benchmark::State& state) {
  const std::string folder = Folder() + "/";
  std::ofstream(folder + "sales.csv") << SalesText();
  std::ofstream(folder + "labels.py") << kReportLabScript;
  const std::string command = "/usr/bin/python3 " + folder + "labels.py " + folder + "sales.csv " +
                              folder + "reportlab.pdf";
  // Times the whole command, with the start of Python and the loading of its modules.
  for (auto _ : state) Require(std::system(command.c_str()) == 0, "ReportLab");
}
BENCHMARK(PrintLabels_ReportLab)->UseRealTime()->Unit(benchmark::kMillisecond);

// `columns`: of each line.
void PrintSales_Groff(benchmark::State& state, const std::string& columns) {
  const std::string folder = Folder() + "/", database = folder + "sales.sqlite";
  // The import creates the table and takes its column names from the first line. Into an existing
  // table it would add the rows once more, and that line with them.
  std::filesystem::remove(database);
  std::ofstream(folder + "sales.csv") << SalesText();
  const auto run = [](const std::string& command) {
    Require(std::system(command.c_str()) == 0, command.c_str());
  };
  run("sqlite3 " + database + " '.mode csv' '.import " + folder + "sales.csv sales'");
  // The rows are sorted by the query, so here sorting is part of the measured time. The separator
  // is a real tab between the shell's quotes.
  const std::string rows = "sqlite3 -separator '\t' " + database + " 'select " + columns +
                           " from sales order by Region, Firm'";
  // The request .nf turns filling off, so that groff keeps each row on a line of its own. The
  // status of the pipe is that of groff.
  for (auto _ : state) run("(echo .nf; " + rows + ") | groff -Tpdf > " + folder + "groff.pdf");
}
// All seven columns, to match the form; the next one takes the four of the quick report.
BENCHMARK_CAPTURE(PrintSales_Groff, Form, "*")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PrintSales_Groff, Report, "Region, Firm, Item, Amount")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
