/*
 * Finds the record of a table whose key field matches a value, and asks the user when several do.
 * The hook that InstallRecordChoice sets takes either the first match or goes to
 * RunSelectRecordDialog, which makes the matches the table's selection, reads their record numbers
 * and opens the dialog if one has to be picked. The dialog makes one record after another current
 * to read its texts, and fills an HList with them, and for browsers a plain array too. Both count
 * rows from 1, so row n stands for entry n - 1 of the record numbers.
 */
#include "forms/runtime/userenv/record_choice.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/named_selections.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/related_records.h"
#include "data/records/selection_columns.h"
#include "data/records/selection_moves.h"
#include "data/structure/chooser_names.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/task_user.h"
#include "net/link/process_status.h"
#include "resources/forms/records/queries.h"
#include "shell/dialog_class.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// The rows are all built before the dialog opens, each from its own record, so the number is
// capped. With 1500 matches the first 1000 are listed, while vNbRecords still says 1500.
constexpr size_t kMostRows = 1000;

// How many characters the key takes in a row.
int32_t KeyLength(const FieldRecord& field) {
  switch (field.type) {
    case kAlphaField: return field.length;
    case kDateField: return 12;
    case kBooleanField:
    case kLongintField:
    case kTimeField: return 9;
    case kIntegerField: return 5;
    default: return 10;
  }
}

// 0: none can.
int16_t FirstFieldToShow(TableDefinition table) {
  // Fields count from 1, which leaves 0 free as the answer that none will do.
  for (int16_t field = 1; field <= table.FieldCount(); ++field) {
    const uint8_t type = table.Field(field).type;
    if (type != kPictureField && type != kBooleanField && type != kSubtableField &&
        type != kBlobField)
      return field;
  }
  return 0;
}

// What a row needs besides its item's text. `beside` is the text of the display field, drawn to
// the right of the key and empty if the key stands alone; `keyWidth` is in pixels and tells where
// that second column begins.
struct RecordRow {
  std::string beside;  // the key
  int32_t keyWidth;
};

// The item's text is the key, and its reference the row.
void DrawRecordRow(const HListRowDrawing& drawing) {
  const auto& row = *reinterpret_cast<const RecordRow*>(drawing.item.reference);
  DrawRowGround(drawing.textArea, drawing.isSelected ? RowState::kSelected : RowState::kPlain);
  // Each column is clipped to its own area, so a long key can't run into the text beside it.
  // INT16_MAX as the right end means as far as the row goes.
  const auto draw = [&](std::string_view characters, int left, int right) {
    Rect area = drawing.textArea;
    area.left = static_cast<int16_t>(left);
    area.right = static_cast<int16_t>(std::min<int>(right, area.right));
    ClipSaver clip;
    clip.ClipTo(area);
    VStr<255> text;
    text.SetChars(characters, kMacCharSet);
    HListDrawRowText(text, area, drawing.list, false);
  };
  const int middle = drawing.textArea.left + row.keyWidth;
  draw(drawing.item.text, drawing.textArea.left + 2, row.beside.empty() ? INT16_MAX : middle);
  if (!row.beside.empty()) draw(row.beside, middle, INT16_MAX);
}

// Browsers show it with a plain array, whose first row is chosen.
class SelectRecordDialog final : public ADialZv {
 public:
  SelectRecordDialog(TableState& state, int16_t keyField, int16_t display,
                     const std::vector<int32_t>& records)
      : ADialZv(CurrentTaskUser()->isWeb ? "Select Record On Web" : "Select Record"),
        fTable(GetTable(state.table)),
        fCount(records.size()) {
    constexpr int32_t kCharacterWidth = 7, kMargin = 10;
    // An alpha field of 20 characters gets 20 * 7 + 10 = 150 pixels, a long integer 9 * 7 + 10 =
    // 73.
    const int32_t keyWidth = KeyLength(fTable.Field(keyField)) * kCharacterWidth + kMargin;
    std::vector<TableField> fields{{state.table, keyField}};
    if (display != keyField && display > 0) fields.push_back({state.table, display});
    // Decides once for all rows how they are read: through the columns, or by loading record after
    // record. Either way the record has to be current before TextOf is called. A column read that
    // fails ends the list there, so the rows made so far still match the first record numbers.
    const bool hasColumns = SelectionColumns::CanRead(state.table, fields);
    SelectionColumns columns(state, fields);
    for (size_t i = 0; i < std::min(records.size(), kMostRows); ++i) {
      if (!hasColumns)
        LoadRecord(records[i], state.table);
      else if (!columns.MakeCurrent(static_cast<int32_t>(i), records[i]))
        break;
      const std::string key = TextOf(keyField);
      // The row is stored before its item is made, because the item keeps its address. A deque
      // leaves its elements where they are when it grows at the end; a vector would move them and
      // leave the items pointing at freed memory.
      fRows.push_back({fields.size() > 1 ? TextOf(display) : std::string(), keyWidth});
      if (fIsOnWeb) fTexts.Add(fields.size() > 1 ? key + ", " + fRows.back().beside : key, 0);
      HListAppendNewItem(*fList, {.text = key,
                                  .reference = reinterpret_cast<intptr_t>(&fRows.back()),
                                  .draw = DrawRecordRow});
      KeepChangedRecord(state);  // a form may still have it to save
    }
    // The loop has left the last listed record current, though nobody chose it.
    UnloadCurrentRecord(state.table);
    HListRebuildRows(*fList);
  }

  int32_t SelectedRow() const { return fSelected; }  // from 1; 0: none

 private:
  void BeforeOpen() override {
    SetDialogTextVariable(Context(), "vTitre", GetTableDisplayName(fTable));
    SetDialogTextVariable(Context(), "vNbRecords", PStr<15>(std::to_string(fCount)));
    SetDialogTextVariable(Context(), "vWarning",
                          fCount > kMostRows ? GetIndexedString(kTooManyRecordsText) : PStr<255>());
    // On the desktop the variable holds a reference to the list itself. Browsers get the array,
    // moved out of fTexts, which is of no use afterwards.
    if (!fIsOnWeb) return SetDialogNumVariable(Context(), kRecords, AddrToRef(fList.get()));
    fTexts.Select(1);
    DefineDialogVariable(Context(), kRecords, std::move(fTexts.names), true);
  }
  void InitObjects() override { EnableVariable("bOK", ChosenRow() > 0); }
  int32_t HandleHit(DialogHit&) override {
    // The choice is kept at each hit, as SelectedRow is asked when the dialog is over. While it is
    // 0, the caller takes the outcome for a cancel.
    fSelected = ChosenRow();
    EnableVariable("bOK", fSelected > 0);
    return 1;
  }
  // A double click on a row ends the dialog as accepted; without a selected row it does nothing.
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event == kEventDoubleClick && DialogNameEquals(object, kRecords) &&
        HListGetSelectedRow(*fList) > 0)
      Context().form->SetEnded(true, false);
  }

  int32_t ChosenRow() {
    return fIsOnWeb ? GetDialogNumVariable(Context(), kRecords) : HListGetSelectedRow(*fList);
  }

  std::string TextOf(int16_t field) const {
    // Reads from the table's current record, so the caller must have made the right one current.
    TypedValue value;  // what it owns is the record's
    GetRecordFieldValue(fTable, GetCurrentRecordBuffer(fTable), field, value);
    VMacStr<80> text;
    WriteFormattedValue(value, {}, *GetIntlMgr(), text);
    return std::string(text.GetView());
  }

  static constexpr char kRecords[] = "tRecords";
  const TableDefinition fTable;
  const size_t fCount;
  const bool fIsOnWeb = CurrentTaskUser()->isWeb;
  NameChoice fTexts;            // for browsers
  std::deque<RecordRow> fRows;  // which keep their places
  // Declared after fRows so that it is destroyed before them: its items hold their addresses.
  const std::unique_ptr<HList> fList = std::make_unique<HList>();
  int32_t fSelected = 0;
};

// Only at the ends of what was typed: those in the midst are part of a key, as of a mail address.
bool HasWildcard(const TypedValue& key) {
  // A key that isn't text gives an empty view, for which both tests are false.
  const std::string_view text = key.type == kZvAlpha ? PView(key.alpha) : PView();
  return text.starts_with(gSettings.wildcard) || text.ends_with(gSettings.wildcard);
}

// Who has just this key is meant, though it may look like a pattern. False: it failed, which has
// been reported.
bool SelectMatches(int16_t table, int16_t keyField, const TypedValue& key) {
  const char wildcard[] = {gSettings.wildcard, 0};
  if (key.type == kZvAlpha && PView(key.alpha) == wildcard)
    return SelectWholeTable(*StateOfTable(table));
  const RelationSource source{GetTable(table), keyField};
  std::optional<int32_t> found = SelectRecordsByValue(table, source, key);
  // The second search runs only if the exact one worked and found nothing. A failed one holds no
  // value, which doesn't equal 0, so it falls through to the return as false.
  if (found == 0 && HasWildcard(key))
    found = SelectRecordsByValue(table, source, key, Wildcards::kAtEnds);
  return found.has_value();
}

}  // namespace

// An empty result means that nothing matched or nothing can be asked; failure and cancelling have
// flags of their own. The table's former selection is replaced even if the user cancels.
RelatedRecordChoice RunSelectRecordDialog(int16_t table, int16_t keyField, int16_t display,
                                          const TypedValue& key) {
  TableState* state = StateOfTable(table);
  const TableDefinition definition = GetTable(table);
  if (!state || !definition.HasField(keyField)) return {};
  UnloadCurrentRecord(table);
  if (!SelectMatches(table, keyField, key)) return {.hasFailed = true};
  const auto records = GetSelectionRecordNumbers(table, {});
  if (!records) {
    FailSelection(GetLastRequestError(), table);
    return {.hasFailed = true};
  }
  if (records->empty()) return {};
  if (display == 0) display = FirstFieldToShow(definition);
  // One match needs no question, and without a field to show none can be put, so the first record
  // counts. As this comes before the test for browsers, a pattern of theirs that finds a single
  // record still gets it.
  if (records->size() == 1 || display <= 0) return {records->front(), true};
  // Strangers may choose among namesakes, but not list a whole table.
  if (CurrentTaskUser()->isWeb && HasWildcard(key)) return {};

  SelectRecordDialog dialog(*state, keyField, display, *records);
  if (dialog.DoModal() == 0 || dialog.SelectedRow() == 0) return {.wasCancelled = true};
  return {(*records)[static_cast<size_t>(dialog.SelectedRow() - 1)], true};
}

void InstallRecordChoice() {
  gDataHost.SelectRecord = [](int16_t table, int16_t field, int16_t choice,
                              const TypedValue& value) {
    // A unique field holds a full value at most once, so there is nothing to choose; a pattern may
    // still match several records.
    const bool isOne =
        (GetTable(table).Field(field).attributes & kFieldUnique) && !HasWildcard(value);
    return choice == kNobodyIsAsked || isOne
               ? DataHost::FindFirst(table, field, kNobodyIsAsked, value)
               : RunSelectRecordDialog(table, field, choice, value);
  };
}

}  // namespace zv
