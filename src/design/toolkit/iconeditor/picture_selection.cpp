/*
 * Cuts a part out of a picture as a rectangle of dots with a mask, blends it back elsewhere, and
 * carries both over the clipboard. Lifting copies the full rectangle but whitens only what the
 * mask covers; putting down reads the mask again to leave, replace or mix each dot. A mask comes
 * from the spans of a simple shape, from a scan of a closed path, or from the darkness of
 * something drawn, which serves texts and stored regions. Copying puts the selection onto an empty
 * picture first and writes its shape as a second flavour, from which pasting builds a mask as
 * large as the picture.
 */
#include "design/toolkit/iconeditor/picture_selection.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/text_edit.h"
#include "toolbox/core/stream.h"
#include "toolbox/graphics/geometry/polygon.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kPictureFlavour = "PICT"_4, kShapeFlavour = "sinf"_4;
constexpr uint32_t kRectangleCode = "RECT"_4, kOvalCode = "OVAL"_4, kRegionCode = "RGN_"_4,
                   kPolygonCode = "POLY"_4;
constexpr uint8_t kWhole = 255;

// Mixes each of the three channels on its own; adding half of 255 before the division rounds to
// the nearest. 200 under 100 with a part of 64 gives (38200 + 6400 + 127) / 255 = 175, where plain
// division would give 174.
uint32_t Mixed(uint32_t under, uint32_t over, uint8_t part) {
  uint32_t mixed = 0;
  for (int shift = 0; shift <= 16; shift += 8) {
    const uint32_t below = under >> shift & 0xFF, above = over >> shift & 0xFF;
    mixed |= (below * (kWhole - part) + above * part + kWhole / 2) / kWhole << shift;
  }
  return mixed;
}

// The lowest channel tells how dark a dot is: black becomes 255, white 0, and a grey of 0x40
// becomes 191, so soft edges stay soft. If nothing could be drawn, the mask keeps its size and is
// 0 throughout.
DotMask MaskOfDrawing(int width, int height, const std::function<void()>& draw) {
  DotMask mask{width, height, std::vector<uint8_t>(static_cast<size_t>(width) * size_t(height))};
  if (const auto dots = DrawnDots(width, height, draw))
    std::ranges::transform(dots->colours, mask.parts.begin(), [](uint32_t colour) {
      return static_cast<uint8_t>(kWhole - (colour & 0xFF));
    });
  return mask;
}

// Each run of covered dots in a line becomes a rectangle one dot high. A line of 0, 255, 30, 0,
// 255 adds the spans 1 to 3 and 4 to 5: a region knows only in or out, so the 30 counts as in.
OwnedRegion RegionOf(const DotMask& mask) {
  OwnedRegion region = MakeRegion();
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t* const row = mask.parts.data() + static_cast<size_t>(y) * size_t(mask.width);
    for (int x = 0; x < mask.width;) {
      const int from = x;
      while (x < mask.width && row[x] != 0) ++x;
      if (x > from) {
        const OwnedRegion span = MakeRegion(ToRect({from, y, x, y + 1}));
        UnionRgn(region.get(), span.get(), region.get());
      } else {
        ++x;
      }
    }
  }
  return region;
}

OwnedHandle ReadFlavour(OSType type) {
  OwnedHandle data(NewHandle(0));
  const bool isThere = data && GetClipboardData(data.get(), type) > 0;
  return isThere ? std::move(data) : nullptr;
}

// The byte count stands before the region, as CopySelection writes it. Whether both reads
// succeeded is asked only afterwards, before the handle is taken for a region.
std::optional<DotMask> MaskOfStoredRegion(ByteReader& reader, int width, int height) {
  const std::string_view stored = reader.Bytes(reader.U32());
  const OwnedHandle handle(NewHandleOf(stored.data(), stored.size()));
  const OwnedRegion region = MakeRegion();
  if (!reader.Ok() || !handle || !HandleToRgn(handle.get(), region.get())) return {};
  return MaskOfDrawing(width, height, [&] { PaintRgn(region.get()); });
}

std::optional<DotMask> MaskOfStoredPolygon(std::string_view stored, int width, int height) {
  VPtrStream stream(stored.data(), std::ssize(stored));
  VPolygon polygon;
  const bool isRead = stream.DoOpenReading() == 0 && polygon.ReadFromStream(stream) == 0;
  if (!isRead || polygon.GetCount() == 0) return {};
  const Polygon& points = **polygon.GetPoly();
  std::vector<DotPoint> path;
  // The points are made relative to the polygon's box, since a mask begins at (0, 0): with a box
  // that starts at 40, a point at 55 moves to 15.
  for (int32_t i = 0; i < polygon.GetCount(); ++i)
    path.push_back({points.points[i].h - points.box.left, points.points[i].v - points.box.top});
  return MaskOfPath(path, width, height);
}

// As the clipboard tells it, or all of the picture.
std::optional<DotMask> PastedMask(int width, int height) {
  const OwnedHandle shape = ReadFlavour(kShapeFlavour);
  const std::string_view bytes = shape ? BytesOfHandle(shape.get()) : std::string_view();
  ByteReader reader(bytes);
  // A picture without a shape beside it is taken as a full rectangle. A code that isn't known
  // gives no mask, and then nothing is pasted.
  const uint32_t code = bytes.empty() ? kRectangleCode : reader.U32();
  switch (code) {
    case kRectangleCode: return MaskOfShape(DotShape::kRectangle, width, height);
    case kOvalCode: return MaskOfShape(DotShape::kOval, width, height);
    case kRegionCode: return MaskOfStoredRegion(reader, width, height);
    case kPolygonCode: return MaskOfStoredPolygon(bytes.substr(sizeof code), width, height);
    default: return {};
  }
}

}  // namespace

DotMask MaskOfShape(DotShape shape, int width, int height) {
  DotMask mask{width, height, std::vector<uint8_t>(static_cast<size_t>(width) * size_t(height))};
  for (int y = 0; y < height; ++y) {
    const DotSpan span = SpanOfShape(shape, {0, 0, width, height}, y);
    uint8_t* const row = mask.parts.data() + static_cast<size_t>(y) * size_t(width);
    std::fill(row + span.from, row + span.to, kWhole);
  }
  return mask;
}

// For each line, finds where the path crosses it, sorts these places and fills between the first
// and second, the third and fourth, and so on. Where the path encloses an area twice, that area
// therefore stays a hole.
DotMask MaskOfPath(const std::vector<DotPoint>& path, int width, int height) {
  DotMask mask{width, height, std::vector<uint8_t>(static_cast<size_t>(width) * size_t(height))};
  std::vector<int> crossings;
  for (int y = 0; y < height; ++y) {
    crossings.clear();
    for (size_t i = 0; i < path.size(); ++i) {
      const DotPoint a = path[i], b = path[(i + 1) % path.size()];
      if ((a.y > y) == (b.y > y)) continue;
      crossings.push_back(a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y));
    }
    std::ranges::sort(crossings);
    uint8_t* const row = mask.parts.data() + static_cast<size_t>(y) * size_t(width);
    // The right crossing belongs to the filling, hence the 1: crossings at 2 and 5 fill four dots.
    // Clamping keeps paths that leave the rectangle from writing into other lines.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      std::fill(row + std::clamp(crossings[i], 0, width),
                row + std::clamp(crossings[i + 1] + 1, 0, width), kWhole);
  }
  for (const DotPoint& point : path)  // the line itself belongs to it
    if (point.x >= 0 && point.x < width && point.y >= 0 && point.y < height)
      mask.parts[static_cast<size_t>(point.y) * size_t(width) + size_t(point.x)] = kWhole;
  return mask;
}

bool DotMask::IsWhole() const {
  return std::ranges::all_of(parts, [](uint8_t part) { return part != 0; });
}

// A text is hit anywhere in its frame, also between its letters. The frame is tested first because
// the mask's At checks no bounds.
bool PictureSelection::Contains(DotPoint point) const {
  const int x = point.x - left, y = point.y - top;
  const bool isInFrame = x >= 0 && x < dots.width && y >= 0 && y < dots.height;
  return isInFrame && (text || mask.At(x, y) != 0);
}

PictureSelection LiftSelection(Dots& picture, int left, int top, DotMask mask) {
  // The members are set in this order, so the mask's size is read before the mask is moved away.
  PictureSelection selection{left, top, Dots(mask.width, mask.height), std::move(mask)};
  CopyDots(picture, ToRect(selection.Frame()), selection.dots, 0, 0);
  for (int y = 0; y < selection.dots.height; ++y)
    for (int x = 0; x < selection.dots.width; ++x)
      if (selection.mask.At(x, y) != 0) picture.At(left + x, top + y) = kWhiteDot;
  return selection;
}

// Gives back the part of the frame inside the area, so that callers know what to redraw. The area
// has to lie in the picture, as its rows are written directly.
DotRect PutSelection(const PictureSelection& selection, Dots& picture, const DotRect& area) {
  const DotRect changed = Overlap(selection.Frame(), area);
  for (int y = changed.top; y < changed.bottom; ++y) {
    uint32_t* const row = picture.Row(y);
    for (int x = changed.left; x < changed.right; ++x) {
      const int fromX = x - selection.left, fromY = y - selection.top;
      const uint8_t part = selection.mask.At(fromX, fromY);
      if (part == kWhole)
        row[x] = selection.dots.At(fromX, fromY);
      else if (part != 0)
        row[x] = Mixed(row[x], selection.dots.At(fromX, fromY), part);
    }
  }
  return changed;
}

void FillSelection(PictureSelection& selection, const DotFill& fill) {
  FillShape(selection.dots, ToDots(selection.dots.Frame()), DotShape::kRectangle,
            ToDots(selection.dots.Frame()), fill);
  // The dots no longer follow from the text, so it can't be edited as one any more. The mask
  // stays, and the filling shows only where it allows.
  selection.text.reset();
}

PictureSelection DrawnText(const EditedText& text, const DotRect& box) {
  const int width = box.right - box.left, height = box.bottom - box.top;
  const Rect frame = ToRect({0, 0, width, height});
  // The dots are all of the text's colour, and the letters exist only in the mask; their soft
  // edges mix with whatever lies below when they are put down.
  return {box.left, box.top, Dots(width, height, text.colour),
          MaskOfDrawing(width, height,
                        [&] {
                          TextFont(text.font);
                          TextSize(text.size);
                          TextFace(text.face);
                          TETextBox(text.text.data(), static_cast<int32_t>(text.text.size()),
                                    &frame, text.justification);
                        }),
          text};
}

bool CopySelection(const PictureSelection& selection) {
  Dots seen(selection.dots.width, selection.dots.height);  // others show all of the rectangle
  PictureSelection inCorner = selection;
  inCorner.left = inCorner.top = 0;
  PutSelection(inCorner, seen, ToDots(seen.Frame()));
  const OwnedHandle picture = PictureOfDots(seen);
  // The old clipboard is cleared only once the picture exists, so a failure here leaves it as it
  // was.
  if (!picture) return false;
  const std::string_view bytes = BytesOfHandle(picture.get());
  ClearClipboard();
  PutClipboardData(static_cast<int32_t>(bytes.size()), kPictureFlavour, bytes.data());
  ByteWriter shape;
  // A full mask needs no region, and if none can be made the shape is told as a rectangle too.
  // Dots covered in part are already mixed with white in the picture, so the region may count them
  // as whole.
  const OwnedHandle region(selection.mask.IsWhole() ? nullptr
                                                    : RgnToHandle(RegionOf(selection.mask).get()));
  if (region) {
    shape.U32(kRegionCode);
    shape.U32(static_cast<uint32_t>(GetHandleSize(region.get())));
    shape.Bytes(BytesOfHandle(region.get()));
  } else {
    shape.U32(kRectangleCode);
  }
  PutClipboardData(static_cast<int32_t>(shape.View().size()), kShapeFlavour, shape.View().data());
  return true;
}

std::optional<PictureSelection> PastedSelection() {
  const OwnedHandle picture = ReadFlavour(kPictureFlavour);
  std::optional<Dots> dots = DotsOfPicture(picture.get());
  if (!dots) return {};
  std::optional<DotMask> mask = PastedMask(dots->width, dots->height);
  if (!mask) return {};
  return PictureSelection{0, 0, std::move(*dots), std::move(*mask)};
}

}  // namespace zv
