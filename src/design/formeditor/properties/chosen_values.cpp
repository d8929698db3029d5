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

std::string TextOfPattern(uint8_t index, const Pattern& pattern) {
  if (index == 0) return NameOfProperty(kNone);
  if (pattern == kSolidPattern) return NameOfProperty(kSolid);
  Pattern offered;
  for (int32_t number = 1; number <= VPatternMenu::kCount; ++number)
    if (GetMenuPattern(number, offered) && offered == pattern) return std::to_string(number);
  return "?";
}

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

std::string AskPattern() {
  VPatternMenu menu(0);
  Point mouse;
  GetGlobalMouse(&mouse);
  const int32_t item = menu.PopUp(mouse);
  return item == 0 ? std::string() : std::to_string(item);
}

}  // namespace

// --- Colours. Menus have red in the low byte ---

std::string AskColour(int32_t now) {
  const auto turned = [](uint32_t colour) {
    return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
  };
  const uint32_t current = now < 0 ? 0 : turned(static_cast<uint32_t>(now));
  VColorMenu menu(current, {NameOfProperty(kAutomatic), NameOfProperty(kOther)});
  Point mouse;
  GetGlobalMouse(&mouse);
  const int32_t item = menu.PopUp(mouse);
  if (item == 0) return {};
  uint32_t chosen = menu.ValueOf(item);
  constexpr uint32_t kFirstChoice = VColorMenu::kNamedColour | 1;
  if (chosen == kFirstChoice) return NameOfProperty(kAutomatic);
  if (chosen > kFirstChoice) {
    chosen = current;
    if (!VSystem::PickColor(chosen)) return {};
  }
  return TextOfValue(PropertyForm::kColour, static_cast<int32_t>(turned(chosen)), {});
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

bool AsksToChoose(std::string_view typed) { return typed == NameOfProperty(kChoose); }

std::string AskValue(const ObjectProperty& property, const PropertyValue& now) {
  return IsPattern(property) ? AskPattern() : AskColour(std::get<int32_t>(now));
}

void RegisterPatternProperties() {
  static constexpr ObjectProperty kProperties[] = {PatternProperty<FillOf>(kFillProperty),
                                                   PatternProperty<FrameOf>(kFrameProperty)};
  RegisterObjectProperties(kProperties);
}

}  // namespace zv
