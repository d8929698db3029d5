/*
 * Plays a picture once into an offscreen world, with a second world for its mask, and from then on
 * draws by copying pixels. GetResBitmap shares bitmaps by resource number through a cache that
 * only points to them. Each cached bitmap therefore takes itself out of the cache when it is
 * destroyed. A bitmap without an image is a valid, empty state in which the drawing methods do
 * nothing.
 */
#include "toolbox/graphics/quickdraw/cached_bitmap.h"

#include <cstring>
#include <map>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/files/resources.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/last_error.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// MakeGray relies on this depth when it steps through the pixels four bytes at a time.
constexpr int16_t kDepth = 32;

PicHandle PictureResource(ResType type, int16_t number) {
  // A picture starts with a size word and its frame of four words, 10 bytes in all. Anything
  // shorter has no frame to read.
  constexpr Size kPictureHeadSize = 10;
  const Handle data = GetResource(type, number);
  return data && GetHandleSize(data) >= kPictureHeadSize ? reinterpret_cast<PicHandle>(data)
                                                         : nullptr;
}

// A Rect is top, left, bottom, right, so the height comes before the width.
Rect AreaOf(int16_t width, int16_t height) { return {0, 0, height, width}; }

OwnedWorld Play(PicHandle picture, const Rect& area) {
  // A missing mask arrives here as a null picture and simply gives no world.
  OwnedWorld world = picture && !EmptyRect(&area) ? MakeWorld(area, kDepth) : nullptr;
  if (!world) return nullptr;
  const StPort port(world.get());
  DrawPictureKeepReserve(picture, area);
  return world;
}

const BitMap* PixelsOf(const OwnedWorld& world) { return GetPortBitMapForCopyBits(world.get()); }

OwnedWorld CopyOf(const OwnedWorld& world, const Rect& area) {
  OwnedWorld copy = world ? MakeWorld(area, kDepth) : nullptr;
  if (!copy) return nullptr;
  const StPort port(copy.get());
  CopyBits(PixelsOf(world), PixelsOf(copy), &area, &area, kSrcCopy, nullptr);
  return copy;
}

// What of the area can be seen, or is recorded.
Rect VisiblePart(CGrafPtr port, const Rect& area) {
  const OwnedRegion region = MakeRegion();
  Rect part;
  GetRegionBounds(GetPortClipRegion(port, region.get()), &part);
  // While a picture is being recorded, what the screen shows doesn't matter, and only the clipping
  // limits the part. These are bounds, so with an irregular region the part can be larger than
  // what is seen.
  if (!IsPortPictureBeingDefined(port)) {
    Rect visible;
    GetRegionBounds(GetPortVisibleRegion(port, region.get()), &visible);
    SectRect(&part, &visible, &part);
  }
  SectRect(&part, &area, &part);
  return part;
}

}  // namespace

// Owns none of them: the last holder of a bitmap takes it away.
class VResBitmapCache {
 public:
  // A bitmap may outlive this static cache. With its flag cleared, its destructor no longer calls
  // a cache that is gone.
  ~VResBitmapCache() {
    for (const auto& [resource, bitmap] : fBitmaps) bitmap->fIsCached = false;
  }

  VCachedBitmap* Find(int16_t resource) const {
    const auto found = fBitmaps.find(resource);
    return found == fBitmaps.end() ? nullptr : found->second;
  }
  void Add(int16_t resource, VCachedBitmap& bitmap) {
    // The bitmap remembers its number, by which its destructor finds the entry again.
    bitmap.fResource = resource;
    bitmap.fIsCached = true;
    fBitmaps[resource] = &bitmap;
  }
  void Remove(int16_t resource) { fBitmaps.erase(resource); }

  static VResBitmapCache& Get() {
    static VResBitmapCache cache;
    return cache;
  }

 private:
  std::map<int16_t, VCachedBitmap*> fBitmaps;
};

VCachedBitmap::VCachedBitmap(int16_t resource, int16_t width, int16_t height) {
  if (const PicHandle picture = PictureResource("PICT"_4, resource))
    Load(picture, PictureResource("MASK"_4, resource), width, height);
}

// The copy has worlds of its own. The cache's number and flag aren't taken over, so the entry
// remains the original's.
VCachedBitmap::VCachedBitmap(const VCachedBitmap& other)
    : VObject(other),
      IRefCountable(other),
      fImage(CopyOf(other.fImage, AreaOf(other.fWidth, other.fHeight))),
      fMask(CopyOf(other.fMask, AreaOf(other.fWidth, other.fHeight))),
      fWidth(other.fWidth),
      fHeight(other.fHeight) {}

VCachedBitmap::~VCachedBitmap() {
  // Without this the cache would go on handing out a pointer to freed memory.
  if (fIsCached) VResBitmapCache::Get().Remove(fResource);
}

void VCachedBitmap::Load(PicHandle picture, PicHandle mask, int16_t width, int16_t height) {
  // The old content goes first, so a failed load leaves an empty bitmap and not the previous one.
  fImage = nullptr;
  fMask = nullptr;
  fWidth = fHeight = 0;
  if (!picture) return;
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  // Width and height fall back to the picture's frame separately: a picture of 32 by 16, loaded
  // with width 64 and height 0, becomes 64 by 16.
  const Rect area = AreaOf(width != 0 ? width : static_cast<int16_t>(frame.right - frame.left),
                           height != 0 ? height : static_cast<int16_t>(frame.bottom - frame.top));
  fImage = Play(picture, area);
  if (!fImage) return;
  // Played into the same area as the image, so that one rectangle fits both when drawing. If it
  // fails, the bitmap is drawn without a mask.
  fMask = Play(mask, area);
  fWidth = area.right;
  fHeight = area.bottom;
}

void VCachedBitmap::Draw(const Rect& area, std::optional<RGBColor> transparent) const {
  if (!fImage) return;
  CGrafPtr port;
  GetPort(&port);
  const Rect whole = AreaOf(fWidth, fHeight);
  const BitMap* const target = GetPortBitMapForCopyBits(port);
  // A mask has precedence, and the transparent colour counts only without one.
  const bool leavesOut = transparent && !fMask;
  // CopyBits tints with the port's colours, so a plain copy needs black on white. In transparent
  // mode the background colour is the one left out.
  const StPortColors colours(kBlackRGB, leavesOut ? *transparent : kWhiteRGB);
  if (fMask) {
    CopyDeepMask(PixelsOf(fImage), PixelsOf(fMask), target, &whole, &whole, &area, kSrcCopy,
                 nullptr);
  } else {
    CopyBits(PixelsOf(fImage), target, &whole, &area, leavesOut ? kTransparent : kSrcCopy, nullptr);
  }
}

void VCachedBitmap::DrawTiled(const Rect& area, std::optional<RGBColor> transparent) const {
  if (!fImage) return;
  CGrafPtr port;
  GetPort(&port);
  const Rect part = VisiblePart(port, area);
  if (EmptyRect(&part)) return;
  // Skips whole tiles before the visible part, yet keeps the pattern anchored to the area. With
  // area.left 10, a width of 32 and part.left 100, 90 / 32 gives 2 and the first tile starts at
  // 74. The part lies within the area, so the difference is never negative, and a bitmap with an
  // image has no width or height of 0.
  const int firstLeft = area.left + fWidth * ((part.left - area.left) / fWidth);
  const int firstTop = area.top + fHeight * ((part.top - area.top) / fHeight);
  for (int top = firstTop; top < part.bottom; top += fHeight) {
    for (int left = firstLeft; left < part.right; left += fWidth) {
      Rect place;
      // Tiles are drawn whole. The last ones may reach past the area, where only the port's
      // clipping cuts them.
      SetRect(&place, left, top, left + fWidth, top + fHeight);
      Draw(place, transparent);
    }
  }
}

void VCachedBitmap::MakeGray() {
  if (!fImage || fMask) return;
  const BitMap& pixels = *PixelsOf(fImage);
  // The upper bits of rowBytes are flags. Rows can be longer than width times 4, so each is found
  // by rowBytes.
  const int rowBytes = pixels.rowBytes & kRowBytesMask;
  for (int row = 0; row < fHeight; ++row) {
    for (int column = 0; column < fWidth; ++column) {
      char* const place = pixels.baseAddr + row * rowBytes + column * 4;
      uint32_t pixel;
      std::memcpy(&pixel, place, sizeof pixel);
      const uint32_t red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
      // The weights add up to 1000, so white stays 255, while pure red becomes 76. The top byte of
      // the pixel is kept.
      const uint32_t grey = (299 * red + 587 * green + 114 * blue) / 1000;
      pixel = (pixel & 0xFF000000) | grey << 16 | grey << 8 | grey;
      std::memcpy(place, &pixel, sizeof pixel);
    }
  }
}

Counted<VCachedBitmap> GetResBitmap(int16_t resource) {
  // When this is false, the cache is neither asked nor filled, and each call loads a bitmap of its
  // own.
  const bool isShared = gDialogHost.IsProgramDialogCurrent();
  VResBitmapCache& cache = VResBitmapCache::Get();
  if (VCachedBitmap* const known = isShared ? cache.Find(resource) : nullptr)
    return Counted<VCachedBitmap>::Share(known);
  auto bitmap = MakeCounted<VCachedBitmap>(resource);
  // Nothing empty enters the cache, so a picture that couldn't be loaded is tried again at the
  // next call.
  if (!*bitmap) return {};
  if (isShared) cache.Add(resource, *bitmap);
  return bitmap;
}

}  // namespace zv
