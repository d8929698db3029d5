// Points and shapes in 32-bit coordinates. Shapes hold their left and top edges, not their right
// and bottom ones. What the platform draws has 16 bits: see ToQDRect and VPainter.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/object.h"

namespace zv {

class FrameGeometry;

// As near as the platform's coordinates reach.
constexpr int16_t ClampToPort(int64_t coordinate) {
  return static_cast<int16_t>(std::clamp<int64_t>(coordinate, INT16_MIN, INT16_MAX));
}

class VPoint : public VObject {
 public:
  VPoint() = default;
  VPoint(int32_t x, int32_t y) : fX(x), fY(y) {}

  int32_t GetX() const { return fX; }
  int32_t GetY() const { return fY; }

  virtual void Set(int32_t x, int32_t y);
  virtual void Offset(int32_t dx, int32_t dy);
  void SetX(int32_t x) { Set(x, fY); }
  void SetY(int32_t y) { Set(fX, y); }

  bool operator==(const VPoint& other) const { return fX == other.fX && fY == other.fY; }

 protected:
  int32_t fX = 0, fY = 0;
};

class VShape : public VObject {
 public:
  int32_t GetX() const { return fX; }
  int32_t GetY() const { return fY; }
  int32_t GetWidth() const { return fWidth; }
  int32_t GetHeight() const { return fHeight; }
  int32_t GetRight() const { return fX + fWidth; }
  int32_t GetBottom() const { return fY + fHeight; }

  virtual void SetPosition(int32_t x, int32_t y);
  virtual void SetSize(int32_t width, int32_t height);  // stored as given, even below 0

  virtual bool Contains(const VPoint& point) const;
  virtual bool ContainsLocal(const VPoint& point) const;  // counted from the shape's own corner

  virtual void Inset(int32_t dx, int32_t dy);        // may leave a size below 0
  virtual bool Overlaps(const VShape& shape) const;  // also when the rectangles only touch
  virtual void SetEmpty();
  virtual bool IsEmpty() const;

 protected:
  VShape() = default;
  // Negative sizes become positive.
  VShape(int32_t x, int32_t y, int32_t width, int32_t height);

  int32_t fX = 0, fY = 0, fWidth = 0, fHeight = 0;
};

class VRect : public VShape {
 public:
  VRect() = default;
  VRect(int32_t x, int32_t y, int32_t width, int32_t height) : VShape(x, y, width, height) {}
  VRect(Point topLeft, Point bottomRight);
  explicit VRect(const VShape& shape) { Assign(shape); }
  explicit VRect(const FrameGeometry& frame) { Assign(frame); }  // in the frame's parent

  void Assign(const VShape& shape);
  void Assign(const FrameGeometry& frame);

  // All zeros when the two have no area in common.
  VRect& Intersect(const VRect& other);
  VRect& operator&=(const VRect& other) { return Intersect(other); }
  void Union(const VRect& other);  // an empty rectangle counts with its position

  bool operator==(const VRect& other) const;

  void ToQDRect(Rect& out) const;  // keeps the low 16 bits of each side
};

class VRoundRect : public VRect {
 public:
  VRoundRect(int32_t x, int32_t y, int32_t width, int32_t height, int32_t ovalWidth,
             int32_t ovalHeight)
      : VRect(x, y, width, height), fOvalWidth(ovalWidth), fOvalHeight(ovalHeight) {}

  // Of the oval whose quarters are the corners.
  int32_t GetOvalWidth() const { return fOvalWidth; }
  int32_t GetOvalHeight() const { return fOvalHeight; }

 private:
  int32_t fOvalWidth, fOvalHeight;
};

// Inscribed in its rectangle.
class VOval : public VShape {
 public:
  VOval() = default;
  VOval(int32_t x, int32_t y, int32_t width, int32_t height) : VShape(x, y, width, height) {}
};

// Where a frame of a window stands, as shapes and painters need it. The frames themselves stand
// with the views.
struct FramePlace {
  int32_t x = 0, y = 0;  // in its parent
  int32_t width = 0, height = 0;
  int32_t originH = 0, originV = 0;  // of its top left corner in the window
  int32_t scrollH = 0, scrollV = 0;  // how far its content is scrolled; 0 for most frames
};

class FrameGeometry {
 public:
  virtual FramePlace GetPlace() const = 0;

 protected:
  ~FrameGeometry() = default;
};

}  // namespace zv
