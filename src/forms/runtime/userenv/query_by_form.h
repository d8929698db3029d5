// Searching by example: the input form of the table takes what is looked for. Signs in front of a
// text compare: "#" finds other values, "<", "<=", ">" and ">=" those below or above.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "data/records/query_run.h"
#include "forms/model/runtime/entry_host.h"

namespace zv {

using TypedCriteria = std::map<int16_t, EntryHost::Criterion>;  // by field

// The form shows in the window that the process works in; what is there meanwhile waits, and comes
// back as it was. It has scroll bars if that has them, unless the caller wants it otherwise. False:
// the user cancelled, or the table has no such form. The form begins with what is `givenUp`, and
// leaves there what the user has typed when he cancels.
bool RunQueryByForm(int16_t table, std::vector<QueryCriterion>& lines,
                    std::optional<bool> scrollBars = std::nullopt,
                    TypedCriteria* givenUp = nullptr);

}  // namespace zv
