// Commands on files, folders and volumes.
#pragma once

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

void InstallFileCommands();

// Both forks, the type, the marks and the dates. What is at the target stays until the copy is
// complete, and only then goes.
OSErr CopyFileWithForks(const FSRef& source, const FSRef& folder, std::u16string_view name);

}  // namespace zv
