#include "forms/runtime/userenv/open_records.h"

#include <algorithm>

#include "data/records/saved_records.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/grid/cell_kind.h"
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/model/runtime/text_entry.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_loop.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/value_display.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/values/field_value.h"
#include "net/link/unsaved_work.h"
#include "platform/base/clock.h"
#include "resources/net/link.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/session.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/string.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kTab = '\t', kLineEnd = '\r';

// What is being typed has not reached the record yet.
VText TextOf(VFormObject& object) {
  VText text;
  if (const VFrameTextEdit* frame = object.GetEditFrame()) {
    frame->GetText(text);
  } else {
    object.GetValueText(text);
  }
  return text;
}

// A cell that is open has its text in an editor.
void AddRowsOfListBox(VFormGrid& list, std::string& texts) {
  const VFormGrid::Cell open = list.GridView().GetEditCell();
  for (int32_t row = 1; row <= list.Rows().Count(); ++row) {
    for (int32_t column = 1; column <= list.CountColumns(); ++column) {
      const GridColumn& settings = *list.Column(column);
      const TypedValue* array = list.Rows().Column(column);
      if (!settings.isVisible || !array || settings.font.font == kPasswordFont) continue;
      const bool isOpen = list.GetEditFrame() && open.column == column && open.row == row;
      texts += isOpen ? std::string(ByteView(TextOf(list), kMacCharSet))
                      : FormatValueKindForDisplay(CellValue(settings, *array, row));
      texts += kTab;
    }
    texts += kLineEnd;
  }
}

void AddObject(VFormObject& object, std::string& texts) {
  const ControlRecord* control = AsControlRecord(&object.GetRecord());
  if (control && control->text.font == kPasswordFont) return;  // nobody can copy these
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  const bool isVariable =
      !info && dynamic_cast<VFormObject_TextEntry*>(&object) && object.IsEnterable();
  if ((info && info.buffer) || isVariable) {
    const PStr<31> name =
        info ? info.definition.Field(info.field).name : object.GetDesignation().variable.name;
    texts += std::string(name.View()) + kTab;
    texts += std::string_view(ByteView(TextOf(object), kMacCharSet));
    texts += kLineEnd;
  } else if (auto* list = dynamic_cast<VFormGrid*>(&object)) {
    AddRowsOfListBox(*list, texts);
  }
}

void AddRecord(VFormContext& form, std::string& texts) {
  texts += std::string(GetTableDisplayName(form.GetTable()).View()) + kLineEnd;
  form.ForEachObject([&](VFormObject& object) {
    AddObject(object, texts);
    return false;
  });
}

void AddValues(TableDefinition table, RecordBuffer* record, std::string& texts) {
  for (int16_t field = 1; field <= table.FieldCount(); ++field) {
    OwnedValue value;
    GetFieldValueAsValue(table, record, field, value);
    if (value.type == kZvPicture || value.type == kZvBlob || value.type == kZvUndefined) continue;
    texts += std::string(table.Field(field).name.View()) + kTab;
    texts += FormatValueKindForDisplay(value) + kLineEnd;
  }
}

// They are stored with their record.
void AddSubrecords(TableDefinition table, RecordBuffer* record, std::string& texts) {
  for (int16_t field = 1; record && field <= table.FieldCount(); ++field) {
    if (!table.Field(field).IsSubtable()) continue;
    const Subrecords* subrecords = GetSubrecordOfField(table, record, field);
    if (!subrecords) continue;
    for (const auto& subrecord : subrecords->all) {
      texts += std::string(table.Field(field).name.View()) + kLineEnd;
      AddValues(table.Subtable(field), subrecord.get(), texts);
    }
  }
}

// Those that the server has, but would forget with the transaction that they belong to.
void AddSavedRecords(const std::vector<SavedRecord>& records, std::string& texts) {
  for (const SavedRecord& saved : records) {
    const TableDefinition table = GetTable(saved.table);
    texts += std::string(GetTableDisplayName(table).View()) + kLineEnd;
    AddValues(table, saved.values.get(), texts);
  }
}

void AddEnteredRow(EntryList* list, std::string& texts) {
  if (list && list->GetEnteredRow() != kNoRow) AddRecord(list->Context(), texts);
}

// Below another one, the form may have lost its record to it.
bool ShowsRecord(const saisierec& entry) {
  const TableState* state = StateOfTable(entry.tableNumber);
  return state && (!entry.window.IsDetached() || entry.isSubrecordEntry ||
                   state->record == entry.recordNumber);
}

// --- Other processes ---

// The innermost form that the process shows, but for the program's own dialogs. Null: none.
saisierec* EntryOfProcess(ProcessNumber process) {
  const auto& entries = OpenEntries();
  const auto found = std::find_if(entries.rbegin(), entries.rend(), [process](saisierec* entry) {
    return !entry->GetDialogContext() && GetProcessOfWindow(entry->GetEntryWindow()) == process;
  });
  return found == entries.rend() ? nullptr : *found;
}

bool HasTypedRecord(ProcessNumber process) {
  const ATaskSwitcher worksForIt(process);
  return std::ranges::any_of(OpenEntries(), [process](saisierec* entry) {
    return !entry->GetDialogContext() && GetProcessOfWindow(entry->GetEntryWindow()) == process &&
           (entry->IsListForm() || ShowsRecord(*entry)) && entry->MayModify() &&
           entry->record.HasUserChanged();
  });
}

// Its process can't ask about it. The wish to quit is withdrawn from there, or it would ask, too,
// as soon as it can.
bool MayLoseTypedRecord(ProcessNumber process) {
  if (!HasTypedRecord(process)) return true;
  WithdrawProcessMessage(kQuitMessage);
  return AlertDanger(nullptr, kAskQuitUnsavedText) || MustDialogsEnd();
}

enum class Answer { kNone, kLeaves, kGoesOn };

// Who doesn't look at his messages has nothing to say, so the user is asked here. One that a form
// has left to its process is passed on when that ends: coming later, it would cancel the next
// question.
Answer AnswerOf(ProcessNumber process, uint32_t ticks) {
  constexpr uint32_t kPatience = kPatienceForWork + 60;  // then its method has ended, if it can
  if (HasProcessMessage(kQuitMessage, process)) {
    if (ticks <= kPatience) return Answer::kNone;
    return MayLoseTypedRecord(process) ? Answer::kLeaves : Answer::kGoesOn;
  }
  const saisierec* entry = EntryOfProcess(process);
  if (!entry) return IsClosingForm(process) ? Answer::kNone : Answer::kLeaves;
  // Between his answer and the end of the entry the record is stored, which may take its time.
  const bool isAtWork =
      entry->IsBusy() || entry->entryDone || GetProcessState(process) != kProcessWaitsForEvent;
  return isAtWork ? Answer::kNone : Answer::kGoesOn;
}

bool LeavesItsRecords(ProcessNumber process) {
  constexpr int32_t kSleepTicks = 5;
  uint32_t lastTaken = TickCount();  // a message by the process
  BringProcessToFront(process);
  PostProcessMessage(process, kQuitMessage);
  Answer answer = Answer::kNone;
  while (answer == Answer::kNone && !gProcesses.MustStop()) {
    EventRecord event;
    if (ProcGetNextEvent(EventMaskOf(kUpdateEvent), event, kSleepTicks))
      SendWindowEvent(reinterpret_cast<WindowRef>(event.message), event);
    if (!HasProcessMessage(kQuitMessage, process)) lastTaken = TickCount();
    answer = AnswerOf(process, TickCount() - lastTaken);
  }
  return answer != Answer::kGoesOn;
}

}  // namespace

std::string TextOfOpenRecords() {
  std::string texts;
  for (saisierec* entry : OpenEntries()) {
    const WindowEntry* window = FindWindowEntry(entry->GetEntryWindow());
    const TaskUser* user = window ? GetTaskUser(window->owner) : nullptr;
    const bool isOfVisitor = user && user->isWeb;
    if (!window || isOfVisitor || entry->GetDialogContext()) continue;
    const ATaskSwitcher worksForIt(window->owner);
    if (entry->IsListForm()) {
      AddEnteredRow(ListOfForm(*entry), texts);
    } else if (ShowsRecord(*entry)) {
      AddRecord(*entry, texts);
      if (!entry->isSubrecordEntry)
        AddSubrecords(entry->GetTable(), entry->GetRecordBuffer(), texts);
      entry->ForEachObject([&](VFormObject& object) {
        AddEnteredRow(ListOfSubform(&object), texts);
        return false;
      });
    }
  }
  for (ProcessNumber process = 0; process <= LastProcessSlot(); ++process) {
    const TaskUser* user = GetTaskUser(process);
    const std::vector<SavedRecord>* saved = gSavedByForms.Of(process);
    if (saved && !(user && user->isWeb)) AddSavedRecords(*saved, texts);
  }
  return texts;
}

bool LeaveRecordsOfOthers() {
  for (ProcessNumber process = 1; process <= LastProcessSlot(); ++process) {
    const TaskUser* user = process == gProcesses.Current() ? nullptr : GetTaskUser(process);
    if (user && !user->isWeb && EntryOfProcess(process) && !LeavesItsRecords(process)) return false;
  }
  return true;
}

bool LeaveDatabase() {
  gLeavesDatabase.Raise();
  if (LeaveUnsavedWork(WorkOf::kUser) && gDesignHost.LeaveDesign()) return true;
  gLeavesDatabase.Lower();
  WithdrawProcessMessage(kQuitMessage);  // who has agreed passes it on, and all would begin anew
  return false;
}

}  // namespace zv
