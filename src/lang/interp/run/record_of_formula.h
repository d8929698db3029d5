// Formulas are worked out for one record after the other. The methods that they call may look for
// others of its table, say, to count them: the rest of the formula, what it assigns, and who goes
// on with the record behind it find that one again.
#pragma once

#include "data/records/entered_record.h"
#include "lang/interp/run/method_runner.h"

namespace zv {

// While the formula in these tokens runs for the current record of the table.
class StRecordOfFormula {
 public:
  StRecordOfFormula(Handle tokens, int16_t table);
  ~StRecordOfFormula();
  StRecordOfFormula(const StRecordOfFormula&) = delete;
  StRecordOfFormula& operator=(const StRecordOfFormula&) = delete;

  // Behind a method that the statement has called.
  static void BringBack(const StatementContext& statement);

 private:
  const Handle fTokens;
  EnteredRecords fRecord;
  StRecordOfFormula* const fBefore;
};

}  // namespace zv
