#pragma once

// The words of a resource source file (UTF-8), one after the other, with their places.

#include <cstdint>
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>

namespace zv {

struct SourcePlace {
  std::string file;
  int line = 0;
};

// "resources/app/startup.rtx:12: what is wrong"
class SourceError : public std::runtime_error {
 public:
  SourceError(const SourcePlace& place, std::string_view message);
};

struct Token {
  enum Kind { kEnd, kWord, kNumber, kText, kCode, kSymbol };
  Kind kind = kEnd;
  std::string text;  // kText and kCode: Mac Roman, without the quotes
  double number = 0;
  int line = 0;
};

class Source {
 public:
  Source(std::string file, std::string_view text);

  const Token& Peek() const { return fNext; }
  bool AtEnd() const { return fNext.kind == Token::kEnd; }
  bool At(std::string_view wordOrSymbol) const;
  bool AtText() const { return fNext.kind == Token::kText; }
  bool AtNumber() const { return fNext.kind == Token::kNumber; }
  bool AtCode() const { return fNext.kind == Token::kCode; }

  Token Take();
  bool TakeIf(std::string_view wordOrSymbol);
  void Expect(std::string_view wordOrSymbol);

  // A whole number, or a four-character code as one.
  int64_t TakeInteger(int64_t lowest, int64_t highest);
  int16_t TakeInt16() { return int16_t(TakeInteger(-32768, 65535)); }
  double TakeReal();
  uint32_t TakeCode();
  std::string TakeName();  // of a constant
  // Texts that follow each other are one.
  std::string TakeText(size_t longest = SIZE_MAX);
  // The word's position in the list.
  int TakeWordOf(std::initializer_list<std::string_view> words);

  SourcePlace Place() const { return {fFile, fNext.line}; }
  std::string TakePath();  // of a file that is named from where the source lies
  [[noreturn]] void Fail(std::string_view message) const;

 private:
  void ReadNext();
  void SkipBlanksAndComments();
  void ReadNumber();
  void ReadQuoted(char quote);
  char ReadEscape();

  std::string fFile;
  std::string fText;
  size_t fAt = 0;
  int fLine = 1;
  Token fNext;
};

}  // namespace zv
