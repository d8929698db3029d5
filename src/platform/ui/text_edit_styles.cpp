// The styles of TextEdit records, and how texts with them go to the clipboard and back.
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "platform/base/memory.h"
#include "platform/ui/text_edit_state.h"
#include "platform/ui/ui_scrap.h"

namespace zv {
namespace {

using Styles = TextEditStyles;

// Made on first use and shared by the plain records; its size is the length of the text in it.
Handle& OwnScrap() {
  static Handle scrap = NewHandle(0);
  return scrap;
}

// Copies nothing unless the handle really got the wanted size. A length of 0 empties the scrap.
void SetScrapText(const void* text, int32_t length) {
  SetHandleSize(OwnScrap(), length);
  if (GetHandleSize(OwnScrap()) == length)
    std::memcpy(*OwnScrap(), text, static_cast<size_t>(length));
}

// A missing flavor, an empty one and a failed read all give an empty string, so callers need just
// one test.
std::string ClipboardData(uint32_t type) {
  ScrapRef scrap;
  int32_t size = 0;
  if (GetCurrentScrap(&scrap) != 0 || GetScrapFlavorSize(scrap, type, &size) != 0 || size <= 0)
    return {};
  std::string data(static_cast<size_t>(size), 0);
  if (GetScrapFlavorData(scrap, type, &size, data.data()) != 0) return {};
  // The second call writes `size` again; it is held within the buffer, so the string can shrink
  // but not grow.
  data.resize(static_cast<size_t>(std::clamp(size, 0, static_cast<int32_t>(data.size()))));
  return data;
}

TextStyle StyleOf(const StyleScrapElement& element) {
  return {element.font, element.size, element.face, {element.red, element.green, element.blue}};
}

// The count stored in the data is held to the elements that fit after its two bytes. With 45
// bytes, 43 / 20 leaves room for 2, so a count of 5 becomes 2; a negative one becomes 0.
int32_t ElementCount(const void* scrap, size_t size) {
  if (size < sizeof(be16)) return 0;
  const auto room = static_cast<int32_t>((size - sizeof(be16)) / sizeof(StyleScrapElement));
  return std::clamp<int32_t>(static_cast<const StyleScrap*>(scrap)->count, 0, room);
}

// The styles that a scrap gives to so many characters; those before its first start keep `before`.
Styles StylesFromScrap(const void* scrap, size_t size, int32_t length, const TextStyle& before) {
  Styles styles(before, length);
  const auto* elements = static_cast<const StyleScrap*>(scrap)->elements;
  for (int32_t i = 0, count = ElementCount(scrap, size); i < count; ++i) {
    const int32_t start = std::clamp<int32_t>(elements[i].start, 0, length);
    const TextStyle style = StyleOf(elements[i]);
    // Each element is laid from its start to the end of the text, and the next one covers the rest
    // again. With 10 characters and starts 0 and 4, the first style ends up on 0 to 4 and the
    // second on 4 to 10. This relies on ascending starts.
    styles.Change(start, length, [&](TextStyle& changed) { changed = style; });
  }
  return styles;
}

// The starts are those of `styles`, so callers pass a copy of the selected part to have them count
// from the selection. Height and ascent are measured from the font here; StyleOf does not read
// them back.
std::string ScrapOfStyles(const Styles& styles) {
  // StyleScrap declares one element, so the room for all of them is reckoned here: 2 bytes plus 20
  // for each run. The zeros also fill `filler`.
  std::string scrap(sizeof(be16) + styles.All().size() * sizeof(StyleScrapElement), 0);
  auto* out = reinterpret_cast<StyleScrap*>(scrap.data());
  out->count = static_cast<int16_t>(styles.All().size());
  for (size_t i = 0; i < styles.All().size(); ++i) {
    const auto& [start, style] = styles.All()[i];
    const FontMetrics& metrics = GlyphFont::Of(style.font, style.size, style.face).Metrics();
    StyleScrapElement& element = out->elements[i];
    element.start = start;
    element.height = static_cast<int16_t>(metrics.LineHeight());
    element.ascent = metrics.ascent;
    element.font = style.font;
    element.face = style.face;
    element.size = style.size;
    element.red = style.color.red;
    element.green = style.color.green;
    element.blue = style.color.blue;
  }
  return scrap;
}

}  // namespace

void TECut(TEHandle te) {
  TECopy(te);
  TEDelete(te);
}

void TECopy(TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start(), length = state.core.End() - start;
  // An empty selection in a plain record empties the shared scrap, whereas a styled record then
  // leaves the clipboard alone.
  if (!state.styles) return SetScrapText(*state.te.hText + start, length);
  ScrapRef scrap;
  // The reference is fetched after the clearing, so that text and styles both go into the new
  // contents.
  if (length == 0 || ClearCurrentScrap() != 0 || GetCurrentScrap(&scrap) != 0) return;
  PutScrapFlavor(scrap, "TEXT"_4, 0, length, *state.te.hText + start);
  const std::string styles = ScrapOfStyles(state.styles->Copy(start, start + length));
  PutScrapFlavor(scrap, "styl"_4, 0, static_cast<int32_t>(styles.size()), styles.data());
}

void TEPaste(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.styles) {
    const std::string text = ClipboardData("TEXT"_4);
    if (!text.empty()) state.Insert(text.data(), static_cast<int32_t>(text.size()));
  } else if (GetHandleSize(OwnScrap()) > 0) {
    state.Insert(*OwnScrap(), GetHandleSize(OwnScrap()));
  }
}

void TEStylePaste(TEHandle te) {
  TextEditState& state = StateOf(te);
  // `before` counts the characters that stay, so the pasted length follows from the new total: 20
  // characters with 5 selected keep 15, and a total of 23 afterwards means 8 were pasted.
  const int32_t start = state.core.Start(), before = state.te.teLength - (state.core.End() - start);
  TEPaste(te);
  const int32_t length = state.te.teLength - before;
  const std::string scrap = state.styles ? ClipboardData("styl"_4) : std::string();
  // A plain record gets an empty scrap above and returns here, so `styles` may be used below.
  if (length <= 0 || ElementCount(scrap.data(), scrap.size()) == 0) return;
  const Styles pasted =
      StylesFromScrap(scrap.data(), scrap.size(), length, state.styles->At(start));
  state.styles->Replace(start, start + length, pasted);
  // TEPaste has laid out and drawn the text in one style; the pasted ones can change widths and
  // heights, so both are done again.
  state.LayOut();
  state.GiveSelection();
  state.Redraw(state.te.viewRect);
}

void TESetStyle(int16_t mode, const TextStyle* style, Boolean redraw, TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.styles) state.ChangeStyles(state.core.Start(), state.core.End(), mode, *style, redraw);
}

// With an empty selection or a plain record, `mode` stays as it is and the answer is true.
Boolean TEContinuousStyle(int16_t* mode, TextStyle* style, TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start();
  if (!state.core.HasRange() || !state.styles) {
    *style = state.StyleOfInsertion();
    return true;
  }
  const Styles selected = state.styles->Copy(start, state.core.End());
  const TextStyle first = selected.At(0);
  uint8_t common = first.face, any = first.face;
  int16_t uniform = kTEAll;
  for (const auto& run : selected.All()) {
    if (run.style.font != first.font) uniform &= ~kTEFont;
    if (run.style.size != first.size) uniform &= ~kTESize;
    if (run.style.color != first.color) uniform &= ~kTEColor;
    common &= run.style.face;
    any |= run.style.face;
  }
  // Runs with faces 1 and 3 share 1, so the face counts as uniform and `style` gets 1. Runs with 1
  // and 2 share nothing although faces occur, so the bit is cleared.
  if (common == 0 && any != 0) uniform &= ~kTEFace;
  // `uniform` holds no bits beyond kTEAll; if others were asked for, they are cleared and the
  // answer is false.
  const int16_t asked = *mode;
  *mode &= uniform;
  *style = first;
  style->face = common;
  return *mode == asked;
}

void TEGetStyle(int16_t offset, TextStyle* style, int16_t* lineHeight, int16_t* ascent,
                TEHandle te) {
  // Reads the state without StateOf, so a selection changed in the record is not taken over here.
  // The height and ascent are those of the font at `offset`, not of its line.
  const TextEditState& state = *(*te)->state;
  int32_t runEnd;
  *style = state.StyleAt(std::clamp<int32_t>(offset, 0, state.te.teLength), runEnd);
  const FontMetrics& metrics = GlyphFont::Of(style->font, style->size, style->face).Metrics();
  *lineHeight = static_cast<int16_t>(metrics.LineHeight());
  *ascent = metrics.ascent;
}

StyleScrapHandle TEGetStyleScrapHandle(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!state.styles || !state.core.HasRange()) return nullptr;
  const std::string scrap = ScrapOfStyles(state.styles->Copy(state.core.Start(), state.core.End()));
  return reinterpret_cast<StyleScrapHandle>(NewHandleOf(scrap.data(), scrap.size()));
}

void TEUseStyleScrap(int32_t start, int32_t end, StyleScrapHandle scrap, Boolean redraw,
                     TEHandle te) {
  TextEditState& state = StateOf(te);
  // Both ends are held within the text, and `end` not before `start`, since the length given to
  // StylesFromScrap is their difference.
  start = std::clamp<int32_t>(start, 0, state.te.teLength);
  end = std::clamp<int32_t>(end, start, state.te.teLength);
  if (!state.styles || !scrap || start == end) return;
  const auto size = static_cast<size_t>(GetHandleSize(reinterpret_cast<Handle>(scrap)));
  state.styles->Replace(start, end,
                        StylesFromScrap(*scrap, size, end - start, state.styles->At(start)));
  state.LayOut();
  state.GiveSelection();
  if (redraw) state.Redraw(state.te.viewRect);
}

void TEStyleInsert(const void* text, int32_t length, StyleScrapHandle scrap, TEHandle te) {
  TextEditState& state = StateOf(te);
  const int32_t start = state.core.Start(), end = state.core.End(), before = state.te.teLength;
  if (length <= 0) return;
  // Insert replaces the selection, so it is first reduced to a caret at its start.
  state.core.Select(start, start);
  state.Insert(text, length);
  const int32_t inserted = state.te.teLength - before;
  // The old selection moves along with its characters: 5 to 8 becomes 9 to 12 after 4 are
  // inserted. If nothing went in, it is put back unchanged.
  state.Select(start + inserted, end + inserted);
  if (scrap && inserted > 0) TEUseStyleScrap(start, start + inserted, scrap, true, te);
}

// The result lives in the state and is built anew by each call, which overwrites the one handed
// out before.
const TEStyleRec* TEGetStyleHandle(TEHandle te) {
  TextEditState& state = *(*te)->state;
  if (!state.styles) return nullptr;
  TEStyleRec& out = state.described = {};
  std::vector<TextStyle> distinct;
  for (const auto& [start, style] : state.styles->All()) {
    const auto found = std::find(distinct.begin(), distinct.end(), style);
    // For a new style this is the place that push_back fills next. It is taken first because
    // push_back invalidates `found`. Bold, plain, bold give styles with counts 2 and 1, and runs
    // that point to 0, 1, 0.
    const auto index = static_cast<int16_t>(found - distinct.begin());
    if (found == distinct.end()) {
      const FontMetrics& metrics = GlyphFont::Of(style.font, style.size, style.face).Metrics();
      distinct.push_back(style);
      out.styles.push_back({0, static_cast<int16_t>(metrics.LineHeight()), metrics.ascent,
                            style.font, style.face, style.size, style.color});
    }
    ++out.styles[static_cast<size_t>(index)].count;
    out.runs.push_back({static_cast<int16_t>(start), index});
  }
  out.nRuns = static_cast<int16_t>(out.runs.size());
  out.nStyles = static_cast<int16_t>(out.styles.size());
  out.runs.push_back({ClampToShort(int64_t{state.te.teLength} + 1), -1});
  // Takes all lines of the layout, also an empty one after a final return, which nLines leaves
  // out.
  for (const TextLine& line : state.layout.Lines())
    out.lineHeights.push_back({static_cast<int16_t>(line.Height()), line.ascent});
  return &out;
}

}  // namespace zv
