// JPEG images. For image_codecs alone.
#pragma once

#include "platform/draw/image_codecs.h"

namespace zv {

OSErr ReadJpeg(std::string_view bytes, PixelImage& image);
// 1 to 8, as cameras write it; 1 is upright.
int OrientationOfJpeg(std::string_view bytes);

}  // namespace zv
