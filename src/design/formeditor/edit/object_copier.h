// Copies of stored objects for a form: with keys, names and methods of their own.
#pragma once

#include <string>

#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/object_names.h"

namespace zv {

// With their methods and the names of their fields and tables. Null: they can't be stored.
OwnedHandle StoreObjects(const LayoutEditor& editor, const std::vector<ObjectRef>& objects);

class ObjectCopier {
 public:
  // Both stay where they are until the copies are made.
  ObjectCopier(LayoutEditor& editor, const StoredObjects& objects)
      : fEditor(editor), fObjects(objects), fNames(editor.GetForm()) {}

  // So far from the stored one. A field or table that this database doesn't have isn't shown.
  std::shared_ptr<LayoutObject> Copy(const ObjectRef& stored, int dh, int dv);
  PStr<31> MakeName(PView wanted) { return fNames.MakeUniqueObjectName(wanted); }
  void GiveBackName(PView name) { fNames.GiveBack(name); }
  // Whose code can't run here, and was left out; empty: nobody's.
  const std::string& Refused() const { return fRefused; }

 private:
  void TakeName(LayoutObject& object, ObjectKey stored);
  void TakeMethods(LayoutObject& object, ObjectKey stored);

  LayoutEditor& fEditor;
  const StoredObjects& fObjects;
  ObjectNames fNames;
  std::string fRefused;
};

// Once all copies are there.
void TellRefusedMethods(const ObjectCopier& copier);

}  // namespace zv
