// 10000 sorted rows of seven fields, with the sums of their groups, as PDF: beside the same rows
// from SQLite through groff.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "bench/app/program.h"
#include "bench/support/servers.h"
#include "data/records/client_sort.h"
#include "data/records/selection.h"
#include "forms/print/form_printer.h"
#include "shell/printing/print_job.h"

namespace zv {
namespace {

void PrintSales(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    SelectAllRecords(kSales);
    AddSortCriterion(kSales, {.field = 1});
    AddSortCriterion(kSales, {.field = 2});
    Require(SortSelection(kSales), "sorting");
    GetPrintOptions().hidesProgress = true;
    PrintRecord& record = GetJobPrintRecord();
    record.destination = kPrintToPdfFile;
    const std::string path = Folder() + "/sales.pdf";
    record.destinationPath.assign(path.begin(), path.end());
    for (auto _ : state) PrintFormRecords(kSales, {.withoutDialogs = true, .keepSettings = true});
    Require(std::filesystem::file_size(path) > kSaleCount, "printing");
  });
}
BENCHMARK(PrintSales)->UseRealTime()->Unit(benchmark::kMillisecond);

void PrintSales_Groff(benchmark::State& state) {
  const std::string folder = Folder() + "/", database = folder + "sales.sqlite";
  std::ofstream(folder + "sales.csv") << SalesText();
  const auto run = [](const std::string& command) {
    Require(std::system(command.c_str()) == 0, command.c_str());
  };
  run("sqlite3 " + database + " '.mode csv' '.import " + folder + "sales.csv sales'");
  const std::string rows =
      "sqlite3 -separator '\t' " + database + " 'select * from sales order by Region, Firm'";
  for (auto _ : state) run("(echo .nf; " + rows + ") | groff -Tpdf > " + folder + "groff.pdf");
}
BENCHMARK(PrintSales_Groff)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
