// Commands that keep sets of records in documents.
#pragma once

namespace zv {

void InstallSetDocuments();

}  // namespace zv
