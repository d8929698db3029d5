// Objects on the clipboard: with their methods, and with the names of their fields, so that they
// can go to other forms and databases.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "design/common/object_parcel.h"
#include "design/formeditor/layout_editor.h"

namespace zv {

// With all that they name in their database. Nothing: none is selected.
std::optional<ObjectParcel> PackSelection(const LayoutEditor& editor);
void CopySelection(const LayoutEditor& editor);
bool CanPaste();
// In front of all others, and selected. A field that this database doesn't have shows nothing; code
// that can't run here is left out, and the user is told whose it was. `middle`: for pictures, which
// have no place of their own.
void PasteObjects(LayoutEditor& editor, Point middle);
// The same, with the corner of all of them there.
void DropObjects(LayoutEditor& editor, const ObjectParcel& parcel, Point place);
Rect BoundsOf(const std::vector<ObjectRef>& objects);  // around all of them
// 'PICT' data, with its corner there.
void InsertPicture(LayoutEditor& editor, std::string picture, Point place);
// The selected objects again, a little lower and to the right, with methods of their own.
void DuplicateSelection(LayoutEditor& editor);

}  // namespace zv
