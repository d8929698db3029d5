// Forms that visitors enter in their browsers, in place of the loop that waits for events.
#pragma once

namespace zv {

void InstallWebEntry();

}  // namespace zv
