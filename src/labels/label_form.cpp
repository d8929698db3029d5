/*
 * Finds the form that a label prints and tells the user if it is gone.
 */
#include "labels/label_form.h"

#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "lang/interp/process/error_method.h"
#include "resources/forms/labels/labels.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {

// By its name, since forms may have been added before it.
int16_t FindFormOfLabel(const Label& label, int16_t table) {
  const TableDefinition definition = GetTable(table);
  if (!label.PrintsForm() || !definition) return 0;
  if (!label.layoutFormName.IsEmpty()) return FindTableFormByName(definition, label.layoutFormName);
  // Labels without a name have only the number, which counts if the table still has that many
  // forms: 4 of 3 gives 0.
  return label.layoutForm <= definition.FormCount() ? label.layoutForm : int16_t{0};
}

void TellMissingForm(const Label& label) {
  // With an error method installed, no alert may interrupt it.
  if (HasErrorMethod()) return;
  Alert(FormatIndexedString(kLabelFormIsGoneText, {PView(label.layoutFormName)}));
}

}  // namespace zv
