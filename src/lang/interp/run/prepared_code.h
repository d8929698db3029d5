// Code as the interpreter runs it: read once from its tokens, with what each line needs at hand.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "lang/interp/run/method_code.h"
#include "lang/tokens/token_stream.h"
#include "lang/values/value_ops.h"

namespace zv {

constexpr bool EndsExpression(uint8_t kind) {
  return kind == kEndOfLine || kind == kCloseParenthesis || kind == kSeparator ||
         kind == kCloseBrace || kind == kCloseCharacterIndex;
}

struct CodeToken {
  uint8_t kind = kEndOfLine;
  uint8_t code = 0;      // of an operator; the scope of a variable
  int16_t number = 0;    // of a command or a parameter
  int32_t end = 0;       // its end in the stream, by which messages name it
  uint16_t numbers = 0;  // a part of the line that begins here, see CodeLine; 0: none
  int32_t slot = -1;     // of a variable or a method: where the running code keeps what it found
  union {
    const OwnedValue* literal = nullptr;
    const PStr<31>* name;
    const ZvFieldReference* field;
  };

  bool IsVariable() const {
    return kind == kProcessVariable || kind == kLocalVariable || kind == kInterprocessVariable;
  }
};

// Owns what tokens point at.
struct CodeTexts {
  std::deque<OwnedValue> literals;
  std::deque<PStr<31>> names;
  std::deque<ZvFieldReference> fields;
};

// The names that code uses, each with a slot.
class CodeNames {
 public:
  int32_t SlotOf(uint8_t kind, PView name);
  int32_t Count() const { return static_cast<int32_t>(fNames.size()); }

 private:
  struct Name {
    uint8_t kind;
    PStr<31> name;
  };
  std::vector<Name> fNames;
};

class NumberExpression;
class NumberLine;

// An expression of reals within a line.
struct NumberPart {
  std::unique_ptr<NumberExpression> expression;
  int32_t end = 0;  // the token that ends it
};

struct CodeLine {
  CodeLine();
  CodeLine(CodeLine&&) noexcept;
  CodeLine& operator=(CodeLine&&) noexcept;
  ~CodeLine();

  Handle stream = nullptr;        // for messages
  std::vector<CodeToken> tokens;  // the last one ends the line
  // Other code can run while the line is evaluated, and change the variables that it uses.
  bool callsOut = false;
  std::vector<NumberPart> parts;        // tokens name them from 1 on
  std::unique_ptr<NumberLine> numbers;  // null: it doesn't work with reals alone
  uint8_t role = kEndOfLine;            // the kind of its first token, by which the line is run
  // Lines count from 0; -1: the method ends.
  int32_t next = -1;      // behind this one, or behind a condition that holds
  int32_t jump = -1;      // behind a condition that doesn't hold, a loop, or the rest of a choice
  int32_t nextCase = -1;  // of a choice and its cases: the one to try next; -1: see `jump`
  int32_t caseEnd = -1;   // of a case: behind the choice, for when the one before it was run
};

class PreparedLine {
 public:
  explicit PreparedLine(Handle stream);
  const CodeLine& Line() const { return fLine; }

 private:
  CodeTexts fTexts;
  CodeLine fLine;
};

class MethodFrame;

class PreparedMethod {
 public:
  explicit PreparedMethod(const MethodCode& code);
  ~PreparedMethod();

  // For a call; given back when it has ended.
  std::unique_ptr<MethodFrame> TakeFrame();
  void GiveBack(std::unique_ptr<MethodFrame> frame);

  int32_t Count() const { return static_cast<int32_t>(fLines.size()); }
  const CodeLine& Line(int32_t index) const { return fLines[index]; }

 private:
  static void FindNumbers(CodeLine& line);
  void LinkListing();
  void SkipIdleLines();
  void LinkFlowchart(const MethodCode& code);

  CodeTexts fTexts;
  CodeNames fNames;
  std::vector<CodeLine> fLines;
  std::vector<std::unique_ptr<MethodFrame>> fFrames;
};

}  // namespace zv
