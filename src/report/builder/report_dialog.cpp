/*
 * Runs the quick report dialog: a report area with a list of fields, a list of groups and buttons
 * around it. User actions change the area's report, and the area's listener calls ReportChanged,
 * which brings lists, pop-ups and buttons in line with it; so the report is the one source of what
 * is shown. OpenQuickReportForTable opens the dialog, takes the bytes that AfterClose wrote and
 * keeps them by table, for FirstReport to find the next time. Area() can be null before the area
 * is made or after it is gone, so entry points check it.
 */
#include "report/builder/report_dialog.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "data/records/table_state.h"
#include "data/structure/chooser_lists.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/userenv/sort_criteria.h"
#include "forms/runtime/userenv/table_designs.h"
#include "forms/runtime/userenv/user_commands.h"
#include "lang/interp/values/dialog_arrays.h"
#include "net/link/unsaved_work.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "plugins/external_windows.h"
#include "report/builder/builder_area.h"
#include "report/builder/builder_commands.h"
#include "report/builder/new_report.h"
#include "report/builder/report_files.h"
#include "report/model/report_stream.h"
#include "report/outputs/output.h"
#include "resources/report/reports.h"
#include "shell/dialog_class.h"
#include "shell/save_question.h"
#include "toolbox/core/last_error.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kFields[] = "hl_Fields", kGroups[] = "hl_Groups", kSearch[] = "v_Search",
               kOutputs[] = "dd_Output", kKinds[] = "dd_Kind";

// Reports that outlive their dialog, by table, for as long as the process or the user keeps them.
TableDesigns gReports(kAskLeaveReportsText);

// In the order of the pop-up.
std::vector<int16_t> OfferedOutputs() {
  std::vector<int16_t> outputs;
  // Kinds that aren't available leave no gap, so an item of the pop-up is a position in this list
  // plus 1, not a kind.
  for (int16_t kind = kQRFirstOutput; kind <= kQRLastOutput; ++kind)
    if (IsOutputAvailable(kind)) outputs.push_back(kind);
  return outputs;
}

bool ContainsText(std::string_view text, std::string_view wanted) {
  return VStr<255>(PView(text)).Find(VStr<255>(PView(wanted))) != 0;
}

// Items whose text has the wanted one somewhere, and what leads to them. Answers whether any stays.
bool FilterItems(HList& list, HListItem* first, std::string_view wanted) {
  bool stays = false;
  for (HListItem* item = first; item;) {
    // Read first, because the item may be deleted below.
    HListItem* const next = item->next;
    // Children are filtered before their parent, and even if the parent fits. A search for "City"
    // deletes "Name" below "Customers" and keeps "Customers", expanded, for its "City".
    const bool hasBelow = FilterItems(list, HListGetChildren(*item), wanted);
    const bool fits = hasBelow || ContainsText(item->text, wanted);
    item->isExpanded |= hasBelow;
    if (!fits) HListDeleteItem(list, *item);
    stays |= fits;
    item = next;
  }
  return stays;
}

// RunAndFinish compares the counts before and after a run to see whether a window came.
int CountExternalWindows() {
  int count = 0;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    count += IsExternalWindow(window);
  return count;
}

class CQuickReportDialog final : public ADialZv {
 public:
  CQuickReportDialog(int16_t table, const QuickReportOptions& options)
      : ADialZv("NQR_Dialog"),
        fTable(table),
        fOptions(options),
        fFields(std::make_unique<HList>()),
        fGroups(std::make_unique<HList>()) {}

  // Both are set in AfterClose and read by the caller once the dialog has ended.
  std::string bytes;
  DesignState state = DesignState::kAsBefore;
  int16_t TableOfReport() const { return fTable; }
  // Empty if there is nothing to save or no area.
  std::string GetChanged() {
    return Area() && !Area()->IsSaved() ? WriteReport(Area()->report) : std::string();
  }

 private:
  // --- The form ---

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    auto* area = new CQR_BuilderPlugin(place, this, fTable);
    fArea = area;
    area->ShowBar(kQROutputBar, false);  // the dialog has buttons of its own
    area->ShowBar(kQRDocumentBar, false);
    area->Begin(FirstReport());
    area->documentBytes = WriteReport(area->report);
    // Set after Begin, so filling the area doesn't call back into the dialog. InitObjects makes
    // the first call to ReportChanged.
    area->SetListener([this] { ReportChanged(); });
    area->SetObjectTaker([this](const ZvDragged& object, int32_t column, bool isDropped) {
      return TakeField(object, column, isDropped);
    });
    return area;
  }
  CQR_BuilderPlugin* Area() { return static_cast<CQR_BuilderPlugin*>(fArea.get()); }

  CQR_Document FirstReport() const {
    CQR_Document report(fTable);
    // A document from the options goes before the report kept for the table.
    const std::string kept = fOptions.document.empty() ? gReports.Find(fTable) : fOptions.document;
    // isFresh rules out only the kept report; a document that was passed in is still read.
    const bool hasOwn = !fOptions.isFresh || !fOptions.document.empty();
    const QROrigin origin = fOptions.document.empty() ? QROrigin::kHere : QROrigin::kDocument;
    if (hasOwn && ReadReport(kept, origin, report)) {
      report.table = fTable;
      return report;
    }
    // Also reached when the bytes can't be read.
    return fOptions.beginsWithList ? ReportOfList(fTable) : report;
  }

  void BeforeOpen() override {
    FillFields();
    ShowList(kFields, *fFields);
    ShowList(kGroups, *fGroups);
    VZvVariables& variables = *Context().variables;
    NewNamedTextArray(variables, kOutputs);
    int32_t item = 0;
    for (const int16_t kind : OfferedOutputs())
      AppendToNamedTextArray(variables, kOutputs, ++item, ReportCommandName(kind));
    NewNamedTextArray(variables, kKinds);
    // Items are the kinds plus 1; HandleHit takes the 1 off again. The kinds must be listed in the
    // order of their values.
    for (const CQR_Document::Kind kind : {CQR_Document::kList, CQR_Document::kCrossTable})
      AppendToNamedTextArray(variables, kKinds, kind + 1, ReportKindName(kind));
  }

  void InitObjects() override {
    if (!fOptions.hasSearch) ShowObject(kSearch, ObjectsBy::kVariable, false);
    ReportChanged();
  }

  // The form gets a reference, and the dialog goes on owning the list. Callers repeat this after
  // they have rebuilt the list.
  void ShowList(const char* variable, HList& list) {
    SetDialogNumVariable(Context(), variable, AddrToRef(&list));
  }

  // --- Fields ---

  void FillFields() {
    constexpr uint16_t kShown = kByTitles | kWithoutSubtables | kWithoutBlobs;
    BuildTableFieldList(
        GetTable(fTable),
        fOptions.showsRelated ? FieldListKind::kRelatedFields : FieldListKind::kOwnFields, kShown,
        *fFields);
    if (!fWanted.empty()) FilterItems(*fFields, fFields->items.first, fWanted);
    // Comes last, as filtering deletes and expands items.
    HListRebuildRows(*fFields);
  }

  FieldPlace SelectedField() const {
    const HListItem* item = HListGetSelectedItem(*fFields);
    // With nothing selected the place is empty, which callers test.
    return item ? PlaceOfItem(*item) : FieldPlace();
  }

  // As the last column, or in the first place of a cross table that is free.
  void AppendField() {
    const CQR_Document& report = Area()->report;
    if (report.kind == CQR_Document::kList) return AddField(report.CountColumns());
    constexpr int kRows = 1, kColumns = 0, kData = 2;
    // Rows are filled first, then columns. The data place comes last and is replaced even if it
    // has a field.
    for (const int place : {kRows, kColumns, kData})
      if (!report.ColumnAt(place)->source || place == kData) return AddField(place);
  }

  void AddField(int column) {
    if (const FieldPlace field = SelectedField(); field && Area())
      AddFieldToReport(*Area(), column, field);
    GoToReport();
  }

  // Where Undo takes back what was done.
  void GoToReport() {
    GotoDialogObject(Context(), "nqr_area");
    if (Area()) Area()->FocusCells();
  }

  // Asked during the drag as well, when the answer only tells whether the object is welcome. The
  // area counts columns from 1: a drop on 3 gives index 2.
  bool TakeField(const ZvDragged& object, int32_t column, bool isDropped) {
    const bool isField = DialogNameEquals(PView(object.name), kFields) && SelectedField();
    if (isField && isDropped) AddField(column - 1);
    return isField;
  }

  // --- Groups ---

  // The rows show the criteria by which the report is sorted.
  void FillGroups() {
    // The rows were built on the criteria, so they go before those are cleared.
    fCriteriaRows.reset();
    fCriteria.clear();
    const CQR_Document& report = Area()->report;
    for (const int16_t sorted : report.sortOrder) {
      // Each entry of the order gets a criterion, even one whose column has no source. Otherwise
      // the rows would no longer match the places that SelectedGroup answers.
      SortCriterion& criterion = fCriteria.emplace_back();
      criterion.ascending = sorted > 0;
      const QRSource& source = report.ColumnAt(std::abs(sorted) - 1)->source;
      const FieldPlace place = source ? source->GetField() : FieldPlace();
      if (place) {
        const auto table = static_cast<int16_t>(place.definition->number);
        criterion.field = place.field;
        // The report's own table is written as 0.
        criterion.fieldTable = table == fTable ? int16_t{0} : table;
      } else if (source) {
        criterion.formula = CopyHandleErr(source->GetTokens());
      }
    }
    // The selected row is remembered by number, since its item doesn't survive the rebuilding. If
    // there are fewer rows now, nothing is selected again.
    const int32_t selected = HListGetSelectedRow(*fGroups);
    fCriteriaRows = std::make_unique<ATriArray>(fTable, fCriteria, *fGroups);
    if (HListItem* row = HListGetRowItem(fGroups.get(), selected)) HListSelectItem(*fGroups, *row);
    ShowList(kGroups, *fGroups);
  }

  // The list has no formulas, so those are selected in the report. What was chosen last counts.
  void AddGroup() {
    const int column = Area()->selection.firstColumn - 1;
    const QRColumn* selected = Area()->report.ColumnAt(column);
    // A selected column that shows a plain field doesn't count here: if the list has a selection
    // too, the field of the list is grouped.
    const bool isFormula = !fFieldIsChosenLast && selected && selected->source &&
                           !selected->source->IsLost() && !selected->source->GetField();
    if (isFormula || !SelectedField())
      GroupReportByColumn(*Area(), column);
    else
      GroupReportBy(*Area(), SelectedField());
    GoToReport();
  }

  // Counts from 0, like the sort order. Callers check the range, because there may be no selected
  // row.
  int32_t SelectedGroup() const { return HListGetSelectedRow(*fGroups) - 1; }

  void TurnGroup() {
    std::vector<int16_t> order = Area()->report.sortOrder;
    const int32_t group = SelectedGroup();
    if (group < 0 || group >= std::ssize(order)) return;
    int16_t& sorted = order[static_cast<size_t>(group)];
    // The sign is the direction, so 3 becomes -3 and the column stays the same.
    sorted = static_cast<int16_t>(-sorted);
    QRAreaSetSortOrder(*Area(), order);
    GoToReport();
  }

  void MoveGroup() {
    std::vector<int16_t> order = Area()->report.sortOrder;
    const int32_t from = SelectedGroup(), row = GetDropRow(),
                  to = row > 0 ? row - 1 : static_cast<int32_t>(std::ssize(order)) - 1;
    if (from < 0 || from >= std::ssize(order) || to < 0 || to >= std::ssize(order)) return;
    const int16_t moved = order[static_cast<size_t>(from)];
    // Taken out before it is put in, so `to` is the final place: moving 0 to 2 in {1, 2, 3} gives
    // {2, 3, 1}.
    order.erase(order.begin() + from);
    order.insert(order.begin() + to, moved);
    QRAreaSetSortOrder(*Area(), order);
    GoToReport();
  }

  // The second of two quick clicks turns it back.
  bool IsClickOnDirection(int32_t event) {
    constexpr int16_t kFromRight = 21, kToRight = 5;
    if (event != kEventClick && event != kEventDoubleClick) return false;
    const EventRecord* click = Context().event;
    if (!click || click->what != kMouseDown || SelectedGroup() < 0) return false;
    Point where = click->where;
    GlobalToLocal(&where);
    Rect strip = HListGetRowRect(*fGroups, SelectedGroup() + 1);
    // The left edge is set first, since both are measured from the old right edge. A right edge of
    // 200 gives a strip from 179 to 195.
    strip.left = static_cast<int16_t>(strip.right - kFromRight);
    strip.right = static_cast<int16_t>(strip.right - kToRight);
    return PtInRect(where, &strip);
  }

  // --- What happens ---

  void ReportChanged() {
    // The area can report changes before the form is open, when there are no objects to update
    // yet.
    if (!Area() || !Context().isOpen) return;
    const CQR_Document& report = Area()->report;
    // The new table is stored in any case, and the old one compared with it. This must come before
    // FillGroups, which writes fields of fTable in a different way.
    if (std::exchange(fTable, report.table) != report.table) {  // a document of another one
      FillFields();
      ShowList(kFields, *fFields);
    }
    FillGroups();
    const std::vector<int16_t> outputs = OfferedOutputs();
    const auto chosen = std::ranges::find(outputs, report.output.kind);
    // If the report's output isn't offered, this is one past the last item.
    SetDialogNumVariable(Context(), kOutputs, static_cast<int32_t>(chosen - outputs.begin()) + 1);
    SetDialogNumVariable(Context(), kKinds, report.kind + 1);
    EnableVariable("b_Preview", GetReportCommand(*Area(), kQRPreview).isEnabled);
    EnableVariable("b_Run", GetReportCommand(*Area(), kQRRun).isEnabled);
    const int16_t output = report.output.kind;
    const bool isDocument = output == kQRToTextFile || output == kQRToWebPage;
    // The button is named after what it will do: run for outputs with pages, save for documents,
    // and the output's own name for the rest.
    int32_t runs = output;  // "Chart"
    if (HasPages(output)) runs = kQRRun;
    if (isDocument) runs = kQRSaveAs;
    SetDialogObjectLook(Context(), "b_Run", ObjectsBy::kVariable, PView(ReportCommandName(runs)));
    EnableVariable("b_Group", report.kind == CQR_Document::kList);
  }

  int32_t HandleHit(DialogHit& hit) override {
    CQR_BuilderPlugin* area = Area();
    if (!area) return !hit.cancelled;
    if (hit.object.IsEmpty() || IsHitObject("b_Done")) return Finish(hit);
    // Text still being typed in a cell must reach the report before a command uses it. A click in
    // the area itself is left to the area.
    if (!IsHitObject("nqr_area")) area->EndEditing();
    // Other objects leave this alone; a click on b_Group must not change what AddGroup goes by.
    if (IsHitObject(kFields) || IsHitObject("nqr_area")) fFieldIsChosenLast = IsHitObject(kFields);
    if (IsHitObject("b_Add")) AppendField();
    if (IsHitObject(kKinds)) {
      SwitchReportKind(
          *area, static_cast<CQR_Document::Kind>(GetDialogNumVariable(Context(), kKinds) - 1));
      GoToReport();
    }
    if (IsHitObject("b_Group")) AddGroup();
    if (IsHitObject("b_Preview")) area->Run(kQRPreview, {});
    if (IsHitObject("b_Run")) return RunAndFinish(hit);
    if (IsHitObject(kOutputs)) {
      // Built in the same order as the pop-up, so the item leads back to its kind.
      const std::vector<int16_t> outputs = OfferedOutputs();
      const int32_t item = GetDialogNumVariable(Context(), kOutputs);
      if (item >= 1 && item <= std::ssize(outputs))
        area->Run(outputs[static_cast<size_t>(item) - 1], {.number = 1});
    }
    return 1;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (!Area()) return;
    if (DialogNameEquals(object, kSearch)) return Search();
    const ListHit hit = ClassifyHit(object, event, kFields, kGroups);
    // The update is ended below the switch, so no case may return from within it.
    BeginDialogUpdate(Context());
    if (hit != ListHit::kNone) Area()->EndEditing();
    switch (hit) {
      case ListHit::kAppend: AppendField(); break;
      case ListHit::kInsert:
        // Always the field of the list; unlike AddGroup, this doesn't look at the report's
        // selection.
        GroupReportBy(*Area(), SelectedField());
        GoToReport();
        break;
      case ListHit::kMove: MoveGroup(); break;
      case ListHit::kRemove:
        UngroupReport(*Area(), SelectedGroup());
        QRAreaSetSelection(*Area(), {});  // that a second Delete would remove
        GoToReport();
        break;
      case ListHit::kNone:
        // Only events that ask for no change of a list can be clicks on the direction.
        if (DialogNameEquals(object, kGroups) && IsClickOnDirection(event)) TurnGroup();
    }
    EndDialogUpdate(Context());
  }

  void Search() {
    PStr<255> typed;
    GetEditedText(kSearch, typed);
    // Events that leave the text as it was would otherwise rebuild the list and lose its
    // selection.
    if (typed.View() == fWanted) return;
    fWanted = typed.View();
    BeginDialogUpdate(Context());
    FillFields();
    ShowList(kFields, *fFields);
    EndDialogUpdate(Context());
  }

  // Charts and spreadsheets have windows of their own, which are below the dialog until that ends.
  // Where none came, the user can change the report.
  int32_t RunAndFinish(DialogHit& hit) {
    const int before = CountExternalWindows();
    Area()->Run(kQRRun, {});
    // The area can be gone after a run, so it is checked again before its report is read.
    if (!Area()) return 1;
    const int16_t output = Area()->report.output.kind;
    const bool hasWindow = output == kQRToChart || output == kQRToTabulon;
    // With two windows before and three after, the dialog ends; with two and two it stays.
    if (!hasWindow || CountExternalWindows() <= before) return 1;
    // Only a request: Finish takes it back if the user won't leave the report.
    hit.ended = true;
    return Finish(hit);
  }

  // One that lies in a document is stored there, if the user wants that, however he leaves.
  int32_t Finish(DialogHit& hit) {
    Area()->EndEditing();
    // The question comes only when the dialog is really about to end. If the user refuses, it
    // stays open.
    if (hit.ended) {
      const WaitingQuit quit;
      if (MayLeaveReport(*Area(), Context().form->GetWindow()))
        quit.GoOn();
      else
        hit.ended = false;
    }
    return !hit.cancelled;
  }

  void AfterClose(bool) override {
    if (!Area()) return;
    Area()->EndEditing();
    // Written whether the dialog was accepted or not; the caller tells these apart by isAccepted.
    bytes = WriteReport(Area()->report);
    // Checked first, so a report with a document never counts as merely changed. Without either,
    // the state stays kAsBefore.
    if (!Area()->documentPath.IsEmpty())
      state = DesignState::kInDocument;  // or he didn't want it there
    else if (!Area()->IsSaved())
      state = DesignState::kChanged;
  }

  int16_t fTable;  // of the report
  const QuickReportOptions fOptions;
  const std::unique_ptr<HList> fFields, fGroups;
  std::string fWanted;
  bool fFieldIsChosenLast = false;  // in the list, not in the report
  // Declared before the rows that are built on them, so they are destroyed after those.
  std::vector<SortCriterion> fCriteria;
  std::unique_ptr<ATriArray> fCriteriaRows;
  FrameRef fArea;
};

void OpenFromMenu(int16_t table) { OpenQuickReportForTable(table); }

}  // namespace

QuickReportResult OpenQuickReportForTable(int16_t table, const QuickReportOptions& options) {
  // A table that doesn't exist gives an empty result, and no dialog.
  if (table < 1 || table > CountTables()) return {};
  CQuickReportDialog dialog(table, options);
  QuickReportResult result;
  {
    // Lets gReports ask for unsaved changes while the dialog runs. The block ends this before the
    // result is kept and while the dialog, which the lambda refers to, still exists.
    const TableDesigns::Open open(gReports, table, [&] { return dialog.GetChanged(); });
    result.isAccepted = dialog.DoModal() != 0;
  }
  result.bytes = dialog.bytes;
  // Kept under the table that the report has now, which differs from `table` if the user opened a
  // document of another one. Fresh reports are only returned.
  if (!options.isFresh && !result.bytes.empty())
    gReports.Keep(dialog.TableOfReport(), result.bytes, dialog.state);
  return result;
}

// Connects the kept reports with the menu command, the question about unsaved work and the end of
// a process.
void InstallQuickReports() {
  RegisterUserCommand(kQuickReportCommand, OpenFromMenu);
  RegisterUnsavedWork({.isThere = [] { return gReports.IsThere(); },
                       .mayLeave = [] { return gReports.MayLeave(); },
                       .keep = [](ProcessNumber process) { gReports.KeepOf(process); }});
  AtProcessEnd(kCloseDocumentsStep, [](ProcessNumber process) { gReports.AtEndOf(process); });
  InstallReportAreas();
}

}  // namespace zv
