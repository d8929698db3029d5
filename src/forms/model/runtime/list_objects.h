// Objects that let users choose: the arrays and hierarchical lists that their variables begin with.
#pragma once

#include "forms/model/runtime/form_object.h"
#include "toolbox/views/lists/list_model.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {

// In the program's dialogs variables that exist already stay as they are.

enum class ArrayUse {
  kOwnTexts,  // no choice list
  kList,
  kShowsOne,  // which is never none
};
// The variable becomes an array of the texts that the form or a choice list gives the object, with
// the same element selected as before.
void FillListObjectFromArray(VFormObject& object, ArrayUse use);
// The variable refers to a hierarchical list with what the object's choice list holds.
void AttachChoiceListAsHierList(VFormObject& object);

// The list that the variable refers to, which belongs to this owner from now on. Null: it is none,
// or another object shows it.
HList* GetObjectHierList(VFormObject& object, ListOwner* owner);

}  // namespace zv
