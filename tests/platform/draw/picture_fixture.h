/*
 * Gives picture tests an owning pointer for pictures, made by recording drawing calls or from raw
 * bytes, and a view of the bytes of such a picture.
 */
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "platform/base/memory.h"
#include "platform/draw/draw_picture.h"

namespace zv {

struct PictureDeleter {
  void operator()(Picture** picture) const { KillPicture(picture); }
};
using OwnedPicture = std::unique_ptr<Picture*, PictureDeleter>;

inline OwnedPicture Record(const Rect& frame, const std::function<void()>& draw) {
  OwnedPicture picture(OpenPicture(&frame));
  draw();
  ClosePicture();
  return picture;
}

inline OwnedPicture PictureOf(std::string_view bytes) {
  return OwnedPicture(reinterpret_cast<PicHandle>(NewHandleOf(bytes.data(), bytes.size())));
}

// The view points into the handle's block, so it must not outlive the picture.
inline std::string_view BytesOf(const OwnedPicture& picture) {
  auto h = reinterpret_cast<Handle>(picture.get());
  return {*h, static_cast<size_t>(GetHandleSize(h))};
}

}  // namespace zv
