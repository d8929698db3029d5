// Lines that only work with numbers, which most time is spent in: their expressions run without
// values, as long as the variables hold reals and longints. When one doesn't, nothing has happened
// yet, and the line is run as any other.
#pragma once

#include <memory>
#include <vector>

#include "lang/interp/run/prepared_code.h"

namespace zv {

class RunState;

struct PlainNumber {
  double value = 0;  // of a boolean: 0 or 1
  bool isLong = false;
};

class NumberExpression {
 public:
  // Up to the token that ends it, where `token` is left. Null: there is something else in it.
  static std::unique_ptr<NumberExpression> Read(const CodeToken*& token, int depth = 0);

  bool IsBoolean() const { return fIsBoolean; }
  // False: it has to be evaluated by the rules of the language.
  bool Evaluate(const RunState& run, PlainNumber& result) const;
  // The value that a result stands for.
  void Store(const PlainNumber& result, TypedValue& value) const;

 private:
  struct Term {
    uint8_t joined = 0;            // OperatorCode between it and what stands before it
    uint8_t kind = kLiteralToken;  // or a variable, a parameter, an expression in parentheses
    bool isNegated = false;
    PlainNumber number;
    const CodeToken* token = nullptr;
    std::unique_ptr<NumberExpression> inner;  // in parentheses, or the index of an element
  };

  static std::unique_ptr<NumberExpression> WithoutParentheses(
      std::unique_ptr<NumberExpression> expression);
  static bool ReadTerm(const CodeToken*& token, int depth, Term& term);
  bool Add(Term term);
  static bool ValueOf(const Term& term, const RunState& run, PlainNumber& number);
  static bool ValueOfInner(const Term& term, const RunState& run, PlainNumber& number);

  std::vector<Term> fTerms;
  bool fIsBoolean = false;
};

// An assignment, or the condition of a line.
class NumberLine {
 public:
  // Null: the line has to be run as any other.
  static std::unique_ptr<NumberLine> Read(const CodeLine& line);

  // Each answers false when nothing has happened.
  bool Assign(const RunState& run) const;
  bool Test(const RunState& run, bool& holds) const;

 private:
  bool AssignToElement(const RunState& run, const PlainNumber& number) const;
  bool AssignTo(TypedValue& target, bool keepsType, const PlainNumber& number) const;

  const CodeToken* fTarget = nullptr;  // of a condition: null
  std::unique_ptr<NumberExpression> fIndex;
  std::unique_ptr<NumberExpression> fValue;
};

}  // namespace zv
