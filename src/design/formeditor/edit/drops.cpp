#include "design/formeditor/edit/drops.h"

#include <ranges>
#include <utility>

#include "data/assets/picture_library.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "platform/draw/draw_picture.h"
#include "platform/ui/ui_events.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

std::unique_ptr<LayoutObject> FieldOf(const DesignItem& item, const LayoutEditor& editor) {
  auto object = NewObjectOfTool(kFieldTool, editor);
  auto& field = static_cast<FieldObject&>(*object);
  field.tableNumber = item.table->number;
  field.fieldNumber = item.field;
  return object;
}

std::unique_ptr<LayoutObject> SubformOf(const DesignItem& item, const LayoutEditor& editor) {
  auto object = NewObjectOfTool(kSubformTool, editor);
  auto& subform = static_cast<SubFormObject&>(*object);
  subform.source = static_cast<int16_t>(-item.table->number);
  subform.listForm = item.name.View();
  return object;
}

std::unique_ptr<LayoutObject> PictureOf(const DesignItem& item) {
  auto image = std::make_unique<LibraryImageObject>();
  image->libraryId = item.id;
  image->libraryName = item.name.View();
  return image;
}

// With Shift as a menu.
std::unique_ptr<LayoutObject> ListOf(const DesignItem& item, const LayoutEditor& editor) {
  const bool isMenu = (GetCurrentKeyModifiers() & kShiftModifier) != 0;
  auto object = NewObjectOfTool(isMenu ? kHierarchicalPopupTool : kHierarchicalListTool, editor);
  FindObjectProperty(kChoiceListProperty)
      ->set(*object, std::string(item.name.View()), editor.GetTable());
  return object;
}

// 3D buttons take the picture in place of their own.
bool GiveToButton(const DesignItem& picture, LayoutEditor& editor, Point place) {
  const ObjectProperty& shown = *FindObjectProperty(kButtonPictureProperty);
  for (const ObjectRef& object : editor.GetPageObjects() | std::views::reverse) {
    const Rect bounds = NormalisedBounds(*object);
    if (!PtInRect(place, &bounds) || !editor.IsLayerActive(*object)) continue;
    if (!shown.get(*object, editor.GetTable())) return false;
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Change(object->key, [&](LayoutObject& button) {
      shown.set(button, std::string(picture.name.View()), editor.GetTable());
    });
    edit.Select({object->key});
    return true;
  }
  return false;
}

ObjectSize SizeOfPicture(int16_t id) {
  const Handle picture = GetLibraryPicture(id);
  Rect frame{};
  if (picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture), &frame);
  return {frame.right - frame.left, frame.bottom - frame.top};
}

}  // namespace

bool BecomesObject(const DesignItem& item, const LayoutEditor& editor) {
  if (!editor.IsEditable()) return false;
  switch (item.kind) {
    case DesignKind::kField: return item.table.HasField(item.field);
    // Of the form's own table only another record could show.
    case DesignKind::kForm: return item.table && !(item.table == editor.GetTable());
    case DesignKind::kPicture:
    case DesignKind::kChoiceList: return true;
    default: return false;
  }
}

void InsertItem(const DesignItem& item, LayoutEditor& editor, Point place) {
  if (!BecomesObject(item, editor)) return;
  Rect bounds{place.v, place.h, place.v, place.h};
  std::unique_ptr<LayoutObject> object;
  if (item.kind == DesignKind::kField) {
    object = FieldOf(item, editor);
  } else if (item.kind == DesignKind::kForm) {
    object = SubformOf(item, editor);
  } else if (item.kind == DesignKind::kChoiceList) {
    object = ListOf(item, editor);
  } else {
    if (GiveToButton(item, editor, place)) return;
    object = PictureOf(item);
    const ObjectSize size = SizeOfPicture(item.id);
    bounds.right = ClampToPort(place.h + size.width);
    bounds.bottom = ClampToPort(place.v + size.height);
  }
  InsertNewObject(editor, std::move(object), bounds);
}

}  // namespace zv
