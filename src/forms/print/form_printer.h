// Printing the records of a table with its output form: heads and feet of pages, groups with their
// sums, and a detail for each record.
#pragma once

#include <cstdint>
#include <optional>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {

struct PrintRequest {
  bool withoutDialogs = false;
  bool keepSettings = false;       // of the job, else those of the form are used
  bool currentRecordOnly = false;  // else all of the selection
  // Records may belong to another group than when they were sorted: without this it comes twice.
  bool groupsFollowChanges = false;
  // If there are any, they hold in place of the form's own, and follow what the user changes.
  std::optional<PrintRecord>* chosenSettings = nullptr;
};
// The main window says that the table is printed, or what it shows again.
void ShowPrintingInTitle(int16_t table, bool isPrinting);

// Makes a record of the selection that is printed the current one. None is loaded if others have
// deleted it; one that can't be read ends the printing.
void LoadPrintedRecord(std::optional<int32_t> record, int16_t table, FollowRelations follow);

// Behind each record of the table. What was printed lacks the fields of related ones that couldn't
// be read, which has been reported.
void StopUnlessRelatedAreRead(int16_t table);

// The same, and behind methods. One that can't be selected again ends the printing, too.
void KeepPrintedSelection(WalkedSelection& selection);

// Ends the job that prints the records of a table. False: there is no whole document. The user is
// told of an error, but not of what he has cancelled.
bool CloseTableDocument(int16_t table, bool isPrinted);

// Ends with the OK code 1 when all was printed, else 0.
void PrintFormRecords(int16_t table, const PrintRequest& request);

}  // namespace zv
