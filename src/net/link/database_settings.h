// Settings of the database that concern its connection, and resources that every structure has.
#pragma once

namespace zv {

// Adds what an older or incomplete structure lacks.
void CompleteStructureResources();
void ApplyDatabaseSettings();

}  // namespace zv
