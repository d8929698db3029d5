// Active objects that choose among the elements of an array, or the items of a hierarchical list:
// the texts that they show, and the choice itself, which the array or the list keeps.
#pragma once

#include <cstdint>

#include "lang/values/value_ops.h"
#include "toolbox/core/string.h"

namespace zv {

class VFormObject;
struct HList;

bool IsChoiceArray(const TypedValue& value);     // an array whose elements have a text
HList* ListOfValue(const TypedValue& value);     // null: the number stands for no living list
HList* ListOfObject(VFormObject& object);        // null: it shows none
int32_t CountElements(const TypedValue& value);  // or items
int32_t ChosenElement(const TypedValue& value);  // from 1; 0: none

// False: the format is "!". Such an object doesn't show, and formats nothing.
bool HasTitleFormat(VFormObject& object);

// In the format of the object; without one, dates are in `dateFormat`. False, and no text: there is
// no such element.
bool GetElementDisplayText(VFormObject& object, const TypedValue& value, int32_t element,
                           VString& text, PView dateFormat = {});
// The same for titles and menus, which can't hide a password themselves.
bool GetElementTitle(VFormObject& object, const TypedValue& value, int32_t element, VString& text,
                     PView dateFormat = {});
// By its text, or by its number. 0: none.
int32_t FindElement(VFormObject& object, const TypedValue& value, PView textOrNumber);
bool IsSeparator(const VString& text);  // a line between choices

// Beyond the last one counts as that. False: nothing changed. See VFormObject::SetValue.
bool ChooseElement(VFormObject& object, int32_t element, bool followOwnChange = false);
// From an element up or down to the next that is no separator. The same one: there is none.
int32_t NextElement(VFormObject& object, const TypedValue& value, int32_t from, int32_t step);
bool SelectNextElement(VFormObject& object);  // false: it is at the end
bool SelectPreviousElement(VFormObject& object);
int32_t StepOfArrowKey(char key);  // -1 left and up, 1 right and down; 0: another key

}  // namespace zv
