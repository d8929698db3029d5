// The users of the database. Each call works by itself until the room of the users fills it.
#pragma once

#include <cstdint>

#include "net/link/link_state.h"
#include "net/link/process_status.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// The user of the running process. Default: the database has no passwords, everything is allowed.
struct UserHost {
  // Of a process; without a name: it has no user.
  UserIdentity (*Identity)(ProcessNumber) = [](ProcessNumber) { return UserIdentity(); };
  void (*DropUser)(ProcessNumber) = [](ProcessNumber) {};
  // When a database opens; also tells the server who the user is. `asks`: the server wants a
  // password. False: the user gave up.
  static bool LogInWithoutPassword(bool asks);
  bool (*LogIn)(bool asks) = LogInWithoutPassword;
  PStr<31> (*UserName)(int16_t user) = [](int16_t) { return PStr<31>(); };  // empty: no such user
  PStr<31> (*StartupMethod)() = [] { return PStr<31>(); };  // of the user; empty: none

  bool (*BelongsToGroup)(int16_t group) = [](int16_t) { return true; };  // 0: everybody does
  bool (*HasDesignAccess)() = [] { return true; };
  bool (*HasUserModeAccess)() = [] { return true; };
  bool (*IsAdministrator)() = [] { return true; };  // or the designer
};
inline constinit UserHost gUserHost;

}  // namespace zv
