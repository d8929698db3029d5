// Which installed font stands in the place of one that isn't.
#pragma once

#include "platform/draw/fonts.h"

namespace zv {

// As the desktop chooses it; the family itself when it is installed.
FMFontFamily FindSimilarFont(ConstStr255Param name);

}  // namespace zv
