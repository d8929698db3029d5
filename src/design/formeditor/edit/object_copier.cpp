/*
 * Carries objects from one form to another, which may belong to another database. StoreObjects
 * packs them with the code of their methods and the names of their fields, as numbers mean nothing
 * elsewhere. ObjectCopier::Copy clones each stored object and turns this luggage back into numbers
 * that hold here, finding it by the key the object was stored with. Names and methods already used
 * are remembered in the copier, so one copier should serve all objects of a paste, and
 * TellRefusedMethods comes after the last.
 */
#include "design/formeditor/edit/object_copier.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_document.h"
#include "design/common/subform_names.h"
#include "forms/grid/list_box_object.h"
#include "forms/model/layout/layout_drawing.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "lang/interp/run/method_bytes.h"
#include "lang/tokens/token_check.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// As its window shows it, if it is being written.
std::string CodeNow(int16_t id) {
  // Unsaved text in an open window goes before the stored method. If the window has no bytes to
  // give, the stored ones are used; with neither the answer is empty.
  DesignDocument* open = FindDocument(kCodeType, id);
  std::string bytes = open && open->IsChanged() ? open->GetBytes() : std::string();
  if (!bytes.empty()) return bytes;
  const Handle stored = GetPseudoResource(kCodeType, id);
  return stored ? std::string(BytesOfHandle(stored)) : std::string();
}

// Stored under a new id; 0: it can't run here.
int16_t AddMethod(std::string_view bytes, TableDefinition table) {
  const LoadedMethod read = ReadMethodCode(bytes);
  // Each line is checked against the table of this form before anything is stored, so a method
  // with one bad line leaves nothing behind.
  const bool isSound =
      read.code && std::ranges::all_of(read.code->lines, [=](const OwnedHandle& line) {
        return ValidateTokenStream(table, line.get()) == kSoundTokens;
      });
  // The id is read after saving, and only if that answered 0.
  return isSound && SaveMethodCode(*read.code) == 0 ? read.code->id : int16_t{0};
}

// Return presses one alone.
bool HasDefaultButton(const LayoutEditor& editor) {
  const auto isDefault = [](const ObjectRef& object) {
    const auto* button = dynamic_cast<const VarObject*>(object.get());
    return button && button->displayType == kDefaultButtonDisplay;
  };
  return ForEachObject(editor.GetForm().pages[0], isDefault) ||
         ForEachObject(editor.GetPageObjects(), isDefault);
}

}  // namespace

void SaveOpenMethods(const std::vector<ObjectRef>& objects) {
  ForEachObject(objects, [](const ObjectRef& object) {
    for (const int16_t id : object->GetMethods())
      if (DesignDocument* open = id == 0 ? nullptr : FindDocument(kCodeType, id);
          open && open->IsChanged())
        std::ignore = open->Save();
    // False lets the walk go on to the last object; true would end it. A method that can't be
    // saved doesn't stop the others either.
    return false;
  });
}

OwnedHandle StoreObjects(const LayoutEditor& editor, const std::vector<ObjectRef>& objects) {
  // Anything that isn't a subform is taken for a field without a check, so this may be called for
  // these two kinds only.
  const auto field = [&](const LayoutObject& object) {
    if (const auto* subform = dynamic_cast<const SubFormObject*>(&object))
      return NameOfSubformSource(*subform, editor.GetTable());
    return NameOfLayoutField(static_cast<const FieldObject&>(object), editor.GetTable());
  };
  return StoredObjects::Write(objects, {.methods = CodeNow, .fields = field});
}

std::shared_ptr<LayoutObject> ObjectCopier::Copy(const ObjectRef& stored, int dh, int dv) {
  std::shared_ptr<LayoutObject> object = stored->Clone();
  // The clone has the key of its model. The new one keeps them apart when both are in the same
  // form.
  object->key = NewObjectKey();
  object->name = fNames.MakeUniqueObjectName(object->name);
  if (object->GetRecordKind() == kGroupObject) {
    auto& group = static_cast<GroupObject&>(*object);
    // Members go the whole way themselves, with keys, names, methods and offset of their own. The
    // group isn't moved again; it is fitted around them afterwards.
    for (ObjectRef& member : group.members) member = Copy(member, dh, dv);
    FitGroup(group);
    return object;
  }
  if (auto* box = dynamic_cast<VLayoutGrid*>(object.get())) {
    const auto makeUnique = [&](auto& name) {
      if (!name.IsEmpty()) name = fNames.MakeUniqueObjectName(name).View();
    };
    // Columns and their headers have names beside that of the box, and these must be unique in the
    // form too. Empty ones stay empty.
    for (GridColumn& column : box->settings.columns) {
      makeUnique(column.name);
      makeUnique(column.header.name);
    }
  }
  if (auto* button = dynamic_cast<VarObject*>(object.get());
      button && button->displayType == kDefaultButtonDisplay && HasDefaultButton(fEditor))
    button->displayType = kButtonDisplay;
  OffsetObject(*object, dh, dv);
  // With the key of the stored object: the luggage doesn't know the new one.
  TakeName(*object, stored->key);
  TakeMethods(*object, stored->key);
  return object;
}

// Its numbers were those of the database that it comes from.
void ObjectCopier::TakeName(LayoutObject& object, ObjectKey stored) {
  const auto name = std::ranges::find(fObjects.fieldNames, stored, &StoredObjects::Luggage::object);
  if (name == fObjects.fieldNames.end()) return;
  if (auto* subform = dynamic_cast<SubFormObject*>(&object))
    TakeSubformSource(*subform, name->bytes, fEditor.GetTable());
  auto* field = dynamic_cast<FieldObject*>(&object);
  const ObjectProperty& property = *FindObjectProperty(kFieldProperty);
  // If this database has no such field, 0 is better than the old number, which could mean a
  // different field here.
  if (field && property.set(*field, name->bytes, fEditor.GetTable()) != PropertyFault::kNone)
    field->fieldNumber = 0;
}

// The form has had it, none of its objects has it now, and it is still what was copied.
bool ObjectCopier::IsLeftOver(int16_t method, std::string_view copied) const {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (!fAreFromHere || !fEditor.GetMethodsSoFar().contains(method) || fUsedMethods.contains(method))
    return false;
  return !copied.empty() && CodeNow(method) == copied;
}

// Those that can't run here are left out.
void ObjectCopier::TakeMethods(LayoutObject& object, ObjectKey stored) {
  std::vector<int16_t> methods = object.GetMethods();
  const auto end = fObjects.methods.end();
  // Moves on through the luggage and isn't set back for the next id, as one object may have
  // several methods, stored in the order of their ids. With the ids 7, 0 and 9, the first piece
  // goes to 7 and the second to 9; 0 has none and uses none up.
  auto code = fObjects.methods.begin();
  for (int16_t& id : methods) {
    if (id == 0) continue;
    code = std::find_if(code, end, [=](const auto& item) { return item.object == stored; });
    const auto copied = code == end ? end : code++;
    if (copied == end)
      id = 0;
    else if (!IsLeftOver(id, copied->bytes))
      id = AddMethod(copied->bytes, fEditor.GetTable());
    // The object is still pasted, only without this method. Just the last name is kept, so
    // TellRefusedMethods shows one alert for the whole paste.
    if (id == 0) fRefused = object.name.View();
    fUsedMethods.insert(id);
  }
  // Written back together, in the same places: a method left out is a 0 and doesn't shift the
  // others.
  if (!methods.empty()) object.SetMethods(methods);
}

void TellRefusedMethods(const ObjectCopier& copier) {
  if (!copier.Refused().empty()) Alert(TextOf(kMethodLeftOutText) + copier.Refused());
}

}  // namespace zv
