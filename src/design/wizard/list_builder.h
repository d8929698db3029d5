// Forms that show a row for each record, on the screen or on paper.
#pragma once

#include <span>

#include "design/wizard/build_form.h"
#include "design/wizard/object_makers.h"

namespace zv {

// Lists take the fields one by one, whatever their groups.
void BuildListForm(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built);

}  // namespace zv
