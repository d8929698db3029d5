// Methods number items by menu and place, 2003 for the third one of the second menu. Some of them
// keep numbers from when they stood elsewhere.
#pragma once

#include <cstdint>

namespace zv {

int32_t NumberOfPageCommand(int32_t command, bool isChartInSpace);
// Item 0 of a command: the whole menu. 0: the number stands for no menu. Whether there is such an
// item tells its state.
int32_t PageCommandOfNumber(int32_t number);

}  // namespace zv
