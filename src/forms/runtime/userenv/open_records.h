// The records that the running process has open for entry, as the user has typed them so far.
#pragma once

#include <string>

namespace zv {

// A line for each field, its name and its value with a tab between them. Empty: none is open.
std::string TextOfOpenRecords();

}  // namespace zv
