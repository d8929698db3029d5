// The web server's settings as parameters of the database, which methods read and change while it
// runs.
#pragma once

namespace zv {

void InstallWebParameters();

}  // namespace zv
