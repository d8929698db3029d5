// Copies of stored objects for a form: with keys, names and methods of their own.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/object_names.h"

namespace zv {

// With their methods and the names of their fields and tables. Null: they can't be stored.
OwnedHandle StoreObjects(const LayoutEditor& editor, const std::vector<ObjectRef>& objects);

// For those who cut them out: what is being written goes along. What can't be saved stays in its
// window alone.
void SaveOpenMethods(const std::vector<ObjectRef>& objects);

class ObjectCopier {
 public:
  // Both stay where they are until the copies are made. `areFromHere`: from this database; what was
  // cut out of the form then comes back with its own methods, which may be open.
  ObjectCopier(LayoutEditor& editor, const StoredObjects& objects, bool areFromHere = false)
      : fEditor(editor),
        fObjects(objects),
        fAreFromHere(areFromHere),
        fNames(editor.GetForm()),
        fUsedMethods(MethodsOf({.layout = editor.GetForm(), .entry = editor.GetEntry()})) {}

  // So far from the stored one. A field or table that this database doesn't have isn't shown.
  std::shared_ptr<LayoutObject> Copy(const ObjectRef& stored, int dh, int dv);
  PStr<31> MakeName(PView wanted) { return fNames.MakeUniqueObjectName(wanted); }
  void GiveBackName(PView name) { fNames.GiveBack(name); }
  // Whose code can't run here, and was left out; empty: nobody's.
  const std::string& Refused() const { return fRefused; }

 private:
  void TakeName(LayoutObject& object, ObjectKey stored);
  void TakeMethods(LayoutObject& object, ObjectKey stored);
  bool IsLeftOver(int16_t method, std::string_view copied) const;

  LayoutEditor& fEditor;
  const StoredObjects& fObjects;
  const bool fAreFromHere;
  ObjectNames fNames;
  std::set<int16_t> fUsedMethods;
  std::string fRefused;
};

// Once all copies are there.
void TellRefusedMethods(const ObjectCopier& copier);

}  // namespace zv
