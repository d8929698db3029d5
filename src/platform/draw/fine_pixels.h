// What screens show that have several pixels for a point. For the platform alone.
//
// The program counts in points, and each is one pixel of a port's map, on every screen: that map is
// what all others read and write. On a fine screen, ports keep more pixels beside it, and drawing
// goes to both. Whoever changes the map in another way needn't know: where it has other pixels than
// those that were drawn together with the fine ones, it shows alone.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/draw/draw_core.h"

struct _cairo_surface;  // cairo_surface_t

namespace zv {

// Pixels of the screen for a point, along each side.
int DrawFineness();
void DrawSetFineness(int fineness);
// For a display that shows a point as so many pixels: no fewer, unless they are more than anybody
// sees.
int FinenessFor(double pixelsOfPoint);

class FinePixels {
 public:
  FinePixels(const PixMap& points, int scale);

  const PixMap& Map() const { return fMap; }  // from (0, 0)
  int Scale() const { return fScale; }
  bool IsFor(const PixMap& points) const;

  // Takes over what others have changed in a box, counted from the top left.
  void Follow(const PixMap& points, const Rect& box);
  // What is drawn there now belongs to these points.
  void Match(const PixMap& points, const Rect& box);
  // Has the points alone there.
  void Flatten(const PixMap& points, const Rect& box);
  // Keeps what another size had.
  void TakeFrom(const FinePixels& other);

 private:
  uint32_t* Row(int v) const { return fPixels.get() + ptrdiff_t{v} * fWidth * fScale; }
  uint32_t* Known(int v) const { return fKnown.get() + ptrdiff_t{v} * fWidth; }
  void FlattenRow(const uint32_t* points, int v, int left, int right);

  const int fScale, fWidth, fHeight;  // in points
  std::unique_ptr<uint32_t[]> fPixels;
  std::unique_ptr<uint32_t[]> fKnown;  // the points that the pixels belong to
  PixMap fMap{};
};

// Lives while something is drawn on the map of a port, so that it is drawn finely as well.
class FineDrawing {
 public:
  FineDrawing(CGrafPtr port, const Rect& box);  // local; holds all that will change
  ~FineDrawing();
  FineDrawing(const FineDrawing&) = delete;
  FineDrawing& operator=(const FineDrawing&) = delete;

  explicit operator bool() const { return fPixels; }  // false: the port has no finer pixels
  const PixMap& Map() const { return fPixels->Map(); }
  const PointGrid& Grid() const { return fGrid; }

  // For what can't be drawn finely: to be called after it was drawn on the map.
  void Flatten(RgnHandle local) const;

 private:
  CGrafPtr fPort;
  FinePixels* fPixels;
  PointGrid fGrid;
  Rect fBox{};  // on the map, from its top left
};

// The fine pixels of the port whose live map this is, true to it in the box.
struct FineSource {
  const PixMap* map = nullptr;  // null: it has none
  PointGrid grid;
};
FineSource DrawFineSource(const BitMap& map, const Rect& box);

// What a port shows: its fine pixels, if it has some, else its map. True in the box, which counts
// from its top left.
const PixMap& DrawShownPixels(CGrafPtr port, const Rect& box);

// Of an image, in points.
Point SurfaceSizeOf(_cairo_surface* image);

// After its map has got another size.
void DrawKeepFinePixels(CGrafPtr port);

}  // namespace zv
