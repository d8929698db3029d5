#include "design/formeditor/edit/similar.h"

#include <algorithm>
#include <utility>

#include "design/common/design_document.h"
#include "design/formeditor/edit/kind_templates.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/text_metrics.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_events.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

void SelectSimilar(LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  if (selected.empty()) return;
  const int16_t kind = KindOfObject(*selected.front());
  std::vector<ObjectKey> similar;
  for (const ObjectRef& object : editor.GetPageObjects())
    if (KindOfObject(*object) == kind && editor.IsLayerActive(*object))
      similar.push_back(object->key);
  editor.Select(std::move(similar));
}

// --- Sizes ---

namespace {

// Of all lines; height 0: no text.
ObjectSize SizeOfText(std::string_view text, const TextLook& look) {
  const FontSaver saver;
  UseFontOf(look);
  ObjectSize size;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('\r', start), text.size());
    const std::string_view line = text.substr(start, end - start);
    const auto length = static_cast<int16_t>(std::min<size_t>(line.size(), INT16_MAX));
    size.width = std::max<int>(size.width, TextWidth(line.data(), 0, length));
    size.height += LineHeight(look);
    start = end + 1;
  }
  return size;
}

// Width or height 0: any.
ObjectSize NaturalSizeOf(const LayoutObject& object) {
  constexpr int kAroundText = 4, kAroundTitle = 24, kBesideBox = 15;
  if (const auto* text = dynamic_cast<const StaticTextObject*>(&object)) {
    const ObjectSize size = SizeOfText(text->text, text->textLook);
    if (object.GetRecordKind() == kGroupBoxObject) return {size.width + kBesideBox, 0};
    return {size.width + kAroundText, size.height};
  }
  if (const auto* variable = dynamic_cast<const VarObject*>(&object)) {
    const auto title = FindObjectProperty(kTitleProperty)->get(object, {});
    if (!title) return {};
    return {SizeOfText(std::get<std::string>(*title), variable->text).width + kAroundTitle, 0};
  }
  const auto* image = dynamic_cast<const ImageObject*>(&object);
  if (!image || !image->picture) return {};
  const OwnedHandle data(NewHandleOf(image->picture->data(), image->picture->size()));
  if (!data) return {};
  Rect frame{};
  QDGetPictureBounds(reinterpret_cast<PicHandle>(data.get()), &frame);
  return {frame.right - frame.left, frame.bottom - frame.top};
}

}  // namespace

bool HasNaturalSize(const LayoutEditor& editor) {
  return std::ranges::any_of(editor.GetSelectedObjects(), [](const ObjectRef& object) {
    return NaturalSizeOf(*object).width > 0;
  });
}

void UseNaturalSize(LayoutEditor& editor) {
  FormEdit edit(editor, UndoKind::kResize);
  for (const ObjectRef& object : editor.GetSelectedObjects()) {
    const ObjectSize size = NaturalSizeOf(*object);
    if (size.width == 0) continue;
    Rect bounds = NormalisedBounds(*object);
    bounds.right = ClampToPort(bounds.left + size.width);
    if (size.height > 0) bounds.bottom = ClampToPort(bounds.top + size.height);
    edit.Change(object->key, [&](LayoutObject& changed) { PlaceObject(changed, bounds); });
  }
}

// --- Templates ---

bool HasPossibleTemplate(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  return !selected.empty() && CanBeTemplate(*selected.front());
}

void UseSelectedAsTemplate(LayoutEditor& editor) {
  if (HasPossibleTemplate(editor)) StoreAsKindTemplate(*editor.GetSelectedObjects().front());
}

// --- Subforms ---

namespace {

// That it repeats in its rows, or the one that opens for a record.
DesignOwner OwnerOfSubform(const LayoutEditor& editor, bool isForEntry) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const auto subform =
      selected.size() == 1 ? std::dynamic_pointer_cast<const SubFormObject>(selected[0]) : nullptr;
  if (!subform) return {};
  SubformRecord record;
  static_cast<SubformSettings&>(record) = *subform;
  const TableDefinition table = GetSubformTable(record, editor.GetTable());
  SubformSettings shown = *subform;
  if (isForEntry) shown.listForm = shown.detailForm;
  const int16_t form = table ? GetSubformForm(shown, table).form : int16_t{0};
  return form ? DesignOwner{.table = table, .form = table.Form(form).id} : DesignOwner();
}

}  // namespace

int16_t FormOfSelected(const LayoutEditor& editor) { return OwnerOfSubform(editor, false).form; }

void OpenSelectedSubform(LayoutEditor& editor) {
  const bool isForEntry = GetCurrentKeyModifiers() & kShiftModifier;
  const DesignOwner owner = OwnerOfSubform(editor, isForEntry);
  if (owner.form != 0) OpenDocument("FOZv"_4, owner.form, owner);
}

}  // namespace zv
