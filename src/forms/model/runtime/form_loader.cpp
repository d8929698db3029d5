/*
 * Reads a stored form and puts the objects of the form it inherits from into its first part.
 * LoadForm, Complete and MergeInheritedForm call each other once for each step of the inheritance,
 * and share the list of ids that are being loaded, which ends a circle.
 */
#include "forms/model/runtime/form_loader.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "data/assets/dialog_styles.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/user_form_loader.h"
#include "net/protocol/resource_types.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

int16_t FindInheritedForm(const FormPageTable& form, FormSource source) {
  int16_t id = 0;
  if (form.inheritedForm.IsEmpty()) return id;
  // Program forms are found by resource name alone, the others by table and name. An id of 0 means
  // that nothing is inherited or the form wasn't found.
  if (source == FormSource::kProgram) {
    if (Handle found = GetNamedResource(kFormType, form.inheritedForm))
      GetResInfo(found, &id, nullptr, nullptr);
    return id;
  }
  const TableDefinition table = GetTable(form.inheritedTable);
  const int16_t position = table ? FindTableFormByName(table, form.inheritedForm) : int16_t{0};
  return position ? table.Form(position).id : id;
}

void MarkInherited(FormObjectRecord& record, int16_t table, int16_t form) {
  constexpr int32_t kGroupsOfForm = 0x10000;  // each form counts its own from 1
  ActiveObjectRecord* active = AsActiveRecord(&record);
  // Keeps group 2 of the inherited form apart from group 2 of this one, as 65538. It comes before
  // the return below, so each further step adds again: two steps up, the group is 131074.
  if (active && active->radioGroup) active->radioGroup += kGroupsOfForm;
  // Already marked records come from a form further up and keep that origin.
  if (record.inheritedForm) return;
  record.inheritedTable = table;
  record.inheritedForm = form;
  FieldObjectRecord* field = AsFieldRecord(&record);
  if (field && field->table == 0) field->table = table;
}

LoadedForm LoadForm(int16_t id, FormSource source, std::vector<int16_t>& loading);

// On every page, behind everything else: what the other form has on every page and on its first.
void MergeInheritedForm(FormPageTable& form, FormSource source, std::vector<int16_t>& loading) {
  const int16_t id = FindInheritedForm(form, source);
  // If form 5 inherits from 7 and 7 from 5, the list holds 5 and 7 when 5 turns up again, and 7
  // stays without inherited objects.
  if (id == 0 || std::ranges::find(loading, id) != loading.end()) return;
  const auto inherited = LoadForm(id, source, loading).form;
  if (!inherited) return;
  FormPart merged;
  for (size_t part = 0; part < std::min<size_t>(inherited->parts.size(), 2); ++part)
    std::ranges::move(inherited->parts[part], std::back_inserter(merged));
  for (const auto& record : merged) MarkInherited(*record, form.inheritedTable, id);
  // The form's own objects follow the inherited ones in the chain, and so are drawn over them.
  std::ranges::move(form.parts[0], std::back_inserter(merged));
  form.parts[0] = std::move(merged);
}

LoadedForm Complete(std::unique_ptr<FormPageTable> form, int16_t id, FormSource source,
                    std::vector<int16_t>& loading) {
  LoadedForm loaded{std::move(form)};
  // Has to be noted before the merge, or a form that inherits from itself would load without end.
  loading.push_back(id);
  if (loaded.form) MergeInheritedForm(*loaded.form, source, loading);
  return loaded;
}

LoadedForm LoadForm(int16_t id, FormSource source, std::vector<int16_t>& loading) {
  const bool isProgramForm = source == FormSource::kProgram;
  const Handle data = isProgramForm ? GetResource(kFormType, id) : GetPseudoResource(kFormType, id);
  // The error comes from the manager that was asked. A form that is found but can't be read gives
  // a null form with error 0.
  if (!data) return {nullptr, isProgramForm ? ResError() : PseudoResError()};
  return Complete(gFormReader(data, isProgramForm), id, source, loading);
}

}  // namespace

LoadedForm LoadFormDefinition(int16_t id, FormSource source) {
  std::vector<int16_t> loading;
  if (id == 0) return {};
  std::optional<StDialogStyleSheets> styles;
  // The style sheets exist only while a program form and those it inherits from are read.
  if (source == FormSource::kProgram) styles.emplace(id);
  return LoadForm(id, source, loading);
}

LoadedForm LoadUserForm(int16_t id, PView name) {
  std::vector<int16_t> loading;
  // If there is no user form, the stored form with the same id takes its place; either one gets
  // the name.
  std::unique_ptr<FormPageTable> own = id ? gReadUserForm(id, name) : nullptr;
  LoadedForm loaded = own ? Complete(std::move(own), id, FormSource::kStructure, loading)
                          : LoadFormDefinition(id, FormSource::kStructure);
  if (loaded.form) loaded.form->name = name;
  return loaded;
}

}  // namespace zv
