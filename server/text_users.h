#pragma once

// Users and groups of a database's text. Who has been renamed or deleted in the program stays so.

#include <cstdint>
#include <vector>

namespace zv::server {

class Store;
struct DatabaseText;

// Which groups of the database those of the text are, whatever they are called by now. New ones
// have the numbers behind the last.
std::vector<int16_t> NumbersOfGroups(Store& store, const DatabaseText& text);
// Users and groups that are new in the text.
void AddUsers(Store& store, const DatabaseText& text);

}  // namespace zv::server
