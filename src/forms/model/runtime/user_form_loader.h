// Users may have forms of their own, made of the designers' ones.
#pragma once

#include "forms/model/runtime/form_loader.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Theirs under that name, else the designer's.
LoadedForm LoadUserForm(int16_t id, PView name);

// Null: there is none. The room that knows stored forms fills it in.
using UserFormReader = std::unique_ptr<FormPageTable> (*)(int16_t form, PView name);
inline constinit UserFormReader gReadUserForm =
    [](int16_t, PView) -> std::unique_ptr<FormPageTable> { return nullptr; };

}  // namespace zv
