// Polygons as shapes.
#pragma once

#include <cstdint>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

// Points are stored relative to the first one, which stands at the origin.
class VPolygon : public VShape {
 public:
  VPolygon();
  ~VPolygon() override;
  VPolygon(const VPolygon&) = delete;
  VPolygon& operator=(const VPolygon&) = delete;

  void AddPoint(int32_t h, int32_t v);  // at most 8189; further ones are dropped
  void Close();                         // adds the first point again, from three points on

  int32_t GetCount() const { return fCount; }
  int32_t GetOriginH() const { return fOriginH; }
  int32_t GetOriginV() const { return fOriginV; }
  PolyHandle GetPoly() const { return fPolygon; }  // stays this object's

  void SetPosition(int32_t x, int32_t y) override;
  void SetSize(int32_t width, int32_t height) override;  // scales
  void SetEmpty() override;

  // Reading leaves the polygon as it is when the stream holds none here.
  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

 private:
  void UpdateBounds();

  PolyHandle fPolygon;
  int32_t fOriginH = 0, fOriginV = 0;
  int32_t fCount = 0;
};

}  // namespace zv
