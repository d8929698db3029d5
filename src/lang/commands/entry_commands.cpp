#include "lang/commands/entry_commands.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/lists_behind.h"
#include "data/records/selection.h"
#include "data/structure/form_reference.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/entry_loop.h"
#include "forms/runtime/entry/entry_record.h"
#include "forms/runtime/list/selection_entry.h"
#include "lang/commands/form_windows.h"
#include "lang/commands/object_args.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/lang/entry_commands.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// --- Records ---

bool HasScrollBars(const CommandParams& params) {
  return !HasStar(params, 1) && !HasStar(params, 2);
}

void AddRecord(CommandParams& params) {
  SetOK(false);
  if (!MayWaitWithForm(params)) return;
  const TableState* state = ArgTableState(params);
  if (!state) return;
  const int16_t table = state->table;
  const auto atPlace = GetSelectedRecordNumber(state->position, table);
  LoadRecord(kNewRecord, table);
  const bool isAdded = RunRecordEntry(GetTable(table), {.showScrollBars = HasScrollBars(params)});
  if (!isAdded) {
    UnloadCurrentRecord(table);  // what it was to become would be stored by a later line
    // The form's method may have saved it, which selects it.
    if (GetSelectedRecordNumber(state->position, table) == atPlace) NoteNoRecordInTurn(*state);
  }
  SetOK(isAdded);
}

void ModifyRecord(CommandParams& params) {
  SetOK(false);
  if (!MayWaitWithForm(params)) return;
  const int16_t table = ArgTableOrDefault(params);
  const TableState* state = StateOfTable(table);
  if (!state || !HasRecordInTurn(*state)) return;
  const int32_t position = state->position;
  const ListsBehind others(table);
  LoadFromVisitors(*state, [&] {
    UnloadCurrentRecord(table);
    LoadRecord(GetSelectedRecordNumber(position, table), table, kAllRelations);
  });
  if (DropRecordThatIsGone(table)) return;
  if (state->lockedByOther) return ShowRecordLockedAlert(table);
  if (state->record < 0) return;
  SetOK(RunRecordEntry(GetTable(table), {.showScrollBars = HasScrollBars(params)}));
}

// Once, into the window that the process draws in: the next update of the window takes it away.
void DrawRecord(CommandParams& params) {
  const TableState* state = ArgTableState(params);
  if (!state || state->record == kNoRecord || CurrentTaskUser()->isWeb) return;
  const FormReference& reference = state->forms->outputForm;
  const int16_t position = FormReferenceIndex(reference);
  if (position == 0) return;
  const TableDefinition table = GetTable(state->table);
  if (!UserBelongsToGroup(table.Form(position).accessGroup)) return ShowNoAccessAlert();
  VFormContext form(table, false);
  if (!form.LoadForm(reference, true)) return;
  gDebugger.CloseTraceWindow();
  const WindowRef window = GetProcessFormWindow();
  form.SetWindow(std::make_unique<VFormWindow>(window));
  form.SetCurrentPage(1);
  form.DispatchFormEvent(kEventLoad);
  form.PrepareObjectsForRecord();
  const StPort port(GetWindowPort(window));
  Rect bounds;
  form.DrawInRect(GetWindowPortBounds(window, &bounds));
  form.SetWindow(nullptr);
}

// --- Selections ---

template <bool kModifies>
void OpenSelection(CommandParams& params) {
  SetOK(false);
  if (!MayWaitWithForm(params)) return;
  auto [table, next] = ArgLeadingTable(params);
  SelectionEntryOptions options{.modify = kModifies, .highlightMode = HighlightMode::kSeveral};
  if (HasArg(params, next) && ArgValue(params, next).type != kZvBoolean && !HasStar(params, next)) {
    const int32_t mode = ArgLongint(params, next++);
    if (mode < 0 || mode > static_cast<int32_t>(HighlightMode::kSeveral))
      return RaiseError(params, kUnresolvedNameError);
    options.highlightMode = static_cast<HighlightMode>(mode);
  }
  if (HasArg(params, next) && !HasStar(params, next))
    options.enterRowsInPlace = ArgBoolean(params, next++);
  options.forceList = HasStar(params, next);
  options.showScrollBars = !options.forceList || HasStar(params, next + 1);
  if (table == 0 && options.forceList) table = 1;
  if (table == 0) return RaiseError(params, kNoTableError);
  gDebugger.CloseTraceWindow();
  RunSelectionEntry(table, options);
}

// Highlighted text. Places count from 1 here, from 0 in the editors. Both stand last.

int StartArgument(const CommandParams& params) { return params.Count() - 1; }
bool NamesObject(const CommandParams& params) { return params.Count() > 2; }

EditedRange RangeOfFocus(const CommandParams& params) {
  EntryHost* entry = StatementEntry(params);
  VFormObject* object = entry ? entry->GetCurrentObject() : nullptr;
  const VFrameTextEdit* editor = object ? object->GetEditFrame() : nullptr;
  EditedRange range{-2, -3};
  if (editor) editor->GetSelection(range.start, range.end);
  return {range.start + 1, range.end + 1};
}

void GetHighlightedText(CommandParams& params) {
  std::optional<EditedRange> range;
  if (NamesObject(params))
    range = GetMatchingObjectSelection(StatementForm(params), *ArgObjects(params).objects);
  if (!range) range = RangeOfFocus(params);
  SetArgumentLongint(params, StartArgument(params), range->start);
  SetArgumentLongint(params, StartArgument(params) + 1, range->end);
}

void HighlightText(CommandParams& params) {
  constexpr int32_t kLast = 32000;
  auto* entry = dynamic_cast<saisierec*>(StatementEntry(params));
  if (!entry) return;
  const auto place = [&](int n) { return ValueToLongint(GetArgumentValue(params, n)) - 1; };
  if (NamesObject(params)) entry->SetTargetObjectRef(ArgObjects(params).objects);
  entry->focus.RequestSelection({.start = std::max(place(StartArgument(params)), 0),
                                 .end = std::min(place(StartArgument(params) + 1), kLast)});
}

}  // namespace

void InstallEntryCommands() {
  RegisterCommand(kAddRecordCommand, AddRecord);
  RegisterCommand(kModifyRecordCommand, ModifyRecord);
  RegisterCommand(kDrawRecordCommand, DrawRecord);
  RegisterCommand(kShowSelectionCommand, OpenSelection<false>);
  RegisterCommand(kModifySelectionCommand, OpenSelection<true>);
  RegisterCommand(kGetHighlightedTextCommand, GetHighlightedText);
  RegisterCommand(kHighlightTextCommand, HighlightText);
}

}  // namespace zv
