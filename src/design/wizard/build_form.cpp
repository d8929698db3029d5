/*
 * Sets up one FormMaker for the sample and table, then lets either the list or the page builder
 * work on the same result.
 */
#include "design/wizard/build_form.h"

#include "design/wizard/list_builder.h"
#include "design/wizard/object_makers.h"
#include "design/wizard/page_builder.h"

namespace zv {

BuiltForm BuildForm(const AFormSample& sample, TableDefinition table,
                    std::span<const AFieldGroup> groups) {
  BuiltForm built;
  FormMaker maker(sample, table);
  sample.IsList() ? BuildListForm(maker, groups, built) : BuildPageForm(maker, groups, built);
  return built;
}

}  // namespace zv
