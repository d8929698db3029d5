#include "toolbox/core/extensions_folder.h"

#include <filesystem>

#include "platform/files/catalog.h"
#include "platform/files/process.h"

namespace zv {

std::string ExtensionsFolder() {
  ProcessSerialNumber self;
  ProcessInfo info;
  FSRef program;
  std::string path;
  const bool isFound = GetCurrentProcess(&self) == 0 && GetProcessInformation(self, &info) == 0 &&
                       FSpMakeFSRef(info.file, &program) == 0 && FSRefMakePath(program, &path) == 0;
  if (!isFound) return {};
  return std::filesystem::path(path).parent_path().parent_path() / "Zv Extensions";
}

}  // namespace zv
