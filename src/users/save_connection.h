// Keeping a connection in a file that opens the database without a question.
#pragma once

#include "net/link/link_state.h"

namespace zv {

// Asks whether the file shall hold the password, if that is allowed, and where it shall lie.
void PasswordSaveDialog(const UserIdentity& user, bool mayHoldPassword);

}  // namespace zv
