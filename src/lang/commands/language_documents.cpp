#include "lang/commands/language_documents.h"

#include "platform/files/forks.h"
#include "shell/base/locations.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/fork_replacer.h"

namespace zv {

OSErr ReadDocument(const FSSpec& file, std::string& bytes, bool isResourceFork) {
  int16_t fork = 0;
  OSErr error =
      isResourceFork ? FSpOpenRF(file, kPermRead, &fork) : FSpOpenDF(file, kPermRead, &fork);
  if (error) return error;
  error = ReadWholeFork(fork, &bytes);
  FSCloseFork(fork);
  return error;
}

OSErr WriteDocument(PView path, OSType type, std::string_view bytes, bool isResourceFork) {
  WrittenFork fork{.path = path,
                   .type = type,
                   .creator = gSettings.applicationCreator,
                   .isResourceFork = isResourceFork};
  FindLastPathColon(path, fork.volume, fork.folder);
  return ReplaceFork(fork, bytes);
}

}  // namespace zv
