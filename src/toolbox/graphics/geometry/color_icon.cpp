/*
 * Loads a colour icon by ID or by name and gives the shape the size of its image. The ID is
 * settled first, then the image is loaded, from the given file if that has it and otherwise
 * through GetCIcon.
 */
#include "toolbox/graphics/geometry/color_icon.h"

#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_stored.h"
#include "platform/files/resources.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr ResType kIconType = "cicn"_4;

int32_t FindInApplication(const VString& name) {
  PStr<255> text;
  name.ToPString(text);
  const Handle resource = GetNamedResource(kIconType, text);
  if (!resource) return VIcon::kNoIcon;
  int16_t id;
  ResType type;
  GetResInfo(resource, &id, &type, nullptr);
  return id;
}

CIconHandle LoadFrom(ResourceSource* file, int16_t id) {
  const Handle resource = file ? file->GetResource(kIconType, id) : nullptr;
  if (!resource) return GetCIcon(id);
  const CIconHandle icon = DrawReadCIcon(resource);
  file->ReleaseResource(resource);
  return icon;
}

}  // namespace

VIcon::VIcon(ResourceSource* file, int16_t id) : fResourceID(id) { SetIcon(LoadFrom(file, id)); }

VIcon::VIcon(ResourceSource* file, const VString& name)
    : fResourceID(file ? file->GetIDByName(kIconType, name) : kNoIcon) {
  // With the file cleared, LoadFrom goes straight to GetCIcon. The ID now comes from the
  // application, and the file may hold a different icon under the same number.
  if (fResourceID == kNoIcon) {
    file = nullptr;
    fResourceID = FindInApplication(name);
  }
  if (fResourceID != kNoIcon) SetIcon(LoadFrom(file, static_cast<int16_t>(fResourceID)));
}

VIcon::~VIcon() {
  if (fIcon) DisposeCIcon(fIcon);
}

void VIcon::SetIcon(CIconHandle icon) {
  fIcon = icon;
  if (!icon) return;
  const Rect& bounds = (*icon)->pixMap.bounds;
  SetSize(bounds.right - bounds.left, bounds.bottom - bounds.top);
}

}  // namespace zv
