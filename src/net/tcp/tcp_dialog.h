// The component's own connection dialog: favourites, and servers of the network that answer.
#pragma once

#include "net/tcp/tcp_settings.h"
#include "toolbox/core/pstring.h"
#include "zvnet.h"

namespace zv {

// A further button of the program's.
constexpr int32_t kOtherButtonChosen = 2;

struct ConnectionChoice {
  PStr<255> name, address;
};
// 0, kOtherButtonChosen or kZvNetDialogCancelled. Waits for the user in a loop of its own.
int32_t TcpConnectionDialog(const TcpSettings& settings, PView title, bool hasOtherButton,
                            ConnectionChoice& choice);

}  // namespace zv
