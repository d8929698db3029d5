#include "forms/runtime/userenv/open_records.h"

#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/window_table.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/string.h"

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

void AddRecord(saisierec& entry, std::string& texts) {
  texts += std::string(GetTableName(entry.tableNumber).View()) + kLineEnd;
  entry.ForEachObject([&](VFormObject& object) {
    const VFormObject::FieldInfo info = object.GetFieldInfo();
    if (!info || !info.buffer) return false;
    texts += std::string(info.definition.Field(info.field).name.View()) + kTab;
    texts += std::string_view(ByteView(TextOf(object), kMacCharSet));
    texts += kLineEnd;
    return false;
  });
}

// Below another one, the form may have lost its record to it.
bool ShowsRecord(const saisierec& entry) {
  const TableState* state = StateOfTable(entry.tableNumber);
  return state && (!entry.window.IsDetached() || entry.isSubrecordEntry ||
                   state->record == entry.recordNumber);
}

}  // namespace

std::string TextOfOpenRecords() {
  std::string texts;
  for (saisierec* entry : OpenEntries()) {
    const WindowEntry* window = FindWindowEntry(entry->GetEntryWindow());
    const bool isOwn = window && window->owner == gProcesses.Current();
    if (isOwn && !entry->IsListForm() && !entry->GetDialogContext() && ShowsRecord(*entry))
      AddRecord(*entry, texts);
  }
  return texts;
}

}  // namespace zv
