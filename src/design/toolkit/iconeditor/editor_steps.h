// What the sources of the picture editor's view share.
#pragma once

#include <string>

#include "design/toolkit/iconeditor/editor_view.h"

namespace zv {

inline bool IsSelecting(PictureTool tool) {
  return tool >= PictureTool::kSelectRectangle && tool <= PictureTool::kLasso;
}
inline DotShape ShapeOf(PictureTool tool) {
  const bool isOval = tool == PictureTool::kOval || tool == PictureTool::kFilledOval ||
                      tool == PictureTool::kSelectOval;
  return isOval ? DotShape::kOval : DotShape::kRectangle;
}

}  // namespace zv
