// The objects of a form follow its right and bottom edges, each as its ResizeFlag says.
#pragma once

#include <cstdint>

namespace zv {

class VFormContext;

// The part that shows has changed by so much. Forms without sizing options stay as they are. One
// that can be scrolled shows all that it has before anything grows, and nothing shrinks below its
// minimum. Rows of lists keep their height.
void FormApplyWidthChange(VFormContext& form, int32_t oldWidth, int32_t change);
void FormApplyHeightChange(VFormContext& form, int32_t oldHeight, int32_t change);

// At which all objects of all pages still have their smallest size; without the form's scroll bars.
int32_t GetFormMinimumWidth(VFormContext& form);
int32_t GetFormMinimumHeight(VFormContext& form);

}  // namespace zv
