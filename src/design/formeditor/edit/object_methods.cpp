/*
 * Opens, adds and removes the methods of a form's objects and of the form itself, and clears up
 * when the editor closes. A new method is stored at once, while the form names it through a
 * FormEdit, so code can be left behind that the stored form doesn't name. MayLeaveMethods
 * therefore has to be asked before closing, and RemoveUnusedMethods then deletes what is left
 * over.
 */
#include "design/formeditor/edit/object_methods.h"

#include <algorithm>
#include <map>
#include <string>

#include "design/common/design_change.h"
#include "design/common/design_document.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/listbox/columns.h"
#include "lang/interp/run/method_code.h"
#include "net/protocol/resource_types.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/name_list.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Users who change a form for themselves don't see what the designer has written.
bool MayOpenMethods(const LayoutEditor& editor) {
  return HasEditor(kCodeType) && !editor.IsForUsers() && HasDesignAccess();
}

// 0: it couldn't be stored, which the user knows.
int16_t AddEmptyMethod() {
  const auto code = MakeCounted<MethodCode>();
  DesignChange change({}, nullptr);
  const OSErr error = SaveMethodCode(*code);
  if (error == 0) change.NoteAdded(kCodeType, code->id);
  return change.Finish(error) ? code->id : int16_t{0};
}

// `method` is what the object named when the place was collected. SetMethod doesn't update it, so
// a caller that goes on with the place has to.
struct MethodPlace {
  ObjectKey object = 0;
  size_t number = 0;  // among those of the object: its own, then those of its columns
  int16_t method = 0;
  std::string name = {};  // of the object or the column
};

// Of selected columns, else of all selected objects and the members of groups.
std::vector<MethodPlace> SelectedPlaces(const LayoutEditor& editor) {
  // Column numbers count from 1 and GetMethods has the object's own method at 0, so the number of
  // a column is also its index: column 2 has methods[2]. Answering false makes ForEachObject go
  // on.
  std::vector<MethodPlace> places;
  const std::vector<int32_t> columns = SelectedColumns(editor);
  ForEachObject(editor.GetSelectedObjects(), [&](const ObjectRef& object) {
    const std::vector<int16_t> methods = object->GetMethods();
    if (columns.empty() && !methods.empty())
      places.push_back({object->key, 0, methods[0], std::string(object->name.View())});
    for (const int32_t column : columns) {
      const auto number = static_cast<size_t>(column);
      const GridColumn& part = *FindColumn(*SelectedListBox(editor), column);
      places.push_back({object->key, number, methods.at(number), std::string(part.name.View())});
    }
    return false;
  });
  return places;
}

bool HasMethod(const MethodPlace& place) { return place.method != 0; }

// An object takes its methods as a whole list, so the others are read and written back unchanged.
void SetMethod(LayoutEditor& editor, const MethodPlace& place, int16_t id) {
  FormEdit edit(editor, UndoKind::kMethod);
  edit.Change(place.object, [&](LayoutObject& object) {
    std::vector<int16_t> methods = object.GetMethods();
    methods.at(place.number) = id;
    object.SetMethods(methods);
  });
}

}  // namespace

// In a form that can't be changed no empty method can be added, so one of the places must already
// have one.
bool CanOpenMethods(const LayoutEditor& editor) {
  const std::vector<MethodPlace> places = SelectedPlaces(editor);
  return !places.empty() && MayOpenMethods(editor) &&
         (editor.IsEditable() || std::ranges::any_of(places, HasMethod));
}

void OpenSelectedMethods(LayoutEditor& editor) {
  if (!CanOpenMethods(editor)) return;
  std::vector<MethodPlace> places = SelectedPlaces(editor);
  // With three objects and no method, the first gets one and it alone opens; if two have methods,
  // those two open and none is added. When storing fails, the number stays 0 and the loop below
  // passes over it.
  if (std::ranges::none_of(places, HasMethod)) {
    MethodPlace& first = places.front();
    first.method = AddEmptyMethod();
    if (first.method != 0) SetMethod(editor, first, first.method);
  }
  for (const MethodPlace& place : places)
    if (HasMethod(place))
      OpenDocument(
          kCodeType, place.method,
          {.table = editor.GetTable(), .form = editor.GetId(), .title = PStr<255>(place.name)});
}

bool HasMethods(const LayoutEditor& editor) {
  return std::ranges::any_of(SelectedPlaces(editor), HasMethod);
}

// The code itself stays until the editor closes: undo brings it back.
void RemoveSelectedMethods(LayoutEditor& editor) {
  // Held open around the edits that SetMethod makes, so that the removals belong together.
  FormEdit all(editor, UndoKind::kMethod);
  for (const MethodPlace& place : SelectedPlaces(editor))
    if (HasMethod(place)) SetMethod(editor, place, 0);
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

namespace {

// Neither by the stored form nor by the project.
std::map<int16_t, PStr<31>> FindUnusedMethods(const LayoutEditor& editor) {
  // Compares with the stored form, not with the one being edited: a method that only unsaved
  // changes name counts as unused.
  std::map<int16_t, PStr<31>> unused = editor.GetMethodsSoFar();
  for (const int16_t id : MethodsOf(editor.GetStored())) unused.erase(id);
  std::erase_if(unused, [](const auto& method) { return FindMethodRecord(method.first); });
  return unused;
}

bool Keep(const LayoutEditor& editor, const std::pair<const int16_t, PStr<31>>& method) {
  return KeepLostMethod(method.first, method.second, editor.GetTable());
}

// He wouldn't hear that the object is gone, and write on for nobody.
bool KeepMethodsOfOthers(const LayoutEditor& editor) {
  return std::ranges::all_of(FindUnusedMethods(editor), [&editor](const auto& method) {
    return GetNameOfEditor(kCodeType, method.first).IsEmpty() || Keep(editor, method);
  });
}

}  // namespace

// Methods that somebody else is writing are kept first; the list is then made anew, since what the
// project has got no longer counts as lost. What was neither written nor is open with changes goes
// without a question: of 5, 8 and 9, with 5 written and 8 open and changed, the user is asked
// about 5 and 8. A yes deletes nothing yet; that is left to RemoveUnusedMethods.
bool MayLeaveMethods(const LayoutEditor& editor, const std::set<int16_t>& written) {
  if (!KeepMethodsOfOthers(editor)) return false;
  std::map<int16_t, PStr<31>> lost = FindUnusedMethods(editor);
  std::erase_if(lost, [&](const auto& method) {
    DesignDocument* open = FindDocument(kCodeType, method.first);
    return !written.contains(method.first) && !(open && open->IsChanged());
  });
  if (lost.empty()) return true;
  std::string names;
  for (const auto& [id, name] : lost) AddName(names, name);
  const PStr<255> shown(names);
  if (AlertDelete(nullptr, kAskDeleteMethodsText, {PView(shown)})) return true;
  return std::ranges::all_of(lost, [&](const auto& method) { return Keep(editor, method); });
}

void RemoveUnusedMethods(const LayoutEditor& editor) {
  const std::map<int16_t, PStr<31>> unused = FindUnusedMethods(editor);
  if (unused.empty()) return;
  DesignChange change({}, nullptr);
  OSErr error = 0;
  // After the first error nothing more is deleted. Open documents are given up only when the whole
  // change has gone through.
  for (const auto& [id, name] : unused)
    if (error == 0) error = DeleteMethodCode(change, id);
  if (error != 0 || !change.Finish(error)) return;  // what is refused stays, and harms nobody
  for (const auto& [id, name] : unused) GiveUpDocument(kCodeType, id);
}

}  // namespace zv
