/*
 * Finds the picture that a reference names, with its mask and size, and draws a part of it scaled
 * into an area. FindNamedPicture goes to stored resources or to a variable and gives an empty
 * result when either fails, which DrawPicturePart accepts and ignores. Drawing places the whole
 * picture so that the wanted part covers the area, then clips or masks the rest; when that place
 * exceeds QuickDraw's 16-bit coordinates, the part is drawn small and enlarged as pixels. The
 * handles are borrowed, so nothing here disposes of them.
 */
#include "forms/look/named_picture.h"

#include <algorithm>
#include <optional>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "forms/look/look_drawing.h"
#include "lang/interp/process/resource_files.h"
#include "lang/interp/process/variable_table.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_shapes.h"
#include "platform/files/resources.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr Size kPictureHeadSize = 10;

// Data shorter than the head of a picture counts as none, since QDGetPictureBounds reads the frame
// from there.
PicHandle PictureOf(Handle data) {
  return data && GetHandleSize(data) >= kPictureHeadSize ? reinterpret_cast<PicHandle>(data)
                                                         : nullptr;
}

PicHandle StoredPicture(ResType type, int16_t id, bool isInFile) {
  if (isInFile) {
    const StStructureResFile classic;
    // The resource file comes first, and the pseudo resources serve only if it has no such number.
    // One that is found but too short gives null without trying them.
    if (const Handle inFile = GetResource(type, id)) return PictureOf(inFile);
  }
  const StPseudoResFile structure(StructurePseudoResFile());
  return PictureOf(GetPseudoResource(type, id));
}

PicHandle PictureOfVariable(PView name) {
  uint8_t scope = kProcessScope;
  const PView prefix = gSettings.interprocessPrefix;
  // The test for an empty prefix is needed: each name starts with an empty one and would count as
  // interprocess.
  if (!prefix.empty() && name.starts_with(prefix)) {
    scope = kInterprocessScope;
    name.remove_prefix(prefix.size());
  }
  // One that begins with a control character would stand for an address or a number.
  if (name.empty() || static_cast<uint8_t>(name[0]) < ' ') return nullptr;
  TypedValue value;
  const bool isPicture =
      GetVariableByName(scope, name.substr(0, 31), value) && value.type == kZvPicture;
  return isPicture ? PictureOf(value.bytes.data) : nullptr;
}

// Where the whole picture goes when the part fills the area. None: the plane is too small for it.
std::optional<Rect> WholePlace(const NamedPicture& picture, const Rect& part, const Rect& area) {
  // At least 1, because an empty part would otherwise divide by zero below. 64 bits keep the
  // products from overflowing.
  const int64_t partWidth = std::max(part.right - part.left, 1);
  const int64_t partHeight = std::max(part.bottom - part.top, 1);
  const int64_t width = area.right - area.left, height = area.bottom - area.top;
  // Each edge moves out by what the part leaves over, at the scale of the area. For a picture 100
  // wide, its part 0 to 50 and an area from 200 to 300, the scale is 2 and the whole goes from 200
  // to 400.
  const int64_t edges[] = {area.top - part.top * height / partHeight,
                           area.left - part.left * width / partWidth,
                           area.bottom + (picture.height - part.bottom) * height / partHeight,
                           area.right + (picture.width - part.right) * width / partWidth};
  if (std::ranges::any_of(edges, [](int64_t edge) { return edge < INT16_MIN || edge > INT16_MAX; }))
    return std::nullopt;
  return Rect{static_cast<int16_t>(edges[0]), static_cast<int16_t>(edges[1]),
              static_cast<int16_t>(edges[2]), static_cast<int16_t>(edges[3])};
}

// In its own size first, then enlarged.
void DrawEnlarged(const NamedPicture& picture, const Rect& part, const Rect& area) {
  constexpr int16_t kDepth = 32;
  // The world covers just the part, in the picture's own pixels, so the coordinates stay small.
  // Without memory for it nothing is drawn.
  const OwnedWorld world = MakeWorld(part, kDepth);
  if (!world) return;
  {
    // The block ends before GetPort below, which must answer the destination and not this world.
    const StPort inWorld(world.get());
    EraseRect(&part);
    DrawPictureWithBitsProc(
        picture.picture,
        {0, 0, static_cast<int16_t>(picture.height), static_cast<int16_t>(picture.width)}, false);
  }
  CGrafPtr port;
  GetPort(&port);
  // CopyBits would tint the picture with other port colours.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyBits(GetPortBitMapForCopyBits(world.get()), GetPortBitMapForCopyBits(port), &part, &area,
           kSrcCopy, nullptr);
}

void DrawMasked(const NamedPicture& picture, const Rect& place, const Rect& area) {
  constexpr int16_t kDepth = 32;
  const OwnedWorld image = MakeWorld(area, kDepth), mask = MakeWorld(area, kDepth);
  if (!image || !mask) return;
  for (const auto& [world, drawn] :
       {std::pair{image.get(), picture.picture}, {mask.get(), picture.mask}}) {
    const StPort port(world);
    // Pixels of a new world aren't defined, and what the mask picture doesn't cover has to count
    // as not shown.
    EraseRect(&area);
    DrawPictureWithBitsProc(drawn, place, false);
  }
  CGrafPtr port;
  GetPort(&port);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyDeepMask(GetPortBitMapForCopyBits(image.get()), GetPortBitMapForCopyBits(mask.get()),
               GetPortBitMapForCopyBits(port), &area, &area, &area, kSrcCopy, nullptr);
}

}  // namespace

NamedPicture FindNamedPicture(PView reference) {
  NamedPicture found;
  if (reference.empty()) return found;
  const bool isInFile = reference[0] == ':';
  if (isInFile || reference[0] == '?') {
    const auto id = static_cast<int16_t>(PStringToLong(reference.substr(1)));
    found.picture = StoredPicture("PICT"_4, id, isInFile);
    // Looked for only once there is a picture, and by the same route; a missing mask leaves the
    // picture whole.
    if (found.picture) found.mask = StoredPicture("MASK"_4, id, isInFile);
  } else {
    found.picture = PictureOfVariable(reference);
  }
  if (!found.picture) return {};
  Rect frame;
  QDGetPictureBounds(found.picture, &frame);
  found.width = frame.right - frame.left;
  found.height = frame.bottom - frame.top;
  return found.width > 0 && found.height > 0 ? found : NamedPicture();
}

void DrawPicturePart(const NamedPicture& picture, const Rect& part, const Rect& area,
                     bool isTransparent) {
  if (!picture || EmptyRect(&area)) return;
  const std::optional<Rect> whole = WholePlace(picture, part, area);
  // Tested first, so a picture enlarged this far is drawn without its mask and without regard to
  // isTransparent.
  if (!whole) return DrawEnlarged(picture, part, area);
  if (picture.mask && !IsDrawingOnPaper()) return DrawMasked(picture, *whole, area);
  ClipSaver clip;
  // `whole` may reach far beyond the area when only a part is wanted; the clip keeps the rest from
  // showing.
  clip.ClipTo(area);
  DrawPictureWithBitsProc(picture.picture, *whole, isTransparent);
}

}  // namespace zv
