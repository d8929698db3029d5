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
bool AsksToChoose(std::string_view typed);
// Under the mouse. Empty: nothing was chosen.
std::string AskValue(const ObjectProperty& property, const PropertyValue& now);

std::vector<std::string> ColourChoices();
std::string AskColour(int32_t now);

// How shapes and texts are filled and framed: "None", "Solid", or the number of a pattern.
void RegisterPatternProperties();

}  // namespace zv
