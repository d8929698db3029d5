/*
 * Turns property values into the text that the list shows, and typed text back into values.
 * TextOfValue and ValueOfText are opposites: the form of the property and its list of choices
 * steer both. Choices count from 1 in both directions, and a switch has "on" as its first choice
 * and "off" as its second.
 */
#include "design/formeditor/properties/property_texts.h"

#include <algorithm>
#include <charconv>

#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

std::string NameOfAutomatic() {
  constexpr int16_t kAutomatic = 39;
  return NameOfProperty(kAutomatic);
}

// Six hexadecimal digits from the highest four bits down, so 255 becomes "#0000FF". Negative
// numbers mean the automatic colour.
std::string ColourText(int32_t colour) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  if (colour < 0) return NameOfAutomatic();
  std::string text = "#";
  for (int shift = 20; shift >= 0; shift -= 4) text += kDigits[colour >> shift & 0xF];
  return text;
}

// from_chars stops at the first character that it can't use, so the end must be reached as well:
// "12a" gives nothing, nor does a number beyond 32 bits.
std::optional<PropertyValue> NumberIn(std::string_view text, int base) {
  int32_t number = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), number, base);
  const bool isWhole = result.ec == std::errc() && result.ptr == text.data() + text.size();
  return isWhole ? std::optional<PropertyValue>(number) : std::nullopt;
}

std::optional<PropertyValue> ColourIn(std::string_view typed) {
  constexpr int kHexadecimal = 16;
  constexpr size_t kLength = 7;
  if (typed.empty() || AreTextsEqual(typed, NameOfAutomatic())) return -1;
  // The second character is checked because from_chars takes a minus sign: "#-00001" would pass as
  // a negative number.
  const bool isColour = typed.size() == kLength && typed.front() == '#' && typed[1] != '-';
  return isColour ? NumberIn(typed.substr(1), kHexadecimal) : std::nullopt;
}

}  // namespace

std::vector<std::string> TextsOfChoices(PropertyChoices choices) {
  std::vector<std::string> texts;
  // The value of the enum is the first item of its row, and the empty item after the row ends it.
  // kNoChoices is 0 and so never enters the loop.
  for (int16_t item = choices; item > 0; ++item) {
    std::string text = TextOf(kPropertyChoiceTexts[item]);
    if (text.empty()) break;
    texts.push_back(std::move(text));
  }
  return texts;
}

std::string NameOfProperty(int16_t item) { return TextOf(kPropertyTexts[item]); }
std::string NameOfTheme(int16_t item) { return TextOf(kPropertyThemeTexts[item]); }

std::string TextOfFault(PropertyFault fault) {
  constexpr int16_t kFirst = 10;
  if (fault == PropertyFault::kNone) return {};
  return TextOf(kPropertyFaultTexts[kFirst + static_cast<int>(fault)]);
}

std::string TextOfValue(PropertyForm form, const PropertyValue& value,
                        const std::vector<std::string>& choices) {
  if (const std::string* text = std::get_if<std::string>(&value)) return *text;
  const int32_t number = std::get<int32_t>(value);
  if (form == PropertyForm::kColour) return ColourText(number);
  // A switch stores 0 or another number, which become choice 2 and choice 1. A number without a
  // choice is shown in digits.
  const int32_t choice = form == PropertyForm::kSwitch ? (number ? 1 : 2) : number;
  const bool isNamed = form == PropertyForm::kSwitch || form == PropertyForm::kChoice;
  if (isNamed && choice >= 1 && choice <= static_cast<int32_t>(choices.size()))
    return choices[choice - 1];
  return std::to_string(number);
}

std::optional<PropertyValue> ValueOfText(PropertyForm form, std::string_view typed,
                                         const std::vector<std::string>& choices) {
  constexpr int kDecimal = 10;
  if (form == PropertyForm::kText) return std::string(typed);
  if (form == PropertyForm::kColour) return ColourIn(typed);
  const auto chosen = std::ranges::find_if(
      choices, [=](const std::string& choice) { return AreTextsEqual(choice, typed); });
  if (chosen != choices.end()) {
    const auto position = static_cast<int32_t>(chosen - choices.begin()) + 1;
    // Both branches give an int, so a switch stores 1 for its first choice and 0 for another.
    return form == PropertyForm::kSwitch ? position == 1 : position;
  }
  // A property with choices takes nothing but these, not even a number.
  return choices.empty() ? NumberIn(typed, kDecimal) : std::nullopt;
}

}  // namespace zv
