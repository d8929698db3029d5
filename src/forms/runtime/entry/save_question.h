// What becomes of a changed record that the user leaves without a button that says so.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

enum class SaveAnswer { kSave, kDontSave, kCancel };
SaveAnswer AskSaveRecord(WindowRef window);

}  // namespace zv
