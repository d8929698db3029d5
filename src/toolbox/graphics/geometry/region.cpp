/*
 * Keeps a region as 16-bit data plus a 32-bit offset, and does set operations, scaling, hit tests
 * and storage on it. The inherited rectangle is derived: offset plus the bounds of the data,
 * refreshed by UpdateBounds after the data changes shape. Moving touches the offset alone.
 * CombineWith first brings two regions to a common offset, while ApplyOffset, Detach and Flatten
 * turn the data into absolute coordinates for use elsewhere.
 */
#include "toolbox/graphics/geometry/region.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/draw/draw_shapes.h"
#include "toolbox/core/memory.h"
#include "toolbox/graphics/geometry/polygon.h"

namespace zv {
namespace {

// Stored in front of the region's own bytes.
struct StoredHeader {
  be32 tag;
  be32 offsetH, offsetV;  // already part of the bytes
};
static_assert(sizeof(StoredHeader) == 12);
constexpr int32_t kTag = "Mrgn"_4;

OwnedRegion Copy(RgnHandle region) {
  OwnedRegion copy = MakeRegion();
  CopyRgn(region, copy.get());
  return copy;
}

Rect BoundsOf(const OwnedRegion& region) {
  Rect bounds;
  GetRegionBounds(region.get(), &bounds);
  return bounds;
}

}  // namespace

VRegion::VRegion() : fRegion(MakeRegion()) {}

VRegion::VRegion(int32_t x, int32_t y, int32_t width, int32_t height) : VRegion() {
  SetRectRgn(fRegion.get(), 0, 0, width, height);
  fX = fOffsetH = x;
  fY = fOffsetV = y;
  fWidth = width;
  fHeight = height;
}

VRegion::VRegion(const VShape& rect)
    : VRegion(rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight()) {}

// The rectangle's constructor sets offsets and bounds, then the recorded outline replaces the
// data. The box starts at zero because the offsets already carry the place.
VRegion::VRegion(const VOval& oval) : VRegion(static_cast<const VShape&>(oval)) {
  const Rect box{0, 0, ClampToPort(fHeight), ClampToPort(fWidth)};
  OpenRgn();
  FrameOval(&box);
  CloseRgn(fRegion.get());
}

VRegion::VRegion(const VPolygon& polygon) : VRegion(static_cast<const VShape&>(polygon)) {
  // The polygon's points count from its origin, not from its corner. With an origin at v 50 and a
  // box top of -10, the offset is 50 while fY stays 40.
  fOffsetH = polygon.GetOriginH();
  fOffsetV = polygon.GetOriginV();
  OpenRgn();
  if (polygon.GetPoly()) FramePoly(polygon.GetPoly());
  CloseRgn(fRegion.get());
}

VRegion::VRegion(OwnedRegion region) : fRegion(std::move(region)) { UpdateBounds(); }

VRegion::VRegion(const VRegion& other)
    : VShape(other),
      fRegion(Copy(other.fRegion.get())),
      fOffsetH(other.fOffsetH),
      fOffsetV(other.fOffsetV) {}

VRegion& VRegion::operator=(const VRegion& other) {
  CopyRgn(other.fRegion.get(), fRegion.get());
  fOffsetH = other.fOffsetH;
  fOffsetV = other.fOffsetV;
  UpdateBounds();
  return *this;
}

void VRegion::SetRect(const VShape& rect) { *this = VRegion(rect); }

void VRegion::IntersectRect(const VShape& rect) { CombineWith(VRegion(rect), SectRgn); }
void VRegion::UnionRect(const VShape& rect) { CombineWith(VRegion(rect), UnionRgn); }
void VRegion::DiffRect(const VShape& rect) { CombineWith(VRegion(rect), DiffRgn); }
void VRegion::DiffRegion(const VRegion& other) { CombineWith(other, DiffRgn); }

// In the coordinates of the region that lies further out, so that both stay within 16 bits.
void VRegion::CombineWith(const VRegion& other, Combine combine) {
  // A copy, because the other region must stay as it is, may be this very object, and may have to
  // be moved.
  const OwnedRegion second = Copy(other.fRegion.get());
  const int32_t dh = other.fOffsetH - fOffsetH, dv = other.fOffsetV - fOffsetV;
  const int32_t reach = std::max(std::abs(fOffsetH), std::abs(fOffsetV));
  if (reach >= std::abs(other.fOffsetH) && reach >= std::abs(other.fOffsetV)) {
    OffsetRgn(second.get(), dh, dv);
  } else {
    // Data and offset move against each other, so the region stays in place. With offsets of 1000
    // here and 30000 there, dh is 29000: data at 0 goes to -29000, the offset becomes 30000, and
    // the sum is still 1000.
    OffsetRgn(fRegion.get(), -dh, -dv);
    fOffsetH += dh;
    fOffsetV += dv;
  }
  combine(fRegion.get(), second.get(), fRegion.get());
  UpdateBounds();
}

void VRegion::SetRgn(RgnHandle region) { SetRgn(Copy(region)); }

void VRegion::SetRgn(OwnedRegion region) {
  fRegion = std::move(region);
  fOffsetH = fOffsetV = 0;
  UpdateBounds();
}

RgnHandle VRegion::ApplyOffset() {
  // Offset plus data bounds stays the same, so the shape's rectangle needs no update.
  OffsetRgn(fRegion.get(), fOffsetH, fOffsetV);
  fOffsetH = fOffsetV = 0;
  return fRegion.get();
}

OwnedRegion VRegion::Detach() {
  ApplyOffset();
  // The fresh region keeps fRegion usable after the old one has left, and gives UpdateBounds an
  // empty one to measure.
  OwnedRegion region = std::exchange(fRegion, MakeRegion());
  UpdateBounds();
  return region;
}

OwnedHandle VRegion::Flatten() const {
  const OwnedRegion absolute = Copy(fRegion.get());
  OffsetRgn(absolute.get(), fOffsetH, fOffsetV);
  const OwnedHandle bytes(RgnToHandle(absolute.get()));
  if (!bytes) return nullptr;

  const Size size = GetHandleSize(bytes.get());
  OwnedHandle stored = gMemoryMgr.NewHandle(sizeof(StoredHeader) + size);
  if (!stored) return nullptr;
  auto& header = *HPtr<StoredHeader>(stored.get());
  header.tag = kTag;
  header.offsetH = fOffsetH;
  header.offsetV = fOffsetV;
  std::memcpy(*stored + sizeof(StoredHeader), *bytes, size);
  return stored;
}

void VRegion::Unflatten(Handle stored) {
  constexpr Size kHeader = sizeof(StoredHeader);
  const Size size = stored ? GetHandleSize(stored) : 0;
  // A null handle counts as size 0 and ends here. The size is tested first because the tag can be
  // read only from a full header.
  if (size < kHeader || HPtr<StoredHeader>(stored)->tag != kTag) return;
  const OwnedHandle bytes(NewHandleOf(*stored + kHeader, size - kHeader));
  OwnedRegion region = MakeRegion();
  // Parsed into a separate region, so that a failure keeps the present one. The stored offsets are
  // not added: the bytes contain them already, and the region would move twice.
  if (bytes && HandleToRgn(bytes.get(), region.get())) SetRgn(std::move(region));
}

void VRegion::SetPosition(int32_t x, int32_t y) {
  fOffsetH += x - fX;
  fOffsetV += y - fY;
  VShape::SetPosition(x, y);
}

void VRegion::SetSize(int32_t width, int32_t height) {
  const Rect from = BoundsOf(fRegion);
  MapTo(from, {from.top, from.left, ClampToPort(int64_t{from.top} + height),
               ClampToPort(int64_t{from.left} + width)});
}

void VRegion::Inset(int32_t dx, int32_t dy) {
  const Rect from = BoundsOf(fRegion);
  // The whole inside is scaled, not just the edge trimmed. With bounds from 0 to 100 and dx 10,
  // the new bounds are 10 to 90, and a hole from 20 to 30 ends up from 26 to 34.
  MapTo(from, {ClampToPort(int64_t{from.top} + dy), ClampToPort(int64_t{from.left} + dx),
               ClampToPort(int64_t{from.bottom} - dy), ClampToPort(int64_t{from.right} - dx)});
}

void VRegion::MapTo(const Rect& from, const Rect& to) {
  MapRgn(fRegion.get(), &from, &to);
  UpdateBounds();
}

bool VRegion::Contains(const VPoint& point) const {
  // Brought into the data's coordinates. Clamping puts a distant point at the end of the 16-bit
  // range, where plain narrowing could wrap it into the region.
  return PtInRgn({ClampToPort(int64_t{point.GetY()} - fOffsetV),
                  ClampToPort(int64_t{point.GetX()} - fOffsetH)},
                 fRegion.get());
}

bool VRegion::ContainsLocal(const VPoint& point) const {
  return Contains(VPoint(point.GetX() + fX, point.GetY() + fY));
}

bool VRegion::Overlaps(const VShape& shape) const {
  const int64_t left = int64_t{shape.GetX()} - fOffsetH, top = int64_t{shape.GetY()} - fOffsetV;
  const Rect box{ClampToPort(top), ClampToPort(left), ClampToPort(top + shape.GetHeight()),
                 ClampToPort(left + shape.GetWidth())};
  return RectInRgn(&box, fRegion.get());
}

void VRegion::SetEmpty() { SetRgn(MakeRegion()); }

bool VRegion::IsEmpty() const { return fWidth == 0 && fHeight == 0; }

void VRegion::UpdateBounds() {
  const Rect bounds = BoundsOf(fRegion);
  // Written directly, since this class's SetPosition would shift the offsets as well. An offset of
  // 100 and data starting at -10 give 90.
  fX = fOffsetH + bounds.left;
  fY = fOffsetV + bounds.top;
  fWidth = bounds.right - bounds.left;
  fHeight = bounds.bottom - bounds.top;
}

}  // namespace zv
