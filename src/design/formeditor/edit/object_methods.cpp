#include "design/formeditor/edit/object_methods.h"

#include "design/common/design_change.h"
#include "design/common/design_document.h"
#include "design/common/stored_methods.h"
#include "lang/interp/run/method_code.h"

namespace zv {
namespace {

constexpr ResType kCodeType = "CCZv"_4;

ObjectRef ObjectWithMethod(const LayoutEditor& editor) {
  const std::vector<ObjectRef> objects = editor.GetSelectedObjects();
  return objects.size() == 1 && !objects[0]->GetMethods().empty() ? objects[0] : nullptr;
}

// 0: it couldn't be stored, which the user knows.
int16_t AddEmptyMethod(LayoutEditor& editor, const LayoutObject& object) {
  const auto code = MakeCounted<MethodCode>();
  DesignChange change({}, nullptr);
  const OSErr error = SaveMethodCode(*code);
  if (error == 0) change.NoteAdded(kCodeType, code->id);
  if (!change.Finish(error)) return 0;
  FormEdit edit(editor, UndoKind::kMethod);
  edit.Change(object.key, [&](LayoutObject& changed) {
    std::vector<int16_t> methods = changed.GetMethods();
    methods.front() = code->id;
    changed.SetMethods(methods);
  });
  return code->id;
}

}  // namespace

bool CanOpenMethod(const LayoutEditor& editor) {
  const ObjectRef object = ObjectWithMethod(editor);
  return object && HasEditor(kCodeType) &&
         (editor.IsEditable() || object->GetMethods().front() != 0);
}

void OpenSelectedMethod(LayoutEditor& editor) {
  if (!CanOpenMethod(editor)) return;
  const ObjectRef object = ObjectWithMethod(editor);
  int16_t id = object->GetMethods().front();
  if (id == 0) id = AddEmptyMethod(editor, *object);
  if (id == 0) return;
  OpenDocument(kCodeType, id,
               {.table = editor.GetTable(), .form = editor.GetId(), .title = object->name});
}

void RemoveUnusedMethods(const LayoutEditor& editor) {
  std::set<int16_t> unused = editor.GetMethodsSoFar();
  ForEachObject(editor.GetStored().layout.pages, [&](const ObjectRef& object) {
    for (const int16_t id : object->GetMethods()) unused.erase(id);
    return false;
  });
  if (unused.empty()) return;
  DesignChange change({}, nullptr);
  OSErr error = 0;
  for (const int16_t id : unused)
    if (error == 0) error = DeleteMethodCode(change, id);
  change.Finish(error);
}

}  // namespace zv
