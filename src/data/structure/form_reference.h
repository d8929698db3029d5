// Which form of a table is to be shown or printed.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"

namespace zv {

// Copied freely, it owns nothing.
struct FormReference {
  int32_t stamp = 0;      // another one: another form may have been set
  TableDefinition table;  // whose forms these are
  int16_t form = 0;       // 0: none
  PStr<31> name;
};

// The same form under a stamp of its own.
FormReference NewFormReference(const FormReference& source);
void InitFormReference(FormReference& reference, TableDefinition table);
void ClearFormReference(FormReference& reference);
// By the position in the table's list, from 1. 0: no form; outside the list: the last one.
void SetFormReferenceFromList(FormReference& reference, int16_t position, PView name = {});
// The position back; 0: the form is gone, or there is none.
int16_t FormReferenceIndex(const FormReference& reference);

}  // namespace zv
