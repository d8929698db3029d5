/*
 * Finds out which method, table, form or form object each piece of code belongs to, and builds its
 * name. Two caches work together: gOwners is the whole list, rebuilt when gAreOld is set, and
 * gObjectMethods keeps the object methods of each form, so that a rebuild loads only forms that
 * were dropped from it. FollowCodeOwners resets both and registers the listeners that keep them
 * current, so it has to run before the list is relied on.
 */
#include "design/common/code_owners.h"

#include <algorithm>
#include <map>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "design/common/design_lists.h"
#include "forms/model/records/list_box_settings.h"
#include "forms/model/runtime/form_loader.h"
#include "net/protocol/resource_types.h"
#include "toolbox/containers/resource_listeners.h"

namespace zv {
namespace {

struct ObjectMethod {
  int16_t code;
  PStr<63> object;
};
std::map<int16_t, std::vector<ObjectMethod>> gObjectMethods;  // by form
std::vector<CodeOwner> gOwners;
bool gAreOld = true;

void AddObject(const FormObjectRecord& record, std::vector<ObjectMethod>& methods) {
  auto& object = const_cast<FormObjectRecord&>(record);
  const ControlRecord* control = AsControlRecord(&object);
  const ListBoxRecord* box = AsListBoxRecord(&object);
  const ActiveObjectRecord* active = AsActiveRecord(&object);
  const int16_t code = control ? control->objectMethod : box ? box->objectMethod : int16_t{0};
  // An object that comes from an inherited form is left out with its columns, so its code isn't
  // listed under this form too.
  if (record.inheritedForm != 0) return;
  if (box)
    for (const GridColumn& column : box->settings->columns)
      if (column.objectMethod != 0)
        methods.push_back(
            {column.objectMethod,
             PStr<63>(column.name.IsEmpty() ? PView(column.variable.name) : PView(column.name))});
  if (code == 0) return;
  // An active object without a name goes by its variable, as a column without one does above.
  const bool isNamed = !record.name.IsEmpty() || !active;
  methods.push_back({code, PStr<63>(isNamed ? PView(record.name) : PView(active->variable))});
}

const std::vector<ObjectMethod>& ObjectMethodsOf(int16_t form) {
  // The entry is made before the form is loaded. A form that can't be loaded keeps an empty list
  // until a change of it erases the entry.
  const auto [known, isNew] = gObjectMethods.try_emplace(form);
  if (!isNew) return known->second;
  std::vector<ObjectMethod> methods;
  if (const auto loaded = LoadFormDefinition(form, FormSource::kStructure).form)
    for (const FormPart& part : loaded->parts)
      for (const auto& record : part) AddObject(*record, methods);
  // Looked up again instead of through the iterator: loading lets others run, and a listener may
  // have erased the entry meanwhile.
  return gObjectMethods[form] = std::move(methods);
}

void AddForms(TableDefinition table, std::vector<CodeOwner>& owners) {
  for (int16_t position = 1; position <= table.FormCount(); ++position) {
    const FormRecord form = table.Form(position);  // reading it lets others run
    const DesignItem item{DesignKind::kForm, table, 0, form.id, PStr<63>(form.name)};
    if (form.methodId != 0) owners.push_back({form.methodId, item, {}});
    for (const ObjectMethod& method : ObjectMethodsOf(form.id))
      owners.push_back({method.code, item, method.object});
  }
  // Subtables have forms too, at any depth; they follow those of the table around them.
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    if (const TableDefinition subtable = table.Subtable(field)) AddForms(subtable, owners);
}

std::vector<CodeOwner> ReadOwners() {
  std::vector<CodeOwner> owners;
  for (const DesignItem& method : ListDatabaseMethods()) owners.push_back({method.id, method, {}});
  for (const MethodRecord& method : ProjectMethods())
    owners.push_back(
        {method.codeId, {DesignKind::kMethod, {}, 0, method.codeId, PStr<63>(method.name)}, {}});
  for (int16_t table = 1; table <= CountTables(); ++table) {
    const TableDefinition definition = GetTable(table);
    // A methodId of 0 means that the table has no method, as with forms.
    if (definition->methodId != 0)
      owners.push_back({definition->methodId,
                        {DesignKind::kTable, definition, 0, GetDefinitionResource(definition),
                         PStr<63>(GetTableName(table))},
                        {}});
    AddForms(definition, owners);
  }
  return owners;
}

// In few exchanges, where there are many.
void FetchForms() {
  const StPseudoResFile structure(StructurePseudoResFile());
  GetAllIndPseudoResources(kFormType, CountPseudoResources(kFormType));
}

}  // namespace

DesignOwner CodeOwner::AsDesignOwner() const {
  if (item.kind == DesignKind::kMethod) return {};
  // The form's id is given only for forms, so the method of a table has 0 there.
  return {item.table, item.kind == DesignKind::kForm ? item.id : int16_t{0}, NameOfCode(*this)};
}

const std::vector<CodeOwner>& ListCodeOwners() {
  if (gAreOld) {
    // The cache is empty the first time and after FollowCodeOwners. Later only the changed forms
    // are missing, and ObjectMethodsOf loads them one by one.
    if (gObjectMethods.empty()) FetchForms();
    gAreOld = false;  // what changes meanwhile makes them old again
    gOwners = ReadOwners();
  }
  return gOwners;
}

// Points into the shared list, so it is good only until the next rebuild. If several owners name
// the same code, the first in the list is found.
const CodeOwner* FindCodeOwner(int16_t code) {
  const std::vector<CodeOwner>& owners = ListCodeOwners();
  const auto found = std::ranges::find(owners, code, &CodeOwner::code);
  return found == owners.end() ? nullptr : &*found;
}

PStr<255> NameOfCode(const CodeOwner& owner) {
  std::string name =
      owner.item.kind == DesignKind::kTable ? TextInMethods(owner.item) : NameWithTable(owner.item);
  if (!owner.object.IsEmpty()) name += '.' + std::string(owner.object.View());
  return PStr<255>(name);
}

void FollowCodeOwners() {
  gAreOld = true;  // it may be another database, or one that has changed since
  gObjectMethods.clear();
  for (const ResType type :
       {kMethodsType, kDatabaseMethodsType, kTableFormsType, kTableType, kStructureType, kFormType})
    RegisterResourceListener(type, [](uint32_t changed, int16_t id, int16_t) {
      gAreOld = true;
      // Only a change of the form itself can alter its object methods. The other types make the
      // list old, but the rebuild can use the forms already read.
      if (changed == kFormType) gObjectMethods.erase(id);
    });
}

}  // namespace zv
