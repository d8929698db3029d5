#include "design/formeditor/edit/drops.h"

#include <utility>

#include "data/assets/picture_library.h"
#include "design/formeditor/edit/new_objects.h"
#include "forms/model/layout/object_places.h"
#include "platform/draw/draw_picture.h"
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
    case DesignKind::kPicture: return true;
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
  } else {
    object = PictureOf(item);
    const ObjectSize size = SizeOfPicture(item.id);
    bounds.right = ClampToPort(place.h + size.width);
    bounds.bottom = ClampToPort(place.v + size.height);
  }
  InsertNewObject(editor, std::move(object), bounds);
}

}  // namespace zv
