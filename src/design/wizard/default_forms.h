// Forms for tables that nobody has made any for.
#pragma once

#include <vector>

#include "data/structure/table_definition.h"
#include "design/wizard/form_sample.h"
#include "shell/design_host.h"

namespace zv {

// See DesignHost::EnsureDefaultForms.
void EnsureDefaultForms(TableDefinition table, DefaultFormsAnswer* answer,
                        const DefaultFormNames& recipes);

// All fields that forms of the kind show by themselves.
std::vector<AFieldGroup> DefaultFields(TableDefinition table, FormKind kind);

// Serves the host, the preference and the language.
void InstallFormWizard();

}  // namespace zv
