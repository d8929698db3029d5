// Formulas that are worked out for one record after the other. The methods that they call may look
// for others of the table, say, to count them: the rest of the formula, what it assigns, and who
// goes on with the record behind it find that one again.
#pragma once

#include "lang/interp/run/expression.h"

namespace zv {

class RecordInFormula;

// The tokens outlive it.
class RecordFormula {
 public:
  RecordFormula(int16_t table, Handle tokens);

  // For the current record of the table.
  OwnedValue Evaluate(const StatementContext& context) const;
  void Execute(const StatementContext& context) const;

 private:
  friend class RecordInFormula;

  const int16_t fTable;
  const Handle fTokens;
  const bool fCallsMethods;
  const Formula fFormula;
};

// Behind a method that the statement has called.
void BringBackRecordOfFormula(const StatementContext& statement);

}  // namespace zv
