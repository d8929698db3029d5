// What the sources of the picture editor's view share.
#pragma once

#include <string>

#include "design/toolkit/iconeditor/editor_view.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

// 'STR#' 552: behind "Undo".
enum StepName : int16_t {
  kDrawStep = 1,
  kEraseStep = 2,
  kFillStep = 3,
  kSelectStep = 4,
  kMoveStep = 5,
  kCutStep = 6,
  kPasteStep = 7,
  kClearStep = 8,
  kStampStep = 9,
  kTextStep = 10,
};
inline std::string NameOf(StepName step) { return std::string(GetIndexedString(552, step).View()); }

inline bool IsSelecting(PictureTool tool) {
  return tool >= PictureTool::kSelectRectangle && tool <= PictureTool::kLasso;
}
inline DotShape ShapeOf(PictureTool tool) {
  const bool isOval = tool == PictureTool::kOval || tool == PictureTool::kFilledOval ||
                      tool == PictureTool::kSelectOval;
  return isOval ? DotShape::kOval : DotShape::kRectangle;
}

}  // namespace zv
