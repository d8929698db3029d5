#include "forms/runtime/entry/entry_list.h"

namespace zv {

EntryList* ListOfForm(VFormContext& form) {
  return dynamic_cast<EntryList*>(form.AsFormListContext());
}

EntryList* ListOfSubform(VFormObject* object) {
  auto* subform = dynamic_cast<SubformHost*>(object);
  return subform ? subform->GetEntryList() : nullptr;
}

}  // namespace zv
