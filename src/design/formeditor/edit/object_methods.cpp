#include "design/formeditor/edit/object_methods.h"

#include <algorithm>

#include "design/common/design_change.h"
#include "design/common/design_document.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/listbox/columns.h"
#include "lang/interp/run/method_code.h"
#include "net/protocol/resource_types.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Users who change a form for themselves don't see what the designer has written.
bool MayOpenMethods(const LayoutEditor& editor) {
  return HasEditor(kCodeType) && !editor.IsForUsers() && HasDesignAccess();
}

ObjectRef ObjectWithMethod(const LayoutEditor& editor) {
  const std::vector<ObjectRef> objects = editor.GetSelectedObjects();
  return objects.size() == 1 && !objects[0]->GetMethods().empty() ? objects[0] : nullptr;
}

// Its place among the object's methods: its own, or that of the selected column.
size_t PlaceOfMethod(const LayoutEditor& editor) {
  return static_cast<size_t>(SelectedColumn(editor));
}

// 0: it couldn't be stored, which the user knows.
int16_t AddEmptyMethod() {
  const auto code = MakeCounted<MethodCode>();
  DesignChange change({}, nullptr);
  const OSErr error = SaveMethodCode(*code);
  if (error == 0) change.NoteAdded(kCodeType, code->id);
  return change.Finish(error) ? code->id : int16_t{0};
}

// Of selected columns, else of all selected objects and the members of groups: whose, and its place
// among those of the object.
std::vector<std::pair<ObjectKey, size_t>> SelectedMethods(const LayoutEditor& editor) {
  std::vector<std::pair<ObjectKey, size_t>> found;
  const std::vector<int32_t> columns = SelectedColumns(editor);
  ForEachObject(editor.GetSelectedObjects(), [&](const ObjectRef& object) {
    const std::vector<int16_t> methods = object->GetMethods();
    const auto add = [&](size_t place) {
      if (place < methods.size() && methods[place] != 0) found.emplace_back(object->key, place);
    };
    if (columns.empty()) add(0);
    for (const int32_t column : columns) add(static_cast<size_t>(column));
    return false;
  });
  return found;
}

void SetMethod(LayoutObject& object, size_t place, int16_t id) {
  std::vector<int16_t> methods = object.GetMethods();
  methods.at(place) = id;
  object.SetMethods(methods);
}

}  // namespace

bool CanOpenMethod(const LayoutEditor& editor) {
  const ObjectRef object = ObjectWithMethod(editor);
  return object && MayOpenMethods(editor) &&
         (editor.IsEditable() || object->GetMethods().at(PlaceOfMethod(editor)) != 0);
}

void OpenSelectedMethod(LayoutEditor& editor) {
  if (!CanOpenMethod(editor)) return;
  const ObjectRef object = ObjectWithMethod(editor);
  const size_t place = PlaceOfMethod(editor);
  int16_t id = object->GetMethods().at(place);
  if (id == 0) {
    id = AddEmptyMethod();
    if (id == 0) return;
    FormEdit edit(editor, UndoKind::kMethod);
    edit.Change(object->key, [=](LayoutObject& changed) { SetMethod(changed, place, id); });
  }
  const PStr<255> title =
      place ? PStr<255>(
                  FindColumn(*SelectedListBox(editor), static_cast<int32_t>(place))->name.View())
            : PStr<255>(object->name.View());
  OpenDocument(kCodeType, id, {.table = editor.GetTable(), .form = editor.GetId(), .title = title});
}

bool HasMethods(const LayoutEditor& editor) { return !SelectedMethods(editor).empty(); }

// The code itself stays until the editor closes: undo brings it back.
void RemoveSelectedMethods(LayoutEditor& editor) {
  FormEdit edit(editor, UndoKind::kMethod);
  for (const auto& [key, place] : SelectedMethods(editor))
    edit.Change(key, [=](LayoutObject& changed) { SetMethod(changed, place, 0); });
}

bool CanOpenFormMethod(const LayoutEditor& editor) {
  return MayOpenMethods(editor) && (editor.IsEditable() || editor.GetEntry().methodId != 0);
}

void OpenFormMethod(LayoutEditor& editor) {
  if (!CanOpenFormMethod(editor)) return;
  int16_t id = editor.GetEntry().methodId;
  if (id == 0) {
    id = AddEmptyMethod();
    if (id == 0) return;
    FormEdit(editor, UndoKind::kMethod).Entry().methodId = id;
  }
  OpenDocument(kCodeType, id,
               {.table = editor.GetTable(),
                .form = editor.GetId(),
                .title = PStr<255>(editor.GetEntry().name.View())});
}

void RemoveUnusedMethods(const LayoutEditor& editor) {
  std::set<int16_t> unused = editor.GetMethodsSoFar();
  ForEachObject(editor.GetStored().layout.pages, [&](const ObjectRef& object) {
    for (const int16_t id : object->GetMethods()) unused.erase(id);
    return false;
  });
  unused.erase(editor.GetStored().entry.methodId);
  if (unused.empty()) return;
  DesignChange change({}, nullptr);
  OSErr error = 0;
  for (const int16_t id : unused)
    if (error == 0) error = DeleteMethodCode(change, id);
  if (error != 0 || !change.Finish(error)) return;  // what is refused stays, and harms nobody
  for (const int16_t id : unused) GiveUpDocument(kCodeType, id);
}

}  // namespace zv
