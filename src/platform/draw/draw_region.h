// Regions: any set of pixels, with 16-bit coordinates. A region is an object of its own, opaque and
// never a memory handle; whoever gets one from NewRgn disposes of it.
#pragma once

#include <memory>

#include "platform/draw/draw_types.h"

namespace zv {

RgnHandle NewRgn();
void DisposeRgn(RgnHandle region);  // null: nothing

struct RegionDeleter {
  void operator()(RgnHandle region) const { DisposeRgn(region); }
};
using OwnedRegion = std::unique_ptr<Region, RegionDeleter>;
OwnedRegion MakeRegion();
OwnedRegion MakeRegion(const Rect& box);

void CopyRgn(RgnHandle from, RgnHandle to);
void SetEmptyRgn(RgnHandle region);
void RectRgn(RgnHandle region, const Rect* box);
void SetRectRgn(RgnHandle region, int left, int top, int right, int bottom);
void OffsetRgn(RgnHandle region, int dh, int dv);
// Takes the pixels within dh and dv of an edge away, or adds them when negative.
void InsetRgn(RgnHandle region, int dh, int dv);
// Scales every rectangle of the region from one rectangle to another.
void MapRgn(RgnHandle region, const Rect* from, const Rect* to);

// The result may be one of the sources.
void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void XorRgn(RgnHandle a, RgnHandle b, RgnHandle result);

Boolean PtInRgn(Point p, RgnHandle region);
Boolean RectInRgn(const Rect* box, RgnHandle region);  // any pixel of it
Boolean EqualRgn(RgnHandle a, RgnHandle b);
Boolean EmptyRgn(RgnHandle region);
Rect* GetRegionBounds(RgnHandle region, Rect* out);  // answers `out`
Boolean IsRegionRectangular(RgnHandle region);

// Between the two calls lines and framed shapes of the current port draw nothing: they outline the
// region, which holds what lies inside an odd number of them.
void OpenRgn();
void CloseRgn(RgnHandle region);

// The stored form: size, box, then the rows at which the spans change. The caller owns the handle;
// null when out of memory, or when it would pass the 32767 bytes that the size can tell.
Handle RgnToHandle(RgnHandle region);
// False, and an empty region, when the bytes are no region.
Boolean HandleToRgn(Handle stored, RgnHandle region);

}  // namespace zv
