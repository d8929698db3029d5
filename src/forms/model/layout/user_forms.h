// Forms that users have made of a designer's form: copies under names of their own, beside the
// structure. When the designer takes the form up again, they are out of date, and gone for users.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/pseudores/pseudo_res_custom.h"

namespace zv {

struct FormLayout;

struct UserFormEntry {
  int16_t id = 0;  // of its resource
  PStr<31> name;
};
using UserFormDirectory = std::vector<UserFormEntry>;

// In either order of bytes; empty: it is damaged, or of a later program.
UserFormDirectory ReadUserFormDirectory(std::string_view stored);
std::string WriteUserFormDirectory(const UserFormDirectory& directory);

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
