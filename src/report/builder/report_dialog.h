// The dialog in which the user designs a report of a table: its fields at the left, the groups
// below them, the report itself beside.
#pragma once

#include <cstdint>
#include <string>

namespace zv {

struct QuickReportOptions {
  bool showsRelated = true;    // the fields of related tables, too
  bool beginsWithList = true;  // a new report has the columns of the list that shows
  bool hasSearch = true;       // a field to search in the list of fields
  bool isFresh = false;        // begins empty, and the table keeps its own report
  std::string document;        // opens with this one; empty: with the table's own
};
struct QuickReportResult {
  bool isAccepted = false;
  std::string bytes;  // of the report as it was left
};
// Each table has a report of its own, which the process keeps until it ends (table_designs.h).
QuickReportResult OpenQuickReportForTable(int16_t table, const QuickReportOptions& options = {});

// Enters the dialog in the menus, and the area that any form can have.
void InstallQuickReports();
void InstallReportAreas();

}  // namespace zv
