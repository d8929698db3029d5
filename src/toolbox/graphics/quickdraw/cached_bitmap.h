// Pictures that are drawn often: played once into pixels, which are then copied.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/draw/draw_bits.h"
#include "toolbox/core/object.h"

namespace zv {

class VCachedBitmap final : public VObject, public IRefCountable {
 public:
  VCachedBitmap() = default;  // draws nothing
  // Black of the mask shows the picture; null: all of it shows. A size of 0 is the picture's own.
  explicit VCachedBitmap(PicHandle picture, PicHandle mask = nullptr, int16_t width = 0,
                         int16_t height = 0) {
    Load(picture, mask, width, height);
  }
  // 'PICT' and 'MASK' of this number. Empty when there is no such picture.
  explicit VCachedBitmap(int16_t resource, int16_t width = 0, int16_t height = 0);
  VCachedBitmap(const VCachedBitmap& other);  // has pixels of its own
  VCachedBitmap& operator=(const VCachedBitmap&) = delete;
  ~VCachedBitmap() override;

  void Load(PicHandle picture, PicHandle mask, int16_t width = 0, int16_t height = 0);
  explicit operator bool() const { return fImage != nullptr; }
  int16_t Width() const { return fWidth; }
  int16_t Height() const { return fHeight; }

  // Scaled into the area. Without a mask, pixels of the colour `transparent` are left out.
  void Draw(const Rect& area, std::optional<RGBColor> transparent = std::nullopt) const;
  // Copies in its own size, from the top left corner on; the last ones may stand out.
  void DrawTiled(const Rect& area, std::optional<RGBColor> transparent = std::nullopt) const;
  void MakeGray();  // nothing happens to one with a mask

 private:
  friend class VResBitmapCache;

  OwnedWorld fImage, fMask;
  int16_t fWidth = 0, fHeight = 0;
  int16_t fResource = 0;
  bool fIsCached = false;
};

// 'PICT' and 'MASK' of this number; null: there is no such picture. Whoever asks for one of the
// program's while a dialog of it is current shares it with all others.
Counted<VCachedBitmap> GetResBitmap(int16_t resource);

}  // namespace zv
