// The last step of the wizard: the name of the form, and whether its recipe is kept.
#pragma once

#include "design/wizard/dialogs/wizard.h"

namespace zv {

// Makes the form; without one in the result nothing was stored. `before`: the recipe as read.
WizardResult RunAcceptFormDialog(TableDefinition table, const AFormSample& sample,
                                 const AFormSample& before, const AFieldGroupArray& groups,
                                 PView name);

}  // namespace zv
