// The ten layers of the form in front: which of them show, which can be worked on, and the one that
// gets new objects.
#pragma once

namespace zv {

class LayoutEditor;

void ToggleLayerPalette(LayoutEditor& editor);
bool IsLayerPaletteOpen();
// The palette shows the form that the user works on.
void FollowLayers(LayoutEditor& editor);

}  // namespace zv
