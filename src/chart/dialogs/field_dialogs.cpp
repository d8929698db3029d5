/*
 * Runs small modal dialogs that ask for a field, a format, a set of records or the name of an
 * edition. Lists in the forms count their rows from 1, and the classes keep a vector in the same
 * order, so row n stands for element n - 1. HandleHit reads the form into members and returns 0 on
 * a cancel, and it clears `ended` to keep a dialog open while the answer is unusable. The
 * functions at the end run a dialog and turn a cancel into an empty result. TableDialog holds the
 * choice of a table, and its subclasses renew what depends on it in TableChanged.
 */
#include "chart/dialogs/field_dialogs.h"

#include <algorithm>
#include <string>
#include <vector>

#include "data/records/client_sort.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "forms/runtime/userenv/query_editor.h"
#include "forms/runtime/userenv/user_list.h"
#include "lang/interp/values/dialog_arrays.h"
#include "resources/app/startup.h"
#include "resources/charts/pages.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Of all tables that the user sees.
class TableDialog : public ADialZv {
 public:
  TableDialog(const char* form, const char* list, int16_t table)
      : ADialZv(form),
        fList(list),
        fTables(BuildVisibleTableList(ListOrder::kTitles)),
        fTable(table) {
    // A table that the user can't see isn't in the list, so the first visible one takes its place.
    // With no visible tables it is 0, which the subclasses must cope with.
    const bool isSeen = std::ranges::find(fTables, table, &VisibleTable::table) != fTables.end();
    if (!isSeen) fTable = fTables.empty() ? int16_t{0} : fTables[0].table;
  }

  int16_t GetTable() const { return fTable; }

 protected:
  // Called when the dialog opens and when another table is chosen, with GetTable already giving
  // the new one. It isn't called from the constructor, where the subclass doesn't exist yet.
  virtual void TableChanged() = 0;

  void InitObjects() override {
    VZvVariables& variables = *Context().variables;
    NewNamedTextArray(variables, fList);
    // `shown` stays 0, no row, if there are no tables.
    int32_t row = 0, shown = 0;
    for (const VisibleTable& one : fTables) {
      AppendToNamedTextArray(variables, fList, ++row, GetTableDisplayName(one.table));
      if (one.table == fTable) shown = row;
    }
    SetDialogNumVariable(Context(), fList, shown);
    TableChanged();
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    const int32_t row = GetDialogNumVariable(Context(), fList);
    const bool isRow = row >= 1 && row <= std::ssize(fTables);
    // Without a valid row the table stays as it was, so a click beside the rows doesn't count as a
    // change.
    const int16_t table = isRow ? fTables[static_cast<size_t>(row - 1)].table : fTable;
    // The new table is stored before the call, because TableChanged asks GetTable for it. An
    // unchanged table doesn't renew the list, which would lose the chosen field.
    if (std::exchange(fTable, table) != table) TableChanged();
    return 1;
  }

 private:
  const char* const fList;
  const std::vector<VisibleTable> fTables;
  int16_t fTable;
};

class FieldDialog final : public TableDialog {
 public:
  FieldDialog(int16_t table, bool withPictures)
      : TableDialog("ct_ChooseField", "vListTables", table), fWithPictures(withPictures) {}

  int16_t GetField() const { return fField; }

 private:
  void TableChanged() override {
    constexpr uint8_t kSubtable = 7, kBlob = 30;
    VZvVariables& variables = *Context().variables;
    BeginDialogUpdate(Context());
    NewNamedTextArray(variables, "vListFields");
    fFields.clear();
    // The field belonged to the former table, so the choice is dropped, and the OK button stays
    // disabled until a new one is made.
    fField = 0;
    // Needs the namespace, as the member GetTable hides the function that finds the definition.
    const TableDefinition table = zv::GetTable(GetTable());
    const std::vector<int16_t> visible =
        table ? BuildVisibleFieldList(table, ListOrder::kTitles) : std::vector<int16_t>();
    for (const int16_t field : visible) {
      const uint8_t type = table.Field(field).type;
      // Skipped fields go into neither the vector nor the array, so the rows of both still agree.
      if (type == kSubtable || type == kBlob || (type == kPictureField && !fWithPictures)) continue;
      fFields.push_back(field);
      AppendToNamedTextArray(variables, "vListFields", static_cast<int32_t>(fFields.size()),
                             table.Field(field).name);
    }
    EnableVariable("vOK", false);
    EndDialogUpdate(Context());
  }
  int32_t HandleHit(DialogHit& hit) override {
    // The base class goes first: if the table has changed, the list of fields is renewed before
    // its row is read.
    if (TableDialog::HandleHit(hit) == 0) return 0;
    const int32_t row = GetDialogNumVariable(Context(), "vListFields");
    const bool isRow = row >= 1 && row <= std::ssize(fFields);
    fField = isRow ? fFields[static_cast<size_t>(row - 1)] : int16_t{0};
    EnableVariable("vOK", fField != 0);
    // A hit that would close the dialog without a field, such as a double click on a table, leaves
    // it open.
    if (fField == 0) hit.ended = false;
    return 1;
  }

  const bool fWithPictures;
  std::vector<int16_t> fFields;  // that show
  int16_t fField = 0;
};

class RecordsDialog final : public TableDialog {
 public:
  explicit RecordsDialog(int16_t table) : TableDialog("ct_MergeSelection", "vList", table) {}

 private:
  int32_t CountRecords() const {
    const TableState* state = StateOfTable(GetTable());
    // A table without a state counts as having no records selected, which disables both buttons.
    return state ? state->selectionCount : 0;
  }
  void TableChanged() override {
    SelectAllIfEmpty(GetTable());  // he hasn't looked at it yet
    // The criteria were made for the former table and its fields. Within one table they are kept,
    // so the next search starts from them.
    fQuery.clear();
    ShowCount();
  }
  void ShowCount() {
    const int32_t count = CountRecords();
    BeginDialogUpdate(Context());
    SetDialogTextVariable(Context(), "vMessage",
                          TextOf(kCountOfRecordsText) + std::to_string(count));
    EnableVariable("vOK", count > 0);
    EnableVariable("vSort", count > 0);
    EndDialogUpdate(Context());
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (TableDialog::HandleHit(hit) == 0) return 0;
    if (IsHitObject("vSearch")) RunQueryEditor(GetTable(), fQuery);
    // The result of sorting is ignored, since the count is read again below in either case.
    if (IsHitObject("vSort")) std::ignore = SortSelection(GetTable(), SortEditor::kAlways);
    ShowCount();
    // Tested after the search, which may have found nothing; the dialog then stays open for
    // another try.
    if (CountRecords() == 0) hit.ended = false;
    return 1;
  }

  std::vector<QueryCriterion> fQuery;
};

class FormatDialog final : public ADialZv {
 public:
  explicit FormatDialog(std::string format)
      : ADialZv("ct_FieldFormat"), fFormat(std::move(format)) {}

  const std::string& GetFormat() const { return fFormat; }

 private:
  void InitObjects() override {
    FillTextArrayFromStringList(*Context().variables, "vList", kChartFormatTexts.list);
    // No row is chosen at first, even if the format is one of the list, and the entry shows the
    // format that was passed in.
    SetDialogNumVariable(Context(), "vList", 0);
    SetDialogTextVariable(Context(), "vFormat", fFormat);
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    // Copied only when the list itself was hit. At other hits it would overwrite a format typed by
    // hand.
    if (IsHitObject("vList"))
      SetDialogTextVariable(Context(), "vFormat", GetDialogTextVariable(Context(), "vList"));
    // The entry decides, so a format that isn't in the list is accepted, too.
    fFormat = GetDialogTextVariable(Context(), "vFormat").View();
    return 1;
  }

  std::string fFormat;
};

class NameDialog final : public ADialZv {
 public:
  explicit NameDialog(bool offersChart) : ADialZv("ct_HLPublish"), fOffersChart(offersChart) {}

  const std::string& GetName() const { return fName; }
  bool IsChart() const { return fIsChart; }

 private:
  void InitObjects() override { ShowObject("vChart", ObjectsBy::kVariable, fOffersChart); }
  int32_t HandleHit(DialogHit& hit) override {
    constexpr size_t kLongest = 31;
    if (hit.cancelled) return 0;
    // Longer names are cut without a message: of 40 characters the first 31 remain.
    fName = GetDialogTextVariable(Context(), "vName").View().substr(0, kLongest);
    fIsChart = GetDialogNumVariable(Context(), "vChart") != 0;
    // An empty name can't be confirmed, so an empty result of RunEditionNameDialog means that the
    // user has cancelled.
    if (fName.empty()) hit.ended = false;
    return 1;
  }

  const bool fOffersChart;
  std::string fName;
  bool fIsChart = false;
};

class EditionDialog final : public ADialZv {
 public:
  explicit EditionDialog(const std::vector<std::string>& names)
      : ADialZv("ct_HLChoose"), fNames(names) {}

  // Needs a list with at least one name; RunEditionDialog sees to that.
  const std::string& GetName() const { return fNames[fRow - 1]; }

 private:
  void InitObjects() override {
    NewNamedTextArray(*Context().variables, "vList");
    int32_t row = 0;
    for (const std::string& name : fNames)
      AppendToNamedTextArray(*Context().variables, "vList", ++row, name);
    SetDialogNumVariable(Context(), "vList", 1);
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    fRow = static_cast<size_t>(GetDialogNumVariable(Context(), "vList"));
    // A negative row becomes a huge number in the cast and fails here as well. fRow goes back to 1
    // so that GetName keeps a valid index while the dialog stays open.
    if (fRow < 1 || fRow > fNames.size()) hit.ended = false, fRow = 1;
    return 1;
  }

  // A reference, so the caller's list must live as long as the dialog.
  const std::vector<std::string>& fNames;
  size_t fRow = 1;
};

}  // namespace

std::string RunEditionNameDialog(bool* asChart) {
  NameDialog dialog(asChart != nullptr);
  if (dialog.DoModal() == 0) return {};
  // Written only after a confirmed dialog; on a cancel the caller's value stays as it was. A null
  // pointer hides the choice of a chart.
  if (asChart) *asChart = dialog.IsChart();
  return dialog.GetName();
}

std::string RunEditionDialog(const std::vector<std::string>& names) {
  EditionDialog dialog(names);
  // The list is tested first, so with no names the dialog doesn't open, and the result is empty as
  // after a cancel.
  return !names.empty() && dialog.DoModal() != 0 ? dialog.GetName() : std::string();
}

std::optional<ChosenField> RunChooseFieldDialog(int16_t table, bool withPictures) {
  FieldDialog dialog(table, withPictures);
  if (dialog.DoModal() == 0 || dialog.GetField() == 0) return {};
  return ChosenField{dialog.GetTable(), dialog.GetField()};
}

bool RunFieldFormatDialog(ValueFormat& format) {
  FormatDialog dialog(format.text);
  if (dialog.DoModal() == 0) return false;
  // The whole format is replaced, its date and time parts included, as FormatFromText works them
  // out from the text.
  format = FormatFromText(dialog.GetFormat());
  return true;
}

int16_t RunRecordsDialog(int16_t table) {
  RecordsDialog dialog(table);
  // Gives only the table: the records themselves are that table's current selection. 0 means a
  // cancel, and this function doesn't restore a selection that was changed in the dialog.
  return dialog.DoModal() == 0 ? int16_t{0} : dialog.GetTable();
}

}  // namespace zv
