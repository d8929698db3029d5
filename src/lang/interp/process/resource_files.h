// The files in which methods find resources. What belongs to the database (texts that its forms
// name, pictures, sounds) is looked for in the file that a method opened last, or else in the
// database's own; then in the program's. The database's own file is a copy from the server, which
// nobody writes.
#pragma once

#include "platform/files/file_types.h"
#include "toolbox/core/scopes.h"

namespace zv {

// Makes that file the current one, unless the program's own dialogs are at work.
void UseStructureResFile();

// While it lives.
class StStructureResFile {
 public:
  StStructureResFile() { UseStructureResFile(); }

 private:
  const StResFile fBefore{CurResFile()};
};

// Methods know the files by their numbers. One stays open until each method that opened it has
// closed it, and then, too, if the program had it open before. Those of a visitor are his own.
OSErr OpenLanguageResFile(const FSSpec& file, int16_t& number);
bool IsLanguageResFile(int32_t number);
void CloseLanguageResFile(int32_t number);

void InstallLanguageResFiles();  // they come and go with databases

}  // namespace zv
