/*
 * Draws form objects as a picture, and carries them over the clipboard as an ObjectParcel, with
 * one clipboard type for each of its parts. Unpack turns a parcel back into objects and has
 * TakeAssets bring along what they name, so it can change the structure.
 */
#include "design/common/object_parcel.h"

#include <algorithm>
#include <cstdlib>

#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/object_places.h"
#include "platform/base/text_memory.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kObjects = "OBZv"_4, kAssets = "ObAs"_4, kMethods = "ObMt"_4, kTable = "ObTb"_4;

// Empty if the type is missing, has no bytes or can't be read.
std::string GetFlavor(OSType type) {
  const OwnedHandle data(NewHandle(0));
  if (!data || GetClipboardData(data.get(), type) <= 0) return {};
  return std::string(BytesOfHandle(data.get()));
}

void PutFlavor(OSType type, const std::string& bytes) {
  PutClipboardData(static_cast<int32_t>(bytes.size()), type, bytes.data());
}

}  // namespace

OwnedHandle DrawObjects(const std::vector<ObjectRef>& objects, TableDefinition table) {
  constexpr int16_t kMargin = 2;
  Point corner{INT16_MAX, INT16_MAX};
  for (const ObjectRef& object : objects) {
    const Rect bounds = NormalisedBounds(*object);
    corner = {std::min(corner.v, bounds.top), std::min(corner.h, bounds.left)};
  }
  FormLayout form;
  form.properties.width = form.properties.height = -kMargin;
  for (const ObjectRef& object : objects) {
    std::shared_ptr<LayoutObject> shown = object->Clone();
    // Moves copies, so the form's own objects stay where they are. A common corner at 100 across
    // and 40 down is shifted by -98 and -38, to 2 and 2.
    OffsetObject(*shown, kMargin - corner.h, kMargin - corner.v);
    form.pages[1].push_back(std::move(shown));
  }
  return DrawFormPreview(form, {.table = table, .texts = FormEditorViewMode::kResolved});
}

void PutOnClipboard(const ObjectParcel& parcel, Handle picture) {
  ClearClipboard();
  PutFlavor(kObjects, parcel.objects);
  PutFlavor(kAssets, parcel.assets.Write());
  // Left out when empty; reading then gives an empty string again, which keeps its meaning.
  if (!parcel.methods.empty()) PutFlavor(kMethods, parcel.methods);
  PutFlavor(kTable, std::to_string(parcel.table));
  if (picture) PutFlavor("PICT"_4, std::string(BytesOfHandle(picture)));
}

bool ClipboardHasObjects() { return MayPaste({kObjects}); }

std::optional<ObjectParcel> GetObjectsOfClipboard() {
  std::string objects = GetFlavor(kObjects);
  if (objects.empty()) return {};
  // A missing table text makes atoi return 0, which stands for an unknown table.
  return ObjectParcel{std::move(objects), ObjectAssets::Read(GetFlavor(kAssets)),
                      GetFlavor(kMethods),
                      static_cast<int16_t>(std::atoi(GetFlavor(kTable).c_str()))};
}

std::optional<StoredObjects> Unpack(const ObjectParcel& parcel) {
  const OwnedHandle stored(NewHandleOf(parcel.objects.data(), parcel.objects.size()));
  StoredObjects objects;
  // Checked before TakeAssets, so that damaged objects don't bring assets into the structure.
  if (!stored || StoredObjects::Read(stored.get(), objects) == FormError::kDamaged) return {};
  TakeAssets(parcel.assets).Apply(objects.objects);
  return objects;
}

}  // namespace zv
