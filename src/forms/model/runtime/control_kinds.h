// Which class runs which fields and active objects.
#pragma once

namespace zv {

void InstallFormControls();

}  // namespace zv
