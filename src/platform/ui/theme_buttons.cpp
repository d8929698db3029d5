/*
 * Draws theme buttons with cairo from a table that gives each kind its margins, a size and a paint
 * function. DrawThemeButton looks up the kind, lets the caller erase the background, paints the
 * face and lets the caller add the label. PaintFace copies faces from images kept by PaintedFaces,
 * except on pages and for large buttons, which are painted directly. A paint function may
 * therefore depend only on what is in the key of those images.
 */
#include <cairo.h>

#include <algorithm>
#include <map>
#include <memory>
#include <tuple>

#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr int kMixed = 2;
constexpr int kPopupArrowRoom = 20;

struct ButtonLook {
  uint16_t kind;
  int8_t left, top, right, bottom;  // from the button to its content
  // Its use is up to the paint function: disclosures and list headers pass it to FillArrow, and
  // round buttons ignore it.
  int8_t size;                      // radius of the corners, or width of the mark's box
  void (*paint)(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size);
};

bool CanAct(uint32_t state) { return state == kThemeStateActive || state == kThemeStatePressed; }

// Of buttons that stand out: the default one, and boxes with a mark.
FaceColors AccentFaceOf(uint32_t state) {
  if (state == kThemeStatePressed) return {0x2F62B8, 0x234C92};
  if (state == kThemeStateActive) return {kAccentColor, 0x2D60B5};
  return FaceOf(state);
}

// The body of a button, with what shows that keys go to it.
void PaintBody(cairo_t* cr, const Rect& box, double radius, const FaceColors& face,
               const ThemeButtonDrawInfo& info) {
  // The ring comes first, so that the body covers whatever of it reaches inside the box.
  if (info.adornment & kThemeAdornFocus && CanAct(info.state)) PaintFocusRing(cr, box, radius);
  PaintBox(cr, box, radius, face);
}

void PaintPushButton(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  FaceColors face = FaceOf(info.state);
  // Only the active and pressed states get the tint; in other states a default button looks like a
  // plain one.
  if (info.adornment & kThemeAdornDefault) {
    if (info.state == kThemeStateActive) face = {0xCFE1FB, 0x5C8CD6};
    if (info.state == kThemeStatePressed) face = {0x9DC1F3, 0x3A6DBE};
  }
  PaintBody(cr, bounds, size, face, info);
}

// All measures follow the box: at 14 the line is 2 wide and the dash runs from 3.5 to 10.5.
void PaintMark(cairo_t* cr, const Rect& box, const ThemeButtonDrawInfo& info) {
  const double size = WidthOf(box);
  SetCairoColor(cr, CanAct(info.state) ? kPixelMask : GlyphColorOf(info.state));
  cairo_set_line_width(cr, size / 7);
  if (info.value == kMixed) {
    cairo_move_to(cr, box.left + size * 0.25, box.top + size / 2);
    cairo_line_to(cr, box.left + size * 0.75, box.top + size / 2);
  } else {
    cairo_move_to(cr, box.left + size * 0.24, box.top + size * 0.52);
    cairo_line_to(cr, box.left + size * 0.43, box.top + size * 0.72);
    cairo_line_to(cr, box.left + size * 0.77, box.top + size * 0.28);
  }
  cairo_stroke(cr);
}

Rect MarkBoxOf(const Rect& bounds, int size) {
  // Centres the box in the height: 14 in a button 20 high starts 3 below its top.
  const int top = bounds.top + (HeightOf(bounds) - size) / 2;
  return RectOf(bounds.left + 1, top, bounds.left + 1 + size, top + size);
}

void PaintCheckBox(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  const Rect box = MarkBoxOf(bounds, size);
  PaintBody(cr, box, 2.5, info.value ? AccentFaceOf(info.state) : FaceOf(info.state), info);
  if (info.value) PaintMark(cr, box, info);
}

void PaintRadioButton(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  const Rect box = MarkBoxOf(bounds, size);
  PaintBody(cr, box, size, info.value ? AccentFaceOf(info.state) : FaceOf(info.state), info);
  // The mixed value gets the dash of a check box in place of the dot.
  if (info.value == kMixed) return PaintMark(cr, box, info);
  if (!info.value) return;
  SetCairoColor(cr, CanAct(info.state) ? kPixelMask : GlyphColorOf(info.state));
  cairo_arc(cr, box.left + size / 2.0, box.top + size / 2.0, size / 5.0, 0, 6.2832);
  cairo_fill(cr);
}

void PaintBevel(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  FaceColors face = FaceOf(info.state);
  // Takes 0x22 from each channel, so 0xF4F4F4 would become 0xD2D2D2. A channel below 0x22 would
  // borrow from the next one. A pressed button keeps the pressed face whatever its value.
  if (info.value && info.state != kThemeStatePressed) face.fill -= 0x222222;
  PaintBody(cr, bounds, size, face, info);
}

void PaintDoubleArrow(cairo_t* cr, const Rect& box, uint32_t color) {
  // Two boxes 4 high with a gap of 2: around a middle of 10 they cover 5 to 9 and 11 to 15.
  const int middle = (box.top + box.bottom) / 2;
  FillArrow(cr, RectOf(box.left, middle - 5, box.right, middle - 1), kArrowUp, 7, color);
  FillArrow(cr, RectOf(box.left, middle + 1, box.right, middle + 5), kArrowDown, 7, color);
}

void PaintArrowButton(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  PaintBevel(cr, bounds, info, size);
  if (info.adornment & kThemeAdornSortUp)
    FillArrow(cr, bounds, kArrowDown, 9, GlyphColorOf(info.state));
  else
    PaintDoubleArrow(cr, bounds, GlyphColorOf(info.state));
}

void PaintPopupButton(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  PaintBody(cr, bounds, size, FaceOf(info.state), info);
  const uint32_t color = GlyphColorOf(info.state);
  if (info.adornment & kThemeAdornArrowOnly)
    FillArrow(cr, bounds, kArrowDown, 9, color);
  else
    PaintDoubleArrow(
        cr, RectOf(bounds.right - kPopupArrowRoom, bounds.top, bounds.right, bounds.bottom), color);
}

// Paints no body, hence no focus ring either. Any value but 0 points the arrow down, whichever
// side it points to when closed.
void PaintDisclosure(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  const uint16_t closed = info.adornment & kThemeAdornDisclosureLeft ? kArrowLeft : kArrowRight;
  const uint32_t color = info.state == kThemeStateActive ? 0x6E6E6E : GlyphColorOf(info.state);
  FillArrow(cr, bounds, info.value ? uint16_t{kArrowDown} : closed, size, color);
}

void PaintListHeader(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int size) {
  constexpr int kSortArrowRoom = 15;
  constexpr FaceColors kPlain{0xF4F4F4, kLineColor}, kSorted{0xD6E5FC, 0x8FB1E3};
  // The sort-up adornment marks a header as sorted even when its value is 0.
  const bool sorted = info.value || info.adornment & kThemeAdornSortUp;
  FaceColors face = info.state == kThemeStatePressed ? FaceOf(info.state) : kPlain;
  // Not while pressed: the pressed face then wins over the sorted one.
  if (sorted && info.state == kThemeStateActive) face = kSorted;
  // For headers this adornment means no arrow; it gives the right edge the colour of a sorted
  // header, as the left neighbour's adornment does for the left edge.
  const uint32_t rightEdge = info.adornment & kThemeAdornArrowOnly ? kSorted.edge : face.edge;
  FillBox(cr, bounds, face.fill);
  FillBox(cr, RectOf(bounds.left, bounds.bottom - 1, bounds.right, bounds.bottom), face.edge);
  FillBox(cr, RectOf(bounds.right - 1, bounds.top, bounds.right, bounds.bottom), rightEdge);
  if (info.adornment & kThemeAdornHeaderLeftNeighbor)
    FillBox(cr, RectOf(bounds.left, bounds.top, bounds.left + 1, bounds.bottom), kSorted.edge);
  if (sorted)
    FillArrow(
        cr, RectOf(bounds.right - kSortArrowRoom, bounds.top, bounds.right - 2, bounds.bottom),
        info.adornment & kThemeAdornSortUp ? kArrowUp : kArrowDown, size, GlyphColorOf(info.state));
}

void PaintRoundButton(cairo_t* cr, const Rect& bounds, const ThemeButtonDrawInfo& info, int) {
  // The shorter side is both the side of the centred square and the radius: a button of 30 by 20
  // is painted as 20 by 20.
  const int size = std::min(WidthOf(bounds), HeightOf(bounds));
  PaintBevel(cr, CenteredSquare(bounds, size), info, size);
}

// Margins go left, top, right, bottom, unlike the fields of a Rect. A push button from 0, 0 to 80,
// 20 has its content from 10, 1 to 70, 18. The right margin of 24 for popups leaves 4 between the
// content and the kPopupArrowRoom of 20. A kind without a row here is refused with kUiParamErr.
constexpr ButtonLook kButtonLooks[] = {
    {kThemePushButton, 10, 1, 10, 2, 5, PaintPushButton},
    {kThemeSmallPushButton, 8, 1, 8, 1, 4, PaintPushButton},
    {kThemeMiniPushButton, 7, 0, 7, 1, 4, PaintPushButton},
    {kThemeCheckBox, 20, 0, 0, 0, 14, PaintCheckBox},
    {kThemeSmallCheckBox, 17, 0, 0, 0, 12, PaintCheckBox},
    {kThemeMiniCheckBox, 14, 0, 0, 0, 10, PaintCheckBox},
    {kThemeRadioButton, 20, 0, 0, 0, 14, PaintRadioButton},
    {kThemeSmallRadioButton, 17, 0, 0, 0, 12, PaintRadioButton},
    {kThemeMiniRadioButton, 14, 0, 0, 0, 10, PaintRadioButton},
    {kThemeBevelButton, 2, 2, 2, 2, 0, PaintBevel},
    {kThemeSmallBevelButton, 1, 1, 1, 1, 0, PaintBevel},
    {kThemeRoundedBevelButton, 3, 3, 3, 3, 5, PaintBevel},
    {kThemeArrowButton, 0, 0, 0, 0, 3, PaintArrowButton},
    {kThemePopupButton, 9, 2, 24, 2, 5, PaintPopupButton},
    {kThemeDisclosure, 0, 0, 0, 0, 9, PaintDisclosure},
    {kThemeListHeader, 4, 1, 4, 1, 7, PaintListHeader},
    {kThemeRoundButton, 0, 0, 0, 0, 0, PaintRoundButton},
    {kThemeLargeRoundButton, 0, 0, 0, 0, 0, PaintRoundButton},
};

const ButtonLook* LookOf(uint16_t kind) {
  for (const ButtonLook& look : kButtonLooks)
    if (look.kind == kind) return &look;
  return nullptr;
}

bool HasRing(const ThemeButtonDrawInfo& info) {
  return info.adornment & (kThemeAdornDefault | kThemeAdornFocus);
}

// Round corners take far longer to paint than to copy, and buttons are much alike.
class PaintedFaces {
 public:
  // With all that is painted around the bounds. Null: too large to be kept.
  cairo_surface_t* Get(const ButtonLook& look, const Rect& bounds, const Rect& background,
                       const ThemeButtonDrawInfo& info, int pixelsOfPoint) {
    const int width = WidthOf(background), height = HeightOf(background);
    // The product is taken in 64 bits, so large sides can't overflow it. The limit counts points,
    // not pixels: 200 by 80 is kept, 200 by 90 isn't.
    if (width <= 0 || height <= 0 || int64_t{width} * height > kMostPoints) return nullptr;
    // The position is left out, so equal buttons in different places share an image. Anything new
    // that changes how a button looks has to be added here, or old images would be shown for it.
    const Key key{look.kind, width, height, info.state, info.value, info.adornment, pixelsOfPoint};
    if (const auto known = fFaces.find(key); known != fFaces.end()) return known->second.get();

    // A full cache is emptied as a whole, and only when a face is missing. The surfaces belong to
    // the cache, so a returned pointer may be dead after the next call.
    if (fFaces.size() == kMostFaces) fFaces.clear();
    Face face(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width * pixelsOfPoint,
                                         height * pixelsOfPoint),
              cairo_surface_destroy);
    // Lets the paint functions go on working in points while the image has all the pixels of the
    // screen's scale.
    cairo_surface_set_device_scale(face.get(), pixelsOfPoint, pixelsOfPoint);
    cairo_t* cr = cairo_create(face.get());
    // Puts the corner of the background at the image's origin, so the painters can use the same
    // bounds as on the screen.
    cairo_translate(cr, -background.left, -background.top);
    look.paint(cr, bounds, info, look.size);
    cairo_destroy(cr);
    return fFaces.emplace(key, std::move(face)).first->second.get();
  }

 private:
  static constexpr int kMostPoints = 16384;
  static constexpr size_t kMostFaces = 128;
  using Key = std::tuple<uint16_t, int, int, uint32_t, uint16_t, uint16_t, int>;
  using Face = std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)>;

  std::map<Key, Face> fFaces;
};

// Pages get the shapes themselves, for they are finer than pixels.
void PaintFace(const ButtonLook& look, const Rect& bounds, const Rect& background,
               const ThemeButtonDrawInfo& info) {
  static PaintedFaces faces;
  PaintTheme(background, [&](cairo_t* cr) {
    const bool isPage = DrawCurrentPort()->kind == PortKind::page;
    cairo_surface_t* face =
        isPage ? nullptr : faces.Get(look, bounds, background, info, PixelsOfPoint(cr));
    // Null on pages and for faces too large to keep.
    if (!face) return look.paint(cr, bounds, info, look.size);
    cairo_set_source_surface(cr, face, background.left, background.top);
    cairo_paint(cr);
  });
}

}  // namespace

OSStatus DrawThemeButton(const Rect* bounds, uint16_t kind, const ThemeButtonDrawInfo* info,
                         const ThemeButtonDrawInfo*, ThemeEraseUPP erase, ThemeButtonDrawUPP label,
                         intptr_t userData) {
  const ButtonLook* look = LookOf(kind);
  if (!look) return kUiParamErr;
  Rect background, content;
  // These two fail only for an unknown kind, which was ruled out above, so their results need no
  // check. Unlike them, the painting below needs an `info` that isn't null.
  GetThemeButtonBackgroundBounds(bounds, kind, info, &background);
  GetThemeButtonContentBounds(bounds, kind, info, &content);

  const NormalDrawing normal;
  if (erase) erase(&background, userData, ThemeDepth(), true);
  PaintFace(*look, *bounds, background, *info);
  if (label) label(&content, kind, info, userData, ThemeDepth(), true);
  return 0;
}

OSStatus GetThemeButtonContentBounds(const Rect* bounds, uint16_t kind, const ThemeButtonDrawInfo*,
                                     Rect* content) {
  const ButtonLook* look = LookOf(kind);
  if (!look) return kUiParamErr;
  *content = RectOf(bounds->left + look->left, bounds->top + look->top, bounds->right - look->right,
                    bounds->bottom - look->bottom);
  return 0;
}

// Leaves 3 around a button with a focus or default adornment and 1 around others, also when `info`
// is null: 10 to 90 becomes 7 to 93 or 9 to 91. The kept image has exactly this size, so whatever
// is painted farther out is cut off.
OSStatus GetThemeButtonBackgroundBounds(const Rect* bounds, uint16_t kind,
                                        const ThemeButtonDrawInfo* info, Rect* background) {
  if (!LookOf(kind)) return kUiParamErr;
  *background = Outset(*bounds, info && HasRing(*info) ? 3 : 1);
  return 0;
}

}  // namespace zv
