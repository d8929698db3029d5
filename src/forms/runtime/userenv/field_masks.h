// Fields that users see with signs between their characters, such as phone numbers.
#pragma once

#include <string>

#include "data/structure/tables.h"
#include "net/protocol/query_records.h"
#include "toolbox/controls/text/entry_mask.h"

namespace zv {

// As in the form in which records of the table are entered. Empty: there is none.
EntryMask FindFieldMask(const FieldPlace& place);

// What is stored of a text that users have copied from there, or a part of it.
std::string DropMaskSigns(std::string_view text, const EntryMask& mask);
// In what they search for, which they write as their forms show it.
void TakeMaskSignsOut(QueryCriterion& criterion, TableDefinition table);

}  // namespace zv
