// The buttons and menus beside a picture that is drawn: tools, the width of the pen, zoom and grid.
// A dialog with such objects passes its hits on.
#pragma once

#include "design/toolkit/iconeditor/editor_view.h"
#include "shell/dialogs.h"

namespace zv {

void PreparePictureTools(DialogContext& dialog);  // before the dialog shows
void ShowPictureTools(DialogContext& dialog, const PictureEditorView& editor);
// False: the object is none of them.
bool TakePictureTool(DialogContext& dialog, PView object, PictureEditorView& editor);

}  // namespace zv
