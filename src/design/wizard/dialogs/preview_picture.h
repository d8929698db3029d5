// A new form as its designer sees it while he makes it.
#pragma once

#include "design/wizard/build_form.h"

namespace zv {

// 'PICT' data of the size of the area: the first page as large as it fits, or a list with some
// rows. Null: it can't be drawn.
OwnedHandle DrawNewForm(const BuiltForm& built, const AFormSample& sample, TableDefinition table,
                        const Rect& area);

}  // namespace zv
