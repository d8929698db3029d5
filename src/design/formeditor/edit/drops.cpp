#include "design/formeditor/edit/drops.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <utility>

#include "data/assets/picture_library.h"
#include "design/common/picture_grid.h"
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

// One with cells is a button that goes through them, with Shift a menu of them. With Option it
// stays a picture.
std::unique_ptr<LayoutObject> CellsOf(const DesignItem& item, CellGrid grid,
                                      const LayoutEditor& editor) {
  const uint32_t keys = GetCurrentKeyModifiers();
  if (grid.Count() < 2 || keys & kOptionModifier) return nullptr;
  const bool isMenu = (keys & kShiftModifier) != 0;
  auto object = NewObjectOfTool(isMenu ? kPictureMenuTool : kPictureButtonTool, editor);
  static_cast<VarObject&>(*object).format = std::to_string(grid.columns) + ";" +
                                            std::to_string(grid.lines) + ";?" +
                                            std::to_string(item.id) + (isMenu ? ";1;2;2;2" : ";1");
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

// 3D buttons and picture buttons take the picture in place of their own.
bool GiveToButton(const DesignItem& picture, LayoutEditor& editor, Point place) {
  for (const ObjectRef& object : editor.GetPageObjects() | std::views::reverse) {
    const Rect bounds = NormalisedBounds(*object);
    if (!PtInRect(place, &bounds) || !editor.IsLayerActive(*object)) continue;
    const auto set = [&](LayoutObject& button, int16_t number, const PropertyValue& value) {
      const ObjectProperty& property = *FindObjectProperty(number);
      if (!property.get(button, editor.GetTable())) return false;
      property.set(button, value, editor.GetTable());
      return true;
    };
    const std::string name(picture.name.View());
    const CellGrid grid = ReadPictureGrid(picture.id);
    bool isTaken = false;
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Change(object->key, [&](LayoutObject& button) {
      isTaken = set(button, kButtonPictureProperty, name);
      if (isTaken || !set(button, kCellPictureProperty, name)) return;
      isTaken = true;
      if (grid.Count() < 2) return;
      set(button, kPictureColumnsProperty, grid.columns);
      set(button, kPictureRowsProperty, grid.lines);
    });
    if (!isTaken) return edit.Cancel(), false;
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
  const int16_t top = std::max<int16_t>(place.v, 0), left = std::max<int16_t>(place.h, 0);
  Rect bounds{top, left, top, left};
  std::unique_ptr<LayoutObject> object;
  if (item.kind == DesignKind::kField) {
    object = FieldOf(item, editor);
  } else if (item.kind == DesignKind::kForm) {
    object = SubformOf(item, editor);
  } else if (item.kind == DesignKind::kChoiceList) {
    object = ListOf(item, editor);
  } else {
    if (GiveToButton(item, editor, place)) return;
    CellGrid grid = ReadPictureGrid(item.id);
    object = CellsOf(item, grid, editor);
    if (!object) {
      object = PictureOf(item);
      grid = {};
    }
    const ObjectSize size = SizeOfPicture(item.id);
    bounds.right = ClampToPort(bounds.left + size.width / grid.columns);
    bounds.bottom = ClampToPort(bounds.top + size.height / grid.lines);
  }
  InsertNewObject(editor, std::move(object), bounds);
}

}  // namespace zv
