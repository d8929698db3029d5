// Commands that load, convert and save pictures.
#pragma once

namespace zv {

void InstallPictureCommands();

}  // namespace zv
