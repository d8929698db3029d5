// The commands on hierarchical lists, which methods know by numbers, and on the choice lists of the
// database.
#pragma once

#include <memory>

#include "data/lists/choice_lists.h"
#include "lang/interp/run/dispatcher.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

// Null: the number stands for no list, which has been reported.
HList* ArgList(const CommandParams& params, int n);

// Between lists and their stored form.
std::unique_ptr<HList> ListOfChoices(const ChoiceList& choices);
ChoiceList ChoicesOfList(HList& list);

void InstallListCommands();

}  // namespace zv
