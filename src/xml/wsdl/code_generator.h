// Writes lines of a method in the words of the language.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace zv {

class CodeGenerator {
 public:
  // A text as the language writes it, however long it is and whatever it holds.
  static std::string Literal(std::string_view text);
  // "Command(a;b)"; without arguments, the name alone.
  static std::string Call(int16_t command, std::initializer_list<std::string_view> arguments = {});

  void AppendLine(std::string_view line = {});
  void AppendComment(std::string_view text);  // in one line
  void AppendCall(int16_t command, std::initializer_list<std::string_view> arguments) {
    AppendLine(Call(command, arguments));
  }
  void AppendAssignment(std::string_view target, std::string_view value);
  // "If (condition)", by the kind of the keyword's token.
  void AppendKeyword(uint8_t keyword, std::string_view condition = {});

  const std::string& Text() const { return fText; }

 private:
  std::string fText;
};

}  // namespace zv
