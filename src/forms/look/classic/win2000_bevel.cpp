// Bevel buttons with grey faces.
#include <algorithm>

#include "forms/look/bevel_info.h"
#include "forms/look/classic/win2000_look.h"
#include "forms/look/look_manager.h"
#include "platform/draw/draw_shapes.h"

namespace zv {
namespace {

constexpr int kArrowPart = 11;
// Faces of headers, lists and folders.
enum FurtherKind : int16_t {
  kWhiteList = 2000,
  kGreyList = 2001,
  kWhiteHeader = 2002,
  kGreyFolder = 2010,
  kWhiteFolder = 2011,
};

// LayoutBevel splits these kinds into content and arrow part, and DrawBevelFace can then raise or
// sink the arrow part by itself.
bool HasArrowPart(const VI_BevelInfoBlock& info) {
  return info.kind == kFramelessBevel || info.kind == kMenuBevel;
}

// Takes the height of the content after its inset, not that of the button: 19 gives 3, 20 gives 5.
// The sizes are odd, so the arrow can end in a single pixel.
int ArrowSizeFor(int height) { return height >= 48 ? 9 : height >= 32 ? 7 : height >= 20 ? 5 : 3; }

// Asked only for bevels without a menu; with one, LayoutBevel does the insets itself.
Rect PlaceContent(const VI_BevelInfoBlock& info, const Rect& bounds) {
  Rect content = bounds;
  switch (info.kind) {
    case kFlatBevel:
    case kGroupBevel:
    case kWhiteList: return content;
    case kBackgroundBevel: InsetRect(&content, info.marginH, info.marginV); return content;
    case kGreyList:
    case kWhiteHeader:
    case kGreyFolder:
    case kWhiteFolder: InsetRect(&content, 3, 2); return content;
    default: return InsetBy(content, 2);
  }
}

}  // namespace

// Sets info.arrow only where an arrow part or a corner arrow is laid out; otherwise it keeps what
// it held before.
void VI_Handler_2000::LayoutBevel(VIObj& object, VI_BevelInfoBlock& info) {
  if (info.kind == kToolBevel) return VI_Handler::LayoutBevel(object, info);
  info.bounds = info.content = object.bounds;
  if (info.menu == kNoBevelMenu) {
    info.content = PlaceContent(info, object.bounds);
  } else if (HasArrowPart(info)) {
    info.arrow = info.content;
    // Both parts share this border. Bounds from 0 to 60 give an arrow part from 49 to 60 and a
    // content from 0 to 49, which the inset then makes 2 to 47.
    info.arrow.left = info.content.right = static_cast<int16_t>(info.content.right - kArrowPart);
    info.content = InsetBy(info.content, 2);
  } else if (info.kind == kFlatBevel || info.kind == kPushButtonBevel || info.kind == kThemeBevel ||
             info.kind == kRoundedBevel) {
    info.content = InsetBy(info.content, 2);
    const int size = ArrowSizeFor(info.content.bottom - info.content.top);
    // The arrow sits in the lower right corner, size wide and size / 2 + 1 high: at size 5 and a
    // content bottom of 28 it covers rows 23 to 25.
    SetRect(&info.arrow, info.content.right - 2 - size, info.content.bottom - size / 2 - 3,
            info.content.right - 2, info.content.bottom - 2);
  }
}

void VI_Handler_2000::DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info) {
  const Rect& bounds = object.bounds;
  const RGBColor face = InterfaceColour(kFaceEntry);
  // With forceActive the real state is ignored, so such an object never looks pressed here.
  const LookState state = object.forceActive ? kStateActive : object.state;
  const auto erase = [&](Role role) { EraseIn(role, bounds); };
  // Cases that return are finished; those that break go on to the raised or sunken edges below.
  switch (info.kind) {
    case kToolBevel: return VI_Handler::DrawBevelFace(object, info);
    case kPushButtonBevel:
    case kListHeaderBevel:
      RGBBackColor(&face);
      EraseRect(&bounds);
      return DrawFaceEdges(bounds, info.kind == kPushButtonBevel && state == kStatePressed);
    case kGroupBevel: {
      GroupTitle title(object);
      // The frame's top edge is put on the top of the bounds instead of the line that GroupTitle
      // found.
      title.line = bounds.top;
      return DrawGroupFrame(bounds, title);
    }
    case kWhiteList:
    case kWhiteHeader:
    case kWhiteFolder:
      erase(kFieldRole);
      SetForeColorFromLook(kFaceRole, this);
      return FrameRect(&bounds);
    case kGreyList:
    case kGreyFolder: return erase(kFaceRole);
    case kThemeBevel:
    case kRoundedBevel: {
      Pattern checkered;
      SetPortColors({object.value ? kLookHighlight : face, kLookFace});
      // A set value shows as a checkered ground, before any edges are added.
      if (object.value) FillRect(&bounds, GetQDGlobalsGray(&checkered));
      if (!object.value) EraseRect(&bounds);
      break;
    }
    case kFramelessBevel:
    case kMenuBevel: break;
    default: return;
  }

  const auto drawRaised = [](const Rect& part, bool isRaised) {
    DrawEdges(part, isRaised ? kLookHighlight : kLookDarkShadow,
              isRaised ? kLookDarkShadow : kLookHighlight);
  };
  // When only the arrow is pressed, the whole button stays raised and the arrow part alone sinks;
  // kStatePressed sinks both.
  const bool hasOwnArrow = HasArrowPart(info) && info.menu == kMenuOnArrow;
  if (hasOwnArrow && state != kStateNormal) {
    drawRaised(info.bounds, state != kStatePressed);
    drawRaised(info.arrow, state != kStatePressed && state != kStateArrowPressed);
  } else if (state != kStateNormal || object.value != 0) {
    // An active button is raised even when its value is set.
    drawRaised(bounds, state == kStatePressedOutside || state == kStateActive);
  }
}

void VI_Handler_2000::DrawBevelArrow(VIObj& object, const VI_BevelInfoBlock& info) {
  if (info.kind == kToolBevel) return;
  const bool isActive = object.enabled && (object.forceActive || object.Port().IsActive());
  DrawDownArrow(info.arrow, isActive ? kLookInk : kLookShadow);
}

}  // namespace zv
