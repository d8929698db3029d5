// BMP images. For image_codecs alone.
#pragma once

#include "platform/draw/image_codecs.h"

namespace zv {

OSErr ReadBmp(std::string_view bytes, PixelImage& image);

}  // namespace zv
