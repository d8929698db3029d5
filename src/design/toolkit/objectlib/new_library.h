// What an object library has from the beginning: the structure of a database with one table.
#pragma once

#include "net/protocol/structure_records.h"
#include "platform/files/catalog.h"

namespace zv {

// An empty one, in place of what is there.
[[nodiscard]] OSErr WriteNewLibrary(const FSSpec& document);

// How the list of forms has an object.
FormRecord NewLibraryEntry(PView name, int16_t form);

}  // namespace zv
