#pragma once

// The commands of the language, and those of the program's own plug-ins: their names, themes,
// parameters and tip lines.

#include <set>

#include "tools/rescomp/collection.h"

namespace zv {

// How one argument is matched; states count from 1.
struct SyntaxState {
  uint8_t kind = 0;
  int16_t alternative = -1;  // tried with the same argument when it doesn't match this kind
  bool optional = false;
  uint8_t transition = 0;
  bool required = true;
  int16_t nextA = -1, nextB = -1;
};

class Commands {
 public:
  // command 94 "Round" theme "Numbers" (number, number) "(number; places) -> number"
  // Without a theme it stands in no list.
  void CompileCommand(Source& source, Collection& program, Collection& help);

  // reserved 69, 123 to 139;
  // Stored methods may hold these numbers, so no command gets one.
  void CompileReserved(Source& source);

  // plugin 14500 command 46 "Get chart depth" theme "Charts" "&L;&L;&L;&L" "(page; chart; h; v)"
  // The third text are the letters of its cells, see zvplugin.h. Their list, their themes and
  // their tips have the plug-in's number. Without a theme a command stands in no list.
  void CompilePluginCommand(Source& source, Collection& program, Collection& help);

  // Makes the theme and syntax tables, if there is any command.
  void AddTablesTo(Collection& program) const;

  // For a header, where kRoundCommand is 94.
  std::string Constants() const;
  int GetLast() const { return fCommands.empty() ? 0 : fCommands.rbegin()->first; }

 private:
  struct Command {
    std::string name, theme;
    std::vector<SyntaxState> states;
    SourcePlace place;
  };
  struct PluginCommand {
    std::string name, theme;
  };
  void CheckNumbers() const;
  void AddPluginThemesTo(Collection& program) const;

  std::map<int, Command> fCommands;
  std::set<int> fReserved;
  std::map<int16_t, std::map<int16_t, PluginCommand>> fPluginCommands;  // by plug-in and number
};

// (table, [field, [star]]): the states that read such a list.
std::vector<SyntaxState> CompileParameters(Source& source);

}  // namespace zv
