// How the texts of a generated form look, by what they are. Sets are resources of the program or of
// the structure, and belong to a recipe.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

// Odd numbers below 1000 are fields of a kind, the next ones their labels. Those above are here for
// forms that show one record; the next ones for lists, and then the same on paper.
enum StyleElementNumber : int16_t {
  kFieldElement = 1,
  kGroupBoxElement = 1000,
  kTitleElement = 1006,
  kButtonElement = 1012,
};

struct StyleElement {
  int16_t number = 0;
  int16_t styleSheet = 0;  // of the database; 0: font, size and face count
  int16_t font = 0, size = 13;
  uint8_t face = 0;
  int16_t alignment = 0;  // LookJustification
  int16_t look = 0;       // of the form: 0; else as objects have it
  int16_t border = 0;     // of fields, as objects have it
  int32_t foreColour = kLookForeColour, backColour = kLookBackColour;
  bool isTransparent = false;  // else the background is painted

  bool operator==(const StyleElement&) const = default;
};

struct AStyleSet {
  int16_t number = 0;          // above 0: of the program; else -id of the structure's resource
  int16_t defaultElement = 1;  // that fields fall back to; all others to the one behind it
  std::vector<StyleElement> elements;

  bool Has(int16_t element) const;
  // Null: the set doesn't even have what others fall back to.
  const StyleElement* Find(int16_t element) const;
  // To be changed. One that the set lacks begins as a copy of what it falls back to.
  StyleElement* Edit(int16_t element);

  bool operator==(const AStyleSet&) const = default;
};

// The stored form; nothing: it is damaged, or of another version.
std::optional<AStyleSet> ReadStyleSet(std::string_view stored);
std::string WriteStyleSet(const AStyleSet& styles);

// Nothing: there is none of that number.
std::optional<AStyleSet> LoadStyleSet(int16_t number);

// Gives the object font, colours, border and alignment. Nothing happens without an element.
void ApplyStyleElement(LayoutObject& object, const StyleElement* element);
TextLook TextLookOf(const StyleElement& element);

// --- For the page of the wizard that changes them ---

struct StyleElementName {
  PStr<63> name;
  int16_t element = 0;
};
// Those that forms of a kind (FormKind) have.
std::vector<StyleElementName> ListStyleElements(int16_t kind);
// 'PICT' data: a field, text, box or title in this style, with its label if it has one.
OwnedHandle DrawStylePreview(const AStyleSet& styles, int16_t element, TableDefinition table);

}  // namespace zv
