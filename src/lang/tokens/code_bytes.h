// The lines of a method as one block of bytes: as the structure, the program's own resources and
// files keep them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/memory.h"
#include "platform/base/types.h"

namespace zv {

constexpr size_t kMostMethodLines = INT16_MAX;

struct StoredCode {
  Rect editorWindow{};             // all 0: not stored
  bool isFlowchart = false;        // the lines are linked to each other
  std::vector<OwnedHandle> lines;  // each a token stream
};

// False: there are too many lines, or one of them is too long.
bool PackMethodCode(const StoredCode& code, std::string& bytes);
// All lines or none. Any error but 0: the bytes are damaged, or memory is short.
OSErr UnpackMethodCode(std::string_view bytes, StoredCode& code);

}  // namespace zv
