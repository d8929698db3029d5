/*
 * Keeps a form by its id together with a stamp that changes when a form is set.
 */
#include "data/structure/form_reference.h"

#include "platform/base/numbers.h"

namespace zv {

FormReference NewFormReference(const FormReference& source) {
  FormReference reference = source;
  // The mask leaves 30 bits, so the stamp is never negative and has room to be counted up.
  reference.stamp = (int32_t{Random()} * Random()) & 0x3FFFFFFF;
  return reference;
}

void InitFormReference(FormReference& reference, TableDefinition table) {
  reference = {};
  reference.table = table;
}

void ClearFormReference(FormReference& reference) { reference = {}; }

void SetFormReferenceFromList(FormReference& reference, int16_t position, PView name) {
  ++reference.stamp;
  if (position != 0 && !reference.table) return;
  const int16_t count = reference.table.FormCount();
  // With 4 forms, position 9 becomes 4; with no forms it becomes 0, which means no form.
  if (position < 0 || position > count) position = count;
  reference.form = position ? int16_t{reference.table.Form(position).id} : int16_t{0};
  reference.name = position ? name : PView();
}

// Searches by id, so the answer stays right after the list is reordered.
int16_t FormReferenceIndex(const FormReference& reference) {
  for (int16_t position = 1; position <= reference.table.FormCount(); ++position) {
    if (reference.table.Form(position).id == reference.form) return position;
  }
  return 0;
}

}  // namespace zv
