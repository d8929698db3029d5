/*
 * Takes objects out of a form and puts copies into one: by the clipboard, by dragging, or by
 * duplicating. PackSelection writes the selection in its stored form and adds what other databases
 * need to read it; pasting and dropping unpack that, while duplicating reads the stored form back
 * directly. All three then go through Insert, which checks what the user may bring in, lets an
 * ObjectCopier make the copies and adds them in one edit. Pictures and single columns have ways of
 * their own.
 */
#include "design/formeditor/edit/paste.h"

#include <algorithm>
#include <set>
#include <string>
#include <unordered_set>
#include <utility>

#include "data/structure/tables.h"
#include "design/formeditor/edit/carried_methods.h"
#include "design/formeditor/edit/object_copier.h"
#include "design/formeditor/listbox/columns.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "lang/tokens/home_fields.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_picture.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kPictureFlavor = "PICT"_4;

// Who may only change a form can't bring along code that then runs for others.
bool MayInsert(const LayoutEditor& editor, const StoredObjects& objects) {
  const auto hasMethod = [](const ObjectRef& object) {
    return std::ranges::any_of(object->GetMethods(), [](int16_t id) { return id != 0; });
  };
  const bool isRefused = editor.IsForUsers() &&
                         (!objects.methods.empty() || ForEachObject(objects.objects, hasMethod));
  if (isRefused) Alert(kObjectsWithMethodsText);
  return !isRefused;
}

// What lies on a layer that is switched off couldn't be touched. The user is asked once for all of
// them; without the layers they aren't selected.
void SwitchLayersOn(LayoutEditor& editor, std::vector<ObjectKey> keys) {
  // Insert has already selected the keys; this narrows the selection when the user declines. Of
  // three objects with one on a layer that is off, two stay selected and the third remains on the
  // page unselected. In an editor for users nobody is asked, and the selection stays whole.
  const std::unordered_set<ObjectKey> pasted(keys.begin(), keys.end());
  std::set<uint8_t> layers;
  std::unordered_set<ObjectKey> untouchable;
  for (const ObjectRef& object : editor.GetPageObjects()) {
    const bool isOff = object->layer < kFormLayers && !editor.IsLayerActive(*object);
    if (!isOff || !pasted.contains(object->key)) continue;
    layers.insert(object->layer);
    untouchable.insert(object->key);
  }
  if (editor.IsForUsers() || layers.empty()) return;
  if (AlertOK(nullptr, GetIndexedString(kAskShowLayersText))) {
    for (const uint8_t layer : layers) editor.ShowLayer(layer, true, true);
  } else {
    std::erase_if(keys, [&](ObjectKey key) { return untouchable.contains(key); });
  }
  editor.Select(std::move(keys));
}

// Answers the new objects.
std::vector<ObjectKey> Insert(LayoutEditor& editor, const StoredObjects& objects, UndoKind kind,
                              Point offset, bool areFromHere = true) {
  if (!MayInsert(editor, objects)) return {};
  ObjectCopier copier(editor, objects, areFromHere);
  std::vector<ObjectKey> keys;
  {
    // The block ends the edit, with all objects in the form, before the user is told or asked
    // anything.
    FormEdit edit(editor, kind);
    for (const ObjectRef& object : objects.objects) {
      std::shared_ptr<LayoutObject> pasted = copier.Copy(object, offset.h, offset.v);
      if (editor.IsForUsers()) pasted->isUserEditable = true;
      // Read before the move below empties the pointer.
      keys.push_back(pasted->key);
      edit.Insert(std::move(pasted), {.page = editor.GetPageNumber()});
    }
    edit.Select(keys);
  }
  TellRefusedMethods(copier);
  SwitchLayersOn(editor, keys);
  return keys;
}

bool IsFromHere(const ObjectParcel& parcel) {
  // Without the first test, two parties that both have 0 as their origin would pass for the same
  // database.
  return parcel.assets.origin != 0 && parcel.assets.origin == CollectAssets({}).origin;
}

// With methods that name here what they named there.
std::optional<StoredObjects> UnpackWithMethods(const ObjectParcel& parcel, TableDefinition table) {
  // Three cases: from another database, the methods are read anew from their texts; from another
  // table of this one, the stored code is rewritten with its old table as home; from the same
  // table it stays as it is.
  auto objects = Unpack(parcel);
  if (!objects) return {};
  if (!IsFromHere(parcel))
    ReadMethodsAnew(parcel.methods, *objects);
  else if (parcel.table != GetDefinitionResource(table))
    for (StoredObjects::Luggage& method : objects->methods)
      method.bytes = WithHomeTable(FindDefinitionOfResource(parcel.table), method.bytes);
  return objects;
}

// In the middle of what the designer sees.
void PastePicture(LayoutEditor& editor, Point middle) {
  const OwnedHandle picture(NewHandle(0));
  if (!picture || GetClipboardData(picture.get(), kPictureFlavor) <= 0) return;
  Rect frame{};
  QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.get()), &frame);
  // Point takes v before h. A picture 100 wide around a middle at 200 starts at 150; around 30 it
  // would start at -20, and is put at 0.
  const Point corner{ClampToPort(std::max(middle.v - (frame.bottom - frame.top) / 2, 0)),
                     ClampToPort(std::max(middle.h - (frame.right - frame.left) / 2, 0))};
  InsertPicture(editor, std::string(*picture, static_cast<size_t>(GetHandleSize(picture.get()))),
                corner);
}

}  // namespace

Rect BoundsOf(const std::vector<ObjectRef>& objects) {
  // Starts from the first object, since an empty rectangle would pull the edges to 0: one object
  // from 40 to 90 would give 0 to 90.
  Rect all = objects.empty() ? Rect{} : NormalisedBounds(*objects.front());
  for (const ObjectRef& object : objects) {
    const Rect bounds = NormalisedBounds(*object);
    all = {std::min(all.top, bounds.top), std::min(all.left, bounds.left),
           std::max(all.bottom, bounds.bottom), std::max(all.right, bounds.right)};
  }
  return all;
}

void InsertPicture(LayoutEditor& editor, std::string picture, Point place) {
  const OwnedHandle data(NewHandleOf(picture.data(), picture.size()));
  if (!data) return;
  Rect frame{};
  QDGetPictureBounds(reinterpret_cast<PicHandle>(data.get()), &frame);
  if (EmptyRect(&frame)) return;
  // The frame needn't start at 0: from 10, with the place at 50, it moves by 40.
  OffsetRect(&frame, static_cast<int16_t>(place.h - frame.left),
             static_cast<int16_t>(place.v - frame.top));
  auto object = std::make_shared<ImageObject>();
  object->picture = std::make_shared<const std::string>(std::move(picture));
  object->bounds = frame;
  object->layer = editor.GetForm().properties.currentLayer;
  object->isUserEditable = editor.IsForUsers();
  FormEdit edit(editor, UndoKind::kPaste);
  // The default name has to be there first, since the unique one is made from it.
  AssignKindDefaultName(*object, edit.Counters());
  object->name = ObjectNames(editor.GetForm()).MakeUniqueObjectName(object->name);
  const ObjectKey key = object->key;
  edit.Insert(std::move(object), {.page = editor.GetPageNumber()});
  edit.Select({key});
}

std::optional<ObjectParcel> PackSelection(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const OwnedHandle stored = StoreObjects(editor, selected);
  if (!stored || selected.empty()) return {};
  StoredObjects objects;
  // If the data turns out damaged, the objects still go along, but without the texts of their
  // methods.
  const bool isRead = StoredObjects::Read(stored.get(), objects) != FormError::kDamaged;
  return ObjectParcel{std::string(BytesOfHandle(stored.get())), CollectAssets(selected),
                      isRead ? TextsOfMethods(objects, editor.GetTable()) : std::string(),
                      GetDefinitionResource(editor.GetTable())};
}

void CopySelection(const LayoutEditor& editor) {
  const auto parcel = PackSelection(editor);
  if (parcel)
    PutOnClipboard(*parcel, DrawObjects(editor.GetSelectedObjects(), editor.GetTable()).get());
}

bool CanPaste() { return ClipboardHasObjects() || MayPaste({kPictureFlavor}); }

void PasteObjects(LayoutEditor& editor, Point middle) {
  const auto parcel = GetObjectsOfClipboard();
  if (!parcel) return PastePicture(editor, middle);
  // No offset: the objects keep the places they had in their form.
  if (const auto objects = UnpackWithMethods(*parcel, editor.GetTable()))
    Insert(editor, *objects, UndoKind::kPaste, {}, IsFromHere(*parcel));
}

void DropObjects(LayoutEditor& editor, const ObjectParcel& parcel, Point place) {
  const auto objects = UnpackWithMethods(parcel, editor.GetTable());
  if (!objects || objects->objects.empty()) return;
  // One offset for all keeps the objects in place to each other: with the left edge of the group
  // at 30 and the drop at 100, each moves by 70.
  const Rect all = BoundsOf(objects->objects);
  Insert(editor, *objects, UndoKind::kPaste,
         {ClampToPort(place.v - all.top), ClampToPort(place.h - all.left)}, IsFromHere(parcel));
}

namespace {

// In front of the column, with the same data and a method of its own.
void DuplicateColumn(LayoutEditor& editor, int32_t column) {
  // The copier works on whole objects, so the column travels in a list box without other columns.
  // The method of the box itself is taken off, so that it isn't copied too. From the finished copy
  // the new column then goes into the real box.
  const auto box = SelectedListBox(editor);
  const auto alone = std::make_shared<VLayoutGrid>(*box);
  alone->settings.columns = {*FindColumn(*box, column)};
  alone->objectMethod = 0;
  const OwnedHandle stored = StoreObjects(editor, {alone});
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) != FormError::kNone) return;
  if (!MayInsert(editor, objects)) return;
  ObjectCopier copier(editor, objects);
  const auto copy = copier.Copy(objects.objects.front(), 0, 0);
  {
    FormEdit edit(editor, UndoKind::kDuplicate);
    edit.Change(box->key, [&](LayoutObject& object) {
      auto& columns = static_cast<VLayoutGrid&>(object).settings.columns;
      // Columns count from 1: a copy of column 3 goes to index 2, and the old one becomes column
      // 4.
      columns.insert(columns.begin() + column - 1,
                     static_cast<const VLayoutGrid&>(*copy).settings.columns.front());
    });
  }
  TellRefusedMethods(copier);
}

}  // namespace

// Copies of copies go on in the same steps, also after the first one was moved.
void DuplicateSelection(LayoutEditor& editor) {
  if (const int32_t column = SelectedColumn(editor)) return DuplicateColumn(editor, column);
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  if (selected.empty()) return;
  const int16_t step = editor.duplicateStep;
  Point offset{step, step};
  // When the first selected object is the last copy, its distance from its source becomes the
  // offset: a copy dragged to 80 right of its source is followed by one 80 further right. If the
  // source is gone, or both lie at the same place, the usual step applies.
  const auto& [source, copy] = editor.lastDuplicate;
  const ObjectRef before = copy == selected.front()->key ? editor.FindObject(source) : nullptr;
  if (before) {
    const Rect from = NormalisedBounds(*before), to = NormalisedBounds(*selected.front());
    offset = {ClampToPort(to.top - from.top), ClampToPort(to.left - from.left)};
    if (offset.h == 0 && offset.v == 0) offset = {step, step};
  }
  const OwnedHandle stored = StoreObjects(editor, selected);
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) == FormError::kDamaged) return;
  const std::vector<ObjectKey> copies = Insert(editor, objects, UndoKind::kDuplicate, offset);
  // A refused insertion leaves the last pair as it was.
  if (!copies.empty()) editor.lastDuplicate = {selected.front()->key, copies.front()};
}

}  // namespace zv
