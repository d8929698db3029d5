// The command that converts amounts between the euro and the currencies that it replaced.
#pragma once

namespace zv {

void InstallCurrencyCommands();

}  // namespace zv
