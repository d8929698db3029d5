// Commands that use BLOBs as buffers of bytes.
#pragma once

namespace zv {

void InstallBlobCommands();

}  // namespace zv
