// The dialog in which the user says which tool bars of a window show.
#pragma once

#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

struct BarChoice {
  PStr<63> name;
  bool isShown;
};

// Filled by the toolbox's dialogs. False: the user wants no change.
struct BarChoiceDialog {
  bool (*Run)(std::vector<BarChoice>& bars) = [](std::vector<BarChoice>&) { return false; };
};
inline constinit BarChoiceDialog gBarChoice;

}  // namespace zv
