// How the user's country writes numbers, dates and times, and the words for true and false.
#pragma once

#include "toolbox/core/string.h"

namespace zv::VSystem {

// Takes separators, date order and the words for morning and afternoon into gSettings.
void LoadIntlSettings();

inline void GetBooleanText(VString& text, bool value) { text.FromBoolean(value); }

}  // namespace zv::VSystem
