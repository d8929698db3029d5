#include "forms/runtime/entry/entry_child.h"

#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"

namespace zv {

EntryChild::EntryChild() = default;
EntryChild::~EntryChild() = default;

void EntryChild::Begin(std::unique_ptr<saisierec> entry, VFormObject* subform) {
  fEntry = std::move(entry);
  fSubform = subform;
}

void EntryChild::Delete() { fEntry.reset(); }

void EntryChild::End() {
  Delete();
  if (EntryList* list = ListOfSubform(std::exchange(fSubform, nullptr))) list->BringBackFormsOwn();
}

}  // namespace zv
