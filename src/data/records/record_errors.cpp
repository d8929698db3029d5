#include "data/records/record_errors.h"

#include "data/records/current_record.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"

namespace zv {
namespace {

void Report(RecordMessage message, int16_t error, int16_t table, int32_t record) {
  // A record that can't be read may be damaged; without memory it isn't its fault.
  if (message == kRecordNotRead && error != kMemoryFull) {
    gLanguageHost.ReportRecordAccessError(message, error, table, record);
  } else {
    gLanguageHost.ReportDatabaseError(message, error, table, record);
  }
}

}  // namespace

void FailRecord(RecordMessage message, int16_t error, int16_t table, int32_t record) {
  // Windows are drawn while the user reads that the server is lost. What they miss is no news.
  if (!gLinkHost.Current().alertShowing) Report(message, error, table, record);
  DatabaseErrorValue() = error;
  RecordAbortFlag() = true;
}

}  // namespace zv
