// What is wrong with lines of methods, as editors and compilers tell it; and the syntax of the
// command that somebody is writing.
#pragma once

#include <string>
#include <vector>

#include "lang/tokens/method_line.h"

namespace zv {

// The messages are items of 'STR#' 872; the first ones are those of FormulaFault.
enum LineFaultMessage : int16_t {
  kKeywordMustStandAlone = 11,
  kMisplacedKeyword = 12,
  kOpenerMissing = 13,
  kCloserMissing = 14,
  kElseBelongsToNothing = 15,
  kMeansNothing = 17,
  kNoSuchDate = 18,
  kArgumentMissing = 19,
  kWrongArguments = 20,
  kTextLeftOpen = 21,
  kFieldIsGone = 22,
};

struct LineFault {
  int16_t message = 0;        // 0: there is none
  std::string first, second;  // what it speaks of
  int32_t token = -1;         // the faulty one, from 0
  int32_t line = -1;          // of a method that has been read as a whole, from 0

  explicit operator bool() const { return message != 0; }
  std::string Text() const;
};

struct CCurrentCommand {
  // The first thing that the line lacks.
  static LineFault Locate(Handle tokens);
  // The syntax of the innermost command that is open at the caret; empty: there is none.
  static std::string Locate(const CParser& line, int32_t caret);
};

// Follows the blocks of a method.
class BlockCheck {
 public:
  LineFault Take(Handle line) { return Take(FirstTokenKind(line)); }
  LineFault Take(uint8_t firstKind);
  LineFault End() const;  // a block that is still open; its line is the one that opens it

 private:
  struct Open {
    uint8_t kind;
    int32_t line;
  };
  std::vector<Open> fOpen;
  int32_t fLine = -1;
};

}  // namespace zv
