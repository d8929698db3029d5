/*
 * Times finding an item, building the visible rows and sorting in the toolbox's HList, each beside
 * Qt's item model or tree view. Fill gives both sides the same tree with the same names, through a
 * callback that appends one item and returns it as a possible parent. Each benchmark builds its
 * own tree before the timed loop starts.
 */
#include <benchmark/benchmark.h>

#include <QStandardItemModel>
#include <QTreeView>
#include <string>

#include "bench/support/hidden_qt.h"
#include "toolbox/views/lists/list_rows.h"

namespace {

// 100000 items in 1000 branches.
constexpr int kBranches = 1000, kLeaves = 99;

// Scatters the numbers so that the items don't arrive sorted: 1 gives 7919 and 13 gives 2944. As
// 100003 is prime, different numbers below it get different names. The largest used, 98999, still
// multiplies within an int.
std::string NameOf(int i) { return "Item " + std::to_string(i * 7919 % 100003); }

template <class Append>
void Fill(Append append) {
  for (int branch = 0; branch < kBranches; ++branch) {
    const auto parent = append(NameOf(branch), nullptr);
    for (int leaf = 0; leaf < kLeaves; ++leaf) append(NameOf(branch * kLeaves + leaf), parent);
  }
}

void FillList(zv::HList& list) {
  Fill([&](const std::string& name, zv::HListItem* parent) {
    zv::HListItem* item = zv::HListAppendNewItem(list, {name}, parent);
    item->isExpanded = true;
    return item;
  });
}

// The offscreen application and the model of one measurement.
struct QtTree {
  QtTree() {
    Fill([&](const std::string& name, QStandardItem* parent) {
      auto* item = new QStandardItem(QString::fromStdString(name));
      (parent ? parent : model.invisibleRootItem())->appendRow(item);
      return item;
    });
  }
  // Declared before the model, so the application exists first and goes last.
  zv::HiddenQt qt;
  QStandardItemModel model;
};

void FindLastItem(benchmark::State& state) {
  zv::HList list;
  FillList(list);
  zv::HListGetLastItem(list)->id = 1;
  for (auto _ : state) benchmark::DoNotOptimize(zv::HListFindItemByID(list, 1));
}
BENCHMARK(FindLastItem)->Unit(benchmark::kMillisecond);

void FindLastItem_Qt(benchmark::State& state) {
  QtTree tree;
  // Marks the last branch, not a leaf; 99900 items come before it in a recursive search. setData
  // without a role uses Qt::UserRole + 1, the role that match looks for.
  tree.model.item(kBranches - 1)->setData(1);
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        tree.model.match(tree.model.index(0, 0), Qt::UserRole + 1, 1, 1, Qt::MatchRecursive));
  }
}
BENCHMARK(FindLastItem_Qt)->Unit(benchmark::kMillisecond);

void BuildRows(benchmark::State& state) {
  zv::HList list;
  FillList(list);
  for (auto _ : state) zv::HListRebuildRows(list);
}
BENCHMARK(BuildRows)->Unit(benchmark::kMillisecond);

void BuildRows_Qt(benchmark::State& state) {
  QtTree tree;
  QTreeView view;
  view.setUniformRowHeights(true);
  view.setModel(&tree.model);
  for (auto _ : state) {
    // Collapsing first lets every round expand from the same state.
    view.collapseAll();
    view.expandAll();
  }
}
BENCHMARK(BuildRows_Qt)->Unit(benchmark::kMillisecond);

void Sort(benchmark::State& state) {
  zv::HList list;
  FillList(list);
  bool ascending = true;
  for (auto _ : state) zv::HListSort(list, ascending = !ascending);
}
BENCHMARK(Sort)->Unit(benchmark::kMillisecond);

void Sort_Qt(benchmark::State& state) {
  QtTree tree;
  bool ascending = true;
  for (auto _ : state) {
    // Turning the order round each time means that, after the first round, the model arrives
    // sorted the opposite way.
    ascending = !ascending;
    tree.model.sort(0, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
  }
}
BENCHMARK(Sort_Qt)->Unit(benchmark::kMillisecond);

}  // namespace
