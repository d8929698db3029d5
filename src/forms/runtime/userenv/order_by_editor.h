// The dialog in which the user says by what a table is sorted.
#pragma once

#include <cstdint>

namespace zv {

// Changes the sort criteria of the table. Cancelled, StopFlag is set: the criteria show again next
// time, but nothing is sorted by them.
void RunOrderByDialog(int16_t table);

// Sorts without criteria ask for them from then on.
void InstallOrderByEditor();

}  // namespace zv
