/*
 * Keeps one constant table that ties each word of the form sources to the chunk and display type
 * of the stored item, and searches it from either side. The constexpr builders stack: Shown makes
 * the basic row of a variable, Entered and Numeric adjust it, Titled adjusts Numeric, and With
 * changes a finished row. Both searches run from the top, return the first match and hand out
 * pointers into the static table, so callers neither own nor free them.
 */
#include "tools/formcomp/item_kinds.h"

namespace zv {
namespace {

constexpr uint32_t kVariable = "VAR "_4;
constexpr uint8_t kText = 2, kPicture = 3, kLongint = 9;
constexpr int16_t kSystemBorder = 6, kCentred = 11;
constexpr std::string_view kBevel = ";;;;1;1;8;;;;", kScale = "0;100;10;10;18;### ##0";

constexpr ItemKind Shown(std::string_view word, uint8_t type, int16_t border = 0) {
  return {.word = word, .chunk = kVariable, .displayType = type, .border = border};
}
constexpr ItemKind Entered(std::string_view word, uint8_t type, int16_t border = kSystemBorder) {
  ItemKind kind = Shown(word, type, border);
  kind.focus = kTakesFocus;
  return kind;
}
constexpr ItemKind Numeric(std::string_view word, uint8_t type, std::string_view format = {}) {
  ItemKind kind = Shown(word, type);
  kind.valueType = kLongint;
  kind.format = format;
  return kind;
}
// Goes through Numeric, so a titled item also holds a long integer. The title itself is not in the
// table: `format` is just the part that comes after it.
constexpr ItemKind Titled(std::string_view word, uint8_t type, std::string_view format = {},
                          int16_t alignment = 0) {
  ItemKind kind = Numeric(word, type, format);
  kind.text = ItemText::kTitle;
  kind.alignment = alignment;
  return kind;
}
constexpr ItemKind Static(std::string_view word, uint32_t chunk, std::string_view unnamed,
                          ItemText text = ItemText::kNone) {
  return {.word = word, .chunk = chunk, .text = text, .unnamed = unnamed};
}
// Sets both fields each time, so leaving out the last argument makes the item opaque again. For
// "show" the action stays 0 and only the transparency changes.
constexpr ItemKind With(ItemKind kind, uint8_t action, bool isTransparent = false) {
  kind.action = action;
  kind.isTransparent = isTransparent;
  return kind;
}

// Each pair of chunk and display type must stay unique, or the search by pair would never get past
// the first row that has it. The word "#" stands in three rows: a search by word finds only the
// GRID row, while the pair still tells all three apart.
constexpr ItemKind kKinds[] = {
    Entered("entry", 0),
    With(Shown("show", 1), 0, true),
    Titled("button", 2, {}, kCentred),
    Titled("default", 28, {}, kCentred),
    Titled("radio", 3),
    Titled("check", 4),
    Shown("popup", 26),
    Shown("droplist", 21),
    Entered("combo", 25, 0),
    Entered("array", 6),
    Entered("hlist", 23),
    Shown("hpopup", 24, kSystemBorder),
    Numeric("area", 11),
    Numeric("chart", 10),
    With(Shown("tabs", 16), 15, true),
    Titled("bevel", 18, kBevel),
    Titled("bevelcheck", 19, kBevel),
    Titled("bevelradio", 20, kBevel),
    Numeric("pictbutton", 27, "2;1;:806;66"),
    {.word = "pictmenu",
     .chunk = kVariable,
     .displayType = 17,
     .valueType = kPicture,
     .format = "1;4;:899;4;4;64"},
    Numeric("buttongrid", 22),
    Numeric("invisible", 7),
    Numeric("highlight", 8),
    Numeric("thermo", 12, kScale),
    Numeric("ruler", 13, kScale),
    Numeric("dial", 14, kScale),
    With(Numeric("splitter", 29), 16),
    Static("text", "TEXT"_4, "Text", ItemText::kStatic),
    Static("box", "GRPB"_4, "Box", ItemText::kStatic),
    Static("rect", "RECT"_4, "Rect"),
    Static("rrect", "RRCT"_4, "RoundRect"),
    Static("oval", "OVAL"_4, "Oval"),
    Static("line", "LINE"_4, "Line"),
    Static("picture", "PICT"_4, "Picture"),
    Static("libpict", "SPIC"_4, "Picture"),
    Static("group", "GRUP"_4, "Group"),
    {.word = "listbox", .chunk = kListBoxChunk, .border = kSystemBorder},
    {.word = "column", .chunk = kColumnChunk, .valueType = kText},
    {.word = "field", .chunk = "FILD"_4, .border = kSystemBorder, .focus = kTakesFocus},
    {.word = "subform", .chunk = "MULT"_4, .border = kSystemBorder},
    // A matrix, and buttons of old databases and with pictures: only designers make them, and in
    // sources they are comments.
    {.word = "#", .chunk = "GRID"_4},
    Numeric("#", 5),
    Numeric("#", 9),
};

}  // namespace

bool ItemKind::IsActive() const { return chunk == kVariable; }

// Of the variables only tabs count. Other chunks count unless they are listed here, so a new chunk
// in the table becomes a container by default.
bool ItemKind::IsContainer() const {
  constexpr uint8_t kTabs = 16;
  return !IsActive() ? chunk != "TEXT"_4 && chunk != "FILD"_4 && chunk != "MULT"_4
                     : displayType == kTabs;
}

const ItemKind* FindItemKind(std::string_view word) {
  for (const ItemKind& kind : kKinds)
    if (kind.word == word) return &kind;
  return nullptr;
}

// Rows of other chunks than the variable's leave the display type at 0, and callers have to pass 0
// for them: RECT with 0 finds "rect", RECT with 1 finds nothing.
const ItemKind* FindItemKind(uint32_t chunk, uint8_t displayType) {
  for (const ItemKind& kind : kKinds)
    if (kind.chunk == chunk && kind.displayType == displayType) return &kind;
  return nullptr;
}

}  // namespace zv
