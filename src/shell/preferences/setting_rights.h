// Which settings the current user can't change: the server would refuse them.
#pragma once

namespace zv {

struct DialogContext;

// Again after each hit: pages enable what belongs to a choice.
void DimOthersSettings(DialogContext& dialog);

}  // namespace zv
