// Steps by which a built form becomes one of a table's. See MakeFormFromSample.
#pragma once

#include <span>

#include "design/common/stored_forms.h"
#include "design/wizard/build_form.h"
#include "design/wizard/sample_store.h"

namespace zv {

struct FormToStore {
  PStr<31> name;
  UseOfForm use = UseOfForm::kNone;
};
// 0 or an error, see DesignChange.
[[nodiscard]] OSErr StoreBuiltForm(DesignChange& change, BuiltForm built, TableDefinition table,
                                   std::span<const AFieldGroup> groups, const FormToStore& form,
                                   int16_t& id);
// The list form that the recipe's subform asks for.
[[nodiscard]] OSErr AddListOfSubform(DesignChange& change, const AFormSample& sample,
                                     TableDefinition formTable);

}  // namespace zv
