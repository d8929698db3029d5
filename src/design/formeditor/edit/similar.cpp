/*
 * Acts on what kind of object is selected: selects others like it, makes it the template of its
 * kind, or opens the form that a subform shows. With several selected the first one decides, but a
 * subform has to be selected alone. Both subform functions ask OwnerOfSubform, whose empty answer
 * has form 0.
 */
#include "design/formeditor/edit/similar.h"

#include <algorithm>
#include <utility>

#include "design/common/design_document.h"
#include "design/formeditor/edit/kind_templates.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/records/form_lookup.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_events.h"

namespace zv {

void SelectSimilar(LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  if (selected.empty()) return;
  const int16_t kind = KindOfObject(*selected.front());
  std::vector<ObjectKey> similar;
  // Objects on inactive layers are passed over, even the first selected one itself.
  for (const ObjectRef& object : editor.GetPageObjects())
    if (KindOfObject(*object) == kind && editor.IsLayerActive(*object))
      similar.push_back(object->key);
  editor.Select(std::move(similar));
}

// --- Templates ---

bool HasPossibleTemplate(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  return !selected.empty() && CanBeTemplate(*selected.front());
}

void UseSelectedAsTemplate(LayoutEditor& editor) {
  if (HasPossibleTemplate(editor)) StoreAsKindTemplate(*editor.GetSelectedObjects().front());
}

// --- Subforms ---

namespace {

// That it repeats in its rows, or the one that opens for a record.
DesignOwner OwnerOfSubform(const LayoutEditor& editor, bool isForEntry) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const auto subform =
      selected.size() == 1 ? std::dynamic_pointer_cast<const SubFormObject>(selected[0]) : nullptr;
  if (!subform) return {};
  const TableDefinition table = GetSubformTable(*subform, editor.GetTable());
  // A copy of the settings, so that the object keeps its own. With the detail form in place of the
  // list form, the same lookup serves both cases.
  SubformSettings shown = *subform;
  if (isForEntry) shown.listForm = shown.detailForm;
  const int16_t form = table ? GetSubformForm(shown, table).form : int16_t{0};
  return form ? DesignOwner{.table = table, .form = form} : DesignOwner();
}

}  // namespace

int16_t FormOfSelected(const LayoutEditor& editor) { return OwnerOfSubform(editor, false).form; }

void OpenSelectedSubform(LayoutEditor& editor) {
  // Shift asks for the form that opens for a record.
  const bool isForEntry = GetCurrentKeyModifiers() & kShiftModifier;
  const DesignOwner owner = OwnerOfSubform(editor, isForEntry);
  if (owner.form != 0) OpenDocument(kFormType, owner.form, owner);
}

}  // namespace zv
