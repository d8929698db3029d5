// Radio buttons of the page that shows, of which one is on; see VFormObject::IsInSameGroup.
#pragma once

namespace zv {

class VFormObject;

// For IsInSameGroup: the same number, or variables that begin with the same letter.
bool IsOfRadioGroup(VFormObject& object, VFormObject& other, bool isInDialog);

void SelectInGroup(VFormObject& object);    // it goes on, the others off
void ClearRadioGroup(VFormObject& object);  // the others go off

// The next one in the order of the form, round the end. Null: it is alone.
VFormObject* FindRadioByKey(VFormObject& object, bool backwards);

}  // namespace zv
