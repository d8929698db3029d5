#pragma once

namespace zv {

// Lets windows with tool bars ask which of them show.
void InstallToolBarsDialog();

}  // namespace zv
