/*
 * Finds, measures and draws the icons and pictures that lists name by one number. The part above
 * the low 16 bits tells the kind, the low 16 bits the resource. Drawing asks for the size first,
 * so an icon is never stretched.
 */
#include "toolbox/views/lists/icon_ref.h"

#include <map>

#include "platform/draw/draw_picture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/screen/icons.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

// Loaded once, and kept until the program ends.
CIconHandle ColorIcon(int16_t id) {
  static auto& icons = *new std::map<int16_t, VIcon>;
  return icons.try_emplace(id, VEngine::GetHostResFile(), id).first->second.GetIcon();
}

CIconHandle IconOf(IconRef icon) {
  // Numbers from 32768 to 65535 stand for negative resource ids: 65535 becomes -1.
  return icon > 0 && icon < kPictureIcon ? ColorIcon(static_cast<int16_t>(icon)) : nullptr;
}

PicHandle PictureOf(IconRef icon) {
  // 0x20080 splits into kind 0x20000 and number 128.
  const auto number = static_cast<int16_t>(icon & 0xFFFF);
  switch (icon & ~0xFFFF) {
    case kPictureIcon: return GetPicture(number);
    case kStructurePictureIcon: return gListServices.StructurePicture(number);
    default: return nullptr;
  }
}

IconSize SizeOf(const Rect& bounds) {
  return {static_cast<int16_t>(bounds.right - bounds.left),
          static_cast<int16_t>(bounds.bottom - bounds.top)};
}

}  // namespace

IconSize GetIconRefSize(IconRef icon) {
  if (CIconHandle colorIcon = IconOf(icon)) return SizeOf((*colorIcon)->pixMap.bounds);
  Rect bounds{};
  // With neither icon nor picture the bounds stay empty, and the size is 0 by 0.
  if (PicHandle picture = PictureOf(icon)) QDGetPictureBounds(picture, &bounds);
  return SizeOf(bounds);
}

void DrawIconRef(IconRef icon, Point topLeft, bool isEnabled, bool isPressed) {
  const IconSize size = GetIconRefSize(icon);
  const Rect frame{topLeft.v, topLeft.h, static_cast<int16_t>(topLeft.v + size.height),
                   static_cast<int16_t>(topLeft.h + size.width)};
  // QuickDraw tints copied pixels with the port's colours; black on white leaves them as they are.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  // Pictures look the same whether enabled, pressed or not.
  if (PicHandle picture = PictureOf(icon)) return DrawPicture(picture, &frame);
  const CIconHandle colorIcon = IconOf(icon);
  // Disabled goes before pressed.
  if (!isEnabled) {
    DrawColorIconShaded(frame, colorIcon, true);
  } else if (isPressed) {
    DrawColorIconShaded(frame, colorIcon, false);
  } else {
    DrawColorIcon(frame, colorIcon);
  }
}

}  // namespace zv
