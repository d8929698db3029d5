// All forms of the structure, for questions about what they name.
#pragma once

#include <cstdint>
#include <functional>

#include "design/common/design_change.h"
#include "forms/model/layout/form_layout.h"

namespace zv {

// Without those that can't be read whole. `visit` may change its copy.
void ForEachStoredForm(const std::function<void(int16_t form, FormLayout& layout)>& visit);

// Takes the form from all others until the end of the change, and edits it as it is then. 0 or an
// error.
[[nodiscard]] OSErr ChangeLayout(DesignChange& change, int16_t form,
                                 const std::function<void(FormLayout& layout)>& edit);

// Which name a text style ('Stlx'), a help tip ('HEZv'), a choice list ('List') or a picture
// ('PICT') of the library by its number.
int32_t CountFormsWith(ResType type, int16_t id);
int32_t CountFieldsWithList(int16_t list);  // of tables, which offer it

}  // namespace zv
