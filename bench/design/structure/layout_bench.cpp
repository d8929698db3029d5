// Places for 200 related tables, beside Graphviz. "through": lines that pass behind other boxes.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

#include "design/structure/table_layout.h"

namespace zv {
namespace {

// Makes a repeatable set of related table boxes and times placing them, once by ArrangeTableNodes
// and once by Graphviz's neato, which gets its input and returns its result through temporary
// files. Both get equal boxes, since MakeNodes starts from a fixed seed. Afterwards the lines
// crossing a foreign box are counted: RelationLineCost judges ours, while for Graphviz the
// positions are read back and straight lines between the middles are tested with Meets.
constexpr size_t kTables = 200;
// Graphviz measures in inches, so sizes are divided by this on the way out and positions
// multiplied by it on the way back.
constexpr double kPointsInInch = 72;

// As databases have them: most tables relate to one or two that were there before, often the same.
std::vector<TableNode> MakeNodes() {
  std::minstd_rand random(1);
  // Both ends are included: number(0, 2) gives 0, 1 or 2.
  const auto number = [&](size_t from, size_t to) { return from + random() % (to - from + 1); };
  std::vector<TableNode> nodes(kTables);
  for (size_t i = 0; i < kTables; ++i) {
    TableNode& node = nodes[i];
    node.fieldCount = static_cast<int16_t>(number(4, 20));
    node.width = static_cast<int16_t>(number(90, 180));
    node.height = static_cast<int16_t>(35 + 14 * node.fieldCount);
    // The first table gets no relations: it has no earlier one to relate to, and number(0, i - 1)
    // would wrap round.
    for (size_t line = i == 0 ? 0 : number(0, 2); line > 0; --line) {
      // One relation in four goes to any earlier table, the others to the first quarter of them:
      // for table 40, to one of 0 to 10. So early tables collect many lines.
      const size_t target = number(0, 3) == 0 ? number(0, i - 1) : number(0, i / 4);
      if (target != i) node.relations.push_back({static_cast<int16_t>(line), target, 1});
    }
  }
  return nodes;
}

void Arrange(benchmark::State& state) {
  std::vector<TableNode> nodes;
  for (auto _ : state) {
    // Made anew in each pass, as the arranging changes the nodes; the making is therefore timed
    // too.
    nodes = MakeNodes();
    if (!ArrangeTableNodes(nodes, [](size_t) { return true; })) state.SkipWithError("stopped");
  }
  int through = 0;
  for (size_t i = 0; i < nodes.size(); ++i)
    for (const auto& relation : nodes[i].relations)
      through += RelationLineCost(nodes, i, relation).overlap > 0;
  state.counters["through"] = through;
}
BENCHMARK(Arrange)->Unit(benchmark::kMillisecond);

// --- Graphviz ---

std::string DescribeGraph(const std::vector<TableNode>& nodes) {
  std::ostringstream text;
  text << "graph {\nnode [shape=box fixedsize=true]\n";
  for (size_t i = 0; i < nodes.size(); ++i) {
    text << i << " [width=" << nodes[i].width / kPointsInInch
         << " height=" << nodes[i].height / kPointsInInch << "]\n";
    for (const auto& relation : nodes[i].relations) text << i << " -- " << relation.target << '\n';
  }
  text << "}\n";
  return text.str();
}

struct Point {
  double x = 0, y = 0;
};

// Whether the straight line between two middles meets the box, by cutting it at each side.
bool Meets(Point from, Point to, Point middle, double width, double height) {
  // The part of the line still inside, as fractions of its length. From (0, 0) to (100, 0) with a
  // box 20 wide and 10 high around (50, 0), the first cut leaves 0.4 to 0.6 and the second keeps
  // it, so they meet. Touching a corner leaves begin == end and doesn't count.
  double begin = 0, end = 1;
  const auto cut = [&](double start, double way, double low, double high) {
    // The line runs parallel to these two sides: it is between them all the way or not at all, and
    // dividing by way is impossible.
    if (way == 0) return start >= low && start <= high;
    const double first = (low - start) / way, second = (high - start) / way;
    // A line that runs backwards reaches the high side first, hence the min and max.
    begin = std::max(begin, std::min(first, second));
    end = std::min(end, std::max(first, second));
    return true;
  };
  return cut(from.x, to.x - from.x, middle.x - width / 2, middle.x + width / 2) &&
         cut(from.y, to.y - from.y, middle.y - height / 2, middle.y + height / 2) && begin < end;
}

int CountLinesThroughBoxes(const std::vector<TableNode>& nodes, const std::string& plain) {
  std::vector<Point> middles(nodes.size());
  std::ifstream file(plain);
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    std::string kind;
    size_t node;
    Point at;
    // A node's line gives its name, here the index that DescribeGraph wrote, then its middle.
    // Other kinds of line are passed over.
    if (words >> kind && kind == "node" && words >> node >> at.x >> at.y)
      middles[node] = {at.x * kPointsInInch, at.y * kPointsInInch};
  }
  int through = 0;
  for (size_t i = 0; i < nodes.size(); ++i)
    for (const auto& relation : nodes[i].relations)
      for (size_t other = 0; other < nodes.size(); ++other) {
        // The boxes at both ends are left out, since the line starts and ends inside them.
        if (other == i || other == relation.target ||
            !Meets(middles[i], middles[relation.target], middles[other], nodes[other].width,
                   nodes[other].height))
          continue;
        ++through;
        break;
      }
  return through;
}

void Arrange_Graphviz(benchmark::State& state) {
  const std::vector<TableNode> nodes = MakeNodes();
  const auto folder = std::filesystem::temp_directory_path();
  const std::string graph = folder / "zvbench.gv", plain = folder / "zvbench.plain";
  // The temporary stream closes at the end of this statement, so the file is complete before neato
  // reads it.
  std::ofstream(graph) << DescribeGraph(nodes);
  for (auto _ : state)
    if (std::system(("neato -Goverlap=prism -Tplain -o " + plain + " " + graph).c_str()) != 0)
      state.SkipWithError("Graphviz is missing");
  state.counters["through"] = CountLinesThroughBoxes(nodes, plain);
  std::filesystem::remove(graph);
  std::filesystem::remove(plain);
}
BENCHMARK(Arrange_Graphviz)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace zv
