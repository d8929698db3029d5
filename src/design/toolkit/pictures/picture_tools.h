// The buttons and menus beside a picture that is drawn: tools, the width of the pen, zoom and grid.
// A dialog with such objects passes its hits on.
#pragma once

#include "design/toolkit/iconeditor/editor_view.h"
#include "design/toolkit/pictures/picture_dialogs.h"
#include "shell/dialogs.h"

namespace zv {

void PreparePictureTools(DialogContext& dialog);  // before the dialog shows
void ShowPictureTools(DialogContext& dialog, const PictureEditorView& editor);
// False: the object is none of them.
bool TakePictureTool(DialogContext& dialog, PView object, PictureEditorView& editor);

// New cells, or another size of theirs, as a step. The user is told when it would be too large.
void ArrangePicture(EditedPicture& picture, const CellPlan& plan, const PictureSize& size);
PictureSize SizeOfCells(const EditedPicture& picture);

}  // namespace zv
