// Facts about the process and the program, as rows of the debugger: what queries do, how much stack
// is left, what goes to the server and to visitors of the web.
#pragma once

#include "design/debugger/watches/watch.h"

namespace zv {

// What a group of facts holds; empty: it is none.
WatchList FactsOf(int32_t category);
std::shared_ptr<AWatch> NewFactWatch(WatchKind kind);  // null: it is none

// Rates are counted only while somebody wants them. Off at first, for the whole program.
bool StatisticsAreOn();
void SwitchStatistics(bool on);

// Counts how often memory runs short.
void InstallFacts();

}  // namespace zv
