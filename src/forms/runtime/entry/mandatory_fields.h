#pragma once

namespace zv {

class VFormContext;

// Tells the user about the first field of a list's entered row that must not be empty, but is, and
// leads him there. Fields that he can't fill there don't count. False: there is none.
bool CheckMandatoryInRow(VFormContext& list);

}  // namespace zv
