// Commands that put selections in order.
#pragma once

namespace zv {

void InstallSortCommands();

}  // namespace zv
