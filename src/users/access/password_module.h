// A module of the user's own that identifies the users of a database in place of the login, see
// zvpassword.h. It is code: so it is loaded only from the folder with the user's own settings,
// never from what a server sends.
#pragma once

#include <cstdint>

namespace zv {

// Of the open database; false: there is none, and its users log in.
bool IsPasswordModuleActive();

// When a database opens. 0 or an error, with which it doesn't open: the module's own, or
// kWrongPasswordModule, when the database asks for one that isn't there.
constexpr int16_t kWrongPasswordModule = -9936;
int16_t OpenPasswordModule();
void CloseExternalPasswordModule();

// The module and the server talk until the server knows who it is. 0 or an error.
constexpr int16_t kNotIdentified = -128;
int16_t IdentifyUser(int16_t& user);

}  // namespace zv
