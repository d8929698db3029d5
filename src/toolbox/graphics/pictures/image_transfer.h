// Pictures from and to image files of other formats, and their compression. Formats go by the file
// types of the platform, such as 'JPEG'.
#pragma once

#include <optional>
#include <vector>

#include "platform/draw/draw_types.h"
#include "platform/files/file_types.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum ImageError : int32_t { kImageNoMemory = 100, kImageNotRead = 600 };

// Whatever the file's type and name say. Null: it can't be read.
OwnedHandle ImportPictureFromFile(const FSSpec& file, int32_t* error = nullptr);

struct ImageFormat {
  OSType type = 0;
  PStr<255> name;
};
std::vector<ImageFormat> ListGraphicsExporters();
// Null: there is no such format, or no memory.
OwnedHandle ExportPictureToFormat(PicHandle picture, OSType format);

// With the images in it compressed, of those compressors that there are. Null: no memory.
OwnedHandle CompressPictureData(PicHandle picture, OSType compressor, int32_t quality);

struct ImageCompression {
  OSType compressor = 0;
  int32_t quality = 0;
};
std::optional<ImageCompression> AskImageCompression();  // none: the user cancelled

// Open dialogs offer the files that can be read.
void InstallImageTransfer();

}  // namespace zv
