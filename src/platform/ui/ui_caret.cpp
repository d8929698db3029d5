/*
 * Remembers the caret's global rectangle and shows up to two banners by it, one for composed text
 * and one for a remark. The show functions replace their banner with what ShowNear returns, which
 * is null for empty text and so removes the old one. A moving caret leaves banners where they are.
 */
#include "platform/ui/ui_caret.h"

#include <algorithm>
#include <memory>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_banner.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr int kMostWidth = 320, kDistance = 4;
const BannerLook kCompositionLook{.style = {.size = 13, .face = kFaceUnderline},
                                  .padding = 2,
                                  .fill = 0xFFFFFF,
                                  .edge = 0xB0B0B0};
const BannerLook kRemarkLook{
    .style = {.size = 11}, .padding = 5, .fill = 0xFFFFCC, .edge = 0xB0B08C};

struct {
  Rect place{};  // global
  std::unique_ptr<Banner> composition, remark;
} gCaret;

std::unique_ptr<Banner> ShowNear(std::u16string_view text, const BannerLook& look, int top) {
  if (text.empty()) return nullptr;
  const Rect screen = HostScreenBounds();
  // A text 50 wide with padding 5 makes 50 + 1 + 10 = 61. Longer texts stop at 320 plus padding
  // and wrap.
  const int width = std::min(LabelWidth(text, look.style) + 1, kMostWidth) + 2 * look.padding;
  auto banner = std::make_unique<Banner>(text, look, width);
  // std::clamp needs an upper limit not below the lower, hence the inner max for banners larger
  // than the screen.
  banner->ShowAt(
      std::clamp<int>(gCaret.place.left - look.padding, 0, std::max(0, screen.right - width)),
      std::clamp<int>(top, 0, std::max(0, screen.bottom - banner->Height())));
  return banner;
}

}  // namespace

void UiNoteCaret(const Rect& caret) {
  Point corner{caret.top, caret.left};
  LocalToGlobal(&corner);
  Rect place = caret;
  // Only the corner was converted; shifting by its movement keeps the caret's size.
  OffsetRect(&place, corner.h - caret.left, corner.v - caret.top);
  if (EqualRect(&place, &gCaret.place)) return;
  gCaret.place = place;
  HostPlaceInput(place);
}

void UiShowComposition(std::u16string_view text) {
  gCaret.composition =
      ShowNear(text, kCompositionLook, gCaret.place.top - kCompositionLook.padding);
}

void UiShowRemark(std::u16string_view text) {
  gCaret.remark = ShowNear(text, kRemarkLook, gCaret.place.bottom + kDistance);
}

void UiHideRemark() { gCaret.remark.reset(); }

}  // namespace zv
