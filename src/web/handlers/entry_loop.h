// Forms that visitors enter in their browsers, in place of the loop that waits for events.
#pragma once

namespace zv {

void InstallWebEntry();

// What the visitor was told while no form of his was open to say it: it has a page of its own, and
// the reply that a method has chosen comes behind that.
void ShowMessageLeft();

}  // namespace zv
