// Notices that reach the user while another application is in front.
#pragma once

#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Stays until the user clicks it or it is removed. 0: it could not be made.
int32_t PostNotification(PView text, bool withSound);
// False: it is gone already.
bool RemoveNotification(int32_t notification);

// A listener of the web server could not be started. Nothing for error 0.
void PostListenerErrorNotification(int16_t error, bool isSecure);

}  // namespace zv
