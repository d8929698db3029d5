/*
 * Draws into worlds in memory. For a window, BeginFrame saves the clip, moves the origin and
 * switches to a world that covers the shown part of a view; the BeginDrawing calls share
 * FlushOffscreen, which copies that world to the window, and CloseFrame undoes what BeginFrame
 * did. If no world can be made, fFrame stays empty and drawing goes straight to the window. The
 * other two painters make their world on construction, one to turn it into a picture, the other
 * with a single pixel.
 */
#include "toolbox/graphics/painter/painter_kinds.h"

#include <algorithm>
#include <utility>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// What the window can show of the view, and a little around it, since some drawing moves the pixels
// that are there.
Rect ShownPart(CGrafPtr window, const FramePlace& view) {
  constexpr int16_t kAround = 4;
  const OwnedRegion shown = MakeRegion(), clip = MakeRegion();
  SectRgn(GetPortVisibleRegion(window, shown.get()), GetPortClipRegion(window, clip.get()),
          shown.get());
  if (EmptyRgn(shown.get())) return {};
  Rect part, all;
  GetRegionBounds(shown.get(), &part);
  // For a view 200 wide at 100 in a window showing 0 to 150, this gives -4 to 154, then -104 to
  // 54, and cut to the view 0 to 54.
  InsetRect(&part, -kAround, -kAround);
  OffsetRect(&part, -view.originH, -view.originV);
  VRect(0, 0, view.width, view.height).ToQDRect(all);
  SectRect(&part, &all, &part);
  return part;
}

}  // namespace

VScreenPainter::~VScreenPainter() { VScreenPainter::EndFrame(); }

void VScreenPainter::BeginFrame(const FrameGeometry& view) {
  if (!fPort || IsDrawingOffscreen()) return;
  const FramePlace place = view.GetPlace();
  const Rect bounds = ShownPart(fPort, place);
  OwnedWorld world = MakeWorld(bounds);
  if (!world) return;

  // Comes before SwitchPort, while fPort is still the window whose clip FlushOffscreen needs.
  SaveClip(true);
  PushOrigin(-place.originH, -place.originV);
  SwitchPort(world.get());
  zv::SetPort(fPort);
  fFrame = {std::move(world), place};
  ClipRect(&bounds);
}

void VScreenPainter::BeginDrawing(bool keep) { FlushOffscreen(nullptr, nullptr, keep); }

void VScreenPainter::BeginDrawingRect(const VRect& rect, bool keep) {
  FlushOffscreen(&rect, nullptr, keep);
}

void VScreenPainter::BeginDrawingRegion(const VRegion& region, bool keep) {
  FlushOffscreen(&region, &region, keep);
}

// The part is given in the painter's coordinates.
void VScreenPainter::FlushOffscreen(const VShape* part, const VRegion* mask, bool keep) {
  if (!fFrame) return;
  const FramePlace& place = fFrame->place;
  const int32_t h = fOriginH - place.scrollH, v = fOriginV - place.scrollV;
  Rect drawn, from;
  from = *GetPortBounds(fPort, &drawn);
  if (part) {
    VRect(h + part->GetX(), v + part->GetY(), part->GetWidth(), part->GetHeight()).ToQDRect(from);
    SectRect(&from, &drawn, &from);
  }
  Rect to = from;
  OffsetRect(&to, place.originH, place.originV);
  OwnedRegion shape;
  if (mask) {
    VRegion moved(*mask);
    moved.SetPosition(place.originH + h + mask->GetX(), place.originV + v + mask->GetY());
    shape = moved.Detach();
  }

  zv::SetPort(fOwnPort);
  // Takes the last saved clip as the window's, so clips saved during the frame must be restored by
  // now.
  SetClip(fClips.back().get());
  {
    // CopyBits tints pixels with the port's colours; black on white leaves them unchanged.
    const StPortColors plain(kBlackRGB, kWhiteRGB);
    CopyBits(GetPortBitMapForCopyBits(fPort), GetPortBitMapForCopyBits(fOwnPort), &from, &to,
             kSrcCopy, shape.get());
  }
  // Drawn in the window after the copy, which would otherwise cover it.
  if (fGrowIconPending) DrawPendingGrowIcon();
  if (keep) {
    zv::SetPort(fPort);
  } else {
    CloseFrame();
  }
}

void VScreenPainter::DrawPendingGrowIcon() {
  constexpr int16_t kIconSize = 15;
  fGrowIconPending = false;
  Rect corner;
  GetPortBounds(fOwnPort, &corner);
  corner.left = static_cast<int16_t>(corner.right - kIconSize);
  corner.top = static_cast<int16_t>(corner.bottom - kIconSize);
  ClipRect(&corner);
  if (const WindowRef window = GetWindowFromPort(fOwnPort)) DrawGrowIcon(window);
  SetClip(fClips.back().get());
}

void VScreenPainter::EndFrame() {
  if (fFrame) CloseFrame();
}

// The port is switched back before the world is freed, so fPort never points to a dead one, and
// before RestoreClip, since the clip belongs to the window.
void VScreenPainter::CloseFrame() {
  PopOrigin();
  SwitchPort(fOwnPort);
  RestoreClip();
  fFrame.reset();
}

void VScreenPainter::EndDrawing() {
  // CloseFrame needs the saved origin and clip, which the base empties.
  EndFrame();
  VPainter::EndDrawing();
}

VOffscreenPainter::VOffscreenPainter(int32_t width, int32_t height, int16_t depth)
    : fWidth(width), fHeight(height) {
  constexpr int32_t kLeastWidth = 8;
  Rect bounds;
  // A request for 3 by 5 gets a world of 8 by 5, while MakePicture still frames 3 by 5.
  VRect(0, 0, std::max(width, kLeastWidth), std::max(height, 1)).ToQDRect(bounds);
  fWorld = MakeWorld(bounds, depth);
  SetPort(fWorld.get());
}

std::unique_ptr<VPictData> VOffscreenPainter::MakePicture() {
  if (!fWorld) return nullptr;
  const StPort inWorld(fWorld.get());
  Rect frame;
  VRect(0, 0, fWidth, fHeight).ToQDRect(frame);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  const PicHandle picture = OpenPicture(&frame);
  if (!picture) return nullptr;
  ClipRect(&frame);
  const BitMap* pixels = GetPortBitMapForCopyBits(fWorld.get());
  // Copying the pixels onto themselves changes nothing in the world, but records them in the open
  // picture.
  CopyBits(pixels, pixels, &frame, &frame, kSrcCopy, nullptr);
  ClosePicture();
  return std::make_unique<VPictData>(OwnedHandle(reinterpret_cast<Handle>(picture)));
}

VComputingPainter::VComputingPainter() : fWorld(MakeWorld({0, 0, 1, 1})) { SetPort(fWorld.get()); }

}  // namespace zv
