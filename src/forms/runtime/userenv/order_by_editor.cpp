#include "forms/runtime/userenv/order_by_editor.h"

#include <memory>

#include "data/records/data_host.h"
#include "data/structure/chooser_lists.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/userenv/formula_editor.h"
#include "forms/runtime/userenv/sort_criteria.h"
#include "lang/tokens/token_stream.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_port.h"
#include "shell/dialog_class.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kFields[] = "tFields", kCriteria[] = "tSortedFields";

class ADialOrderBy final : public ADialZv {
 public:
  explicit ADialOrderBy(TableState& state)
      : ADialZv("Order By"),
        fTable(GetTable(state.table)),
        fFields(std::make_unique<HList>()),
        fRows(std::make_unique<HList>()),
        fCriteria(state.table, state.sortCriteria, *fRows) {}

 private:
  void BeforeOpen() override {
    constexpr uint16_t kSortableFields = kSortedByText | kWithoutSubtables | kWithoutBlobs |
                                         kByTitles | kWithoutTexts | kWithoutPictures;
    BuildTableFieldList(fTable, FieldListKind::kRelatedFields, kSortableFields, *fFields);
    ShowList(kFields, *fFields);
    ShowList(kCriteria, *fRows);
  }

  void InitObjects() override { UpdateButtons(); }

  int32_t HandleHit(DialogHit&) override {
    if (IsHitObject("bOne")) {
      AppendAndGoOn();
    } else if (IsHitObject("bRemoveOne")) {
      fCriteria.Delete(SelectedCriterion());
    } else if (IsHitObject("bRemoveAll")) {
      fCriteria.DeleteAll();
    } else if (IsHitObject("bAdd")) {
      AddFormula();
    } else if (IsHitObject("bEdit")) {
      EditSelectedCriterion();
    }
    ShowList(kCriteria, *fRows);
    UpdateButtons();
    return 1;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    const ListHit hit = ClassifyHit(object, event, kFields, kCriteria);
    if (hit == ListHit::kAppend) {
      AppendSelectedField();
    } else if (hit == ListHit::kInsert) {
      if (AppendSelectedField()) MoveToDrop(fCriteria.Count() - 1);
    } else if (hit == ListHit::kMove) {
      MoveToDrop(SelectedCriterion());
    } else if (hit == ListHit::kRemove) {
      fCriteria.Delete(SelectedCriterion());
    } else if (DialogNameEquals(object, kCriteria) &&
               (IsClickOnDirection(event) || IsSpace(event))) {
      fCriteria.Turn(SelectedCriterion());
    } else if (DialogNameEquals(object, kCriteria) && event == kEventDoubleClick) {
      EditSelectedCriterion();
    } else {
      return;
    }
    BeginDialogUpdate(Context());
    ShowList(kCriteria, *fRows);
    UpdateButtons();
    EndDialogUpdate(Context());
  }

  void ShowList(const char* variable, HList& list) {
    SetDialogNumVariable(Context(), variable, AddrToRef(&list));
  }

  void UpdateButtons() {
    const bool hasCriteria = fCriteria.Count() > 0;
    EnableVariable("bRemoveOne", SelectedCriterion() >= 0);
    EnableVariable("bRemoveAll", hasCriteria);
    EnableVariable("bEdit", SelectedCriterion() >= 0);
    EnableVariable("bOK", hasCriteria);
  }

  int32_t SelectedCriterion() const { return HListGetSelectedRow(*fRows) - 1; }

  void AddFormula() {
    OwnedHandle formula = NewTokenStream();
    if (formula && OpenFormulaEditor(fTable, formula.get(), FormulaUse::kValue))
      fCriteria.Append(std::move(formula));
  }

  void EditSelectedCriterion() {
    const int32_t selected = SelectedCriterion();
    if (selected < 0) return;
    OwnedHandle formula = fCriteria.FormulaOf(selected);
    if (formula && OpenFormulaEditor(fTable, formula.get(), FormulaUse::kValue))
      fCriteria.SetFormula(selected, std::move(formula));
  }

  bool AppendSelectedField() {
    const HListItem* item = HListGetSelectedItem(*fFields);
    return item && fCriteria.Append(PlaceOfItem(*item));
  }

  void MoveToDrop(int32_t criterion) {
    const int32_t row = GetDropRow();
    fCriteria.Move(criterion, (row > 0 ? row : fCriteria.Count()) - 1);
  }

  // So that one click after the other appends the fields in their order.
  void AppendAndGoOn() {
    if (!AppendSelectedField()) return;
    const int32_t row = HListGetSelectedRow(*fFields);
    if (HListItem* next = HListGetRowItem(fFields.get(), row + 1)) {
      HListSelectItem(*fFields, *next);
    } else {
      HListSelectNothing(*fFields);
    }
    ShowList(kFields, *fFields);
  }

  bool IsSpace(int32_t event) {
    const EventRecord* key = Context().event;
    return event == kEventBeforeKey && key && key->what == kKeyDown &&
           (key->message & 0xFF) == ' ' && SelectedCriterion() >= 0;
  }

  // The second of two quick clicks turns it back.
  bool IsClickOnDirection(int32_t event) {
    if (event != kEventClick && event != kEventDoubleClick) return false;
    constexpr int16_t kFromRight = 21, kToRight = 5;
    const EventRecord* click = Context().event;
    if (!click || click->what != kMouseDown || SelectedCriterion() < 0) return false;
    Point where = click->where;
    GlobalToLocal(&where);
    Rect strip = HListGetRowRect(*fRows, SelectedCriterion() + 1);
    strip.left = static_cast<int16_t>(strip.right - kFromRight);
    strip.right = static_cast<int16_t>(strip.right - kToRight);
    return PtInRect(where, &strip);
  }

  const TableDefinition fTable;
  const std::unique_ptr<HList> fFields, fRows;
  ATriArray fCriteria;
};

}  // namespace

void RunOrderByDialog(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  const bool isAccepted = ADialOrderBy(*state).DoModal() != 0;
  state->sortCriteriaUsed = !isAccepted;
  StopFlag() = !isAccepted;
}

void InstallOrderByEditor() { gDataHost.EditSortCriteria = RunOrderByDialog; }

}  // namespace zv
