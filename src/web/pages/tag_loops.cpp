/*
 * Runs the body of a page's loop once for each record, array element or True answer of a method.
 * RepeatForLoop lets ReadWebExpression say what the expression names and picks one of three
 * functions, which set the current record, the current element or the step before they call the
 * body. The body takes no arguments: it sees its place through that shared state. A body that
 * answers false ends the loop without an error.
 */
#include "web/pages/tag_loops.h"

#include "data/records/current_record.h"
#include "data/records/formula_records.h"
#include "data/records/named_selections.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/method_call.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "web/handlers/method_urls.h"
#include "web/pages/tag_values.h"
#include "web/pages/visitors_method.h"

namespace zv {
namespace {

using Body = std::function<bool()>;

// With a list of expressions areAll starts true, and the needs of each are added; without one it
// starts false. If it is false in the end, the records related many-to-one are added, as the body
// may use them.
FormulaNeeds NeedsOf(int16_t table, const ShownExpressions& shown) {
  FormulaNeeds needs{.areAll = shown.has_value()};
  for (const std::string_view expression : shown.value_or(std::vector<std::string_view>()))
    needs.Add(NeedsOfTagExpression(table, expression));
  if (!needs.areAll) FormulaRecords::AddRelated(table, {.manyToOne = true}, needs);
  return needs;
}

int16_t RepeatForRecords(int16_t table, const ShownExpressions& shown, const Body& body) {
  TableState* state = StateOfTable(table);
  if (!state) return kNoSuchTableError;
  if (!MayAccessRecords(table, RecordAccess::kLoad)) return kLoopRefusedError;
  // The numbers are fetched before the first turn, and the loop goes by them.
  const auto selected = GetSelectionRecordNumbers(table, {});
  if (!selected) return kLoopNotReadError;
  const LoadsWithoutLock looks(*state);  // whoever edits one isn't in the way
  FormulaRecords records(*state, NeedsOf(table, shown));
  bool isRead = true;
  for (int32_t position = 0; position < std::ssize(*selected); ++position) {
    isRead = records.MakeCurrent(*selected, position);
    // A record that isn't loaded although reading succeeded is passed over without calling the
    // body. A body that ends the loop leaves isRead true, so the result is 0.
    if (!isRead || (state->isLoaded && !body())) break;
  }
  UnloadCurrentRecord(table);
  if (isRead) return 0;
  TakeLanguageError();  // else the next tag says it
  return kLoopNotReadError;
}

VariableEntry* ArrayNamed(const VariableRef& variable) {
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  VariableEntry* entry = variables ? variables->FindVariableEntry(variable.name) : nullptr;
  return entry && IsArrayType(entry->value.type) ? entry : nullptr;
}

// Methods that the body calls may change the array, or drop it.
int16_t RepeatForElements(const VariableRef& variable, const Body& body) {
  // Only here is a missing array an error. If it vanishes during the loop, the loop just ends.
  if (!ArrayNamed(variable)) return kNotAnArrayToLoopError;
  for (int32_t element = 1;; ++element) {
    // Looked up anew in each turn, since the entry may have moved or gone. The count is read anew
    // too, so elements added by the body get their turn.
    VariableEntry* array = ArrayNamed(variable);
    if (!array || element > array->value.array.count) return 0;
    array->value.array.current = element;
    if (!body()) return 0;
  }
}

// The method is called with step 0 before the body runs at all, and the body follows from step 1
// on. If it answers True for 0 to 3 and False for 4, the body runs three times.
int16_t RepeatWhileMethodAnswers(std::string_view name, const Body& body) {
  const int16_t method = FindWebMethod(name);
  if (method == 0) return kNothingToLoopError;
  if (!AuthenticateForMethod() || !MayRunFromWeb(method)) return kLoopRefusedError;
  for (int32_t step = 0;; ++step) {
    // New in each turn, so an earlier True can't linger: a method that sets no answer leaves False
    // and ends the loop.
    MethodParameters parameters;
    parameters.slots.resize(2);
    parameters.slots[0].type = kZvBoolean;
    parameters.slots[0].boolean = false;
    parameters.slots[1].type = kZvLongint;
    parameters.slots[1].longint = step;
    StatementContext context;
    context.parameters = parameters.slots;
    // Set up before the call, so that an error of the method is caught here and can be taken right
    // behind it.
    const VisitorsMethod called;
    RunProjectMethod(method, context);
    if (!called.TakeError().empty()) return kLoopMethodFailedError;
    const OwnedValue& answer = parameters.slots[0];
    if (answer.type != kZvBoolean || !answer.boolean) return 0;
    if (step > 0 && !body()) return 0;
  }
}

}  // namespace

// Takes 1 to 7, not the 0 of success. The texts stand in the order of LoopError, so 3 gives
// kNeedsArrayText; a new error needs its text at the same place.
std::string LoopErrorText(int16_t error) {
  constexpr TextId kTexts[] = {kWrongTypeHereText,   kNoSuchTableOrNameText, kNeedsArrayText,
                               kNothingForThisText,  kUserHasNoAccessText,   kMethodFailedText,
                               kServerHasRefusedText};
  return TextOf(kTexts[error - 1]);
}

int16_t RepeatForLoop(std::string_view expression, const ShownExpressions& shown,
                      const Body& body) {
  const WebExpression subject = ReadWebExpression(expression);
  switch (subject.kind) {
    case WebExpressionKind::kTable: return RepeatForRecords(subject.field.table, shown, body);
    case WebExpressionKind::kVariable: return RepeatForElements(subject.variable, body);
    // The whole expression serves as the method's name; FindWebMethod decides whether there is
    // such a method.
    case WebExpressionKind::kOther: return RepeatWhileMethodAnswers(expression, body);
    default: return kNothingToLoopError;
  }
}

}  // namespace zv
