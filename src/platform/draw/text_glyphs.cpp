/*
 * Turns characters into glyphs of the host's fonts, measures them in whole pixels and draws them,
 * as coverage masks on pixels or through cairo on pages. A GlyphFont comes from a cache by family,
 * size and face; its Shape fills in widths and placed glyphs, which Draw then takes together with
 * a pen position. Placed glyphs only borrow their scaled fonts, which the GlyphFont's host data
 * keeps alive. A change of the font families drops all cached fonts, so neither a font nor its
 * placed glyphs may be kept across one.
 */
#include "platform/draw/text_glyphs.h"

#include <hb.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/font_families.h"

namespace zv {
namespace {

struct Unref {
  void operator()(gpointer object) const { g_object_unref(object); }
};
// Takes over a reference that is already owned and drops it at the end. A borrowed object needs
// g_object_ref first, as in ShapeWithMarks.
template <class T>
using Owned = std::unique_ptr<T, Unref>;

struct DestroyScaledFont {
  void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
};
using ScaledFont = std::unique_ptr<cairo_scaled_font_t, DestroyScaledFont>;

// Sizes are pixels, and all widths whole ones.
PangoContext* HostContext() {
  // Made once and kept until the program ends. The context holds its own reference to the font
  // map, so ours can go at once.
  static PangoContext* context = [] {
    PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
    PangoContext* made = pango_font_map_create_context(map);
    g_object_unref(map);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
    pango_cairo_context_set_font_options(made, options);
    cairo_font_options_destroy(options);
    return made;
  }();
  return context;
}

struct CharacterRange {
  char16_t first, last;
};

// Characters that never join or combine with their neighbours.
constexpr CharacterRange kPlainCharacters[] = {
    {0x0000, 0x02FF}, {0x0370, 0x0482}, {0x048A, 0x052F}, {0x1E00, 0x1FFF}, {0x2010, 0x2027},
    {0x202F, 0x205F}, {0x2070, 0x20CF}, {0x2100, 0x2DFF}, {0x2E80, 0x3029}, {0x3030, 0x3098},
    {0x309B, 0xA48F}, {0xAC00, 0xD7A3}, {0xE000, 0xFB06}, {0xFF00, 0xFFEF},
};

// Surrogates lie in none of the ranges, so a text with a character beyond 0xFFFF goes to
// ShapeWithMarks as a whole. The first range is tried alone because it settles Latin text without
// a search.
bool IsPlain(char16_t c) {
  if (c <= kPlainCharacters[0].last || c == kInvisibleCharacter) return true;
  return std::any_of(std::begin(kPlainCharacters), std::end(kPlainCharacters),
                     [c](CharacterRange range) { return c >= range.first && c <= range.last; });
}

bool IsBlank(char16_t c) { return c == ' ' || c == '\t' || c == 0xA0 || c == 0x3000; }

// What a menu's symbol font shows for its codes.
char16_t MenuSymbol(char16_t code) {
  // The cases '0' and '2' are the digits' codes, not the numbers. What has no case here still
  // passes through VisibleCharacter in Find.
  switch (code) {
    case 1: return 0x25B8;    // submenu
    case 2: return 0x2318;    // command key
    case 3: return 0x21E7;    // shift key
    case 4: return 0x2325;    // option key
    case '0': return 0x2713;  // check mark
    case '2': return 0x2013;  // mixed mark
    case '@': return 0x25B2;
    case 'A': return 0x25BC;
    default: return code;
  }
}

// Old fonts had two symbols below 32; every other code there shows nothing.
char16_t VisibleCharacter(char16_t c) {
  // The result 0 means that nothing is shown and no width is taken; 127 counts among the control
  // codes.
  if (c >= 32 && c != 127) return c;
  switch (c) {
    case '\t': return ' ';
    case 17: return 0x2318;
    case 18: return 0x2713;
    default: return 0;
  }
}

// Fills unitOfByte with one entry per byte, the index of the UTF-16 unit where its character
// starts. The units 05D0 D83D DE00 become 2 and 4 bytes, and the entries are 0 0 1 1 1 1.
// ShapeWithMarks needs this to get from Pango's byte offsets back to the caller's units.
std::string ToUTF8(std::u16string_view text, std::vector<int>& unitOfByte) {
  std::string utf8;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t first = i;
    gunichar c = text[i];
    // Joins a surrogate pair: D83D DE00 gives 10000 + F400 + 200 = 1F600, all in hex. The index
    // moves past the second unit, which therefore gets no entry of its own.
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
      c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FF);
    if (c < 32) c = VisibleCharacter(static_cast<char16_t>(c));
    // A lone surrogate has no valid UTF-8 form and a zero would look like the end of the text, so
    // both turn into a character that shows nothing.
    if (c == 0 || (c >= 0xD800 && c < 0xE000)) c = kInvisibleCharacter;
    char bytes[6];
    const int count = g_unichar_to_utf8(c, bytes);
    utf8.append(bytes, static_cast<size_t>(count));
    unitOfByte.insert(unitOfByte.end(), static_cast<size_t>(count), static_cast<int>(first));
  }
  return utf8;
}

}  // namespace

// Writes exactly one unit for each byte, so offsets into the bytes serve for the characters too;
// `out` needs room for `length` units.
void CharactersOfText(const uint8_t* text, int32_t length, FMFontFamily font, char16_t* out) {
  const TextEncoding encoding =
      font == kSymbolFont ? TextEncoding{kTextEncodingMacSymbol} : CFStringGetSystemEncoding();
  if (const UniChar* characters = CharactersOfBytes(encoding)) {
    for (int32_t i = 0; i < length; ++i) out[i] = characters[text[i]];
    return;
  }
  std::u16string character;
  for (int32_t i = 0; i < length; ++i) {
    const auto* bytes = reinterpret_cast<const char*>(text + i);
    // Stays in place for the first byte of a two-byte character, whose second byte gets the
    // character itself. A byte that can't be converted, alone or with the next, remains invisible
    // as well.
    out[i] = kInvisibleCharacter;
    if (TextToUnicode({bytes, 1}, encoding, character) && character.size() == 1) {
      out[i] = character[0];
    } else if (i + 1 < length && TextToUnicode({bytes, 2}, encoding, character) &&
               character.size() == 1) {
      out[++i] = character[0];
    }
  }
}

// The ink of a glyph as coverage of pixels. The pen stands at whole ones, so it never changes.
struct GlyphImage {
  Rect box{};  // from the pen
  // Rows from top to bottom, each Width() bytes long without padding; 255 is full coverage.
  std::vector<uint8_t> bits;

  int Width() const { return box.right - box.left; }
  int Height() const { return box.bottom - box.top; }
};

// What a GlyphFont holds of Pango and cairo. The maps use addresses of scaled fonts as keys, so
// `used` and `variants` must not lose a font while an image of it is kept: a new font at the same
// address would get the old images.
struct GlyphFont::Host {
  PangoFontDescription* description = nullptr;
  Owned<PangoFontset> fonts;
  std::vector<Owned<PangoFont>> used;  // keep the scaled fonts of our glyphs alive
  // The same without smoothing, and those for the finer pixels of a screen.
  std::map<std::tuple<cairo_scaled_font_t*, bool, int>, ScaledFont> variants;
  // Characters below 256 are found by index, the others by hash. A negative width marks an entry
  // that hasn't been looked up yet.
  std::array<Glyph, 256> frequent;
  std::unordered_map<char16_t, Glyph> others;

  // A map keeps its entries in place when others are added. MaskOf relies on this, as it collects
  // pointers to images while making more.
  std::map<std::pair<cairo_scaled_font_t*, uint32_t>, GlyphImage> images;
  size_t sizeOfImages = 0;

  const GlyphImage& ImageOf(cairo_scaled_font_t* font, uint32_t index) {
    // A glyph without ink keeps an empty image, so it isn't rendered again the next time.
    const auto [entry, isNew] = images.try_emplace({font, index});
    if (isNew) {
      entry->second = MakeImage(font, index);
      sizeOfImages += entry->second.bits.size();
    }
    return entry->second;
  }

  // Must not run while a mask is being made, since that holds pointers into the images. The limit
  // of 4 MiB is checked between drawings, so one drawing can go beyond it.
  void ForgetImagesWhenMany() {
    constexpr size_t kMost = 4 << 20;
    if (sizeOfImages < kMost) return;
    images.clear();
    sizeOfImages = 0;
  }

  cairo_scaled_font_t* VariantOf(cairo_scaled_font_t* usual, bool smooth, int scale) {
    // The host context already smooths at single size, so its own font serves here.
    if (smooth && scale == 1) return usual;
    ScaledFont& font = variants[{usual, smooth, scale}];
    if (!font) {
      cairo_matrix_t size, transform;
      cairo_scaled_font_get_font_matrix(usual, &size);
      cairo_scaled_font_get_ctm(usual, &transform);
      // The font itself grows instead of a finished image: at scale 2 a font of 12 pixels is
      // rendered and hinted as one of 24.
      cairo_matrix_scale(&size, scale, scale);
      cairo_font_options_t* options = cairo_font_options_create();
      if (smooth)
        cairo_scaled_font_get_font_options(usual, options);
      else
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_NONE);
      cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
      font.reset(cairo_scaled_font_create(cairo_scaled_font_get_font_face(usual), &size, &transform,
                                          options));
      cairo_font_options_destroy(options);
    }
    return font.get();
  }

  ~Host() { pango_font_description_free(description); }

  static GlyphImage MakeImage(cairo_scaled_font_t* font, uint32_t index);

  // Pango hands out a new reference each time. The first for a font goes into `used`, later ones
  // are dropped on return, and the plain pointer stays valid through the stored one.
  PangoFont* FontFor(gunichar c) {
    Owned<PangoFont> font(pango_fontset_get_font(fonts.get(), c));
    PangoFont* plain = font.get();
    if (std::none_of(used.begin(), used.end(), [&](auto& known) { return known.get() == plain; }))
      used.push_back(std::move(font));
    return plain;
  }
};

// The reference holds until the font families change, as the next call then destroys every font.
// Sizes of 0 or less become 12, larger ones than the limit become the limit.
GlyphFont& GlyphFont::Of(FMFontFamily family, int16_t size, uint8_t face) {
  static std::unordered_map<uint64_t, std::unique_ptr<GlyphFont>> fonts;
  static uint32_t generation = 0;
  static uint64_t lastKey = 0;
  static GlyphFont* last = nullptr;

  constexpr int16_t kLargestSize = 1000;  // more never shows on a screen or a sheet
  size = size <= 0 ? int16_t{12} : std::min(size, kLargestSize);
  // The face takes the lowest 8 bits, the size the next 16 and the family the 16 above. The bit on
  // top keeps a key from being 0, the value of lastKey that stands for none.
  const uint64_t key = uint64_t{1} << 40 | uint64_t{static_cast<uint16_t>(family)} << 24 |
                       uint64_t{static_cast<uint16_t>(size)} << 8 | face;
  if (generation != FontFamiliesGeneration()) {
    fonts.clear();
    generation = FontFamiliesGeneration();
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(pango_context_get_font_map(HostContext())));
    // Without this an unchanged key would return `last`, which was destroyed just now.
    lastKey = 0;
  }
  if (key == lastKey) return *last;
  std::unique_ptr<GlyphFont>& font = fonts[key];
  if (!font) font.reset(new GlyphFont(family, size, face));
  lastKey = key;
  return *(last = font.get());
}

GlyphFont::GlyphFont(FMFontFamily number, int16_t size, uint8_t face)
    : fSize(size), fFace(face), fMenuSymbols(number == kMenuSymbolFont), fHost(new Host) {
  const FontFamily& family = FontFamilyToDraw(number);
  PangoFontDescription* description = fHost->description = pango_font_description_new();
  pango_font_description_set_family(description, family.hostName.c_str());
  // An absolute size is in device units, not points, so no screen resolution enters: 12 becomes
  // 12288 Pango units, that is 12 pixels.
  pango_font_description_set_absolute_size(description, size * double{PANGO_SCALE});
  if (face & kFaceBold) pango_font_description_set_weight(description, PANGO_WEIGHT_BOLD);
  if (face & kFaceItalic) pango_font_description_set_style(description, PANGO_STYLE_ITALIC);
  fHost->fonts.reset(
      pango_context_load_fontset(HostContext(), description, pango_language_get_default()));

  auto pixels = [](double length) { return static_cast<int16_t>(std::lround(length)); };
  // Families with an ascent of their own give it as a share of the size: 0.75 at size 12 makes 9
  // pixels. Line heights then don't depend on the host's font, and there is no leading.
  if (family.ascent > 0) {
    fMetrics = {pixels(family.ascent * size), pixels(family.descent * size), 0};
    return;
  }
  cairo_font_extents_t extents;
  auto* font = PANGO_CAIRO_FONT(fHost->FontFor('x'));
  cairo_scaled_font_extents(pango_cairo_font_get_scaled_font(font), &extents);
  // The leading is what the font's line height has beyond ascent and descent, and at least 0.
  fMetrics = {pixels(extents.ascent), pixels(extents.descent),
              pixels(std::max(0.0, extents.height - extents.ascent - extents.descent))};
}

GlyphFont::~GlyphFont() = default;

GlyphFont::Glyph GlyphFont::Find(char16_t character) {
  const char16_t c = VisibleCharacter(fMenuSymbols ? MenuSymbol(character) : character);
  // No font means nothing to draw, and the width 0 keeps Shape from adding extra width.
  if (c == 0 || c == kInvisibleCharacter || c == 0x2028 || c == 0x2029) return {nullptr, 0, 0};

  PangoFont* font = fHost->FontFor(c);
  Glyph glyph;
  glyph.font = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
  hb_font_get_nominal_glyph(pango_font_get_hb_font(font), c, &glyph.index);
  PangoRectangle logical;
  pango_font_get_glyph_extents(font, glyph.index, nullptr, &logical);
  glyph.width = PANGO_PIXELS(logical.width);
  // A blank keeps its width but loses its font, so Shape moves the pen without placing a glyph.
  if (IsBlank(c)) glyph.font = nullptr;
  return glyph;
}

const GlyphFont::Glyph& GlyphFont::GlyphOf(char16_t character) {
  Glyph& glyph =
      character < fHost->frequent.size() ? fHost->frequent[character] : fHost->others[character];
  // Looks a character up at its first use only. The reference stays good when more are added,
  // since neither the array nor the hash map moves its elements.
  if (glyph.width < 0) glyph = Find(character);
  return glyph;
}

int16_t GlyphFont::WidestCharacter() {
  // Measured on first demand, over all 256 codes in the system font's encoding but with the widths
  // of this font; 0 stands for not measured.
  if (fWidest == 0) {
    uint8_t codes[256];
    std::iota(std::begin(codes), std::end(codes), uint8_t{0});
    char16_t characters[256];
    CharactersOfText(codes, 256, kSystemFont, characters);
    for (char16_t c : characters) fWidest = std::max(fWidest, ClampToShort(GlyphOf(c).width));
  }
  return fWidest;
}

// Returns the sum of all widths. `widths` needs one entry per unit of the text; without `glyphs`
// it only measures. Positions count from a pen at 0, so Draw can put the same glyphs anywhere.
int32_t GlyphFont::Shape(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                         std::vector<PlacedGlyph>* glyphs) {
  if (fFace & kFaceCondense) --extra.character;
  if (fFace & kFaceExtend) ++extra.character;
  if (!std::all_of(text.begin(), text.end(), IsPlain))
    return ShapeWithMarks(text, extra, widths, glyphs);
  int32_t pen = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const Glyph& glyph = GlyphOf(text[i]);
    if (glyphs && glyph.font) glyphs->push_back({glyph.font, glyph.index, pen, 0});
    widths[i] = glyph.width;
    // Extra width goes only to what has a width: a space of 4 pixels with 1 more per character and
    // 2 per blank gets 7, an invisible character stays at 0.
    if (glyph.width > 0) widths[i] += extra.character + (IsBlank(text[i]) ? extra.blank : 0);
    pen += widths[i];
  }
  return pen;
}

// For text that needs real shaping. The width of a cluster, such as a letter with its marks, goes
// to the unit where it starts; its other units keep the 0 set here.
int32_t GlyphFont::ShapeWithMarks(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                                  std::vector<PlacedGlyph>* glyphs) {
  std::vector<int> unitOfByte;
  const std::string utf8 = ToUTF8(text, unitOfByte);
  std::fill_n(widths, text.size(), 0);

  PangoAttrList* attributes = pango_attr_list_new();
  pango_attr_list_insert(attributes, pango_attr_font_desc_new(fHost->description));
  // Shape neither kerns nor joins letters, so the same is turned off here.
  pango_attr_list_insert(attributes, pango_attr_font_features_new("kern=0, liga=0, clig=0"));
  GList* items = pango_itemize(HostContext(), utf8.data(), 0, static_cast<int>(utf8.size()),
                               attributes, nullptr);
  PangoGlyphString* shaped = pango_glyph_string_new();
  int32_t pen = 0;
  for (GList* node = items; node; node = node->next) {
    auto* item = static_cast<PangoItem*>(node->data);
    // The whole text goes along as context, so letters at the border of two items can still take
    // their joined forms.
    pango_shape_full(utf8.data() + item->offset, item->length, utf8.data(),
                     static_cast<int>(utf8.size()), &item->analysis, shaped);
    cairo_scaled_font_t* font =
        pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(item->analysis.font));
    // The item's reference ends with the item, while the placed glyphs still need the scaled font,
    // so another reference is kept.
    if (std::none_of(fHost->used.begin(), fHost->used.end(),
                     [&](auto& known) { return known.get() == item->analysis.font; }))
      fHost->used.emplace_back(PANGO_FONT(g_object_ref(item->analysis.font)));

    // Each round takes one cluster, the neighbouring glyphs with the same byte offset in
    // log_clusters.
    for (int first = 0, next; first < shaped->num_glyphs; first = next) {
      int width = 0;
      for (next = first;
           next < shaped->num_glyphs && shaped->log_clusters[next] == shaped->log_clusters[first];
           ++next) {
        const PangoGlyphInfo& info = shaped->glyphs[next];
        // The first glyph of every font stands for characters that it lacks.
        const uint32_t index = info.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : info.glyph;
        // An empty glyph takes up width without being drawn. Offsets are added to the unrounded
        // width so far, so rounding errors don't pile up within a cluster.
        if (glyphs && info.glyph != PANGO_GLYPH_EMPTY)
          glyphs->push_back({font, index, pen + PANGO_PIXELS(width + info.geometry.x_offset),
                             PANGO_PIXELS(info.geometry.y_offset)});
        width += info.geometry.width;
      }
      // Glyphs come in visual order, so in text from right to left the units fall while the pen
      // moves right. The offset in log_clusters counts from the start of the item, hence the sum.
      const auto unit = static_cast<size_t>(
          unitOfByte[static_cast<size_t>(item->offset + shaped->log_clusters[first])]);
      widths[unit] = PANGO_PIXELS(width);
      if (width > 0) widths[unit] += extra.character + (IsBlank(text[unit]) ? extra.blank : 0);
      pen += widths[unit];
    }
    pango_item_free(item);
  }
  g_list_free(items);
  pango_glyph_string_free(shaped);
  pango_attr_list_unref(attributes);
  return pen;
}

namespace {

// Calls `show` once for each run of neighbouring glyphs with one font: fonts A A B A make three
// calls. The array is reused, so it holds for the call only.
template <class Show>
void ForEachFont(const std::vector<PlacedGlyph>& glyphs, double h, double v, Show show) {
  std::vector<cairo_glyph_t> placed;
  for (size_t first = 0; first < glyphs.size();) {
    size_t next = first;
    placed.clear();
    for (; next < glyphs.size() && glyphs[next].font == glyphs[first].font; ++next)
      placed.push_back({glyphs[next].index, h + glyphs[next].h, v + glyphs[next].v});
    show(glyphs[first].font, placed.data(), static_cast<int>(placed.size()));
    first = next;
  }
}

// Grows the ink by some pixels to all sides and takes out what was there; a shadow hangs right and
// down.
void DrawHollow(std::vector<uint8_t>& bits, int rowBytes, int height, int by, bool shadow) {
  // The result replaces the input, so the search around each pixel needs an untouched copy.
  const std::vector<uint8_t> ink = bits;
  auto at = [&](int h, int v) -> int {
    return h < 0 || v < 0 || h >= rowBytes || v >= height
               ? 0
               : ink[static_cast<size_t>(v * rowBytes + h)];
  };
  for (int v = 0; v < height; ++v)
    for (int h = 0; h < rowBytes; ++h) {
      int around = 0;
      // A pixel takes the strongest ink in its reach. With a shadow it looks twice as far up and
      // left, so for `by` 1 ink at 5 spreads from 4 to 7.
      for (int dv = shadow ? -2 * by : -by; dv <= by; ++dv)
        for (int dh = shadow ? -2 * by : -by; dh <= by; ++dh)
          around = std::max(around, at(h + dh, v + dv));
      // Full ink cancels itself and leaves a hole; a pixel with coverage 100 next to 255 keeps
      // 155.
      bits[static_cast<size_t>(v * rowBytes + h)] =
          static_cast<uint8_t>(std::max(0, around - at(h, v)));
    }
}

// DrawHollow spreads ink by 2 at most, so this leaves room for it at every side.
constexpr int kEffectMargin = 3;

bool gSmoothText = true;

}  // namespace

// Returns the former setting, so that a caller can put it back.
bool SetTextSmoothing(bool smooth) { return std::exchange(gSmoothText, smooth); }

GlyphImage GlyphFont::Host::MakeImage(cairo_scaled_font_t* font, uint32_t index) {
  cairo_glyph_t glyph{index, 0, 0};
  cairo_text_extents_t ink;
  cairo_scaled_font_glyph_extents(font, &glyph, 1, &ink);
  GlyphImage image;
  if (ink.width <= 0 || ink.height <= 0) return image;
  // Rounds the ink outwards to whole pixels: a bearing of -0.5 and a width of 3 reach from -0.5 to
  // 2.5 and take the columns from -1 up to 3.
  const double left = std::floor(ink.x_bearing), top = std::floor(ink.y_bearing);
  image.box = {ClampToShort(std::llround(top)), ClampToShort(std::llround(left)),
               ClampToShort(std::llround(std::ceil(ink.y_bearing + ink.height))),
               ClampToShort(std::llround(std::ceil(ink.x_bearing + ink.width)))};

  // Cairo wants rows of this format in multiples of 4 bytes: 5 pixels take 8. The padding is left
  // out again when the rows are copied.
  const int width = image.Width(), rowBytes = (width + 3) & ~3;
  std::vector<uint8_t> rows(static_cast<size_t>(rowBytes) * static_cast<size_t>(image.Height()));
  cairo_surface_t* surface = cairo_image_surface_create_for_data(rows.data(), CAIRO_FORMAT_A8,
                                                                 width, image.Height(), rowBytes);
  cairo_t* cairo = cairo_create(surface);
  cairo_set_scaled_font(cairo, font);
  // Moves the pen so that the corner of the ink falls on the first pixel of the surface.
  glyph = {index, -left, -top};
  cairo_show_glyphs(cairo, &glyph, 1);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  for (int v = 0; v < image.Height(); ++v)
    image.bits.insert(image.bits.end(), rows.begin() + v * rowBytes,
                      rows.begin() + v * rowBytes + width);
  return image;
}

namespace {

// Only the part inside the mask is copied; without the clipping, glyphs that hang over its edge
// would write outside of it.
void AddImage(PlacedMask& mask, const GlyphImage& image, int64_t h, int64_t v) {
  const Rect& box = mask.box;
  const int64_t left = std::max<int64_t>(h + image.box.left, box.left);
  const int64_t right = std::min<int64_t>(h + image.box.right, box.right);
  const int64_t top = std::max<int64_t>(v + image.box.top, box.top);
  const int64_t bottom = std::min<int64_t>(v + image.box.bottom, box.bottom);
  for (int64_t row = top; row < bottom && left < right; ++row) {
    const uint8_t* from =
        image.bits.data() + (row - v - image.box.top) * image.Width() + (left - h - image.box.left);
    uint8_t* to = mask.At(static_cast<int>(left), static_cast<int>(row));
    // Takes the stronger coverage instead of the sum, so glyphs that overlap can't exceed 255.
    for (int64_t i = 0; i < right - left; ++i) to[i] = std::max(to[i], from[i]);
  }
}

void FillMask(PlacedMask& mask, const Rect& area) {
  Rect inside;
  if (!SectRect(&area, &mask.box, &inside)) return;
  for (int v = inside.top; v < inside.bottom; ++v)
    std::fill_n(mask.At(inside.left, v), inside.right - inside.left, uint8_t{255});
}

}  // namespace

// The line leaves one pixel free below the baseline and grows with the size: 1 pixel thick at 12,
// 3 at 32.
Rect GlyphFont::UnderlineAt(Point pen, int32_t width) const {
  return {ClampToShort(pen.v + 1), pen.h, ClampToShort(pen.v + 2 + fSize / 16),
          ClampToShort(int64_t{pen.h} + width)};
}

void GlyphFont::Draw(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen,
                     int32_t width, int mode) {
  const Rect cell{ClampToShort(pen.v - fMetrics.ascent), pen.h,
                  ClampToShort(pen.v + fMetrics.descent), ClampToShort(int64_t{pen.h} + width)};
  if (port->kind == PortKind::page) return DrawOnPage(port, glyphs, pen, width, mode, cell);

  const Rect& pixels = (*port->map)->bounds;
  if (mode == kSrcCopy) {
    // With 0 bytes from row to row, each row reads these same zeros, one byte per pixel; the width
    // check keeps it from reading past them.
    static const uint8_t kNothing[4096] = {};
    Rect behind;
    // One empty row serves all of them.
    if (SectRect(&cell, &pixels, &behind) && behind.right - behind.left <= int{sizeof kNothing})
      DrawMask(port, {kNothing, 0, behind.right - behind.left, behind.bottom - behind.top, 8},
               {behind.top, behind.left}, kSrcCopy);
    // The cell's background is done, so the glyphs go on top like any others and may reach beyond
    // the cell.
    mode = kSrcOr;
  }

  // Reads the mode after kSrcCopy became kSrcOr, so copied text is smoothed too. Other modes and
  // depths get glyphs without grey edges.
  const bool smooth = gSmoothText && mode == kSrcOr && (*port->map)->pixelSize == 32;
  fHost->ForgetImagesWhenMany();
  const PlacedMask mask = MaskOf(glyphs, pen, width, smooth, {}, pixels);
  if (mask.bits.empty()) return;
  // For a finer grid the mask is made again from glyphs of that scale, not enlarged from this one.
  DrawMask(port, mask.Glyphs(), {mask.box.top, mask.box.left}, mode, [&](const PointGrid& grid) {
    return MaskOf(glyphs, pen, width, smooth, grid, grid.At(pixels));
  });
}

// Goes over the glyphs twice: first to get the images and the box around them, then, once the mask
// has its size, to put them in. An empty `bits` means that nothing falls inside `within`.
PlacedMask GlyphFont::MaskOf(const std::vector<PlacedGlyph>& glyphs, Point pen, int32_t width,
                             bool smooth, const PointGrid& grid, const Rect& within) {
  const auto placeOf = [&](const PlacedGlyph& glyph) {
    // In 64 bits, so far-off pens can't overflow. With origin 0 and scale 2, a pen at 10 and a
    // glyph at 5 give 30.
    return std::pair((int64_t{pen.h} + glyph.h - grid.origin.h) * grid.scale,
                     (int64_t{pen.v} + glyph.v - grid.origin.v) * grid.scale);
  };
  const Rect underline = grid.At(UnderlineAt(pen, width));
  const Point start = grid.At(pen);
  std::vector<const GlyphImage*> images;
  images.reserve(glyphs.size());
  PlacedMask mask;
  mask.box = fFace & kFaceUnderline ? underline : Rect{start.v, start.h, start.v, start.h};
  for (const PlacedGlyph& glyph : glyphs) {
    const GlyphImage& image =
        fHost->ImageOf(fHost->VariantOf(glyph.font, smooth, grid.scale), glyph.index);
    images.push_back(&image);
    const auto [h, v] = placeOf(glyph);
    const Rect box{ClampToShort(v + image.box.top), ClampToShort(h + image.box.left),
                   ClampToShort(v + image.box.bottom), ClampToShort(h + image.box.right)};
    UnionRect(&mask.box, &box, &mask.box);
  }
  const bool hollow = fFace & (kFaceOutline | kFaceShadow);
  const int margin = kEffectMargin * grid.scale;
  // Makes room before the clipping, as the outline lies outside the ink.
  if (hollow) InsetRect(&mask.box, -margin, -margin);
  if (!SectRect(&mask.box, &within, &mask.box)) return mask;

  mask.bits.resize(static_cast<size_t>(mask.Width()) * static_cast<size_t>(mask.Height()));
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const auto [h, v] = placeOf(glyphs[i]);
    AddImage(mask, *images[i], h, v);
  }
  // Comes before DrawHollow, so the underline becomes an outline or casts a shadow along with the
  // glyphs.
  if (fFace & kFaceUnderline) FillMask(mask, underline);
  if (hollow) DrawHollow(mask.bits, mask.Width(), mask.Height(), grid.scale, fFace & kFaceShadow);
  return mask;
}

void GlyphFont::DrawOnPage(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen,
                           int32_t width, int mode, const Rect& cell) {
  auto setColor = [](cairo_t* cairo, const RGBColor& color) {
    cairo_set_source_rgb(cairo, color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0);
  };
  auto fill = [](cairo_t* cairo, const Rect& area) {
    cairo_rectangle(cairo, area.left, area.top, area.right - area.left, area.bottom - area.top);
    cairo_fill(cairo);
  };
  auto forGlyphs = [&](cairo_t* cairo, double shift, auto draw) {
    ForEachFont(glyphs, pen.h + shift, pen.v + shift,
                [&](cairo_scaled_font_t* font, cairo_glyph_t* placed, int count) {
                  cairo_set_scaled_font(cairo, font);
                  draw(cairo, placed, count);
                });
  };
  RGBColor ink = mode == kSrcBic ? port->back : port->fore;
  // The difference with white inverts and the one with black changes nothing. Black text therefore
  // needs white ink here: on white paper that gives black.
  if (mode == kSrcXor)
    for (uint16_t* part : {&ink.red, &ink.green, &ink.blue}) *part = static_cast<uint16_t>(~*part);

  // Slanted or tall glyphs and the shadow can leave the cell, so the box grows by the font size to
  // all sides.
  Rect box = cell;
  InsetRect(&box, -fSize, -fSize);
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    setColor(cairo, port->back);
    if (mode == kSrcCopy) fill(cairo, cell);
    if (mode == kSrcXor) cairo_set_operator(cairo, CAIRO_OPERATOR_DIFFERENCE);
    setColor(cairo, ink);
    // The shadow lies 1 unit right and down and comes first, so the hollow letters cover part of
    // it.
    if (fFace & kFaceShadow) forGlyphs(cairo, 1, cairo_show_glyphs);
    if (fFace & (kFaceOutline | kFaceShadow)) {
      // The paths of all fonts add up to one. Its inside gets the background colour, and
      // cairo_fill_preserve keeps it for the stroke that follows.
      forGlyphs(cairo, 0, cairo_glyph_path);
      setColor(cairo, port->back);
      cairo_fill_preserve(cairo);
      setColor(cairo, ink);
      cairo_set_line_width(cairo, 0.5);
      cairo_stroke(cairo);
    } else {
      forGlyphs(cairo, 0, cairo_show_glyphs);
    }
    if (fFace & kFaceUnderline) fill(cairo, UnderlineAt(pen, width));
  });
}

}  // namespace zv
