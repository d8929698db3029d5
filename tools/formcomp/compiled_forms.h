#pragma once

#include <string>
#include <vector>

#include "platform/files/res_file.h"

namespace zv {

struct CompiledForms {
  ResFile resources;
  std::vector<std::string> warnings;  // "file:line: what looks wrong"
};

}  // namespace zv
