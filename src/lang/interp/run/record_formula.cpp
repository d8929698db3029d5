/*
 * Keeps the current record steady while a formula runs whose methods may move it. Evaluate and
 * Execute put a RecordInFormula on the stack, which links itself in front of the innermost one of
 * the process and unlinks when it goes, so nested formulas have to end in reverse order.
 * BringBackRecordOfFormula restores the record of the innermost one only.
 */
#include "lang/interp/run/record_formula.h"

#include <optional>

#include "data/records/entered_record.h"
#include "data/records/record_host.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<RecordInFormula*> gInnermost;

}  // namespace

// While the formula runs.
class RecordInFormula {
 public:
  explicit RecordInFormula(const RecordFormula& formula)
      : fTokens(formula.fTokens), fBefore(*gInnermost) {
    // Nothing is kept or linked here, and the destructor then writes back what gInnermost already
    // holds.
    if (!formula.fCallsMethods) return;
    TableSet own;
    own.Add(formula.fTable);
    fRecord.emplace(own);
    if (const TableState* state = StateOfTable(formula.fTable)) KeepEnteredRecord(*state);
    *gInnermost = this;
  }
  ~RecordInFormula() { *gInnermost = fBefore; }
  RecordInFormula(const RecordInFormula&) = delete;
  RecordInFormula& operator=(const RecordInFormula&) = delete;

  static void BringBack(const StatementContext& statement) {
    RecordInFormula* running = *gInnermost;
    // Lines of a called method have other tokens, so between them the record stays where that
    // method moved it.
    if (running && statement.line == running->fTokens) running->fRecord->BringBack();
  }

 private:
  const Handle fTokens;
  RecordInFormula* const fBefore;
  std::optional<EnteredRecords> fRecord;
};

RecordFormula::RecordFormula(int16_t table, Handle tokens)
    : fTable(table),
      fTokens(tokens),
      fCallsMethods(!gLanguageHost.NeedsOfFormula(table, tokens).areAll),
      fFormula(tokens) {}

OwnedValue RecordFormula::Evaluate(const StatementContext& context) const {
  const RecordInFormula record(*this);
  return fFormula.Evaluate(context);
}

void RecordFormula::Execute(const StatementContext& context) const {
  const RecordInFormula record(*this);
  fFormula.Execute(context);
}

void BringBackRecordOfFormula(const StatementContext& statement) {
  RecordInFormula::BringBack(statement);
}

}  // namespace zv
