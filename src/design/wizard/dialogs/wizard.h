// Shapes a new form in every detail: fields, style, buttons, related records, texts. Its pages work
// on a copy of the recipe, so nothing remains of a dialog that is cancelled.
#pragma once

#include "data/structure/table_definition.h"
#include "design/wizard/form_sample.h"

namespace zv {

struct WizardResult {
  int16_t form = 0;  // that was made; 0: none
  bool isForUse = false;
};
WizardResult RunFormWizard(TableDefinition table, const AFormSample& sample,
                           const AFieldGroupArray& groups, PView name);

}  // namespace zv
