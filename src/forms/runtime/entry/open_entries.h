#pragma once

#include <vector>

#include "toolbox/core/processes.h"

namespace zv {

class saisierec;

// Of all processes, in the order in which they opened; also those in whose place another one shows.
const std::vector<saisierec*>& OpenEntries();
bool IsOpenEntry(const saisierec* entry);  // also for one that may be gone
bool ShowsForm(ProcessNumber process);

}  // namespace zv
