/*
 * Turns a design item dropped at a point of a form into a layout object, either a new one or a
 * changed copy of one that lies under the point. PlanDrop asks BecomesObject first, then builds
 * the object by the item's kind and leaves the form as it is. InsertItem makes the same plan and
 * carries it out: a plan without a target is inserted, one with a target replaces the object of
 * that key. Shift and Option are read from the keyboard during each call, so two plans for the
 * same item and place can differ.
 */
#include "design/formeditor/edit/drops.h"

#include <algorithm>
#include <functional>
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
  ShowField(static_cast<FieldObject&>(*object), item.table, item.field);
  return object;
}

// Minus the number of the table, or the field of the form's table that has it as its subtable. 0: a
// subtable of another one.
int16_t SourceOfSubform(TableDefinition table, TableDefinition formTable) {
  // Table 5 gives -5, while a subtable held by field 3 of the form's table gives 3. The sign tells
  // the two apart.
  if (table->number > 0) return static_cast<int16_t>(-table->number);
  for (int16_t field = 1; field <= formTable.FieldCount(); ++field)
    if (formTable.Field(field).type == kSubtableField && formTable.Subtable(field) == table)
      return field;
  return 0;
}

// In front, of those that can be worked on; null: none fits.
ObjectRef FindUnderDrop(const LayoutEditor& editor, Point place,
                        const std::function<bool(const LayoutObject&)>& fits) {
  // Walks the page's objects backwards, so that the frontmost one wins. `fits` comes last, after
  // place and layer have been tested: PictureDrop's test has side effects and must stop at the
  // first object that it accepts.
  for (const ObjectRef& object : editor.GetPageObjects() | std::views::reverse) {
    const Rect bounds = NormalisedBounds(*object);
    if (PtInRect(place, &bounds) && editor.IsLayerActive(*object) && fits(*object)) return object;
  }
  return nullptr;
}

// For the records that are opened from its rows; with Shift for the rows themselves.
void GiveToSubform(SubFormObject& subform, const DesignItem& form, TableDefinition formTable) {
  const int16_t source = SourceOfSubform(form.table, formTable);
  // Another source makes both old form names meaningless, so they go. With the same source only
  // the one that is set below changes, and the other stays.
  if (std::exchange(subform.source, source) != source)
    subform.listForm = subform.detailForm = PStr<31>();
  const bool isForRows = (GetCurrentKeyModifiers() & kShiftModifier) != 0;
  (isForRows ? subform.listForm : subform.detailForm) = form.name.View();
}

// A subform under the drop is cloned and changed as a copy. Its key becomes the target, under
// which InsertItem puts the copy in its place.
PlannedDrop SubformOf(const DesignItem& item, const LayoutEditor& editor, Point place) {
  const ObjectRef target = FindUnderDrop(editor, place, [](const LayoutObject& object) {
    return object.GetRecordKind() == kSubformObject;
  });
  PlannedDrop drop{.object = target ? target->Clone() : NewObjectOfTool(kSubformTool, editor),
                   .target = target ? target->key : ObjectKey{0}};
  GiveToSubform(static_cast<SubFormObject&>(*drop.object), item, editor.GetTable());
  return drop;
}

// One with cells is a button that goes through them, with Shift a menu of them. With Option it
// stays a picture.
std::unique_ptr<LayoutObject> CellsOf(const DesignItem& item, CellGrid grid,
                                      const LayoutEditor& editor) {
  const uint32_t keys = GetCurrentKeyModifiers();
  // Null tells PictureDrop to make a plain picture instead.
  if (grid.Count() < 2 || keys & kOptionModifier) return nullptr;
  const bool isMenu = (keys & kShiftModifier) != 0;
  auto object = NewObjectOfTool(isMenu ? kPictureMenuTool : kPictureButtonTool, editor);
  // Four columns, two lines and picture 130 give "4;2;?130;1" for a button and "4;2;?130;1;2;2;2"
  // for a menu.
  static_cast<VarObject&>(*object).format = std::to_string(grid.columns) + ";" +
                                            std::to_string(grid.lines) + ";?" +
                                            std::to_string(item.id) + (isMenu ? ";1;2;2;2" : ";1");
  return object;
}

// Holds the picture by number and by name, so both have to be set together.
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
  // The list goes in by its name, through the same property that a choice list is set with
  // elsewhere, and not by its number.
  FindObjectProperty(kChoiceListProperty)
      ->set(*object, std::string(item.name.View()), editor.GetTable());
  return object;
}

// 3D buttons and picture buttons take the picture in place of their own. False: it is no such one.
bool TakesPicture(LayoutObject& button, const DesignItem& picture, TableDefinition table) {
  // Sets a property only if the object has it, which shows by `get` giving a value. This is also
  // how TakesPicture tells the kinds of buttons apart; an object that has neither picture property
  // is left unchanged.
  const auto set = [&](int16_t number, const PropertyValue& value) {
    const ObjectProperty& property = *FindObjectProperty(number);
    if (!property.get(button, table)) return false;
    property.set(button, value, table);
    return true;
  };
  const std::string name(picture.name.View());
  if (set(kButtonPictureProperty, name)) return true;
  if (!set(kCellPictureProperty, name)) return false;
  // A picture of one cell leaves the columns and rows that the button has already.
  if (const CellGrid grid = ReadPictureGrid(picture.id); grid.Count() > 1) {
    set(kPictureColumnsProperty, grid.columns);
    set(kPictureRowsProperty, grid.lines);
  }
  return true;
}

// A picture that can't be found is 0 by 0. The drop's bounds are then empty, which stands for the
// usual size.
ObjectSize SizeOfPicture(int16_t id) {
  const Handle picture = GetLibraryPicture(id);
  Rect frame{};
  if (picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture), &frame);
  return {frame.right - frame.left, frame.bottom - frame.top};
}

PlannedDrop PictureDrop(const DesignItem& item, const LayoutEditor& editor, Point place) {
  PlannedDrop drop;
  // The test changes a fresh clone for each candidate. The one that takes the picture is left in
  // `drop.object`, ready to replace its original. After a search without success a clone that
  // didn't fit may still be there, and the assignment from CellsOf below clears it away.
  const ObjectRef button = FindUnderDrop(editor, place, [&](const LayoutObject& object) {
    drop.object = object.Clone();
    return TakesPicture(*drop.object, item, editor.GetTable());
  });
  if (button) {
    drop.target = button->key;
    return drop;
  }
  CellGrid grid = ReadPictureGrid(item.id);
  drop.object = CellsOf(item, grid, editor);
  if (!drop.object) {
    drop.object = PictureOf(item);
    // The picture stays whole, so its size must not be divided by its cells below.
    grid = {};
  }
  const ObjectSize size = SizeOfPicture(item.id);
  // One cell is the size of the new object: a picture of 128 by 64 with four columns and two lines
  // gives 32 by 32.
  drop.bounds = {0, 0, ClampToPort(size.height / grid.lines),
                 ClampToPort(size.width / grid.columns)};
  return drop;
}

}  // namespace

// Can be asked while something is still being dragged, as it only looks. PlanDrop asks again, so
// its callers needn't.
bool BecomesObject(const DesignItem& item, const LayoutEditor& editor) {
  if (!editor.IsEditable()) return false;
  // Of the form's own table mostly the same record would show.
  const auto isForSubform = [&] {
    const bool isWanted = (GetCurrentKeyModifiers() & kOptionModifier) != 0;
    // A form of the form's own table needs Option. A source of 0, for a subtable that no field of
    // the form's table holds, is refused even then.
    return item.table && (isWanted || !(item.table == editor.GetTable())) &&
           SourceOfSubform(item.table, editor.GetTable()) != 0;
  };
  switch (item.kind) {
    case DesignKind::kField: return item.table.HasField(item.field);
    case DesignKind::kForm: return isForSubform();
    case DesignKind::kPicture:
    case DesignKind::kChoiceList: return true;
    default: return false;
  }
}

// Check `object` before anything else in the result: when it is null, the other members hold their
// defaults.
PlannedDrop PlanDrop(const DesignItem& item, const LayoutEditor& editor, Point place) {
  PlannedDrop drop;
  if (!BecomesObject(item, editor)) return drop;
  switch (item.kind) {
    case DesignKind::kField: drop.object = FieldOf(item, editor); break;
    case DesignKind::kForm: drop = SubformOf(item, editor, place); break;
    case DesignKind::kChoiceList: drop.object = ListOf(item, editor); break;
    default: drop = PictureDrop(item, editor, place);
  }
  // New objects are planned at the origin and moved here. Empty bounds move too, so their corner
  // still tells the place. Left of or above the page counts as 0: a drop at h 30, v -5 starts at
  // left 30, top 0. With a target the bounds stay unused, since the clone has its own.
  if (drop.target == 0)
    OffsetRect(&drop.bounds, std::max<int16_t>(place.h, 0), std::max<int16_t>(place.v, 0));
  return drop;
}

void InsertItem(const DesignItem& item, LayoutEditor& editor, Point place) {
  PlannedDrop drop = PlanDrop(item, editor, place);
  if (!drop.object) return;
  if (drop.target == 0) {
    InsertNewObject(editor, std::move(drop.object), drop.bounds);
    return;
  }
  // The replacement keeps the target's key, so the same key can be selected afterwards.
  FormEdit edit(editor, UndoKind::kProperty);
  edit.Replace(drop.target, std::move(drop.object));
  edit.Select({drop.target});
}

}  // namespace zv
