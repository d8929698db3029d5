// Picking a value from a choice list, and changing the list.
#pragma once

#include <cstdint>

#include "data/lists/choice_lists.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct HList;

// A list as the user sees and changes it, and back.
void ShowChoiceList(const ChoiceList& list, HList& shown);
ChoiceList ReadChoiceList(HList& shown);

// Both answer the text that the user selected; false: he cancelled or selected nothing, or there is
// no such list. Where one picks, `text` is first the value so far, which is shown selected.
bool PickChoiceListValueDialog(int16_t id, PStr<255>& text);
// Nothing can be changed while another client does. The user is told so, and when saving fails.
bool ModifyChoiceListDialog(int16_t id, PStr<255>& text);

}  // namespace zv
