// Users may have forms of their own, made of the designers' ones.
#pragma once

#include "forms/model/runtime/form_loader.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Theirs under that name, else the designer's.
LoadedForm LoadUserForm(int16_t id, PView name);

// 0: there is none. The room that knows stored forms fills it in.
using UserFormFinder = Handle (*)(int16_t form, PView name);
inline constinit UserFormFinder gFindUserForm = [](int16_t, PView) -> Handle { return nullptr; };

}  // namespace zv
