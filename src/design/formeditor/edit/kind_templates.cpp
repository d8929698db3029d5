/*
 * Keeps one model object for each kind in the preferences and dresses new objects like it.
 * StoreAsKindTemplate reads the list, replaces the model of the same kind and writes the whole
 * list back. WithKindTemplate works the other way round: it clones the model and puts the new
 * object's identity, data and corner into the clone. IsSameKind decides for both which objects
 * belong together, and KeepData relies on it for its casts.
 */
#include "design/formeditor/edit/kind_templates.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "design/formeditor/properties/control_properties.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "toolbox/core/preferences.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr ResType kOptions = "FOpt"_4;
constexpr int16_t kTemplates = 1001;
constexpr size_t kGroupType = 8;  // where it stands in a stored document

// Stored like copied objects, as a group of its own type.
OwnedHandle ReplaceType(OwnedHandle stored, std::string_view from, std::string_view to) {
  // `from` and `to` must be equally long, since the text is overwritten in place and only the room
  // for `from` is checked. Null, too short a handle or another type gives null, so callers have a
  // single case to test.
  const auto size = stored ? static_cast<size_t>(GetHandleSize(stored.get())) : 0;
  if (size < kGroupType + from.size() ||
      std::string_view(*stored + kGroupType, from.size()) != from)
    return nullptr;
  std::ranges::copy(to, *stored + kGroupType);
  return stored;
}

// Empty when nothing is stored or the stored data has another type.
std::vector<ObjectRef> ReadTemplates() {
  StoredObjects read;
  const OwnedHandle stored =
      ReplaceType(ReadPrefResourceHandle(kOptions, kTemplates, kPreferencesFile), "Tmpl", "OBJS");
  if (stored) StoredObjects::Read(stored.get(), read);
  return std::move(read.objects);
}

// Variables have one for each kind of control; both kinds of pictures share theirs.
bool IsSameKind(const LayoutObject& a, const LayoutObject& b) {
  const auto kind = [](const LayoutObject& object) {
    const FormObjectKind own = object.GetRecordKind();
    return own == kLibraryPictureObject ? kPictureObject : own;
  };
  if (kind(a) != kind(b)) return false;
  // The record kinds are equal by now, so when the first is a variable the second is taken to be
  // one too. Variables must also agree in their display type.
  const auto *first = dynamic_cast<const VarObject*>(&a),
             *second = dynamic_cast<const VarObject*>(&b);
  return !first || first->displayType == second->displayType;
}

// The format of a box is its title, which names its own field.
bool FitsFormat(const FieldObject& model, const FieldObject& field) {
  // A Boolean format without a semicolon is the title of a box. So "Yes;No" passes from one
  // Boolean field to another, but "Paid" doesn't. Different types of data never share a format.
  const int data = TypeOfData(field, {});
  const bool isBox = data == kBooleanField && model.format.View().find(';') == PView::npos;
  return data == TypeOfData(model, {}) && !isBox;
}

// Its cells go with it.
void KeepPictureOfControl(const VarObject& from, VarObject& to) {
  constexpr int16_t kThese[] = {kCellPictureProperty, kPictureColumnsProperty,
                                kPictureRowsProperty, kMenuColumnsProperty,
                                kMenuRowsProperty,    kButtonPictureProperty};
  for (const int16_t number : kThese) {
    const ObjectProperty& property = *FindObjectProperty(number);
    // A property that the control doesn't have gives no value and is passed over.
    if (const auto value = property.get(from, {})) property.set(to, *value, {});
  }
}

// `to` is the clone of the model and `from` the new object. Only `to` is tested for its class; the
// static casts of `from` hold because IsSameKind has matched the two. A new class of object with
// data of its own needs a branch here, or new objects would show the data of the model.
void KeepData(const LayoutObject& from, LayoutObject& to) {
  if (auto* control = dynamic_cast<EditableObject*>(&to)) {
    const auto& own = static_cast<const EditableObject&>(from);
    control->entry = own.entry;
    control->objectMethod = own.objectMethod;
  }
  if (auto* field = dynamic_cast<FieldObject*>(&to)) {
    const auto& own = static_cast<const FieldObject&>(from);
    // Must come before the table and field numbers are replaced, as the clone has to name the
    // model's field for the types to be compared.
    if (!FitsFormat(*field, own)) {
      field->format = own.format;
      field->checksSpelling = own.checksSpelling;
    }
    field->tableNumber = own.tableNumber;
    field->fieldNumber = own.fieldNumber;
  } else if (auto* variable = dynamic_cast<VarObject*>(&to)) {
    const auto& own = static_cast<const VarObject&>(from);
    variable->variable = own.variable;
    variable->choices = own.choices;
    KeepPictureOfControl(own, *variable);
  } else if (auto* image = dynamic_cast<ImageObject*>(&to)) {
    const auto& own = static_cast<const ImageObject&>(from);
    image->picture = own.picture;
    image->libraryId = own.libraryId;
    image->libraryName = own.libraryName;
  } else if (auto* subform = dynamic_cast<SubFormObject*>(&to)) {
    const auto& own = static_cast<const SubFormObject&>(from);
    subform->source = own.source;
    subform->listForm = own.listForm;
    subform->detailForm = own.detailForm;
  }
}

}  // namespace

bool CanBeTemplate(const LayoutObject& object) {
  return object.GetRecordKind() != kGroupObject && object.GetRecordKind() != kListBoxObject;
}

void StoreAsKindTemplate(const LayoutObject& object) {
  if (!CanBeTemplate(object)) return;
  std::vector<ObjectRef> templates = ReadTemplates();
  // The earlier model of this kind goes, so there is at most one for each and the search in
  // WithKindTemplate finds the latest.
  std::erase_if(templates, [&](const ObjectRef& known) { return IsSameKind(*known, object); });
  std::shared_ptr<LayoutObject> model = object.Clone();
  // As many entries as before, all zero: the model carries no methods of the form that it came
  // from.
  model->SetMethods(std::vector<int16_t>(model->GetMethods().size()));
  templates.push_back(std::move(model));
  const OwnedHandle stored = ReplaceType(StoredObjects::Write(templates, {}), "OBJS", "Tmpl");
  // If the objects can't be written as a group, the templates stored before stay.
  if (stored) WritePrefResourceHandle(kOptions, kTemplates, stored.get(), kPreferencesFile);
}

// Whoever had none has nothing to lose.
void ForgetKindTemplates() {
  std::ignore = RemovePrefResource(kOptions, kTemplates, kPreferencesFile);
}

// Takes the object over and gives back either the same one or a dressed clone in its place, so
// callers go on with the result.
std::unique_ptr<LayoutObject> WithKindTemplate(std::unique_ptr<LayoutObject> object) {
  const std::vector<ObjectRef> templates = ReadTemplates();
  const auto model = std::ranges::find_if(
      templates, [&](const ObjectRef& known) { return IsSameKind(*known, *object); });
  if (model == templates.end()) return object;
  std::unique_ptr<LayoutObject> next = (*model)->Clone();
  const Rect size = NormalisedBounds(**model);
  next->key = object->key;
  next->name = object->name;
  next->layer = object->layer;
  next->isUserEditable = object->isUserEditable;
  KeepData(*object, *next);
  // The corner is the new object's and the size the model's. An object at top 40, left 60 with a
  // model 20 high and 120 wide ends at bottom 60, right 180.
  PlaceObject(*next, {object->bounds.top, object->bounds.left,
                      ClampToPort(object->bounds.top + size.bottom - size.top),
                      ClampToPort(object->bounds.left + size.right - size.left)});
  return next;
}

}  // namespace zv
