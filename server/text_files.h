#pragma once

// Files that clients get copies of. Among them are plug-ins, as the text of the database names them.

#include <cstdint>

namespace zv::server {

class Store;
struct DatabaseText;

// Those that are there and have others in their place now get a later date, by which clients know
// it. What the text doesn't name stays.
void PutFiles(Store& store, const DatabaseText& text, uint32_t date);

}  // namespace zv::server
