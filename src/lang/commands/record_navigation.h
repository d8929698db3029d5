// Commands that move through the selection of a table and work on its current record.
#pragma once

namespace zv {

void InstallRecordNavigation();

}  // namespace zv
