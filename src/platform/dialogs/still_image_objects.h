// What the components of still pictures hold. For their own sources alone.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/memory.h"
#include "platform/dialogs/still_image.h"
#include "platform/draw/image_codecs.h"

namespace zv {

struct ComponentRecord {
  ComponentDescription description;
  ConstStr255Param name, information;
  OSType extension;
  std::string (*encode)(const PixelImage& image);  // of exporters; null: pictures as they are
};

struct ComponentInstanceRecord {
  Component component;
  std::string file;  // an importer's image
  Handle data = nullptr;
  PicHandle picture = nullptr;
  Handle output = nullptr;
  SpatialSettings settings;  // of the compression dialog

  std::string_view Bytes() const {
    return data ? std::string_view(*data, static_cast<size_t>(GetHandleSize(data))) : file;
  }
};

}  // namespace zv
