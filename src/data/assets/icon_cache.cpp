/*
 * Lends out colour icons from one counted list and draws them. AIcon takes a user's share of its
 * icon when it is made and gives it back when it goes; in between, its drawing methods place the
 * icon in the frame and pass it to the drawing layer. Without a colour icon they fall back to
 * DrawSubstitute. Unused icons stay loaded until memory runs short.
 */
#include "data/assets/icon_cache.h"

#include "platform/draw/draw_icon.h"
#include "toolbox/core/memory_pressure.h"
#include "toolbox/screen/icons.h"

namespace zv {

CIconHandle AIconList::GetIcon(int16_t id) { return reinterpret_cast<CIconHandle>(Acquire(id)); }

void AIconList::PlotIcon(const Rect& frame, int16_t id) {
  const CIconHandle icon = GetIcon(id);
  if (!icon) return;
  DrawColorIcon(frame, icon);
  Release(id);
}

Handle AIconList::LoadResource(int16_t id) { return reinterpret_cast<Handle>(GetCIcon(id)); }

int32_t AIconList::ReleaseResource(Handle resource) {
  const auto icon = reinterpret_cast<CIconHandle>(resource);
  // Both handles must be measured before DisposeCIcon, which frees them. The sum is what Purge
  // counts as freed.
  const int32_t bytes = GetHandleSize(resource) + GetHandleSize((*icon)->data);
  DisposeCIcon(icon);
  return bytes;
}

AIconList& GetIconList() {
  // Never destroyed: the handles of its icons may be gone by then.
  static AIconList& list = *new AIconList;
  return list;
}

void InstallIconCache() {
  // The number of bytes asked for is ignored: every icon without a user goes at once.
  AtMemoryPressure(kFreeIcons, [](int32_t) { return PurgeIcons(); });
}

AIcon::AIcon(int16_t id, bool plotBlackAndWhite)
    : fID(id), fPlotsBlackAndWhite(plotBlackAndWhite), fIcon(GetIconHandle(id)) {}

AIcon::~AIcon() {
  // A failed Acquire counted no user, so there is nothing to give back.
  if (fIcon) ReleaseIcon(fID);
}

void AIcon::GetSize(int16_t& width, int16_t& height) const {
  const Rect bounds = fIcon ? (*fIcon)->pixMap.bounds : Rect{};
  width = static_cast<int16_t>(bounds.right - bounds.left);
  height = static_cast<int16_t>(bounds.bottom - bounds.top);
}

void AIcon::Draw(const Rect& frame, bool disabled, bool centred) const {
  if (!fIcon) return DrawSubstitute(frame);
  if (disabled)
    DrawColorIconEtched(PlaceIn(frame, centred), fIcon);
  else
    DrawColorIcon(PlaceIn(frame, centred), fIcon);
}

void AIcon::DrawTransformed(const Rect& frame, bool centred, bool lighten) const {
  if (!fIcon) return DrawSubstitute(frame);
  DrawColorIconShaded(PlaceIn(frame, centred), fIcon, lighten);
}

void AIcon::DrawWithThemeGreys(const Rect& frame, bool centred) const {
  if (!fIcon) return DrawSubstitute(frame);
  PlotIconThemeGreys(PlaceIn(frame, centred), fIcon);
}

bool AIcon::HitTest(Point point, Point topLeft) const {
  int16_t width, height;
  GetSize(width, height);
  const int h = point.h - topLeft.h, v = point.v - topLeft.v;
  // Without an icon the size is 0 by 0, so each point is refused here and fIcon is never followed
  // when null.
  if (h < 0 || v < 0 || h >= width || v >= height) return false;
  const auto* mask = reinterpret_cast<const uint8_t*>(*fIcon + 1);  // its bits follow the record
  // The leftmost pixel is the highest bit. For h = 10 this is byte 1 of the row and the bit 0x80
  // >> 2 = 0x20.
  return mask[v * (*fIcon)->mask.rowBytes + h / 8] & (0x80 >> h % 8);
}

Rect AIcon::PlaceIn(const Rect& frame, bool centred) const {
  if (!centred) return frame;
  int16_t width, height;
  GetSize(width, height);
  Rect place = frame;
  // The frame is moved but keeps its size. An icon 16 wide in a frame 32 wide moves right by 8; a
  // wider icon than the frame gives a negative shift.
  OffsetRect(&place, (frame.right - frame.left - width) / 2,
             (frame.bottom - frame.top - height) / 2);
  return place;
}

void AIcon::DrawSubstitute(const Rect& frame) const {
  if (fPlotsBlackAndWhite) PlotIcon(&frame, GetIcon(fID));
}

}  // namespace zv
