/*
 * Remembers the current record of a table while a formula runs and restores it on request, with
 * the running formulas of a process chained through fBefore, innermost first.
 */
#include "lang/interp/run/record_of_formula.h"

#include <utility>

#include "data/records/record_host.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<StRecordOfFormula*> gInnermost;

TableSet Only(int16_t table) {
  TableSet tables;
  tables.Add(table);
  return tables;
}

}  // namespace

StRecordOfFormula::StRecordOfFormula(Handle tokens, int16_t table)
    : fTokens(tokens), fRecord(Only(table)), fBefore(std::exchange(*gInnermost, this)) {
  if (const TableState* state = StateOfTable(table)) KeepEnteredRecord(*state);
}

StRecordOfFormula::~StRecordOfFormula() { *gInnermost = fBefore; }

void StRecordOfFormula::BringBack(const StatementContext& statement) {
  StRecordOfFormula* running = *gInnermost;
  // Only the formula's own tokens match; lines of a method it called do not.
  if (running && statement.line == running->fTokens) running->fRecord.BringBack();
}

}  // namespace zv
