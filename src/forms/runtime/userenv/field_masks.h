// Fields that users see with signs between their characters, such as phone numbers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "data/structure/tables.h"
#include "net/protocol/query_records.h"
#include "toolbox/controls/text/entry_mask.h"

namespace zv {

// As in the form in which records of the table are entered. Empty: there is none.
EntryMask FindFieldMask(const FieldPlace& place);

// What is stored of a text that users have copied from there, or a part of it.
std::string DropMaskSigns(std::string_view text, const EntryMask& mask);

// Users search for texts as they see them: with the signs in forms, and as they are stored in
// lists, where other programs and methods have stored signs, too. So both are found.
void AddTextsWithoutSigns(std::vector<QueryCriterion>& criteria, TableDefinition table);

}  // namespace zv
