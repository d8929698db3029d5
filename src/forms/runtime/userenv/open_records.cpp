#include "forms/runtime/userenv/open_records.h"

#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_window.h"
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

}  // namespace

std::string TextOfOpenRecords() {
  std::string texts;
  ForEachWindowEntry([&](const WindowEntry& window) {
    saisierec* entry =
        window.owner == gProcesses.Current() ? EntryOfWindow(window.window) : nullptr;
    if (entry && !entry->IsListForm() && !entry->GetDialogContext()) AddRecord(*entry, texts);
    return false;
  });
  return texts;
}

}  // namespace zv
