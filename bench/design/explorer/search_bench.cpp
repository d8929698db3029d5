// Searching in a large structure: 255 tables of 100 fields, and 2,000 methods of 50 lines.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>
#include <random>

#include "bench/support/database_client.h"
#include "design/common/name_search.h"
#include "design/explorer/explorer_search.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/catalog.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// Builds one large made-up structure and times two searches in it: names against a typed text that
// grows letter by letter, and a text in the code of the methods, with grep over the same texts on
// disk. DescribeDatabase writes the method files and returns the description that names them;
// Structure opens a client on it and keeps the design lists. The benchmarks share that one
// Structure through Open, which they call before their timed loops.
constexpr int kTables = 255, kFields = 100, kMethods = 2000, kLines = 50;
constexpr const char* kWords[] = {"amount", "Customer", "delivery", "invoice", "Number",
                                  "order",  "price",    "stock",    "Total",   "weight"};

// The same texts lie in a folder, for the others.
std::string MethodFolder() { return Folder() + "/methods"; }

std::string DescribeDatabase() {
  // The fixed seed gives the same names and lines in each run, so results can be compared and
  // kRare stays as rare as it was.
  std::minstd_rand random(1);
  const auto word = [&] { return std::string(kWords[random() % std::size(kWords)]); };
  std::string text = "database \"Large\"\n";
  for (int table = 1; table <= kTables; ++table) {
    text += "table " + std::to_string(table) + " \"" + word() + std::to_string(table) + "\"\n";
    for (int field = 1; field <= kFields; ++field)
      text += "  field " + std::to_string(field) + " \"" + word() + std::to_string(field) +
              "\" longint\n";
  }
  std::filesystem::create_directory(MethodFolder());
  for (int method = 1; method <= kMethods; ++method) {
    const std::string name = "Method" + std::to_string(method);
    // The stream closes at the end of each turn, so the files are complete before the description
    // that refers to them is returned.
    std::ofstream lines(MethodFolder() + "/" + name);
    for (int line = 0; line < kLines; ++line)
      lines << word() << ":=" << word() << "+" << random() % 1000 << '\n';
    text += "method \"" + name + "\" from methods/" + name + "\n";
  }
  return text + "user 1 \"Designer\"\nuser 2 \"Administrator\"\n";
}

struct Structure {
  Structure() : client(DescribeDatabase().c_str(), ZV_FORMCOMP) {
    BuildCommandLists();
    for (const DesignListKind kind :
         {DesignListKind::kTables, DesignListKind::kForms, DesignListKind::kMethods})
      pages.push_back(GetDesignList(kind));
    FindInCode("begin");  // as the first key does
  }
  // Declared before the pages: it is opened before the lists are asked for, and closed after they
  // are released.
  DatabaseClient client;
  std::vector<Counted<DesignList>> pages;
};
Structure& Open() {
  static Structure structure;
  return structure;
}

// All that the user waits for but the drawing of some 20 rows.
void KeyInTheSearchField(benchmark::State& state) {
  Structure& structure = Open();
  // Takes the first letters: 1 gives "d", 8 the whole "delivery".
  const std::string typed = std::string("delivery").substr(0, size_t(state.range(0)));
  ExplorerSearch search;
  for (auto _ : state) {
    search.Find(typed, structure.pages);
    HListRebuildRows(search.Rows());
  }
  state.counters["rows"] = HListGetRowCount(search.Rows());
}
BENCHMARK(KeyInTheSearchField)->DenseRange(1, 8)->Unit(benchmark::kMillisecond);

// Has the form of a generated line. One line in 10 * 10 * 1000 = 100,000 is expected to match, and
// there are 2,000 * 50 = 100,000 lines, so about one hit.
constexpr char kRare[] = "weight:=weight+999";

void TextInAllMethods(benchmark::State& state) {
  Open();
  for (auto _ : state) state.counters["lines"] = double(FindInCode(kRare).size());
}
BENCHMARK(TextInAllMethods)->Unit(benchmark::kMillisecond);

// With the start of the program.
void TextInAllMethods_grep(benchmark::State& state) {
  Open();
  const std::string command =
      "grep -rF '" + std::string(kRare) + "' " + MethodFolder() + " >/dev/null";
  // grep also returns non-zero when it finds no match, so this benchmark needs kRare to occur at
  // least once.
  for (auto _ : state)
    if (std::system(command.c_str()) != 0) state.SkipWithError("nothing found");
}
// The work is done in a child process, whose time the processor time of this one leaves out.
BENCHMARK(TextInAllMethods_grep)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace zv
