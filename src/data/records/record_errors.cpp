#include "data/records/record_errors.h"

#include "data/records/current_record.h"
#include "data/records/selection.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"

namespace zv {
namespace {

void Report(RecordMessage message, int16_t error, int16_t table, int32_t record) {
  if (table == 0) return gLanguageHost.ReportError(message, error);
  // A record that can't be read may be damaged; without memory or rights it isn't its fault.
  if (message == kRecordNotRead && error != kMemoryFull && error != kAccessRefusedError) {
    gLanguageHost.ReportRecordAccessError(message, error, table, record);
  } else {
    gLanguageHost.ReportDatabaseError(message, error, table, record);
  }
}

PerProcess<TableSet> gWithheld;

}  // namespace

TableSet& TablesWithheld() { return *gWithheld; }

void TellIfWithheld(int16_t table) {
  if (TablesWithheld().Has(table)) FailRecord(kRecordNotRead, kAccessRefusedError, table);
}

void FailRecord(RecordMessage message, int16_t error, int16_t table, int32_t record) {
  // Windows are drawn while the user reads that the server is lost. What they miss is no news.
  if (!gLinkHost.Current().alertShowing) Report(message, error, table, record);
  DatabaseErrorValue() = error;
  RecordAbortFlag() = true;
  ProcessOK() = 0;
  gLanguageHost.SetOKVariable();
}

void SelectNothing(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  NoteFailedSelection(*state);
  state->position = 0;
}

void FailSelection(int16_t error, int16_t table) {
  SelectNothing(table);
  FailRecord(kSelectionNotMade, error, table);
}

void FailSearch(int16_t error, int16_t table) {
  EndFailedSearch(table);
  if (error != kStoppedByUser || gLanguageHost.IsRunningMethod())
    FailRecord(kSelectionNotMade, error, table);
}

void EndFailedSearch(int16_t table) {
  if (gLanguageHost.IsRunningMethod()) SelectNothing(table);
}

}  // namespace zv
