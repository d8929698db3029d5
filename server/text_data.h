#pragma once

// The records that the text of a database names files of.

#include "server/database_text.h"
#include "server/records.h"
#include "server/resources.h"

namespace zv::server {

// Inside a Change. Throws TextFault. `resources`: with the library of pictures.
void AddRecords(Records& records, DatabaseResources& resources, const Schema& schema,
                const DatabaseText::Data& data);

}  // namespace zv::server
