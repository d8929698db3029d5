// Regions as shapes.
#pragma once

#include <cstdint>

#include "platform/draw/draw_region.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VPolygon;

// Any set of pixels. The data has 16-bit coordinates and stays near zero; the offsets bring it to
// its place. SetSize and Inset scale the region.
class VRegion : public VShape {
 public:
  VRegion();
  VRegion(int32_t x, int32_t y, int32_t width, int32_t height);
  explicit VRegion(const VShape& rect);  // the shape's rectangle
  explicit VRegion(const VOval& oval);
  explicit VRegion(const VPolygon& polygon);
  explicit VRegion(OwnedRegion region);  // in absolute coordinates
  VRegion(const VRegion& other);
  VRegion& operator=(const VRegion& other);

  void SetRect(const VShape& rect);
  void SetRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    SetRect(VRect(x, y, width, height));
  }
  void IntersectRect(const VShape& rect);
  void IntersectRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    IntersectRect(VRect(x, y, width, height));
  }
  void UnionRect(const VShape& rect);
  void UnionRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    UnionRect(VRect(x, y, width, height));
  }
  void DiffRect(const VShape& rect);
  void DiffRect(int32_t x, int32_t y, int32_t width, int32_t height) {
    DiffRect(VRect(x, y, width, height));
  }
  void DiffRegion(const VRegion& other);

  void SetRgn(RgnHandle region);  // a copy, in absolute coordinates
  void SetRgn(OwnedRegion region);
  // Moves the data to absolute coordinates. The region stays this object's.
  RgnHandle ApplyOffset();
  OwnedRegion Detach();  // the same, and leaves this object empty

  RgnHandle GetRgn() const { return fRegion.get(); }
  int32_t GetOffsetH() const { return fOffsetH; }
  int32_t GetOffsetV() const { return fOffsetV; }

  // The stored form, in absolute coordinates. Null: no memory, or too complicated to be stored.
  OwnedHandle Flatten() const;
  void Unflatten(Handle stored);  // leaves the region as it is when the bytes are none

  void SetPosition(int32_t x, int32_t y) override;
  void SetSize(int32_t width, int32_t height) override;
  bool Contains(const VPoint& point) const override;
  bool ContainsLocal(const VPoint& point) const override;
  void Inset(int32_t dx, int32_t dy) override;
  bool Overlaps(const VShape& shape) const override;
  void SetEmpty() override;
  bool IsEmpty() const override;  // no width and no height

 private:
  using Combine = void (*)(RgnHandle a, RgnHandle b, RgnHandle result);
  void CombineWith(const VRegion& other, Combine combine);
  void MapTo(const Rect& from, const Rect& to);
  void UpdateBounds();

  OwnedRegion fRegion;
  int32_t fOffsetH = 0, fOffsetV = 0;
};

}  // namespace zv
