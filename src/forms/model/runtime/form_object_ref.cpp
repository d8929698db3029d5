#include "forms/model/runtime/form_object_ref.h"

#include "forms/model/runtime/form_context.h"

namespace zv {}  // namespace zv
