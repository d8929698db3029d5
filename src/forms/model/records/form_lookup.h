// Finding objects in a loaded form, and forms in the list of a table.
#pragma once

#include <cstdint>

#include "data/structure/form_reference.h"
#include "data/structure/table_definition.h"
#include "forms/model/records/form_record.h"

namespace zv {

// The first one on any page; null: there is none. Names are the same whatever their case.
FormObjectRecord* FormFindObjectByName(const FormPageTable& form, PView name);
ActiveObjectRecord* FormFindActiveObjectByVariable(const FormPageTable& form, PView variable);

int16_t FindTableFormByName(TableDefinition table, PView name);  // from 1; 0: none

// A subtable of the form's own table, or any table. None: the subform shows nothing.
TableDefinition GetSubformTable(const SubformSettings& subform, TableDefinition formTable);
TableDefinition GetSubformTable(const SubformRecord& subform, TableDefinition formTable);
// Which form of that table it repeats; none: the table has no forms.
FormReference GetSubformForm(const SubformSettings& subform, TableDefinition table);

bool IsPluginAreaObject(const FormObjectRecord& record);
// An active object that keeps a list of its own and is drawn as a drop-down list.
bool IsPopupListRecord(const FormObjectRecord& record);

}  // namespace zv
