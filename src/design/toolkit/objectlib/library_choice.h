// The library that a method offers to users who change a form of theirs.
#pragma once

namespace zv {

void InstallUserLibraries();

}  // namespace zv
