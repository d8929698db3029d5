#pragma once

#include <string>

namespace zv {

// The checkout's folder, for reference pictures and sample files: "tests/platform/data/x.png" lies
// below it.
std::string TestSourceFolder();

// Where the build leaves loadable modules.
std::string TestModuleFolder();

// This program's own empty folder, also its HOME and TMPDIR; removed when the program ends.
const std::string& TestHomeFolder();

}  // namespace zv
