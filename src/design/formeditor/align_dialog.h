// The dialog in which selected objects are lined up or spread in both directions at once.
#pragma once

#include "design/formeditor/editor_area.h"

namespace zv {

void AskAndAlign(EditorArea& area);

}  // namespace zv
