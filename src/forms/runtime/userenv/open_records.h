// The records that are open for entry.
#pragma once

#include <string>

namespace zv {

// Those of the running process, as the user has typed them so far.
// A line for each field, its name and its value with a tab between them. Empty: none is open.
std::string TextOfOpenRecords();

// Before the program ends: each other process that shows a form comes to the front, and asks about
// its records as if the user had quit there. False: he wants to go on with one of them.
[[nodiscard]] bool LeaveRecordsOfOthers();
// The same for all that isn't stored yet, see unsaved_work.h.
[[nodiscard]] bool LeaveDatabase();

}  // namespace zv
