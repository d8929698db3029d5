// A text of 100000 lines becomes records with two indexes: by a method of the database, whose
// server stores them, and by a Python script with SQLite in its own process.
#include <Python.h>

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "bench/app/program.h"
#include "bench/support/servers.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/method_call.h"
#include "net/link/process_status.h"
#include "platform/files/catalog.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

constexpr int kLines = 100000;

// Writes the text at the first call and answers the same path from then on. The stream is closed
// when the lambda returns, so a caller finds the file complete.
const std::string& VisitorsPath() {
  static const std::string path = [] {
    std::ofstream text(Folder() + "/visitors.txt");
    for (int i = 0; i < kLines; ++i) {
      text << "Visitor " << i * 7919 % kLines << "\tFirm " << i * 31 % 997 << '\t' << i % 12 + 1
           << '/' << i % 28 + 1 << "/2004\t" << i % 1000 << ".25\n";
    }
    return Folder() + "/visitors.txt";
  }();
  return path;
}

// Goes through a file reference to turn a path with slashes into one with colons, as the method's
// language expects it.
std::string ColonPath(const std::string& path) {
  FSRef file;
  FSPathMakeRef(path, &file);
  VText colons;
  FSRefToHFSPath(file, colons);
  return std::string(std::string_view(ByteView(colons, kMacCharSet)));
}

void ImportLines(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    OwnedValue path;
    SetValueFromText(ColonPath(VisitorsPath()), path);
    // The method has no parameters here: it reads its path from this process variable, which must
    // be set before the first run.
    SetVariableByName(kProcessScope, "vPath", std::move(path));
    const int16_t method = FindProjectMethodByName("Import", MethodsFound::kAll);
    for (auto _ : state) RunProjectMethod(method, {});
    Require(PendingRuntimeError() == 0, "the method");
  });
}
BENCHMARK(ImportLines)->UseRealTime()->Unit(benchmark::kMillisecond);

// The day is turned round into year, month, day, so that 2/2/2004 is stored as 2004-02-02 and
// sorts correctly as text. Both indexes exist before the rows go in, so the insertion has to
// maintain them. Later calls add to the same table.
constexpr char kScript[] = R"(
import sqlite3
def Import(path, database):
  visitors = []
  for line in open(path, encoding='latin-1'):
    name, firm, day, amount = line.rstrip('\n').split('\t')
    month, day, year = day.split('/')
    visitors.append((name, firm, '%04d-%02d-%02d' % (int(year), int(month), int(day)), float(amount)))
  connection = sqlite3.connect(database)
  connection.execute('create table if not exists visitors(name, firm, day, amount)')
  connection.execute('create index if not exists names on visitors(name)')
  connection.execute('create index if not exists firms on visitors(firm)')
  connection.executemany('insert into visitors values(?, ?, ?, ?)', visitors)
  connection.commit()
  connection.close()
)";

void ImportLines_Python(benchmark::State& state) {
  Py_Initialize();
  // Defines Import in Python's main module, where the calls in the loop find it again.
  Require(PyRun_SimpleString(kScript) == 0, "the script");
  const std::string call = "Import('" + VisitorsPath() + "', '" + Folder() + "/visitors.sqlite')";
  for (auto _ : state) Require(PyRun_SimpleString(call.c_str()) == 0, "the import");
}
BENCHMARK(ImportLines_Python)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
