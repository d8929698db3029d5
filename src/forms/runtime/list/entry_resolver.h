// For scripts that play the user, see UiResolver.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

// An object of the entry or list in the front window, by its name. `row`: one of its own, or one
// of the list that it stands in, by its text or its number from 1. False: none shows.
bool FindObjectOfFrontEntry(std::string_view name, std::string_view row, Rect* global);

// The names of its objects, each behind a blank.
std::string NamesInFrontEntry();

}  // namespace zv
