#pragma once

// Turns resource sources and compiled resource files into the program's two resource files.

#include "tools/rescomp/bodies.h"
#include "tools/rescomp/commands.h"

namespace zv {

class Compiler {
 public:
  // A source (.rtx) or a compiled file (.rsrc); throws SourceError or std::runtime_error.
  void AddFile(const std::string& path);
  void AddSource(const std::string& path, std::string_view text);
  void AddCompiled(const std::string& path, std::string_view bytes);

  // Which resources of a list nothing defines. A list names type, id and, for string lists, an
  // item: 'PICT' 430  'STR#' 90 65
  std::string Missing(const std::string& path, std::string_view wanted) const;

  ResFile FinishProgram();
  ResFile FinishHelp() { return fHelp.Finish(); }
  // Headers with the constants for commands and menu items, and with the highest command.
  std::string NumbersHeader() const;
  std::string LastCommandHeader() const;

 private:
  void CompileResource(Source& source, Collection& collection);
  void CompileListItems(Source& source, const Entry& entry, Collection& collection);

  Collection fProgram;
  Collection fHelp;  // the tip lines of the language's commands
  Commands fCommands;
};

}  // namespace zv
