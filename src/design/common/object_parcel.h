// Objects of forms on their way: on the clipboard, or dragged between forms and libraries.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "data/structure/table_definition.h"
#include "design/common/object_references.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

struct ObjectParcel {
  std::string objects;  // see StoredObjects
  ObjectAssets assets;  // that they name
  // The lines of their methods as texts, for databases where the numbers in them mean something
  // else. Empty: nobody knows them.
  std::string methods = {};
  // Id of the definition ('FIZv') in whose forms they were written; 0: nobody knows.
  int16_t table = 0;
};

// 'PICT' data without anything around them; null: nothing shows.
OwnedHandle DrawObjects(const std::vector<ObjectRef>& objects, TableDefinition table);

// `picture`: for other programs; null: none.
void PutOnClipboard(const ObjectParcel& parcel, Handle picture);
bool ClipboardHasObjects();
std::optional<ObjectParcel> GetObjectsOfClipboard();

// The objects, which name what is here then. Nothing: they are damaged.
std::optional<StoredObjects> Unpack(const ObjectParcel& parcel);

class ObjectsDrag final : public DataDrag {
 public:
  // `grip`: of the mouse, from their corner, in units of the form. `source`: whoever began; only to
  // be compared.
  ObjectsDrag(ObjectParcel itsParcel, Point itsGrip, const void* itsSource)
      : parcel(std::move(itsParcel)), grip(itsGrip), source(itsSource) {}

  const ObjectParcel parcel;
  const Point grip;
  const void* const source;
  OwnedHandle picture;  // 'PICT' data of what comes from a library, to be seen before the drop
};

}  // namespace zv
