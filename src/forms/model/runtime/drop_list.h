// The list that opens below an object, or below a cell, to choose a row of it.
#pragma once

#include <cstdint>

#include "forms/model/records/form_record.h"
#include "toolbox/views/frames/drop_lists.h"

namespace zv {

class TypeAhead;
class VFormObject_Control;

// Above the rectangle where there is no room below. Other processes and idle methods run meanwhile,
// so whoever opened the list may be gone. 0: nothing was chosen.
int32_t RunDropList(WindowRef window, const Rect& below, const DropListRows& rows,
                    const TextLook& look);
void InstallDropLists();  // into gDropLists

// The same with the array of an object. True: an element was chosen, and the array has it as its
// choice. Else the choice is what it was.
bool RunDropDownList(VFormObject_Control& object);

// While the list is closed. Left and right move the choice, characters search for it; up and down
// open the list, unless a method waits for keys. True: the key has chosen.
bool DropDownKeyDown(VFormObject_Control& object, char key, TypeAhead& typed);
// The same where all elements show: every arrow moves the choice.
bool ChooseByKey(VFormObject_Control& object, char key, TypeAhead& typed);

}  // namespace zv
