// Methods of copied objects, on their way to another database. Their stored lines name fields by
// numbers, which mean others there, so each line goes along as text.
#pragma once

#include <string>
#include <string_view>

#include "data/structure/table_definition.h"
#include "forms/model/layout/form_layout.h"

namespace zv {

// `table`: whose forms they come from.
std::string TextsOfMethods(const StoredObjects& objects, TableDefinition table);
// The lines name what has these names here. Without texts they stay as they are.
void ReadMethodsAnew(std::string_view texts, StoredObjects& objects);

}  // namespace zv
