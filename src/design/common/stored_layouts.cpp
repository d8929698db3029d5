/*
 * Reads stored layouts one after another for whoever counts or looks for something, and changes
 * single ones as a step of a DesignChange. The walk takes the list of ids first and gives its
 * visitor a layout read for that visit, so edits there are lost; ChangeLayout is the way to store
 * them.
 */
#include "design/common/stored_layouts.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/object_references.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"

namespace zv {
namespace {

bool ReadForm(int16_t id, FormLayout& form) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kFormType, id);
  return stored && FormLayout::Read(stored, form) == FormError::kNone;
}

std::vector<int16_t> AllForms() {
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResourceIDs(kFormType);
}

}  // namespace

void ForEachStoredForm(const std::function<void(int16_t form, FormLayout& layout)>& visit) {
  for (const int16_t id : AllForms()) {
    FormLayout form;
    // Forms that can't be read are passed over without a word, so counts don't include them.
    if (ReadForm(id, form)) visit(id, form);
  }
}

OSErr ChangeLayout(DesignChange& change, int16_t form,
                   const std::function<void(FormLayout& layout)>& edit) {
  FormLayout layout;
  // The lock comes before the reading, so that the edit starts from what is stored while the form
  // is held. A form that can't be read gives the same error as one that is locked.
  if (!change.Lock(kFormType, form) || !ReadForm(form, layout)) return kErrBusy;
  edit(layout);
  const OwnedHandle bytes = layout.Write();
  return bytes ? change.Write(kFormType, form, BytesOfHandle(bytes.get())) : OSErr{kErrNoMemory};
}

int32_t CountFormsWith(ResType type, int16_t id) {
  int32_t count = 0;
  ForEachStoredForm([&](int16_t, FormLayout& form) {
    count += ForEachObject(form.pages, [&](const ObjectRef& object) {
      bool isUsed = false;
      // Visiting may change an object, so a copy is given; the empty answer puts no text in place
      // of the reference.
      ForEachReference(*object->Clone(), [&](ObjectReference& reference) {
        isUsed |= reference.type == type && reference.id == id && !reference.isInFile;
        return std::nullopt;
      });
      return isUsed;
    });
  });
  return count;
}

int32_t CountFieldsWithList(int16_t list) {
  int32_t count = 0;
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    for (int16_t field = 1; field <= table.FieldCount(); ++field)
      count += !table.Field(field).IsSubtable() && table.Field(field).choiceList == list;
  }
  return count;
}

}  // namespace zv
