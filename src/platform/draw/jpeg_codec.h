// JPEG images. For image_codecs alone.
#pragma once

#include "platform/draw/image_codecs.h"

namespace zv {

// `part`: see ReadImage.
OSErr ReadJpeg(std::string_view bytes, PixelImage& image, int part);
// 1 to 8, as cameras write it; 1 is upright.
int OrientationOfJpeg(std::string_view bytes);

}  // namespace zv
