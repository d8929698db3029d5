/*
 * Reads and writes sets of text styles and applies single elements to the objects of a form. The
 * stored form must make sense on another machine, so fonts go by name where their numbers differ
 * and colours go by number; reading turns both back into what can be drawn with here. ReadElement
 * and WriteElement mirror each other and must change together. Find and Edit let a set hold only a
 * few elements, with a usual one standing in for the rest.
 */
#include "design/wizard/style_set.h"

#include <algorithm>

#include "data/assets/style_sheets.h"
#include "data/pseudores/pseudo_res_store.h"
#include "design/wizard/stored_lists.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/draw/fonts.h"
#include "platform/files/resources.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr ResType kType = "StyS"_4;
constexpr int16_t kVersion = 1, kNoBackground = -10, kFontByName = -1;
// The ten numbers of an element, at 2 bytes each; the font's name follows.
constexpr size_t kFixedSize = 20;
constexpr int16_t kLastFixedFont = 1;  // the system's and the program's; others differ by machine

int16_t FontNamed(PView name) {
  FMFontFamily family = 0;
  GetFNum(PStr<63>(name), &family);
  // GetFNum gives 0 for a font that isn't installed, which is the system's.
  return family;
}

// Both as the structure numbers colours.
struct ColourNumbers {
  int16_t fore = kLookForeground, back = kNoBackground;
};

int16_t NumberOfColour(int32_t colour, int16_t ofLook) {
  // Negative colours have no RGB value to look up, so the look's own number is stored for them.
  if (colour < 0) return ofLook;
  return static_cast<int16_t>(kPaletteColours + FindPaletteEntry(LongToRGB(colour), 0));
}

void ReadColours(StyleElement& element, ColourNumbers numbers) {
  element.isTransparent = numbers.back == kNoBackground;
  // A transparent element still gets a background colour, that of the look, but WriteElement
  // stores kNoBackground for it again.
  const int16_t back = element.isTransparent ? int16_t{kLookBackground} : numbers.back;
  const ColourPair colours = GetColorByIndex(numbers.fore, back);
  element.foreColour = colours.foreground;
  element.backColour = colours.background;
}

StyleElement ReadElement(ByteReader& bytes) {
  StyleElement element;
  element.number = bytes.S16();
  element.styleSheet = bytes.S16();
  element.font = bytes.S16();
  element.face = static_cast<uint8_t>(bytes.S16());
  element.size = bytes.S16();
  element.alignment = bytes.S16();
  element.look = bytes.S16();
  element.border = bytes.S16();
  ColourNumbers colours;
  colours.fore = bytes.S16();
  colours.back = bytes.S16();
  ReadColours(element, colours);
  const std::string_view font = bytes.PString();
  // Name and length byte together fill an even number of bytes: Geneva takes 1 + 6 = 7, so one
  // more is skipped.
  if (font.size() % 2 == 0) bytes.Skip(1);
  // The name is read in any case to get past it, but counts only if the number says so.
  if (element.font == kFontByName) element.font = FontNamed(font);
  return element;
}

void WriteElement(const StyleElement& element, ByteWriter& bytes) {
  Str255 font{};
  if (element.font > kLastFixedFont) GetFontName(element.font, font);
  const int16_t back =
      element.isTransparent ? kNoBackground : NumberOfColour(element.backColour, kLookBackground);
  // Without a name the number itself is stored, which holds for the fixed fonts and for one whose
  // name wasn't found.
  for (const int16_t number :
       {element.number, element.styleSheet, font[0] ? kFontByName : element.font,
        int16_t{element.face}, element.size, element.alignment, element.look, element.border,
        NumberOfColour(element.foreColour, kLookForeground), back})
    bytes.U16(static_cast<uint16_t>(number));
  bytes.PString(PView(font));
  // The header and the numbers are even in size, so padding the whole comes to the same as the
  // reader's test of the name.
  bytes.Zeros(bytes.Size() % 2);
}

// The program's own styles; those of a database have other numbers.
void ReplaceOwnStyleSheets(AStyleSet& styles) {
  constexpr int16_t kProgramStyles = 851;
  const bool usesSheets = std::ranges::any_of(
      styles.elements, [](const StyleElement& element) { return element.styleSheet != 0; });
  if (!usesSheets) return;
  const std::vector<StyleSheetEntry> sheets =
      ReadStyleSheets(GetResource(kStylesType, kProgramStyles));
  for (StyleElement& element : styles.elements) {
    const auto sheet = std::ranges::find(sheets, element.styleSheet,
                                         [](const auto& entry) { return int16_t{entry.id}; });
    // Cleared even if no sheet matches, since the number would mean another style in a database.
    // The element then keeps its own font, size and face.
    element.styleSheet = 0;
    if (sheet == sheets.end()) continue;
    const StoredStyleFont& font = sheet->fonts[kHere];
    element.font = FontOfStyle(font);
    element.size = font.size;
    element.face = font.face;
  }
}

}  // namespace

bool AStyleSet::Has(int16_t element) const {
  return std::ranges::find(elements, element, &StyleElement::number) != elements.end();
}

const StyleElement* AStyleSet::Find(int16_t element) const {
  constexpr int16_t kFirstSpecial = 1000;
  const bool isField = element < kFirstSpecial && element % 2 != 0;
  // With a default of 5, a missing 7 falls back on 5, while a missing 8 or 1000 falls back on 6.
  // If that is missing too, the result is null.
  const int16_t usual = static_cast<int16_t>(isField ? defaultElement : defaultElement + 1);
  for (const int16_t wanted : {element, usual}) {
    const auto found = std::ranges::find(elements, wanted, &StyleElement::number);
    if (found != elements.end()) return &*found;
  }
  return nullptr;
}

StyleElement* AStyleSet::Edit(int16_t element) {
  const StyleElement* found = Find(element);
  if (!found) return nullptr;
  if (found->number == element) return &elements[static_cast<size_t>(found - elements.data())];
  // Copied before it is added, because a growing vector may move its elements and leave found
  // pointing nowhere. For the same reason, pointers from Find and Edit don't outlast the next
  // addition.
  StyleElement copy = *found;
  copy.number = element;
  return &elements.emplace_back(copy);
}

std::optional<AStyleSet> ReadStyleSet(std::string_view stored) {
  ByteReader bytes(stored);
  if (bytes.S16() != kVersion) return {};
  AStyleSet styles{.number = bytes.S16()};
  const int16_t count = bytes.S16();
  // Names make elements longer than this least size, so the loop has to check after each one as
  // well.
  if (!bytes.Expect(count, kFixedSize)) return {};
  for (int16_t i = 0; i < count && bytes.Ok(); ++i) styles.elements.push_back(ReadElement(bytes));
  return bytes.Ok() ? std::optional(std::move(styles)) : std::nullopt;
}

std::string WriteStyleSet(const AStyleSet& styles) {
  ByteWriter bytes;
  bytes.U16(kVersion);
  bytes.U16(static_cast<uint16_t>(styles.number));
  bytes.U16(static_cast<uint16_t>(styles.elements.size()));
  for (const StyleElement& element : styles.elements) WriteElement(element, bytes);
  return std::string(bytes.View());
}

std::optional<AStyleSet> LoadStyleSet(int16_t number) {
  const Handle stored = GetStoredList(kType, number);
  if (!stored) return {};
  std::optional<AStyleSet> styles = ReadStyleSet(BytesOfHandle(stored));
  if (!styles) return {};
  // The number inside the data may be an older one, as StoreStyles writes the set before it knows
  // the new id. The one asked for counts.
  styles->number = number;
  if (number > 0) ReplaceOwnStyleSheets(*styles);
  return styles;
}

TextLook TextLookOf(const StyleElement& element) {
  return {.font = element.font,
          .size = element.size,
          .face = element.face,
          .justification = element.alignment,
          .foreColour = element.foreColour,
          .backColour = element.backColour};
}

void ApplyStyleElement(LayoutObject& object, const StyleElement* element) {
  // Null, as Find may return it, leaves the object as it was made.
  if (!element) return;
  object.look = element->look;
  object.lookVariant = element->border;
  const int16_t sheet = element->styleSheet ? element->styleSheet : kNoStyleSheet;
  if (auto* text = dynamic_cast<StaticTextObject*>(&object)) {
    text->textLook = TextLookOf(*element);
    text->styleSheet = sheet;
    text->fillPattern = kSolidPattern;
    // Becomes 1 for a filled background and 0 for a transparent one. Editable objects have a flag
    // of their own instead, and other objects get only look and border.
    text->fillPatternIndex = !element->isTransparent;
  } else if (auto* control = dynamic_cast<EditableObject*>(&object)) {
    control->text = TextLookOf(*element);
    control->styleSheet = sheet;
    control->isTransparent = element->isTransparent;
  }
}

}  // namespace zv
