#pragma once

namespace zv {

// What methods have open in XML ends with the database.
void InstallXml();

}  // namespace zv
