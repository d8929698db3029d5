/*
 * Finds the list behind a form or subform object by dynamic casts, giving null for anything else,
 * and locates its entered row.
 */
#include "forms/runtime/entry/entry_list.h"

#include "data/records/table_state.h"

namespace zv {

EntryList* ListOfForm(VFormContext& form) {
  return dynamic_cast<EntryList*>(form.AsFormListContext());
}

EntryList* ListOfSubform(VFormObject* object) {
  auto* subform = dynamic_cast<SubformHost*>(object);
  return subform ? subform->GetEntryList() : nullptr;
}

int32_t PlaceOfEnteredRow(EntryList& list) {
  VDBTableContext& records = *list.Context().GetTableContext();
  if (list.GetEnteredRow() == kNoRow || records.AreSubrecords()) return list.GetEnteredRow();
  // If a method put two records before entered row 3, this gives 5; a record not found keeps 3.
  const int32_t row = records.FindPosition({.record = StateOfTable(records.OwnerTable())->record});
  return row >= 0 ? row : list.GetEnteredRow();
}

}  // namespace zv
