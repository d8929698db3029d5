// A part of a picture that has been lifted: it floats above the rest until it is put down.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "design/toolkit/iconeditor/drawing_tools.h"

namespace zv {

// Which dots of a rectangle belong to it: 0 none of a dot, 255 all of it.
struct DotMask {
  int width = 0, height = 0;
  std::vector<uint8_t> parts;

  uint8_t At(int x, int y) const {
    return parts[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
  }
  bool IsWhole() const;  // the rectangle belongs to it
  bool operator==(const DotMask&) const = default;
};
DotMask MaskOfShape(DotShape shape, int width, int height);
// Inside the closed line through these dots, which lie in a rectangle that begins at (0, 0).
DotMask MaskOfPath(const std::vector<DotPoint>& path, int width, int height);

struct EditedText {
  std::string text;  // Mac characters
  int16_t font = 1, size = 12;
  uint8_t face = 0;
  int16_t justification = 0;
  uint32_t colour = kBlackDot;
  bool operator==(const EditedText&) const = default;
};

struct PictureSelection {
  int left = 0, top = 0;
  Dots dots;
  DotMask mask;
  std::optional<EditedText> text = {};  // that it shows: until it is put down, it can be changed

  DotRect Frame() const { return {left, top, left + dots.width, top + dots.height}; }
  bool Contains(DotPoint point) const;
  bool operator==(const PictureSelection&) const = default;
};

// What the mask covers at its place becomes white.
PictureSelection LiftSelection(Dots& picture, int left, int top, DotMask mask);
// Inside the area.
DotRect PutSelection(const PictureSelection& selection, Dots& picture, const DotRect& area);
void FillSelection(PictureSelection& selection, const DotFill& fill);

// As large as the rectangle that the user has drawn for it.
PictureSelection DrawnText(const EditedText& text, const DotRect& box);

// On white, and with its shape, so that it comes back the same. False: memory is short.
[[nodiscard]] bool CopySelection(const PictureSelection& selection);
// Nothing: there is no picture on the clipboard, or its shape means nothing here.
std::optional<PictureSelection> PastedSelection();

}  // namespace zv
