// Commands that let users change forms for themselves.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Errors.
constexpr int16_t kFormNotForUsers = -9750, kNoAccessToForm = -9751, kUserFormNotStored = -9752,
                  kNoFormOfThatName = -9753, kNoEditorNow = -9754, kUserFormWithoutName = -9755,
                  kNoFileOfUserForms = -9756, kNoSuchUserForm = -9757, kUserFormExists = -9758,
                  kNoObjectLibrary = -9759;

// Shows the copy (user_forms.h) of a designer's form to the user until he is done with it; 0 or an
// error. `library`: with objects that he may insert; null: none. The form editor fills it in.
using UserFormEditor = int16_t (*)(TableDefinition table, int16_t form, int16_t copy, PView title,
                                   const FSSpec* library);
inline constinit UserFormEditor gEditUserForm =
    [](TableDefinition, int16_t, int16_t, PView, const FSSpec*) -> int16_t { return kNoEditorNow; };

void InstallUserFormCommands();

}  // namespace zv
