// What designers have searched for last, in whatever window.
#pragma once

#include <span>

#include "toolbox/core/pstring.h"

namespace zv {

std::span<const PStr<255>> FindHistory();  // the newest first, 15 at most
void AddToFindHistory(PView text);         // one that is there keeps its place

}  // namespace zv
