// What a method that is offered as a web service takes and answers, as its code declares it, and as
// the resource 'PrTo' of the method keeps it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "lang/tokens/token_stream.h"

namespace zv {

constexpr int16_t kDeclareSoapArgument = 782;  // the command that names variables and types

struct PublishedArgument {
  std::string name, variable;  // empty: by the number
  int16_t number = -1;         // 0: the method's result; n: its $n; -1: a variable
  bool isOutput = false;
  uint8_t type = 0;  // a ZvType

  std::string PublishedName() const;  // the element of messages
  std::string VariableText() const;   // "$1", or the name of a process variable
  bool IsNumberedInput() const { return !isOutput && number >= 0; }
};
using PublishedArguments = std::vector<PublishedArgument>;

// Reads declarations line by line.
class MethodScanner {
 public:
  void TakeLine(std::string_view tokens);
  const PublishedArguments& Arguments() const { return fArguments; }

 private:
  struct Declaration;
  void Complete(const Declaration& declaration);

  PublishedArguments fArguments;
};

std::string SavePublishedArguments(const PublishedArguments& arguments);
// A damaged list ends where it makes no sense any more.
PublishedArguments LoadPublishedArguments(std::string_view bytes);

}  // namespace zv
