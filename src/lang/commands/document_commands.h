// Commands that open, make and delete documents, and keep variables in them.
#pragma once

namespace zv {

void InstallDocumentCommands();

}  // namespace zv
