// Turns documents into others by style sheets.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "xml/dom/parser_input.h"

namespace zv {

// One for each process: it keeps the parameters, and the first problem of the last command.
class XSLTCommands {
 public:
  struct Problem {
    bool isSet = false;
    std::string text;  // in the program's character set
    int32_t line = 0, column = 0;
  };
  void ResetError() { fProblem = {}; }
  void SetError(std::string text, int32_t line = 0, int32_t column = 0);  // the first one stays
  const Problem& GetProblem() const { return fProblem; }

  // The value is an expression of the style sheet's language. Both are in UTF-8.
  void SetParameter(const std::string& name, const std::string& value) {
    fParameters[name] = value;
  }

  // Where they were read from is where their parts are looked for. Empty, with a problem: it
  // failed.
  std::string Transform(const XmlBytes& source, const XmlBytes& styleSheet);

 private:
  bool Prepare(const XmlBytes& document, std::string& bytes);

  std::map<std::string, std::string> fParameters;
  Problem fProblem;
};

}  // namespace zv
