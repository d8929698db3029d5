#pragma once

namespace zv {

void InstallSoundCommands();

}  // namespace zv
