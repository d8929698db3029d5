// Where users list, search and enter the records of all tables: the main window with its list, the
// palette of the tables and the program's own menus.
#pragma once

namespace zv {

// The life of the application's process once the database is open. Ends when the user quits, the
// session ends, or at once when he may not work here.
void UserEnvironmentRun();

// Lets scripts that play the user find the objects of forms, see UiResolver.
void InstallUserEnvironment();

}  // namespace zv
