// The product's mark, which shows while the program starts.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

void OpenSplashWindow();
void CloseSplashWindow();
WindowRef GetSplashWindow();  // null: it is closed

}  // namespace zv
