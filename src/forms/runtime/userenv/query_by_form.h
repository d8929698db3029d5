// Searching by example: the input form of the table takes what is looked for. Signs in front of a
// text compare: "#" finds other values, "<", "<=", ">" and ">=" those below or above.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/records/query_run.h"

namespace zv {

// The form shows in the window that the process works in; what is there meanwhile waits, and comes
// back as it was. It has scroll bars if that has them, unless the caller wants it otherwise. False:
// the user cancelled, or the table has no such form.
bool RunQueryByForm(int16_t table, std::vector<QueryCriterion>& lines,
                    std::optional<bool> scrollBars = std::nullopt);

}  // namespace zv
