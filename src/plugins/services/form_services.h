#pragma once

namespace zv {

// What plug-ins and the toolbox ask of the form that their process runs.
void InstallFormServices();

}  // namespace zv
