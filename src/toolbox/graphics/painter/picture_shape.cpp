/*
 * Makes a picture shape from image data or from a 'PICT' resource, whose bytes are copied, so the
 * resource can be released at once.
 */
#include "toolbox/graphics/painter/picture_shape.h"

#include "toolbox/core/string.h"

namespace zv {
namespace {

std::unique_ptr<VImageData> LoadPicture(ResourceSource& file, int16_t id, const VString* name) {
  constexpr ResType kPictureType = "PICT"_4;
  if (name) id = file.GetIDByName(kPictureType, *name);
  // With a name, -1 means that there is no such resource; without one, -1 is an id like others and
  // is looked up.
  const Handle resource = name && id == -1 ? nullptr : file.GetResource(kPictureType, id);
  if (!resource) return nullptr;
  auto picture = std::make_unique<VPictData>();
  picture->SetFromBuffer(*resource, GetHandleSize(resource));
  file.ReleaseResource(resource);
  return picture;
}

}  // namespace

VPicture::VPicture(std::unique_ptr<VImageData> data) : fData(std::move(data)) {
  if (fData) SetSize(fData->GetWidth(), fData->GetHeight());
}

VPicture::VPicture(ResourceSource& file, int16_t id, const VString* name)
    : VPicture(LoadPicture(file, id, name)) {}

void VPicture::SetData(std::unique_ptr<VImageData> data) { fData = std::move(data); }

}  // namespace zv
