// A picture that isn't the library's, in an editor of its own.
#pragma once

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

// 'PICT' data; null: an empty picture. Answers what the user has made of it; null: it stays as it
// was.
OwnedHandle EditPicture(Handle picture, PView title);

void InstallPictureServices();  // for plug-ins

}  // namespace zv
