// Documents that are written as a whole.
#pragma once

#include <string_view>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct WrittenFork {
  int16_t volume = 0;
  int32_t folder = 0;
  PView path;  // see document_path.h
  OSType type = 0, creator = 0;
  bool isResourceFork = false;
  bool isPrivate = false;  // only its owner may read it
};
// Makes the document when it is missing. One that exists keeps its bytes until all the new ones are
// on the disk, and its other fork for good. After an error everything is as it was.
OSErr ReplaceFork(const WrittenFork& fork, std::string_view bytes);

}  // namespace zv
