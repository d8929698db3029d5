// The right to change the tables of the database, which one user has at a time, and taking over
// what other clients changed in them.
#pragma once

#include "data/structure/table_definition.h"

namespace zv {

// Orders those who load definitions again or change them, see gStructureLock. False: another
// process has it, and kept it too long. The main program and update callbacks never wait.
bool WaitStructureLock();
void ReleaseStructureLock();

// To change the fields of a table or subtable. Calls nest. False: the structure is busy, or another
// user has the table.
bool BeginTableStructureAccess(TableDefinition table);
void EndTableStructureAccess(TableDefinition table);

// To add tables. False: another user or process is doing so.
bool AcquireTableListEditLock();
void ReleaseTableListEditLock();
void ShowStructureBusyAlert();

// Gives every process what it needs of a table that was changed.
void ForEachProcessReloadTable(TableDefinition table);

// Tables and fields that others added become known with the signs of life to the server.
void InstallTableReload();

}  // namespace zv
