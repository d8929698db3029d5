// Commands for keys, encrypted BLOBs and requests for certificates.
#pragma once

namespace zv {

void InstallCryptoCommands();

}  // namespace zv
