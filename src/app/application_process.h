// The first process of a session: it opens the database and lets the user work with it.
#pragma once

namespace zv {

void ApplicationProcess();

}  // namespace zv
