/*
 * Sorts the selection of a table by criteria that wait in its state. AddSortCriterion collects
 * them and SortSelection uses them up: fields alone go to the server as query lines, while a
 * single formula moves the whole sort to ClientSort. That class makes one record after the other
 * current, works out its keys, orders the positions and sends the record numbers back as the new
 * selection. The mark sortCriteriaUsed says that the criteria belong to a past sort; they stay in
 * the state, but the next one added starts a new list. When a sort is cancelled or fails, the
 * earlier criteria return.
 */
#include "data/records/client_sort.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <variant>

#include "data/records/current_record.h"
#include "data/records/data_host.h"
#include "data/records/field_conversion.h"
#include "data/records/form_settings.h"
#include "data/records/formula_records.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/selection_order.h"
#include "data/structure/tables.h"
#include "lang/values/value_ops.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "net/link/query_lines.h"
#include "resources/lang/query_commands.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/text_keys.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// What a record has for one criterion. Undefined values come first. A long real holds every number
// of the language as it is.
using Number = long double;
// The variant orders by alternative first: undefined, then numbers, then texts. Within texts it
// needs the operator below, which compares only the whole text; letters are compared separately by
// CompareLetters.
struct Text {
  std::string letters;  // without case; empty for a single criterion
  std::string whole;
  bool operator<(const Text& other) const { return whole < other.whole; }
};
using Key = std::variant<std::monostate, Number, Text>;

// Good for comparing only, not for counting days: 15 March 2024 becomes (2024 * 100 + 3) * 100 +
// 15 = 20240315.
int32_t DayNumber(const ZvDate& date) { return (date.year * 100 + date.month) * 100 + date.day; }

// Texts become keys that compare byte by byte, where the settings have such keys. With several
// criteria, numbers that people see as the same are equal, as on the server.
Key KeyOf(const TypedValue& value, bool isOneOfSeveral) {
  switch (value.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: {
      std::string key;
      const std::string_view text = ValueText(value);
      const bool hasKey = GetTextSortKey(text, key);
      return Text{isOneOfSeveral ? TextGroupKey(text) : std::string(),
                  hasKey ? key : std::string(text)};
    }
    case kZvReal:
      // NaN is neither less nor greater than any number, which would break the strict order that
      // sorting requires. It counts as undefined instead.
      if (std::isnan(value.real)) return {};
      return Number{isOneOfSeveral ? MeantNumber(value.real) : value.real};
    case kZvDate: return static_cast<Number>(DayNumber(value.date));
    case kZvBoolean: return static_cast<Number>(value.boolean);
    case kZvInteger: return static_cast<Number>(value.integer);
    case kZvLongint:
    case kZvTime: return static_cast<Number>(value.longint);
    case kZvInteger64: return static_cast<Number>(value.integer64);
    // Types without an order are all equal to each other and leave the decision to the next
    // criterion or the record number.
    default: return {};
  }
}

// -1, 0 or 1.
int Compare(const Key& a, const Key& b, bool haveTextKeys) {
  // For 3 and 5 the subtraction gives 0 - 1 = -1. Only two texts without sort keys need the
  // language's comparison, since their plain bytes don't follow its order.
  const auto* text = std::get_if<Text>(&a);
  if (!text || haveTextKeys || a.index() != b.index()) return (b < a) - (a < b);
  const TextOrder order = CompareTextBytes(text->whole, std::get<Text>(b).whole, false);
  return order == kTextsEqual ? 0 : order == kFirstTextBefore ? -1 : 1;
}

// Numbers have no letters and are compared in full here, so they already decide in the first pass
// of ComesBefore. Only the sign of the result counts.
int CompareLetters(const Key& a, const Key& b) {
  const auto *first = std::get_if<Text>(&a), *second = std::get_if<Text>(&b);
  return first && second ? first->letters.compare(second->letters) : (b < a) - (a < b);
}

bool HasFormula(const TableState& state) {
  return std::ranges::any_of(
      state.sortCriteria, [](const SortCriterion& criterion) { return bool(criterion.formula); });
}

// Table 0 in a criterion means the table that is being sorted.
int16_t TableOf(const SortCriterion& criterion, int16_t table) {
  return criterion.fieldTable != 0 ? criterion.fieldTable : table;
}

// What all criteria name.
FormulaNeeds NeedsOfCriteria(int16_t table, const std::vector<SortCriterion>& criteria) {
  // Fields leave the list complete; only the needs of a formula are merged in and may change that.
  // ReadKeys then adds all related records.
  FormulaNeeds needs{.areAll = true};
  for (const SortCriterion& criterion : criteria) {
    if (criterion.formula)
      needs.Add(gLanguageHost.NeedsOfFormula(table, criterion.formula.get()));
    else
      needs.fields.push_back({TableOf(criterion, table), criterion.field});
  }
  return needs;
}

// Marks the time in which records are loaded just for sorting. It counts instead of setting a
// flag, because a formula's method may start another sort inside this one. The destructor covers
// each way out, and a copy would count down twice.
class SortLoads {
 public:
  explicit SortLoads(TableState& state) : fLoads(state) { ++gRecordHost.Current().sortNesting; }
  ~SortLoads() { --gRecordHost.Current().sortNesting; }
  SortLoads(const SortLoads&) = delete;
  SortLoads& operator=(const SortLoads&) = delete;

 private:
  const LoadsWithoutLock fLoads;
};

// Serves one sort. It takes the criteria out of the state, so that a method which sorts the same
// table can't change them halfway, and its destructor puts them back whether or not Run succeeded.
// SortSelection therefore restores older criteria only after this object is gone.
class ClientSort {
 public:
  explicit ClientSort(TableState& state)
      : fState(state), fCriteria(std::exchange(state.sortCriteria, {})), fWidth(fCriteria.size()) {}
  ~ClientSort() { fState.sortCriteria = std::move(fCriteria); }
  ClientSort(const ClientSort&) = delete;
  ClientSort& operator=(const ClientSort&) = delete;

  // 0 or an error.
  int16_t Run() {
    const SortLoads loads(fState);
    UnloadCurrentRecord(fState.table);
    gDialogHost.OpenProgress({.kind = kSortWork});
    int16_t error = ReadKeys();
    // ReadKeys reports failure by its result, so the progress window is closed after a stop or an
    // error as well.
    gDialogHost.CloseProgress();
    if (error == 0) error = StoreOrder();
    UnloadCurrentRecord(fState.table);
    return error;
  }

 private:
  int16_t ReadKeys() {
    std::optional<std::vector<int32_t>> numbers = GetSelectionRecordNumbers(fState.table, {});
    if (!numbers) return GetLastRequestError();
    fNumbers = std::move(*numbers);
    // The needs must be complete before FormulaRecords is built, as it receives them then.
    FormulaNeeds needs = NeedsOfCriteria(fState.table, fCriteria);
    if (!needs.areAll) {
      fRows.emplace(fState.table);
      FormulaRecords::AddRelated(fState.table, kAllRelations, needs);
    }
    fRecords.emplace(fState, needs);
    const auto count = static_cast<int32_t>(fNumbers.size());
    // One key per record and criterion: 1000 records and 2 criteria make 2000.
    fKeys.reserve(fNumbers.size() * fWidth);
    for (const SortCriterion& criterion : fCriteria)
      fFormulas.push_back(criterion.formula
                              ? gLanguageHost.PrepareFormula(fState.table, criterion.formula.get())
                              : nullptr);
    for (int32_t position = 0; position < count; ++position) {
      // Both failures have been reported by now; kHasBeenTold keeps SortSelection from reporting
      // them again.
      if (!fRecords->MakeCurrent(fNumbers, position) || !AddKeys(fNumbers[position]))
        return kHasBeenTold;
      // A stop here comes before StoreOrder, so no new order has been sent yet.
      if (StopFlag() || !gDialogHost.UpdateProgress(position + 1, count)) return kStoppedByUser;
    }
    return 0;
  }

  // Of the current record. False: a formula failed.
  bool AddKeys(int32_t record) {
    // Adds exactly fWidth keys on success, which the index arithmetic in ComesBefore relies on. A
    // failure may leave part of a row, but then the whole run is given up.
    for (size_t i = 0; i < fWidth; ++i) {
      OwnedValue value;
      if (!fFormulas[i])
        fKeys.push_back(KeyOfField(fCriteria[i]));
      else if (fFormulas[i](record, value))
        fKeys.push_back(KeyOf(value, fWidth > 1));
      else
        return false;
    }
    return true;
  }

  Key KeyOfField(const SortCriterion& criterion) const {
    const TableDefinition definition = GetTable(TableOf(criterion, fState.table));
    TypedValue value;  // the buffer's
    if (RecordBuffer* buffer = GetCurrentRecordBuffer(definition))
      GetRecordFieldValue(definition, buffer, criterion.field, value);
    else  // it relates to none, which stands with those whose field is empty, as on the server
      MakeEmptyFieldValue(definition.Field(criterion.field).type, value);
    // The value borrows from the record's buffer, while the key owns its text and so survives the
    // move to the next record.
    return KeyOf(value, fWidth > 1);
  }

  // Accents and case count when all criteria are equal without them, so that groups stay together.
  // Among equal records the one that was created last comes first.
  bool ComesBefore(int32_t a, int32_t b) const {
    // With two criteria, the second key of the record at position 3 is at 3 * 2 + 1 = 7. If
    // "Émile", 5 and "emile", 3 are sorted upwards by name and number, the names tie in this pass
    // and 3 comes first. Comparing whole names first would let the accent decide before the
    // number.
    for (size_t i = 0; fWidth > 1 && i < fWidth; ++i) {
      const int order = CompareLetters(fKeys[a * fWidth + i], fKeys[b * fWidth + i]);
      if (order != 0) return fCriteria[i].ascending ? order < 0 : order > 0;
    }
    for (size_t i = 0; i < fWidth; ++i) {
      const int order = Compare(fKeys[a * fWidth + i], fKeys[b * fWidth + i], fHaveTextKeys);
      if (order != 0) return fCriteria[i].ascending ? order < 0 : order > 0;
    }
    // Not reversed by a descending criterion. Distinct numbers leave no ties, so the result is
    // definite although the sort isn't stable.
    return fNumbers[a] > fNumbers[b];
  }

  int16_t StoreOrder() {
    std::string key;
    // Asked once for the whole sort. Compare needs it to know whether the texts hold sort keys or
    // plain letters.
    fHaveTextKeys = GetTextSortKey({}, key);
    std::vector<int32_t> order(fNumbers.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [this](int32_t a, int32_t b) { return ComesBefore(a, b); });
    // Turns positions into record numbers: with the numbers 40, 7, 12 and the sorted positions 2,
    // 0, 1 the selection becomes 12, 40, 7.
    for (int32_t& place : order) place = fNumbers[place];
    return RecordNumbersToSelectionOrSet(fState.table, {}, RecordNumberTarget::kSelection, order);
  }

  TableState& fState;
  std::vector<SortCriterion> fCriteria;  // methods of formulas may sort the same table
  const size_t fWidth;
  std::optional<RowsOfOpenRecord> fRows;  // where methods may look others up
  std::optional<FormulaRecords> fRecords;
  std::vector<LanguageHost::RecordFormula> fFormulas;  // none for a field
  std::vector<int32_t> fNumbers;
  std::vector<Key> fKeys;  // of the first record, then of the next one
  bool fHaveTextKeys = false;
};

int16_t SortOnServer(const TableState& state) {
  // Lines left from an earlier query would otherwise take part. The order of the new ones is the
  // order of precedence.
  ClearQueryLines(state.table);
  for (const SortCriterion& criterion : state.sortCriteria)
    AddQueryLine(state.table, TableOf(criterion, state.table), criterion.field,
                 criterion.ascending ? kSortUp : kSortDown);
  return SendSort(state.table);
}

}  // namespace

// A criterion owns the handle of its formula, so each copy gets a handle of its own.
std::vector<SortCriterion> CopyOf(const std::vector<SortCriterion>& criteria) {
  std::vector<SortCriterion> copy;
  for (const SortCriterion& one : criteria)
    copy.push_back({.ascending = one.ascending,
                    .field = one.field,
                    .fieldTable = one.fieldTable,
                    .formula = one.formula ? CopyHandleErr(one.formula.get()) : nullptr});
  return copy;
}

void AddSortCriterion(int16_t table, SortCriterion criterion) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  // The first criterion after a sort replaces the old list instead of extending it.
  if (state->sortCriteriaUsed) ClearSortCriteria(table);
  if (!criterion.formula) {
    const TableDefinition definition = GetTable(TableOf(criterion, table));
    if (!definition.HasField(criterion.field)) return;
    const uint8_t type = definition.Field(criterion.field).type;
    if (IsHandleField(type) || type == kSubtableField) return;
  }
  state->sortCriteria.push_back(std::move(criterion));
}

void ClearSortCriteria(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  state->sortCriteria.clear();
  state->sortCriteriaUsed = false;
}

void ClearUnusedSortCriteria(int16_t table) {
  const TableState* state = StateOfTable(table);
  // Used criteria stay, because they still describe the order of the selection.
  if (state && !state->sortCriteriaUsed) ClearSortCriteria(table);
}

void RefuseSort() {
  Alert(gRecordHost.Current().inTransaction ? kNoSortInTransactionText : kNoSortByFormulaText);
}

bool SortSelection(int16_t table, SortEditor editor) {
  PollServer();
  ProcessOK() = 1;
  TableState* state = StateOfTable(table);
  if (!state) return false;
  // The flag also tells below that the user cancelled the editor, so a stop left from earlier has
  // to be cleared first.
  StopFlag() = false;
  // The list keeps its order, and printing its groups, when the user thinks better of another one.
  std::vector<SortCriterion> before = CopyOf(state->sortCriteria);
  // Emptying a used list is what brings up the editor. Criteria added since the last sort are
  // taken without asking, unless the caller wants the editor in any case.
  if (state->sortCriteriaUsed) ClearSortCriteria(table);
  if (state->sortCriteria.empty() || editor == SortEditor::kAlways)
    gDataHost.EditSortCriteria(table);
  if (StopFlag()) {
    state->sortCriteria = std::move(before);
    // Marked as used, so that the next criterion added doesn't join the restored ones.
    state->sortCriteriaUsed = true;
    ProcessOK() = 0;
    StopFlag() = false;
    return false;
  }
  // With no record or just one, the check of access and the sort by formulas are skipped, and a
  // sort by formula counts as done. Fields are still sent to the server.
  const bool hasSeveral = state->selectionCount > 1;
  // Must be taken before the sort replaces the selection; NoteSelectionSorted needs it afterwards.
  const int32_t unsorted = SelectionBeforeSorts(*state);
  int16_t error = 0;
  if (state->hasFailed ||
      (hasSeveral && !FormulaRecords::MayRead(table, NeedsOfCriteria(table, state->sortCriteria),
                                              kSelectionNotMade)))
    error = kHasBeenTold;
  else if (!HasFormula(*state))
    error = SortOnServer(*state);
  else if (hasSeveral)
    error = ClientSort(*state).Run();
  if (error != 0) state->sortCriteria = std::move(before);
  state->sortCriteriaUsed = true;
  StopFlag() = false;
  if (error == 0)
    NoteSelectionSorted(*state, unsorted);
  else if (error == kHasBeenTold)
    EndFailedSearch(table);
  else
    FailSearch(error, table);
  ProcessOK() = error == 0;
  gLanguageHost.SetOKVariable();
  return error == 0;
}

}  // namespace zv
