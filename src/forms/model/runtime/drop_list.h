// The list that opens below an object, to choose an element of its array.
#pragma once

namespace zv {

class TypeAhead;
class VFormObject_Control;

// Above the object where there is no room below. True: an element was chosen, and the array has it
// as its choice. Else the choice is what it was.
bool RunDropDownList(VFormObject_Control& object);

// While the list is closed. Left and right move the choice, characters search for it; up and down
// open the list, unless a method waits for keys. True: the key has chosen.
bool DropDownKeyDown(VFormObject_Control& object, char key, TypeAhead& typed);

}  // namespace zv
