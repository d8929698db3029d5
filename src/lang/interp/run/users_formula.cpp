/*
 * Remembers per process which token handle is a user's formula, restoring the previous one
 * afterwards; a statement matches by handle, not by content.
 */
#include "lang/interp/run/users_formula.h"

#include <utility>

#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<Handle> gUsersFormula;

}  // namespace

StUsersFormula::StUsersFormula(Handle tokens) : fBefore(std::exchange(*gUsersFormula, tokens)) {}
StUsersFormula::~StUsersFormula() { *gUsersFormula = fBefore; }

bool IsUsersFormula(const StatementContext& statement) {
  return statement.line && statement.line == *gUsersFormula;
}

}  // namespace zv
