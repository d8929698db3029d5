/*
 * Computes how large a form is and records pictures of its pages. A page is drawn from the back to
 * the front: the inherited form, page 0, then the page itself. Forms can inherit each other, so
 * DrawingScope keeps a stack of the forms being drawn, and a form that is on it already isn't
 * started again. The functions that take a table and a position lead to the one that draws a
 * FormLayout.
 */
#include "forms/model/layout/form_preview.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/form_reference.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int32_t kWidestPicture = 4000, kHighestPicture = 16000;

// By the ids of their resources. Forms that show or inherit each other would never end.
PerProcess<std::vector<int16_t>>& FormsBeingDrawn() {
  static PerProcess<std::vector<int16_t>> forms;
  return forms;
}

// A scope that added its id takes the last one off again, which fits only while scopes end in the
// reverse order of their start, as local variables do. One that finds its id listed adds and
// removes nothing.
class DrawingScope {
 public:
  explicit DrawingScope(int16_t form) {
    std::vector<int16_t>& forms = *FormsBeingDrawn();
    fIsFirst = std::ranges::find(forms, form) == forms.end();
    if (fIsFirst) forms.push_back(form);
  }
  ~DrawingScope() {
    if (fIsFirst) FormsBeingDrawn()->pop_back();
  }
  DrawingScope(const DrawingScope&) = delete;
  DrawingScope& operator=(const DrawingScope&) = delete;

  explicit operator bool() const { return fIsFirst; }  // false: it is being drawn already

 private:
  bool fIsFirst;
};

// What there is of a damaged form shows.
bool ReadTableForm(TableDefinition table, int16_t position, FormLayout& form) {
  const Handle stored = GetPseudoResource(kFormType, table.Form(position).id);
  if (!stored) return false;
  FormLayout::Read(stored, form);
  return true;
}

void DrawObjects(const PageObjects& objects, LayoutDrawing& drawing) {
  for (const ObjectRef& object : objects) drawing.Draw(*object);
}

FormExtent ExtentOf(const PageObjects& objects) {
  FormExtent extent;
  for (const ObjectRef& object : objects) {
    const Rect& bounds = object->bounds;
    // Left and top count as well, for objects whose corners are the wrong way round.
    extent.width = std::max<int32_t>({extent.width, bounds.left, bounds.right});
    extent.height = std::max<int32_t>({extent.height, bounds.top, bounds.bottom});
  }
  // Scroll bars stand beside their objects. Only few lie so near to the edge that this matters.
  const int32_t bar = GetScrollBarWidth();
  for (const ObjectRef& object : objects) {
    const int32_t right = object->bounds.right + bar, below = object->bounds.bottom + bar;
    // Spares objects away from the edge the cast. With an extent of 300 and bars of 16, an object
    // that ends at 290 reaches 306 and widens the extent if it has a vertical bar.
    if (right <= extent.width && below <= extent.height) continue;
    const auto* control = dynamic_cast<const EditableObject*>(object.get());
    if (control && control->verticalScrollBar) extent.width = std::max(extent.width, right);
    if (control && control->horizontalScrollBar) extent.height = std::max(extent.height, below);
  }
  return extent;
}

// Null: there is none.
ObjectRef FindObject(const FormLayout& form, PView name) {
  // Looks only at the pages' own objects, not at members of groups, and takes the first match from
  // page 0 on.
  for (const PageObjects& page : form.pages)
    for (const ObjectRef& object : page)
      if (CompareKeyStrings(object->name, name) == kTextsEqual) return object;
  return nullptr;
}

}  // namespace

FormExtent ComputeFormSize(const FormLayout& form) {
  constexpr FormExtent kOfEmptyForm{640, 480};
  const FormPropertiesBlock& properties = form.properties;
  const int32_t right = std::abs(properties.width), bottom = std::abs(properties.height);
  if (properties.sizeObject.IsEmpty()) {
    // The width alone decides that the size is fixed: 400 and 300 give just 400 by 300.
    if (properties.width > 0) return {right, bottom};
  } else if (const ObjectRef object = FindObject(form, properties.sizeObject)) {
    const FormExtent size = ExtentOf({object});
    return {size.width + right, size.height + bottom};
  }
  // Also reached when sizeObject names an object that isn't found. The largest extent of all pages
  // counts: 500 by 300 with a width and height of -1 gives 501 by 301.
  FormExtent size;
  for (const PageObjects& page : form.pages) {
    const FormExtent extent = ExtentOf(page);
    size = {std::max(size.width, extent.width), std::max(size.height, extent.height)};
  }
  const bool isEmpty = std::ranges::all_of(form.pages, &PageObjects::empty);
  return isEmpty ? kOfEmptyForm : FormExtent{size.width + right, size.height + bottom};
}

// `view` is a copy because its table has to become that of the inherited form, while the caller
// goes on with its own.
void DrawInheritedForm(const FormPropertiesBlock& heir, LayoutView view) {
  if (heir.inheritedForm.IsEmpty()) return;
  view.table = GetTable(heir.inheritedTable);
  const int16_t position =
      view.table ? FindTableFormByName(view.table, heir.inheritedForm) : int16_t{0};
  if (position == 0) return;
  // The scope lasts until the inherited form is drawn, so a circle of heirs ends at the first form
  // that comes up again.
  const DrawingScope scope(view.table.Form(position).id);
  FormLayout form;
  if (scope && ReadTableForm(view.table, position, form)) DrawFormPage(form, view, 1);
}

// `page` isn't checked here and must not be above LastPage. With 0, page 0 is drawn once.
void DrawFormPage(const FormLayout& form, const LayoutView& view, int32_t page) {
  if (!form.isProgramForm) DrawInheritedForm(form.properties, view);
  LayoutDrawing drawing(form.Traits(), view);
  DrawObjects(form.pages[0], drawing);
  if (page > 0) DrawObjects(form.pages[page], drawing);
}

OwnedHandle DrawFormPreview(const FormLayout& form, const LayoutView& view, int32_t page) {
  if (page < 0 || page > form.LastPage()) return nullptr;
  const FormExtent size = ComputeFormSize(form);
  // The limits come before the casts, as a width of 40000 wouldn't fit into 16 bits. It becomes
  // 4000.
  const Rect frame{0, 0, static_cast<int16_t>(std::min(size.height, kHighestPicture)),
                   static_cast<int16_t>(std::min(size.width, kWidestPicture))};
  // One dot is enough: the world is just the port to record in, and the drawing goes into the
  // picture.
  const OwnedWorld world = MakeWorld({0, 0, 1, 1});
  if (!world || EmptyRect(&frame)) return nullptr;
  const StPort inWorld(world.get());
  const PicHandle picture = OpenPicture(&frame);
  if (!picture) return nullptr;
  ClipRect(&frame);
  LayoutDrawing(form.Traits(), view).DrawBackground(frame);
  DrawFormPage(form, view, page);
  ClosePicture();
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

OwnedHandle DrawFormPreview(TableDefinition table, int16_t position) {
  if (!table || position < 1 || position > table.FormCount()) return nullptr;
  // Held while the form is drawn, so a nested call for the same form returns null.
  const DrawingScope scope(table.Form(position).id);
  FormLayout form;
  if (!scope || !ReadTableForm(table, position, form)) return nullptr;
  return DrawFormPreview(form, {.table = table});
}

// Replaces the drawing commands by an image of their result: the picture is drawn into a 32-bit
// world, and a second picture records a copy of that. Where this can't be done, the first picture
// is returned as it is.
OwnedHandle DrawSmallForm(TableDefinition table, int16_t position) {
  constexpr int32_t kMostDots = 8'000'000;
  OwnedHandle drawn = DrawFormPreview(table, position);
  const auto form = reinterpret_cast<PicHandle>(drawn.get());
  Rect frame;
  QDGetPictureBounds(form, &frame);
  // The frame starts at 0, 0, so this product is its area. 4000 by 2000 is still turned into dots,
  // 4000 by 2001 isn't.
  const bool isHuge = int32_t{frame.right} * frame.bottom > kMostDots;
  const OwnedWorld world = EmptyRect(&frame) || isHuge ? nullptr : MakeWorld(frame, 32);
  if (!world) return drawn;
  const StPort inWorld(world.get());
  DrawPicture(form, &frame);
  const PicHandle dots = OpenPicture(&frame);
  if (!dots) return drawn;
  const BitMap* shown = GetPortBitMapForCopyBits(world.get());
  // Copying the world onto itself is done for the open picture, which records the dots.
  CopyBits(shown, shown, &frame, &frame, kDitherCopy, nullptr);
  ClosePicture();
  return OwnedHandle(reinterpret_cast<Handle>(dots));
}

OwnedHandle DrawSubformPreview(const SubformSettings& subform, TableDefinition table) {
  FormReference form = GetSubformForm(subform, table);
  // An index below 1 or above the table's number of forms gives null.
  return DrawFormPreview(table, FormReferenceIndex(form));
}

}  // namespace zv
