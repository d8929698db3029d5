/*
 * Finds objects of a loaded form by name or variable, and settles which table and which form a
 * subform shows. Object searches go through the parts in order, so what is on every page is found
 * before what is on a single one. For a subform, GetSubformTable comes first, and its result is
 * the table that GetSubformForm needs.
 */
#include "forms/model/records/form_lookup.h"

#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "forms/look/look_manager.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

bool IsSameName(PView a, PView b) { return CompareKeyStrings(a, b) == kTextsEqual; }

template <class Test>
FormObjectRecord* FindRecord(const FormPageTable& form, Test test) {
  for (const FormPart& part : form.parts) {
    for (const auto& record : part) {
      if (test(*record)) return record.get();
    }
  }
  return nullptr;
}

}  // namespace

FormObjectRecord* FormFindObjectByName(const FormPageTable& form, PView name) {
  return FindRecord(form, [&](FormObjectRecord& record) { return IsSameName(record.name, name); });
}

ActiveObjectRecord* FormFindActiveObjectByVariable(const FormPageTable& form, PView variable) {
  return AsActiveRecord(FindRecord(form, [&](FormObjectRecord& record) {
    const ActiveObjectRecord* active = AsActiveRecord(&record);
    // Other kinds of objects fail the test, so the outer cast gets an active object or null, and
    // passes null on.
    return active && IsSameName(active->variable, variable);
  }));
}

int16_t FindTableFormByName(TableDefinition table, PView name) {
  // No name means no form, even if one in the list had an empty name; GetSubformForm then falls
  // back on the output form.
  if (name.empty()) return 0;
  for (int16_t n = 1; n <= table.FormCount(); ++n) {
    if (IsSameName(table.Form(n).name, name)) return n;
  }
  return 0;
}

TableDefinition GetSubformTable(const SubformSettings& subform, TableDefinition formTable) {
  if (subform.source < 0) return GetTable(static_cast<int16_t>(-subform.source));
  // A field number that the table doesn't have gives an empty definition instead of a lookup with
  // it.
  return formTable.HasField(subform.source) ? formTable.Subtable(subform.source)
                                            : TableDefinition();
}

TableDefinition GetSubformTable(const SubformRecord& subform, TableDefinition formTable) {
  // In an inherited subform the field number belongs to the table of the form it came from. A
  // negative source names its table directly and isn't affected.
  if (subform.inheritedTable) formTable = GetTable(subform.inheritedTable);
  // The cast picks the overload for settings; without it this function would call itself without
  // end.
  return GetSubformTable(static_cast<const SubformSettings&>(subform), formTable);
}

FormReference GetSubformForm(const SubformSettings& subform, TableDefinition table) {
  FormReference reference;
  InitFormReference(reference, table);
  // A named form that the table has comes first, then the table's output form; without either, the
  // reference stays as InitFormReference left it.
  if (const int16_t position = FindTableFormByName(table, subform.listForm)) {
    SetFormReferenceFromList(reference, position, subform.listForm);
  } else if (const TableFormSettings* settings = GetTableStructureRecord(table)) {
    reference = settings->outputForm;
  }
  return reference;
}

bool IsPluginAreaObject(const FormObjectRecord& record) {
  if (record.kind != kActiveObject) return false;
  const DisplayType type = static_cast<const ActiveObjectRecord&>(record).displayType;
  return type == kPluginAreaDisplay || type == kAreaDisplay;
}

bool IsPopupListRecord(const FormObjectRecord& record) {
  if (record.kind != kActiveObject) return false;
  const auto& active = static_cast<const ActiveObjectRecord&>(record);
  if (active.displayType == kPopupListDisplay) return true;
  // Drop-down lists depend on the look, unlike kPopupListDisplay, so the answer for the same
  // record can change with it.
  if (active.displayType != kDropDownListDisplay) return false;
  const int16_t look = GetObjectLook(record.look);
  return look != 1 && look != 4 && look != 5;
}

}  // namespace zv
