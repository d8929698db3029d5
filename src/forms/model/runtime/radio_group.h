// Radio buttons of the page that shows, of which one is on; see VFormObject::IsInSameGroup.
#pragma once

#include <string>

namespace zv {

class VFormObject;

// What the buttons of a group have in common: their number, or the first letter of their variables.
// Empty: this one is in none.
std::string RadioGroupOf(VFormObject& object, bool isInDialog);
bool IsOfRadioGroup(VFormObject& object, VFormObject& other, bool isInDialog);  // for IsInSameGroup

void SelectInGroup(VFormObject& object);    // it goes on, the others off
void ClearRadioGroup(VFormObject& object);  // the others go off

// The next one in the order of the form, round the end. Null: it is alone.
VFormObject* FindRadioByKey(VFormObject& object, bool backwards);

}  // namespace zv
