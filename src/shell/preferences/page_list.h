// The list at the left of the preferences: groups, and below each its pages.
#pragma once

#include <cstdint>
#include <functional>

#include "toolbox/core/pstring.h"

namespace zv {

struct HList;

// From the program's texts, without the pages that `isThere` denies.
void BuildPreferencesPageList(HList& list, const std::function<bool(int16_t formPage)>& isThere);

// By its title, or by a path from the group, "/group/page". 0: there is none.
int16_t FindPreferencesPage(HList& list, PView page);

// The page of the form that the selected row stands for; a group opens, closes the others, and
// stands for its first page. 0: no row is selected.
int16_t OpenSelectedPreferencesPage(HList& list);

}  // namespace zv
