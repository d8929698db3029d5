/*
 * Translates patterns and colours between what layout objects store, what menus show and the texts
 * that property rows take. Pattern properties find an index and a pattern in the object and go
 * through TextOfPattern and SetPattern, while colours pass through Turned, since menus have their
 * bytes the other way round. AskValue opens a menu or the colour picker and gives back a text, so
 * it changes no object itself.
 */
#include "design/formeditor/properties/chosen_values.h"

#include <charconv>
#include <optional>

#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_texts.h"
#include "platform/ui/ui_events.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

enum Text : int16_t { kAutomatic = 39, kNone = 170, kSolid = 171, kOther = 172, kChoose = 167 };

bool IsPattern(const ObjectProperty& property) {
  return property.number == kFillProperty || property.number == kFrameProperty;
}

// --- Patterns ---

constexpr Pattern kSolidPattern{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

// Index 0 means none, whatever the pattern holds. Solid is tested before the menu, and "?" stands
// for a pattern that the menu doesn't offer.
std::string TextOfPattern(uint8_t index, const Pattern& pattern) {
  if (index == 0) return NameOfProperty(kNone);
  if (pattern == kSolidPattern) return NameOfProperty(kSolid);
  Pattern offered;
  for (int32_t number = 1; number <= VPatternMenu::kCount; ++number)
    if (GetMenuPattern(number, offered) && offered == pattern) return std::to_string(number);
  return "?";
}

// After a fault neither index nor pattern has changed, because the menu's pattern goes into a
// local first. Choosing none sets the index alone and leaves the pattern as it was.
PropertyFault SetPattern(const std::string& typed, uint8_t& index, Pattern& pattern) {
  if (AreTextsEqual(typed, NameOfProperty(kNone))) {
    index = 0;
    return PropertyFault::kNone;
  }
  Pattern chosen = kSolidPattern;
  int32_t number = 0;
  if (!AreTextsEqual(typed, NameOfProperty(kSolid))) {
    std::from_chars(typed.data(), typed.data() + typed.size(), number);
    if (number == 1) {
      index = 0;  // "none" in the menu
      return PropertyFault::kNone;
    }
    if (!GetMenuPattern(number, chosen)) return PropertyFault::kNoSuchName;
  }
  index = 1;
  pattern = chosen;
  return PropertyFault::kNone;
}

using PatternPart = std::pair<const uint8_t*, const Pattern*>;
using FindPattern = PatternPart (*)(const LayoutObject& object);

// Null pointers mean that the object has no fill; the getter below makes an empty value of them.
PatternPart FillOf(const LayoutObject& object) {
  if (const auto* shape = dynamic_cast<const DrawingObject*>(&object))
    return {&shape->drawing.fillPatternIndex, &shape->drawing.fillPattern};
  const auto* text = dynamic_cast<const StaticTextObject*>(&object);
  return text ? PatternPart{&text->fillPatternIndex, &text->fillPattern} : PatternPart();
}
PatternPart FrameOf(const LayoutObject& object) {
  const auto* shape = dynamic_cast<const DrawingObject*>(&object);
  return shape ? PatternPart{&shape->drawing.penPatternIndex, &shape->drawing.penPattern}
               : PatternPart();
}

// The finder is a template argument, so the lambdas need no capture. The setter follows the
// pointers untested and so needs an object for which the getter has a value.
template <FindPattern find>
constexpr ObjectProperty PatternProperty(int16_t number) {
  return {number, PropertyForm::kText,
          [](const LayoutObject& object, TableDefinition) -> std::optional<PropertyValue> {
            const auto [index, pattern] = find(object);
            return index ? std::optional<PropertyValue>(TextOfPattern(*index, *pattern))
                         : std::nullopt;
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            const auto [index, pattern] = find(object);
            return SetPattern(std::get<std::string>(value), const_cast<uint8_t&>(*index),
                              const_cast<Pattern&>(*pattern));
          }};
}

// Item 1 comes back as "1", which SetPattern takes as none.
std::string AskPattern() {
  VPatternMenu menu(0);
  Point mouse;
  GetGlobalMouse(&mouse);
  const int32_t item = menu.PopUp(mouse);
  return item == 0 ? std::string() : std::to_string(item);
}

}  // namespace

int32_t MenuPatternOfText(const std::string& text) {
  if (text == NameOfProperty(kNone)) return 1;
  Pattern offered;
  // Cell 1 is none, so the search starts at 2. Index 1 keeps TextOfPattern from answering "None",
  // and comparing texts lets "Solid" match as well as a number.
  for (int32_t number = 2; number <= VPatternMenu::kCount; ++number)
    if (GetMenuPattern(number, offered) && text == TextOfPattern(1, offered)) return number;
  return 0;
}

// --- Colours. Menus have red in the low byte ---

namespace {

// Swaps the lowest byte with the third and drops the highest: 0x112233 becomes 0x332211. Doing it
// twice gives the colour back, so it serves both directions.
uint32_t Turned(uint32_t colour) {
  return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}

uint32_t MenuColourOf(int32_t value) {
  return value < 0 ? 0 : Turned(static_cast<uint32_t>(value));
}

std::string PickColour(uint32_t colour) {
  return VSystem::PickColor(colour) ? TextOfMenuColour(colour) : std::string();
}

}  // namespace

std::string TextOfMenuColour(uint32_t colour) {
  return TextOfValue(PropertyForm::kColour, static_cast<int32_t>(Turned(colour)), {});
}

uint32_t MenuColourOfText(const std::string& text) {
  const auto value = ValueOfText(PropertyForm::kColour, text, {});
  const int32_t* colour = value ? std::get_if<int32_t>(&*value) : nullptr;
  // A negative number is refused here, as MenuColourOf would turn it into 0, which is black.
  return colour && *colour >= 0 ? MenuColourOf(*colour) : VColorMenu::kNamedColour;
}

std::string AskColour(int32_t now) {
  const uint32_t current = MenuColourOf(now);
  VColorMenu menu(current, {NameOfProperty(kAutomatic), NameOfProperty(kOther)});
  Point mouse;
  GetGlobalMouse(&mouse);
  const int32_t item = menu.PopUp(mouse);
  if (item == 0) return {};
  const uint32_t chosen = menu.ValueOf(item);
  // The menu numbers its named choices from 1 under kNamedColour: the first is automatic, a higher
  // value is the other colour. Plain colours must lie below it for the comparison to work.
  constexpr uint32_t kFirstChoice = VColorMenu::kNamedColour | 1;
  if (chosen == kFirstChoice) return NameOfProperty(kAutomatic);
  return chosen > kFirstChoice ? PickColour(current) : TextOfMenuColour(chosen);
}

std::vector<std::string> ColourChoices() {
  return {NameOfProperty(kAutomatic), NameOfProperty(kChoose)};
}

// --- Rows ---

bool IsChosen(const ObjectProperty& property) {
  return property.form == PropertyForm::kColour || IsPattern(property);
}

std::vector<std::string> ChoicesOfChosen(const ObjectProperty& property) {
  if (IsPattern(property))
    return {NameOfProperty(kNone), NameOfProperty(kSolid), NameOfProperty(kChoose)};
  return ColourChoices();
}

bool AsksToChoose(std::string_view typed) {
  return typed == NameOfProperty(kChoose) || typed == NameOfProperty(kOther);
}

// For a colour the value must hold an int32_t, or std::get throws. "Other Colour…" goes straight
// to the picker, other texts open the menu.
std::string AskValue(const ObjectProperty& property, const PropertyValue& now,
                     std::string_view typed) {
  if (IsPattern(property)) return AskPattern();
  const int32_t colour = std::get<int32_t>(now);
  return typed == NameOfProperty(kOther) ? PickColour(MenuColourOf(colour)) : AskColour(colour);
}

void RegisterPatternProperties() {
  static constexpr ObjectProperty kProperties[] = {PatternProperty<FillOf>(kFillProperty),
                                                   PatternProperty<FrameOf>(kFrameProperty)};
  RegisterObjectProperties(kProperties);
}

}  // namespace zv
