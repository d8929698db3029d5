// Commands that tell for what a method runs, and where the records of a table stand.
#pragma once

namespace zv {

void InstallStateQueries();

}  // namespace zv
