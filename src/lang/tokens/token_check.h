// Whether code that came from outside can be run and shown.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"

namespace zv {

enum TokenFault : int16_t {
  kSoundTokens = 0,
  kDamagedToken = 32700,  // its end lies outside the line, or its name is too long
  kUnknownCommand = 32701,
  kUnknownToken = 32702,
  kUnknownOperator = 32703,
  kUnknownLiteral = 32704,
  kMissingField = 32705,
  kBadParameterNumber = 32706,
};

// The first fault in the line. Fields without a table number are those of the default table;
// without one, they are not followed into subtables.
TokenFault ValidateTokenStream(TableDefinition defaultTable, Handle stream);

// Why a line can't be a formula. The numbers are those of the messages, in 'STR#' 872.
enum FormulaFault : int16_t {
  kSoundFormula = 0,
  kBraceMissing = 1,  // the opening one, here and below
  kBraceLeftOpen = 2,
  kParenthesisMissing = 3,
  kParenthesisLeftOpen = 4,
  kCharacterIndexMissing = 5,
  kCharacterIndexLeftOpen = 6,
  kHasComment = 7,
  kHasUnknownName = 8,  // or one that is not allowed
  kHasAssignment = 9,
  kHasControlFlow = 10,
  kValueMissing = 16,
  kChangesNothing = 23,  // though it is to change records
  kChangesOtherTable = 24,
  kIsNoCondition = 25,  // though it is to find records
};
enum class Assignments : bool { kRefused, kAllowed };
FormulaFault CheckTokenBalance(Handle stream, Assignments assignments);
// The same for formulas that aren't a method's: they may call only what ACommandEnabler lists.
// Where the database lifts that, it does so for those that the user types, not for what comes out
// of files, records and the clipboard.
enum class FormulaOrigin : bool { kTyped, kElsewhere };
FormulaFault CheckFormulaTokens(Handle stream, Assignments assignments, FormulaOrigin origin);

// Working it out changes nothing: it assigns nothing, calls no plug-ins, and only commands that
// just answer something. Nobody knows what methods do.
enum class CalledMethods : bool { kRefused, kAllowed };
bool IsSafeExpression(Handle stream, CalledMethods methods = CalledMethods::kRefused);

std::vector<TokenRecord> ReadTokens(Handle stream);
// Brackets without their counterpart, and signs without a value behind them.
struct BalanceFault {
  FormulaFault fault = kSoundFormula;
  int32_t token = -1;
};
BalanceFault FindBalanceFault(std::span<const TokenRecord> line);

}  // namespace zv
