#include "design/common/object_parcel.h"

#include "platform/base/text_memory.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kObjects = "OBZv"_4, kAssets = "ObAs"_4;

std::string GetFlavor(OSType type) {
  const OwnedHandle data(NewHandle(0));
  if (!data || GetClipboardData(data.get(), type) <= 0) return {};
  return std::string(BytesOfHandle(data.get()));
}

void PutFlavor(OSType type, const std::string& bytes) {
  PutClipboardData(static_cast<int32_t>(bytes.size()), type, bytes.data());
}

}  // namespace

void PutOnClipboard(const ObjectParcel& parcel) {
  ClearClipboard();
  PutFlavor(kObjects, parcel.objects);
  PutFlavor(kAssets, parcel.assets.Write());
}

bool ClipboardHasObjects() { return ClipboardHasFlavor(kObjects); }

std::optional<ObjectParcel> GetObjectsOfClipboard() {
  std::string objects = GetFlavor(kObjects);
  if (objects.empty()) return {};
  return ObjectParcel{std::move(objects), ObjectAssets::Read(GetFlavor(kAssets))};
}

std::optional<StoredObjects> Unpack(const ObjectParcel& parcel) {
  const OwnedHandle stored(NewHandleOf(parcel.objects.data(), parcel.objects.size()));
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) == FormError::kDamaged) return {};
  TakeAssets(parcel.assets).Apply(objects.objects);
  return objects;
}

}  // namespace zv
