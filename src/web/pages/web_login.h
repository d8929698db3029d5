// Who a visitor is, and the database's own methods for visitors.
#pragma once

#include <cstdint>
#include <string_view>

#include "users/access/security_token.h"
#include "web/server/web_context.h"

namespace zv {

// By the name and the password that came with the request, and by the database's method for that.
// From then on the process works for this user. Asked again for the same request, it answers the
// same.
bool WebAuthenticate();

// Runs the database's method for connections, once the visitor has been let in. 0.
int32_t WebOpenSession(std::string_view url);

// Until somebody has logged in, the process works for the user that the settings name.
void BecomeDefaultWebUser();

// Of the database's users; none: there is no such user, or the password is wrong. After a wrong one
// others from the same address are refused untested for a moment.
Counted<VSecurityToken> TryPassword(const WebCredentials& credentials);

// Logins that were refused since the server started.
int32_t CountRefusedLogins();
void ResetRefusedLogins();

}  // namespace zv
