#pragma once

namespace zv {

// XML documents as trees.
void InstallDomCommands();

}  // namespace zv
