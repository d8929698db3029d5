#include "design/formeditor/edit/paste.h"

#include <algorithm>
#include <string>
#include <utility>

#include "design/formeditor/edit/object_copier.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "platform/draw/draw_picture.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kObjectsFlavor = "OBZv"_4, kPictureFlavor = "PICT"_4;

// Answers the new objects.
std::vector<ObjectKey> Insert(LayoutEditor& editor, const OwnedHandle& stored, UndoKind kind,
                              Point offset) {
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) == FormError::kDamaged) return {};
  ObjectCopier copier(editor, objects);
  std::vector<ObjectKey> keys;
  {
    FormEdit edit(editor, kind);
    for (const ObjectRef& object : objects.objects) {
      ObjectRef pasted = copier.Copy(object, offset.h, offset.v);
      keys.push_back(pasted->key);
      edit.Insert(std::move(pasted), {.page = editor.GetPageNumber()});
    }
    edit.Select(keys);
  }
  TellRefusedMethods(copier);
  return keys;
}

void PastePicture(LayoutEditor& editor) {
  const OwnedHandle picture(NewHandle(0));
  if (!picture || GetClipboardData(picture.get(), kPictureFlavor) <= 0) return;
  InsertPicture(editor, std::string(*picture, static_cast<size_t>(GetHandleSize(picture.get()))),
                {});
}

}  // namespace

void InsertPicture(LayoutEditor& editor, std::string picture, Point place) {
  const OwnedHandle data(NewHandleOf(picture.data(), picture.size()));
  if (!data) return;
  Rect frame{};
  QDGetPictureBounds(reinterpret_cast<PicHandle>(data.get()), &frame);
  if (EmptyRect(&frame)) return;
  OffsetRect(&frame, static_cast<int16_t>(place.h - frame.left),
             static_cast<int16_t>(place.v - frame.top));
  auto object = std::make_shared<ImageObject>();
  object->picture = std::make_shared<const std::string>(std::move(picture));
  object->bounds = frame;
  object->layer = editor.GetForm().properties.currentLayer;
  object->isUserEditable = editor.IsForUsers();
  FormEdit edit(editor, UndoKind::kPaste);
  AssignKindDefaultName(*object, edit.Counters());
  object->name = ObjectNames(editor.GetForm()).MakeUniqueObjectName(object->name);
  const ObjectKey key = object->key;
  edit.Insert(std::move(object), {.page = editor.GetPageNumber()});
  edit.Select({key});
}

void CopySelection(const LayoutEditor& editor) {
  const OwnedHandle stored = StoreObjects(editor, editor.GetSelectedObjects());
  if (!stored || editor.GetSelection().empty()) return;
  ClearClipboard();
  PutClipboardData(GetHandleSize(stored.get()), kObjectsFlavor, *stored);
}

bool CanPaste() { return ClipboardHasFlavor(kObjectsFlavor) || ClipboardHasFlavor(kPictureFlavor); }

void PasteObjects(LayoutEditor& editor) {
  const OwnedHandle stored(NewHandle(0));
  if (!stored || GetClipboardData(stored.get(), kObjectsFlavor) <= 0) return PastePicture(editor);
  Insert(editor, stored, UndoKind::kPaste, {});
}

// Copies of copies go on in the same steps, also after the first one was moved.
void DuplicateSelection(LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  if (selected.empty()) return;
  const int16_t step = editor.duplicateStep;
  Point offset{step, step};
  const auto& [source, copy] = editor.lastDuplicate;
  const ObjectRef before = copy == selected.front()->key ? editor.FindObject(source) : nullptr;
  if (before) {
    const Rect from = NormalisedBounds(*before), to = NormalisedBounds(*selected.front());
    offset = {ClampToPort(to.top - from.top), ClampToPort(to.left - from.left)};
    if (offset.h == 0 && offset.v == 0) offset = {step, step};
  }
  const std::vector<ObjectKey> copies = Insert(
      editor, StoreObjects(editor, editor.GetSelectedObjects()), UndoKind::kDuplicate, offset);
  if (!copies.empty()) editor.lastDuplicate = {selected.front()->key, copies.front()};
}

}  // namespace zv
