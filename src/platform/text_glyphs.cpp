/*
 * Turns text into placed glyphs and draws them into a port, with Pango choosing and shaping fonts
 * and cairo rendering them. Byte text becomes UTF-16 in CharactersOfText, GlyphFont::Of hands out
 * a cached font for a family, size and face, Shape measures the text and can list its glyphs, and
 * Draw puts that list on a pixel map or a page. Plain characters take a quick path through cached
 * glyphs, while text with other characters goes to Pango as a whole. Placed glyphs borrow their
 * cairo fonts from the GlyphFont that shaped them, so it must outlive them.
 */
#include "platform/text_glyphs.h"

#include <hb.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <unordered_map>
#include <utility>

#include "platform/draw_core.h"
#include "platform/font_families.h"
#include "platform/text_encodings.h"

namespace zv {
namespace {

struct Unref {
  void operator()(gpointer object) const { g_object_unref(object); }
};
// Takes over a reference that the caller already holds and adds none, so a borrowed pointer needs
// g_object_ref first, as in ShapeWithMarks.
template <class T>
using Owned = std::unique_ptr<T, Unref>;

// Scaled fonts are cairo objects and not GObjects, so Unref can't release them.
struct DestroyScaledFont {
  void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
};
using ScaledFont = std::unique_ptr<cairo_scaled_font_t, DestroyScaledFont>;

// Sizes are pixels, and all widths whole ones.
PangoContext* HostContext() {
  // Made on the first call and kept until the process ends. The context holds its own reference to
  // the font map, which is why the local one can go at once.
  static PangoContext* context = [] {
    PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
    PangoContext* made = pango_font_map_create_context(map);
    g_object_unref(map);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
    // Rounds font metrics to whole pixels, which the integer widths and pen positions elsewhere
    // rely on.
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

// One character that fails this test sends the whole text through ShapeWithMarks. Surrogates and
// the combining marks from 0x0300 to 0x036F lie in none of the ranges, so they do. The first range
// is tested ahead of the search because it holds the Latin letters.
bool IsPlain(char16_t c) {
  if (c <= kPlainCharacters[0].last || c == kInvisibleCharacter) return true;
  return std::any_of(std::begin(kPlainCharacters), std::end(kPlainCharacters),
                     [c](CharacterRange range) { return c >= range.first && c <= range.last; });
}

bool IsBlank(char16_t c) { return c == ' ' || c == '\t' || c == 0xA0 || c == 0x3000; }

// What a menu's symbol font shows for its codes.
char16_t MenuSymbol(char16_t code) {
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
  // Code 127 falls through to the switch and gives 0 like the unlisted control codes. Callers take
  // 0 to mean that nothing is shown.
  if (c >= 32 && c != 127) return c;
  switch (c) {
    case '\t': return ' ';
    case 17: return 0x2318;
    case 18: return 0x2713;
    default: return 0;
  }
}

// Adds to unitOfByte, for each UTF-8 byte written, the index of the UTF-16 unit where its
// character starts. ShapeWithMarks needs this to bring Pango's byte offsets back to places in the
// text. A surrogate pair yields four bytes that all name its first unit.
std::string ToUTF8(std::u16string_view text, std::vector<int>& unitOfByte) {
  std::string utf8;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t first = i;
    gunichar c = text[i];
    // Joins a surrogate pair and steps over its second half: D83D DE00 gives 0x10000 + 0xF400 +
    // 0x200 = 0x1F600. A half without its partner stays as it is and becomes the invisible
    // character below, since it has no valid UTF-8 form.
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
      c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FF);
    if (c < 32) c = VisibleCharacter(static_cast<char16_t>(c));
    if (c == 0 || (c >= 0xD800 && c < 0xE000)) c = kInvisibleCharacter;
    char bytes[6];
    const int count = g_unichar_to_utf8(c, bytes);
    utf8.append(bytes, static_cast<size_t>(count));
    unitOfByte.insert(unitOfByte.end(), static_cast<size_t>(count), static_cast<int>(first));
  }
  return utf8;
}

}  // namespace

// Writes exactly one unit for each byte, so out needs room for length units and positions in the
// bytes stay valid in the result.
void CharactersOfText(const uint8_t* text, int32_t length, FMFontFamily font, char16_t* out) {
  const TextEncoding encoding =
      font == kSymbolFont ? TextEncoding{kTextEncodingMacSymbol} : CFStringGetSystemEncoding();
  if (const UniChar* characters = CharactersOfBytes(encoding)) {
    for (int32_t i = 0; i < length; ++i) out[i] = characters[text[i]];
    return;
  }
  // Without a table each byte is tried alone first and then together with the next one. For a
  // two-byte character the first place keeps the invisible character and the second gets the real
  // one, so the pair has the width of one character. A byte that can't be converted either way
  // also stays invisible.
  std::u16string character;
  for (int32_t i = 0; i < length; ++i) {
    const auto* bytes = reinterpret_cast<const char*>(text + i);
    out[i] = kInvisibleCharacter;
    if (TextToUnicode({bytes, 1}, encoding, character) && character.size() == 1) {
      out[i] = character[0];
    } else if (i + 1 < length && TextToUnicode({bytes, 2}, encoding, character) &&
               character.size() == 1) {
      out[++i] = character[0];
    }
  }
}

// Holds what the glyphs of one GlyphFont point to. Glyph and PlacedGlyph store bare cairo font
// pointers, which belong to the Pango fonts in used, so nothing may leave that list while the
// GlyphFont lives.
struct GlyphFont::Host {
  PangoFontDescription* description = nullptr;
  Owned<PangoFontset> fonts;
  std::vector<Owned<PangoFont>> used;  // keep the scaled fonts of our glyphs alive
  std::unordered_map<cairo_scaled_font_t*, ScaledFont> bilevel;  // the same without smoothing
  std::array<Glyph, 256> frequent;
  std::unordered_map<char16_t, Glyph> others;

  // Makes the unsmoothed twin at first use, with the same face, size and transform. The bare
  // pointer can serve as a key because used keeps the smooth font alive, so its address isn't
  // given to another font.
  cairo_scaled_font_t* BilevelOf(cairo_scaled_font_t* smooth) {
    ScaledFont& font = bilevel[smooth];
    if (!font) {
      cairo_matrix_t size, transform;
      cairo_scaled_font_get_font_matrix(smooth, &size);
      cairo_scaled_font_get_ctm(smooth, &transform);
      cairo_font_options_t* options = cairo_font_options_create();
      cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_NONE);
      cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
      font.reset(cairo_scaled_font_create(cairo_scaled_font_get_font_face(smooth), &size,
                                          &transform, options));
      cairo_font_options_destroy(options);
    }
    return font.get();
  }

  ~Host() { pango_font_description_free(description); }

  // The fontset returns a new reference. It moves into used if the font is new there, and
  // otherwise is dropped on return while the stored one keeps the result valid.
  PangoFont* FontFor(gunichar c) {
    Owned<PangoFont> font(pango_fontset_get_font(fonts.get(), c));
    PangoFont* plain = font.get();
    if (std::none_of(used.begin(), used.end(), [&](auto& known) { return known.get() == plain; }))
      used.push_back(std::move(font));
    return plain;
  }
};

// The reference it returns lasts until a later call finds a new generation of font families, which
// destroys all cached fonts. Fetch the font again for each use and don't store it. Other
// insertions don't move it, as the map holds pointers.
GlyphFont& GlyphFont::Of(FMFontFamily family, int16_t size, uint8_t face) {
  static std::unordered_map<uint64_t, std::unique_ptr<GlyphFont>> fonts;
  static uint32_t generation = 0;
  static uint64_t lastKey = 0;
  static GlyphFont* last = nullptr;

  if (size <= 0) size = 12;
  // Bit 40 is set in every key, so no key equals the 0 that lastKey uses for none. Family 3, size
  // 12 and face 1 give 0x10003000C01. The casts to 16 bits keep a negative family number from
  // spilling into the other fields.
  const uint64_t key = uint64_t{1} << 40 | uint64_t{static_cast<uint16_t>(family)} << 24 |
                       uint64_t{static_cast<uint16_t>(size)} << 8 | face;
  if (generation != FontFamiliesGeneration()) {
    fonts.clear();
    generation = FontFamiliesGeneration();
    // Makes Pango drop what it cached about the installed fonts, so the fonts made below see the
    // new ones.
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(pango_context_get_font_map(HostContext())));
    // Without this the shortcut below could return the pointer to a font that was just destroyed.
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
  // An absolute size is in pixels times PANGO_SCALE, so 12 becomes 12288 and the screen resolution
  // plays no part.
  pango_font_description_set_absolute_size(description, size * double{PANGO_SCALE});
  // Only bold and italic go to Pango. Condense and extend change widths in Shape, and the
  // remaining styles are applied in drawing.
  if (face & kFaceBold) pango_font_description_set_weight(description, PANGO_WEIGHT_BOLD);
  if (face & kFaceItalic) pango_font_description_set_style(description, PANGO_STYLE_ITALIC);
  fHost->fonts.reset(
      pango_context_load_fontset(HostContext(), description, pango_language_get_default()));

  auto pixels = [](double length) { return static_cast<int16_t>(std::lround(length)); };
  // A family can bring its own ascent and descent as fractions of the size: 0.75 at size 12 gives
  // 9 pixels. Such a family gets no extra line spacing.
  if (family.ascent > 0) {
    fMetrics = {pixels(family.ascent * size), pixels(family.descent * size), 0};
    return;
  }
  cairo_font_extents_t extents;
  // Otherwise the font that shows an x supplies the metrics for the whole fontset, and what its
  // line height has beyond ascent and descent becomes the third value, at least 0.
  auto* font = PANGO_CAIRO_FONT(fHost->FontFor('x'));
  cairo_scaled_font_extents(pango_cairo_font_get_scaled_font(font), &extents);
  fMetrics = {pixels(extents.ascent), pixels(extents.descent),
              pixels(std::max(0.0, extents.height - extents.ascent - extents.descent))};
}

GlyphFont::~GlyphFont() = default;

GlyphFont::Glyph GlyphFont::Find(char16_t character) {
  // The menu codes must be replaced first, because VisibleCharacter would turn codes such as 1 and
  // 2 into nothing.
  const char16_t c = VisibleCharacter(fMenuSymbols ? MenuSymbol(character) : character);
  if (c == 0 || c == kInvisibleCharacter || c == 0x2028 || c == 0x2029) return {nullptr, 0, 0};

  PangoFont* font = fHost->FontFor(c);
  Glyph glyph;
  glyph.font = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
  hb_font_get_nominal_glyph(pango_font_get_hb_font(font), c, &glyph.index);
  PangoRectangle logical;
  pango_font_get_glyph_extents(font, glyph.index, nullptr, &logical);
  // Rounds to the nearest pixel: 7000 Pango units are about 6.8 pixels and give 7.
  glyph.width = PANGO_PIXELS(logical.width);
  if (IsBlank(c)) glyph.font = nullptr;
  return glyph;
}

// A negative width marks an entry that hasn't been looked up yet; characters without a glyph are
// stored with width 0 and so aren't searched again. The reference stays valid while other glyphs
// are added.
const GlyphFont::Glyph& GlyphFont::GlyphOf(char16_t character) {
  Glyph& glyph =
      character < fHost->frequent.size() ? fHost->frequent[character] : fHost->others[character];
  if (glyph.width < 0) glyph = Find(character);
  return glyph;
}

// The widest of the 256 byte codes, worked out once, with 0 meaning not yet known. Changes that
// Shape makes for condense and extend aren't included.
int16_t GlyphFont::WidestCharacter() {
  if (fWidest == 0) {
    uint8_t codes[256];
    std::iota(std::begin(codes), std::end(codes), uint8_t{0});
    char16_t characters[256];
    CharactersOfText(codes, 256, kSystemFont, characters);
    for (char16_t c : characters) fWidest = std::max(fWidest, ClampToShort(GlyphOf(c).width));
  }
  return fWidest;
}

// Returns the total width and fills widths, which needs room for one value per unit of text. Pass
// null for glyphs to measure only; otherwise glyphs are appended, placed from 0 at the start of
// the text.
int32_t GlyphFont::Shape(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                         std::vector<PlacedGlyph>* glyphs) {
  // Adjusts the local copy before the paths split, so ShapeWithMarks gets the change already made
  // and must not repeat it.
  if (fFace & kFaceCondense) --extra.character;
  if (fFace & kFaceExtend) ++extra.character;
  if (!std::all_of(text.begin(), text.end(), IsPlain))
    return ShapeWithMarks(text, extra, widths, glyphs);
  int32_t pen = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const Glyph& glyph = GlyphOf(text[i]);
    if (glyphs && glyph.font) glyphs->push_back({glyph.font, glyph.index, pen, 0});
    widths[i] = glyph.width;
    // Characters of no width get no extra, so the invisible half of a two-byte character adds
    // nothing. A blank of width 3 with extra.blank 2 in an extended face becomes 3 + 1 + 2 = 6.
    if (glyph.width > 0) widths[i] += extra.character + (IsBlank(text[i]) ? extra.blank : 0);
    pen += widths[i];
  }
  return pen;
}

int32_t GlyphFont::ShapeWithMarks(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                                  std::vector<PlacedGlyph>* glyphs) {
  std::vector<int> unitOfByte;
  const std::string utf8 = ToUTF8(text, unitOfByte);
  // Only the first unit of a cluster gets a width below; the others keep this 0. An e followed by
  // a combining accent gives the full width and then 0.
  std::fill_n(widths, text.size(), 0);

  PangoAttrList* attributes = pango_attr_list_new();
  pango_attr_list_insert(attributes, pango_attr_font_desc_new(fHost->description));
  // With kerning and these ligatures off, letters keep separate widths, as on the plain path.
  pango_attr_list_insert(attributes, pango_attr_font_features_new("kern=0, liga=0, clig=0"));
  GList* items = pango_itemize(HostContext(), utf8.data(), 0, static_cast<int>(utf8.size()),
                               attributes, nullptr);
  PangoGlyphString* shaped = pango_glyph_string_new();
  int32_t pen = 0;
  for (GList* node = items; node; node = node->next) {
    auto* item = static_cast<PangoItem*>(node->data);
    pango_shape_full(utf8.data() + item->offset, item->length, utf8.data(),
                     static_cast<int>(utf8.size()), &item->analysis, shaped);
    cairo_scaled_font_t* font =
        pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(item->analysis.font));
    // Freeing the item below releases its font, yet the placed glyphs still point to the scaled
    // font inside it, so used takes a reference of its own.
    if (std::none_of(fHost->used.begin(), fHost->used.end(),
                     [&](auto& known) { return known.get() == item->analysis.font; }))
      fHost->used.emplace_back(PANGO_FONT(g_object_ref(item->analysis.font)));

    // Each round handles one cluster, the run of glyphs that share a log_clusters value. Inside it
    // width adds up in Pango units and is rounded only where a glyph is placed, so marks sit close
    // to their letter; the pen then moves on by whole pixels.
    for (int first = 0, next; first < shaped->num_glyphs; first = next) {
      int width = 0;
      for (next = first;
           next < shaped->num_glyphs && shaped->log_clusters[next] == shaped->log_clusters[first];
           ++next) {
        const PangoGlyphInfo& info = shaped->glyphs[next];
        // The first glyph of every font stands for characters that it lacks.
        const uint32_t index = info.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : info.glyph;
        if (glyphs && info.glyph != PANGO_GLYPH_EMPTY)
          glyphs->push_back({font, index, pen + PANGO_PIXELS(width + info.geometry.x_offset),
                             PANGO_PIXELS(info.geometry.y_offset)});
        width += info.geometry.width;
      }
      // log_clusters counts bytes from the start of the item, so the item's own offset must be
      // added before the lookup.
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

// Grows the ink by a pixel to all sides and takes out what was there; a shadow hangs right and
// down.
void DrawHollow(std::vector<uint8_t>& bits, int rowBytes, int height, bool shadow) {
  // Neighbours must be read from this copy, as the loop overwrites bits while it goes.
  const std::vector<uint8_t> ink = bits;
  auto at = [&](int h, int v) -> int {
    return h < 0 || v < 0 || h >= rowBytes || v >= height
               ? 0
               : ink[static_cast<size_t>(v * rowBytes + h)];
  };
  for (int v = 0; v < height; ++v)
    for (int h = 0; h < rowBytes; ++h) {
      int around = 0;
      // Looking back two pixels and ahead one makes ink spread two pixels right and down but one
      // left and up. A single dot in column 5 covers columns 4 to 7 with a shadow and 4 to 6
      // without.
      for (int dv = shadow ? -2 : -1; dv <= 1; ++dv)
        for (int dh = shadow ? -2 : -1; dh <= 1; ++dh)
          around = std::max(around, at(h + dh, v + dv));
      // Subtracting the old ink empties solid parts and keeps soft edges in proportion: 100 beside
      // 255 leaves 155.
      bits[static_cast<size_t>(v * rowBytes + h)] =
          static_cast<uint8_t>(std::max(0, around - at(h, v)));
    }
}

// Room around the ink for the two pixels that a shadow adds, and one more.
constexpr int kEffectMargin = 3;

bool gSmoothText = true;

}  // namespace

// Returns the former setting, so that a caller can put it back. It affects pixel maps; pages don't
// consult it.
bool SetTextSmoothing(bool smooth) { return std::exchange(gSmoothText, smooth); }

// The box starts at the pen point, so an empty list still gives a small valid one. Bearings count
// from the first glyph of a run, hence placed[0]. Edges round outwards before the margin: a left
// of 10.4 gives 7 and a right of 20.2 gives 24.
Rect GlyphFont::InkBox(const std::vector<PlacedGlyph>& glyphs, Point pen, int32_t width) const {
  double left = pen.h, top = pen.v, right = pen.h, bottom = pen.v;
  ForEachFont(glyphs, pen.h, pen.v,
              [&](cairo_scaled_font_t* font, cairo_glyph_t* placed, int count) {
                cairo_text_extents_t ink;
                cairo_scaled_font_glyph_extents(font, placed, count, &ink);
                left = std::min(left, placed[0].x + ink.x_bearing);
                top = std::min(top, placed[0].y + ink.y_bearing);
                right = std::max(right, placed[0].x + ink.x_bearing + ink.width);
                bottom = std::max(bottom, placed[0].y + ink.y_bearing + ink.height);
              });
  if (fFace & kFaceUnderline) {
    right = std::max<double>(right, pen.h + width);
    bottom = std::max<double>(bottom, pen.v + 1 + UnderlineHeight());
  }
  return {ClampToShort(std::llround(std::floor(top)) - kEffectMargin),
          ClampToShort(std::llround(std::floor(left)) - kEffectMargin),
          ClampToShort(std::llround(std::ceil(bottom)) + kEffectMargin),
          ClampToShort(std::llround(std::ceil(right)) + kEffectMargin)};
}

void GlyphFont::Draw(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen,
                     int32_t width, int mode) {
  const Rect cell{ClampToShort(pen.v - fMetrics.ascent), pen.h,
                  ClampToShort(pen.v + fMetrics.descent), ClampToShort(pen.h + width)};
  Rect ink = InkBox(glyphs, pen, width);
  if (port->kind == PortKind::page) return DrawOnPage(port, glyphs, pen, width, mode, cell, ink);

  const Rect& pixels = (*port->map)->bounds;
  // Copy mode first draws the whole cell with an empty mask and then adds the text with kSrcOr. A
  // row step of 0 makes every row read the same bytes, and the width test keeps that reading
  // inside the array.
  if (mode == kSrcCopy) {
    static const uint8_t kNothing[4096] = {};
    Rect behind;
    // One empty row serves all of them.
    if (SectRect(&cell, &pixels, &behind) && behind.right - behind.left <= int{sizeof kNothing})
      DrawMask(port, {kNothing, 0, behind.right - behind.left, behind.bottom - behind.top, 8},
               {behind.top, behind.left}, kSrcCopy);
    mode = kSrcOr;
  }
  if (!SectRect(&ink, &pixels, &ink)) return;

  // Grey edges are kept for kSrcOr on 32-bit pixels, which includes copy mode after the change
  // above. Other modes and depths get glyphs without partial coverage.
  const bool smooth = gSmoothText && mode == kSrcOr && (*port->map)->pixelSize == 32;
  const int height = ink.bottom - ink.top;
  // Cairo wants rows of this format in multiples of four bytes, so 13 pixels take 16. The vector
  // starts zeroed, which makes the surface empty, and must outlive it.
  const int rowBytes = (ink.right - ink.left + 3) & ~3;
  std::vector<uint8_t> bits(static_cast<size_t>(rowBytes) * static_cast<size_t>(height));
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      bits.data(), CAIRO_FORMAT_A8, ink.right - ink.left, height, rowBytes);
  cairo_t* cairo = cairo_create(surface);
  // The surface begins at the corner of the clipped ink box, so the pen is moved by it and may be
  // negative; cairo cuts off what falls outside.
  ShowOn(cairo, glyphs, pen.h - ink.left, pen.v - ink.top, width, smooth);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
  if (fFace & (kFaceOutline | kFaceShadow)) DrawHollow(bits, rowBytes, height, fFace & kFaceShadow);
  DrawMask(port, {bits.data(), rowBytes, ink.right - ink.left, height, 8}, {ink.top, ink.left},
           mode);
}

// Draws with the source and operator already set on cairo: the default black fills the mask in
// Draw, and the chosen colour serves a page.
void GlyphFont::ShowOn(cairo_t* cairo, const std::vector<PlacedGlyph>& glyphs, double h, double v,
                       int32_t width, bool smooth) {
  ForEachFont(glyphs, h, v, [&](cairo_scaled_font_t* font, cairo_glyph_t* placed, int count) {
    cairo_set_scaled_font(cairo, smooth ? font : fHost->BilevelOf(font));
    cairo_show_glyphs(cairo, placed, count);
  });
  if (fFace & kFaceUnderline) {
    cairo_rectangle(cairo, h, v + 1, width, UnderlineHeight());
    cairo_fill(cairo);
  }
}

void GlyphFont::DrawOnPage(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen,
                           int32_t width, int mode, const Rect& cell, const Rect& ink) {
  Rect box;
  // Italic or overhanging ink can leave the cell, and the background fills all of it, so the
  // drawing area must hold both.
  UnionRect(&cell, &ink, &box);
  auto setColor = [](cairo_t* cairo, const RGBColor& color) {
    cairo_set_source_rgb(cairo, color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0);
  };
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    if (mode == kSrcCopy) {
      setColor(cairo, port->back);
      cairo_rectangle(cairo, cell.left, cell.top, cell.right - cell.left, cell.bottom - cell.top);
      cairo_fill(cairo);
    }
    // Exclusive or has no bits to work on here, so cairo's difference of colours takes its place.
    // It is set after the background step, which draws normally.
    if (mode == kSrcXor) cairo_set_operator(cairo, CAIRO_OPERATOR_DIFFERENCE);
    setColor(cairo, mode == kSrcBic ? port->back : port->fore);
    if (fFace & (kFaceOutline | kFaceShadow)) {
      // The outlines of all runs collect in one path and are stroked once with a thin line,
      // leaving the inside of the letters unfilled. The pixel effect of DrawHollow isn't used on a
      // page.
      ForEachFont(glyphs, pen.h, pen.v,
                  [&](cairo_scaled_font_t* font, cairo_glyph_t* placed, int count) {
                    cairo_set_scaled_font(cairo, font);
                    cairo_glyph_path(cairo, placed, count);
                  });
      cairo_set_line_width(cairo, 0.5);
      cairo_stroke(cairo);
    } else {
      ShowOn(cairo, glyphs, pen.h, pen.v, width, true);
    }
  });
}

}  // namespace zv
