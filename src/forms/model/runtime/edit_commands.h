// What the Edit menu and commands do in the editor of an object. Null: it has none now.
#pragma once

#include "forms/model/runtime/form_object.h"

namespace zv {

EditStatus EditStatusOf(const VFrameTextEdit* editor);
void SelectInEditor(VFrameTextEdit* editor, int32_t start, int32_t end);
bool TextOfEditor(const VFrameTextEdit* editor, VString& text);  // false: there is none
void SetTextOfEditor(VFrameTextEdit* editor, const VString& text);

}  // namespace zv
