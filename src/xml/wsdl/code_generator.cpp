#include "xml/wsdl/code_generator.h"

#include <algorithm>
#include <utility>

#include "lang/tokens/text_escapes.h"
#include "lang/tokens/vocabulary.h"

namespace zv {

std::string CodeGenerator::Literal(std::string_view text) {
  constexpr size_t kMostCharacters = 79;
  std::string literal = "\"" + EscapedText(text.substr(0, kMostCharacters)) + "\"";
  for (size_t i = kMostCharacters; i < text.size(); i += kMostCharacters)
    literal += "+\"" + EscapedText(text.substr(i, kMostCharacters)) + "\"";
  return literal;
}

std::string CodeGenerator::Call(int16_t command,
                                std::initializer_list<std::string_view> arguments) {
  std::string call(CommandName(command));
  char before = '(';
  for (const std::string_view argument : arguments) {
    call += std::exchange(before, ';');
    call += argument;
  }
  if (before == ';') call += ')';
  return call;
}

void CodeGenerator::AppendLine(std::string_view line) { fText.append(line).push_back('\r'); }

void CodeGenerator::AppendComment(std::string_view text) {
  std::string line = "` " + std::string(text);
  std::ranges::replace_if(
      line, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
  AppendLine(line);
}

void CodeGenerator::AppendAssignment(std::string_view target, std::string_view value) {
  AppendLine(std::string(target) + ":=" + std::string(value));
}

void CodeGenerator::AppendKeyword(uint8_t keyword, std::string_view condition) {
  std::string line(KeywordText(keyword));
  if (!condition.empty()) line += " (" + std::string(condition) + ")";
  AppendLine(line);
}

}  // namespace zv
