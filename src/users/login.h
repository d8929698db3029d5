// Who works with the database: asked when it opens, and whenever a method wants another user.
#pragma once

#include "toolbox/core/dialog_host.h"
#include "users/access/security_token.h"

namespace zv {

enum LoginResult : int16_t { kLoggedIn = 0, kLoginCancelled = -128, kLoginRefused = -9978 };
// The saved login of the connection, the default user of the database unless Shift is held, or the
// one that the user names.
enum class DefaultUser : bool { kIgnored, kAllowed };
LoginResult Login(DefaultUser defaultUser);
int16_t ProposedUser();  // the default user of the database; kNoUser: there is none

void InstallLogin();

}  // namespace zv
