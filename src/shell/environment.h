// Which of its environments the program shows.
#pragma once

namespace zv {

// The user environment with its own menus; off while a database's menus or its design are shown.
inline bool gUserEnvironmentIsOn = false;

bool IsDesignProcess();       // the running one
bool IsApplicationProcess();  // the one that opened the database

}  // namespace zv
