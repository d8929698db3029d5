// Commands on transactions, and on the server's cache.
#pragma once

namespace zv {

void InstallTransactionCommands();

}  // namespace zv
