// Forms that users have made of a designer's form: copies under names of their own, beside the
// structure. When the designer takes the form up again, they are out of date, and gone for users.
#pragma once

#include <cstdint>
#include <vector>

#include "data/pseudores/pseudo_res_custom.h"
#include "net/protocol/user_form_records.h"

namespace zv {

struct FormLayout;

CPseudoCustResFile* FileOfUserForms();  // null: no database is open, or it can't be read

// By the id of the designer's form. 0: there is none, or it is out of date.
int16_t FindUserForm(int16_t form, PView name);
// The one that there is, brought up to date, else a new one. 0: it couldn't be stored.
int16_t FindOrCreateUserForm(int16_t form, PView name);
bool DeleteUserFormCopy(int16_t form, PView name);  // false: there is none
std::vector<PStr<31>> ListUserForms(int16_t form);

// Whether a copy that is about to be stored would still belong to it.
bool IsOfCurrentForm(const FormLayout& copy, int16_t form);

// Whether the designer lets users change it.
bool MayUsersChangeForm(int16_t form);

}  // namespace zv
