// Objects of forms name the formats that they use, "|Phone": who renames one finds them here.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "design/common/design_change.h"
#include "design/common/named_tables.h"
#include "forms/model/layout/form_layout.h"

namespace zv {

// Of an entry in the table of formats.
std::string PatternOfFormat(const NamedEntry& entry);
void SetPatternOfFormat(std::string& entry, std::string_view pattern);

int32_t CountFormsWithFormat(PView format);
// A step of a change: 0 or an error. Somebody else may be changing such a form, which the user is
// told; then the whole change fails. What is being drawn here gets the new name, too.
[[nodiscard]] OSErr RenameFormatInForms(DesignChange& change, PView format, PView name);
// Objects that use it are replaced by their next version. False: none does.
bool RenameFormatInPages(PageTable& pages, PView format, PView name);

}  // namespace zv
