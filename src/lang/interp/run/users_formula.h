// Formulas that users write to change many records.
#pragma once

#include "lang/interp/run/method_runner.h"

namespace zv {

// While this stands, the statement in these tokens is the user's. What a field can't hold is an
// error there, where methods cut it: he can't take it back.
class StUsersFormula {
 public:
  explicit StUsersFormula(Handle tokens);  // null: there is none
  ~StUsersFormula();
  StUsersFormula(const StUsersFormula&) = delete;
  StUsersFormula& operator=(const StUsersFormula&) = delete;

 private:
  const Handle fBefore;
};
bool IsUsersFormula(const StatementContext& statement);

}  // namespace zv
