// Records that are opened from a list. They get no window of their own: the entry that carries the
// list gives its window to a child entry, and takes it back when the child closes.
#pragma once

#include <optional>

#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"

namespace zv {

// A list that has a window for itself.
class saisierec_list : public saisierec, public VFormListContext {
 public:
  explicit saisierec_list(TableDefinition table);

  VFormContext& Context() override { return *this; }
  bool IsDrawingDeferred(bool otherwise = false) override;

 protected:
  bool LoadRowRecord(int32_t row, bool modify) override;
  bool LoadNewRecord() override;

 private:
  [[nodiscard]] bool LoadForChild(int32_t record, bool modify);
};

// `entry` carries the list: it is the list itself, or the form around a subform.

struct ChildEntrySettings {
  VFormObject* subform = nullptr;  // whose record it is; null: that of the entry's own list
  bool isNew = false, modify = true;
  bool framed = false;  // by scroll bars
  int32_t page = 1;
};
// For the current record of `records`. False: the focus can't be left, or the form doesn't open.
[[nodiscard]] bool RecordEntryOpenChildEntry(saisierec& entry, VDBTableContext& records,
                                             const ChildEntrySettings& settings);
// The child shows the record that is current now. False: its focus can't be left.
[[nodiscard]] bool RecordEntryReloadChildEntry(saisierec& entry, bool isNew);

// Saves the child's record, or drops it when the child was cancelled. False: it could not be saved,
// and its entry goes on.
[[nodiscard]] bool RecordEntryFinishChildRecord(saisierec& entry);
// Finishes the record first. Answers what ended the child; none: it stays, as above.
std::optional<StandardAction> RecordEntryCloseChildEntry(saisierec& entry);

}  // namespace zv
