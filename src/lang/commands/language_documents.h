// Documents that commands read and write.
#pragma once

#include <string>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// One fork as a whole. Both answer 0 or an error of the file system.
OSErr ReadDocument(const FSSpec& file, std::string& bytes, bool isResourceFork = false);
// See ReplaceFork. The document becomes the program's.
OSErr WriteDocument(PView path, OSType type, std::string_view bytes, bool isResourceFork = false);

}  // namespace zv
