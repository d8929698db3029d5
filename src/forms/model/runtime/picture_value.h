// Pictures that fields and variables hold. Six bytes behind the picture tell where it was dragged
// to in its object, and in which transfer mode it is drawn there.
#pragma once

#include <optional>

#include "lang/values/value_ops.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/graphics/pictures/image_transfer.h"

namespace zv {

// In the current port, placed as the format of the object says. A selected one is highlighted.
void DrawPictureValue(const TypedValue& value, const Rect& area, PView format, bool isSelected);
void DrawPictureOnGround(const TypedValue& value, const Rect& area, PView format);  // that is there
// In its own size, cut off at the edges of the area.
void DrawPictureAtTopLeft(const TypedValue& value, const Rect& area, bool isTransparent);

// Where it was dragged to, and in which transfer mode it is drawn there.
struct PicturePlacement {
  Point offset{};
  int16_t mode = 0;
};
PicturePlacement GetPicturePlacement(const TypedValue& picture);
void SetPicturePlacement(TypedValue& picture, const PicturePlacement& placement);
bool StandsOnBackground(PView format);  // and can be dragged

void CopyPictureToClipboard(const TypedValue& value);  // an empty one leaves the clipboard alone
// An empty picture: there is none.
OwnedValue PictureValueOf(OwnedHandle picture);  // empty when there is no memory
OwnedValue PastePictureFromClipboard(const std::optional<ImageCompression>& compression = {});

}  // namespace zv
