/*
 * Turns the stored forms of a resource file back into source text. DumpForms first makes the
 * database's tables readable, then takes the form resources in file order: EntryOf finds name,
 * method id and markers, ReadStoredForm decodes the layout, MethodText the code, and PrintForm
 * writes the source. The tables must be loaded before the first form, since EntryOf searches them
 * for the table whose fields the methods name without it.
 */
#include "tools/formcomp/form_dump.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "data/structure/tables.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "toolbox/core/structure_calls.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/formcomp/stored_form.h"

namespace zv {
namespace {

// Methods name the tables and fields of the database that the file is from.
void OpenTables(const ResFile& file) {
  // Static, so that the lambda reaches it without a capture. The file must stay alive as long as
  // GetResource may be called.
  static const ResFile* structure;
  structure = &file;
  gStructure.GetResource = [](ResType type, int16_t id) -> Handle {
    static std::map<std::pair<ResType, int16_t>, OwnedHandle> loaded;  // tables stay in use
    const Resource* resource = structure->Find(type, id);
    if (!resource) return nullptr;
    OwnedHandle& handle = loaded[{type, id}];
    if (!handle) handle.reset(NewHandleOf(resource->data.data(), resource->data.size()));
    return handle.get();
  };
  if (file.Find(kStructureType, 0)) std::ignore = LoadTables();
}

// In a database the list of the table's forms names them, and their methods; a form of the program
// shares its id with its method.
struct FormEntry {
  std::string name;
  int16_t method = 0;
  ListMarkers markers;
  ZvFieldReference home{};  // the table or subtable whose fields its methods name without it
};

// The table itself, or one of its subtables. None: the list belongs to another one.
TableDefinition FindOwnerOfForms(TableDefinition table, int16_t list) {
  // A null table is returned at once, so the recursion needs no check of what Subtable answers.
  if (!table || table->formList == list) return table;
  TableDefinition owner;
  for (int16_t field = 1; field <= table.FieldCount() && !owner; ++field)
    owner = FindOwnerOfForms(table.Subtable(field), list);
  return owner;
}

ZvFieldReference HomeOfForms(int16_t list) {
  TableDefinition owner;
  for (int16_t table = 1; table <= CountTables() && !owner; ++table)
    owner = FindOwnerOfForms(GetTable(table), list);
  return MakeFieldReference(owner, 0);
}

ListMarkers MarkersOf(const FormRecord& entry) {
  constexpr size_t kLevels = 9;  // behind the breaks
  // breakLevels holds nine further breaks, then the levels. breakCount includes breakEnd, which
  // stands apart: with 3, further[0] and further[1] are read. Levels start at further[9] whatever
  // the count, and the clamps keep both reads within their nine places.
  const auto* further = reinterpret_cast<const be16*>(entry.breakLevels);
  ListMarkers markers{.header = entry.headerEnd,
                      .detail = entry.detailEnd,
                      .footer = entry.footerEnd,
                      .levels = {},
                      .breaks = {entry.breakEnd}};
  const size_t breaks = std::clamp<int16_t>(entry.breakCount, 1, kLevels + 1) - 1,
               levels = std::clamp<int16_t>(entry.headerLevels, 0, kLevels);
  markers.breaks.insert(markers.breaks.end(), further, further + breaks);
  markers.levels.assign(further + kLevels, further + kLevels + levels);
  return markers;
}

FormEntry EntryOf(const ResFile& file, const Resource& form) {
  FormEntry found{form.name, form.id, {}};
  for (const Resource& resource : file.resources) {
    if (resource.type != kTableFormsType) continue;
    // A list of forms shows that the file is a database's, so a form that no list names gets
    // method 0 instead of its own id.
    found.method = 0;
    ByteReader list(resource.data);
    list.Skip(sizeof(FormListRecord));
    while (list.Left() >= sizeof(FormRecord))
      if (const auto entry = list.Get<FormRecord>(); entry.id == form.id)
        return {std::string(entry.name.View()), entry.methodId, MarkersOf(entry),
                HomeOfForms(resource.id)};
  }
  return found;
}

}  // namespace

std::string DumpForms(const ResFile& file, std::string_view name) {
  OpenTables(file);
  std::string text;
  for (const Resource& resource : file.resources) {
    if (resource.type != kFormType) continue;
    const FormEntry entry = EntryOf(file, resource);
    // This is the name from the table's list where there is one, not that of the resource.
    if (!name.empty() && entry.name != name) continue;
    FormDescription form = ReadStoredForm(resource.data);
    form.name = entry.name;
    form.id = resource.id;
    form.markers = entry.markers;
    const auto addMethod = [&](int16_t id, const std::string& object) {
      // An id without a code resource adds nothing, and the form is still printed.
      if (const Resource* code = file.Find(kCodeType, id))
        form.methods.push_back({.object = object, .lines = MethodText(code->data, entry.home)});
    };
    addMethod(entry.method, "");
    for (const auto& page : form.pages)
      ForEachItem(page, [&](const FormItem& item) {
        if (item.methodId) addMethod(item.methodId, item.name);
      });
    text += (text.empty() ? "" : "\n") + PrintForm(form);
  }
  return text;
}

}  // namespace zv
