/*
 * Asks for values of the indexed fields of a table, eight to a page, and searches for the records
 * that match them all. The pages share one set of row variables, while the texts of all fields
 * live in the dialog, so the rows are copied there at each hit that isn't a cancel, before the
 * page can change. When the user accepts, the texts are checked and the first bad one is brought
 * into view. After that they become criteria, and RunQueryByExampleWindow runs the query and sets
 * OK.
 */
#include "forms/runtime/userenv/query_by_index.h"

#include <algorithm>
#include <string>
#include <vector>

#include "data/records/query_run.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/runtime/userenv/field_masks.h"
#include "forms/runtime/userenv/searched_value.h"
#include "lang/interp/run/command_args.h"
#include "resources/forms/user/user_environment.h"
#include "shell/dialog_class.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int kRows = 8;  // of the form
constexpr char kNext[] = "bNext", kPrevious[] = "bPrevious";

// Boolean and long text fields are not in the list of types, so they are not offered even when
// they have an index.
bool CanBeAskedFor(const FieldRecord& field) {
  constexpr uint8_t kTypes[] = {kAlphaField,   kRealField, kDateField,     kIntegerField,
                                kLongintField, kTimeField, kInteger64Field};
  return field.IsIndexed() && !field.IsInvisible() && std::ranges::count(kTypes, field.type) > 0;
}

// Rows count from 0 and the objects in the form from 1: row 0 has "vName1" and "vValue1".
std::string RowObject(const char* name, int row) { return name + std::to_string(row + 1); }

class IndexDialog final : public ADialZv {
 public:
  IndexDialog(TableDefinition table, std::vector<int16_t> fields)
      : ADialZv("Search by Index"), fTable(table), fFields(std::move(fields)) {
    // Goes by the member, because the parameter `fields` has been moved from and is empty by now.
    fTexts.resize(fFields.size());
  }

  // To be called after the dialog was accepted. The texts have passed AreTextsSound by then, which
  // is why they are read without messages and the answer is not looked at.
  std::vector<QueryCriterion> Criteria() const {
    std::vector<QueryCriterion> criteria;
    for (size_t i = 0; i < fFields.size(); ++i) {
      if (fTexts[i].IsEmpty()) continue;
      QueryCriterion criterion = CriterionOfField({.field = fFields[i]}, fTable->number);
      criterion.line.comparison = kIsEqual;
      // Depends on the criteria gathered so far, not on the field's place: if the first two fields
      // are empty, the third one gives the first line.
      criterion.line.conjunction = criteria.empty() ? kFirstLine : kAndLine;
      ReadSearchedValue(fTexts[i], fTable.Field(fFields[i]).type, EntryMessages::kNone, criterion);
      criteria.push_back(criterion);
    }
    AddTextsWithoutSigns(criteria, fTable);
    return criteria;
  }

 private:
  // Rounds up: 8 fields make 15 / 8 = 1 page, 9 make 16 / 8 = 2. There must be at least one field,
  // since std::clamp in HandleHit needs an upper limit that is not below 0. The caller opens no
  // dialog without fields.
  int PageCount() const { return (static_cast<int>(fFields.size()) + kRows - 1) / kRows; }

  void BeforeOpen() override {
    SetDialogTextVariable(Context(), "vTitre", GetTableDisplayName(fTable));
  }
  void InitObjects() override { ShowQueryByExamplePage(); }

  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    // Has to come before fPage changes, as the rows still hold the texts of the page that is
    // shown.
    TakeTexts();
    if (hit.ended) {
      // Cleared when a text is wrong, so the dialog stays open.
      hit.ended = AreTextsSound();
      return 1;
    }
    const int step = IsHitObject(kNext) ? 1 : IsHitObject(kPrevious) ? -1 : 0;
    fPage = std::clamp(fPage + step, 0, PageCount() - 1);
    if (step != 0) ShowQueryByExamplePage();
    return 1;
  }

  void TakeTexts() {
    for (int row = 0; row < kRows; ++row)
      if (const size_t i = FieldOfRow(row); i < fFields.size())
        fTexts[i] = GetDialogTextVariable(Context(), RowObject("vValue", row));
  }

  // False: the user has been told which kind of value is wrong, and sees it.
  bool AreTextsSound() {
    for (size_t i = 0; i < fFields.size(); ++i) {
      QueryCriterion read;
      if (ReadSearchedValue(fTexts[i], fTable.Field(fFields[i]).type, EntryMessages::kShown, read))
        continue;
      // Field 10, counted from 0, is on page 10 / 8 = 1 in row 10 % 8 = 2, so the cursor goes to
      // "vValue3".
      fPage = static_cast<int>(i) / kRows;
      ShowQueryByExamplePage();
      GotoDialogObject(Context(), RowObject("vValue", static_cast<int>(i) % kRows));
      return false;
    }
    return true;
  }

  void ShowQueryByExamplePage() {
    for (int row = 0; row < kRows; ++row) {
      const size_t i = FieldOfRow(row);
      // The last page may have more rows than fields. A surplus row gets an empty name and its
      // entry is hidden.
      const bool isField = i < fFields.size();
      const std::string name = RowObject("vName", row), value = RowObject("vValue", row);
      SetDialogTextVariable(
          Context(), name,
          isField ? PStr<255>(GetFieldDisplayName(fTable, fFields[i])) : PStr<255>());
      SetDialogTextVariable(Context(), value, isField ? PView(fTexts[i]) : PView());
      ShowObject(value, ObjectsBy::kVariable, isField);
    }
    // With a single page both buttons are hidden. With several they stay visible and are disabled
    // at either end.
    ShowObject(kNext, ObjectsBy::kVariable, PageCount() > 1);
    ShowObject(kPrevious, ObjectsBy::kVariable, PageCount() > 1);
    EnableVariable(kNext, fPage + 1 < PageCount());
    EnableVariable(kPrevious, fPage > 0);
    GotoDialogObject(Context(), RowObject("vValue", 0));
  }

  // May lie behind the last field on the last page, so callers compare it with the number of
  // fields before they use it.
  size_t FieldOfRow(int row) const { return static_cast<size_t>(fPage * kRows + row); }

  const TableDefinition fTable;
  const std::vector<int16_t> fFields;
  std::vector<PStr<255>> fTexts;
  int fPage = 0;
};

}  // namespace

bool RunQueryByExampleWindow(int16_t table) {
  const TableDefinition definition = GetTable(table);
  std::vector<int16_t> fields;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    if (CanBeAskedFor(definition.Field(field))) fields.push_back(field);

  std::vector<QueryCriterion> criteria;
  if (fields.empty()) {
    Alert(kNoIndexedFieldText);
  } else {
    IndexDialog dialog(definition, std::move(fields));
    if (dialog.DoModal()) criteria = dialog.Criteria();
  }
  // Without criteria no query is run. This covers a cancelled dialog, empty entries and a table
  // without suitable fields, and in all three cases OK becomes false.
  const bool isDone = !criteria.empty() && RunQueryLines(table, criteria, QueryRange::kWholeTable);
  SetOK(isDone);
  return isDone;
}

}  // namespace zv
