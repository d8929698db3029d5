#pragma once

// The commands of the language: their names, themes, parameters and tip lines.

#include "tools/rescomp/collection.h"

namespace zv {

// How one argument is matched; states count from 1.
struct ParameterState {
  uint8_t kind = 0;
  int16_t alternative = -1;  // tried with the same argument when it doesn't match this kind
  bool optional = false;
  uint8_t transition = 0;
  bool required = true;
  int16_t nextA = -1, nextB = -1;
};

class Commands {
 public:
  // command 94 "Round" theme 7
  void CompileCommand(Source& source, Collection& program);
  // syntax 94 (number, number) "Round (number; places)"
  void CompileSyntax(Source& source, Collection& help);

  // Makes the theme and syntax tables, if there is any command.
  void AddTablesTo(Collection& program) const;

 private:
  struct Syntax {
    std::vector<ParameterState> states;
    SourcePlace place;
  };
  std::map<int, uint8_t> fThemes;
  std::map<int, Syntax> fSyntaxes;
};

// (table, [field, [star]]): the states that read such a list.
std::vector<ParameterState> CompileParameters(Source& source);

}  // namespace zv
