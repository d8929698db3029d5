// Values of properties that are chosen from a menu of colours or patterns, or with a key: their
// rows offer "Choose…".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/object_properties.h"

namespace zv {

bool IsChosen(const ObjectProperty& property);
// "Choose…", behind what may be typed.
std::vector<std::string> ChoicesOfChosen(const ObjectProperty& property);
bool AsksToChoose(std::string_view typed);  // that, or "Other Colour…"
// Under the mouse, unless it is another colour. Empty: nothing was chosen.
std::string AskValue(const ObjectProperty& property, const PropertyValue& now,
                     std::string_view typed);

std::vector<std::string> ColourChoices();
std::string AskColour(int32_t now);

// What menus with a cell for each value say, as texts of properties and back.
std::string TextOfMenuColour(uint32_t colour);
uint32_t MenuColourOfText(const std::string& text);  // VColorMenu::kNamedColour: it is none
int32_t MenuPatternOfText(const std::string& text);  // 0: it is none

// How shapes and texts are filled and framed: "None", "Solid", or the number of a pattern.
void RegisterPatternProperties();

}  // namespace zv
