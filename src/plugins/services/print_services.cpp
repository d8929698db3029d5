#include "plugins/services/services.h"

#include "net/link/process_status.h"
#include "plugins/services/command_run.h"
#include "plugins/services/table_service.h"
#include "resources/lang/print_settings.h"
#include "shell/printing/print_job.h"
#include "toolbox/graphics/printing/print_session.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {
namespace {

using Call = HostCallBlock;

enum StoringResult : int16_t { kStored = 1, kNotStored = -1 };

// --- Who prints. The session comes and goes with the printer. ---

void TryPrinter(Call& call, int16_t) {
  call.long1 = GetPrintJobOwner();
  call.long2 = call.long1 == 0;
  if (call.long1 == 0) call.error = BeginPrintJob();
}

void WaitForPrinter(Call& call, int16_t) {
  call.long1 = GetPrintJobOwner();
  call.long2 = !HoldsPrintJob();
  call.error = BeginPrintJob();
}

void ReleasePrinter(Call&, int16_t) { EndPrintJob(); }

// --- Settings ---

bool IsPrinting() { return GetPrintJobOwner() != 0; }

void LendSettings(Call& call, int16_t) {
  call.handle = call.long1 = call.long2 = call.long3 = call.long4 = 0;
  if (!IsPrinting()) return;
  PrintRecord& record = GetJobPrintRecord();
  ValidatePrintRecord(record);
  call.handle = GiveAway(GetOldPrintRecord(record));
  call.long1 = reinterpret_cast<intptr_t>(record.Settings());
  call.long2 = reinterpret_cast<intptr_t>(record.Format());
  call.long3 = reinterpret_cast<intptr_t>(GetPrintSession());
}

void StoreSettings(Call& call, int16_t) {
  call.handle = 0;
  if (!IsPrinting()) return;
  call.handle = GiveAway(PrintRecordBuildStored(GetJobPrintRecord()));
  call.error = call.handle ? kStored : kNotStored;
}

void RestoreSettings(Call& call, int16_t) {
  if (!IsPrinting()) return;
  const Handle stored = HandleOfCall(call);
  PrintRecord& record = GetJobPrintRecord();
  const bool isApplied =
      IsHandleValid(stored) &&
      PrintRecordApplyStored(record, {*stored, static_cast<size_t>(GetHandleSize(stored))});
  if (isApplied && call.long1 > 0) ResetPrintRange(record);
  call.error = isApplied ? kStored : kNotStored;
}

void SwapSettings(Call& call, int16_t) {
  const Handle stored = HandleOfCall(call);
  const bool exists = IsHandleValid(stored);
  if (exists) SwapPrintRecordBytes(stored);
  call.error = exists ? kStored : kNotStored;
}

void SetDestination(Call& call, int16_t) {
  constexpr int32_t kDestinationOption = 9;
  if (call.long1 < kPrintToPrinter || call.long1 > kPrintToFax) return;
  CommandArgument arguments[3];
  for (CommandArgument& argument : arguments) argument.value.type = kZvLongint;
  arguments[0].value.longint = kDestinationOption;
  arguments[1].value.longint = static_cast<int32_t>(call.long1);
  const PView path(call.text);
  OwnedValue text;
  SetValueFromText(path, text);
  CopyValue(text, arguments[2].value);
  RunCommand(kSetPrintOptionCommand, std::span(arguments).first(path.empty() ? 2 : 3));
}

// --- The printer ---

void TellPrinter(Call& call, int16_t) {
  PBuffer(call.text).Assign(ValueText(RunCommand(kGetCurrentPrinterCommand)).substr(0, 255));
}

void ChoosePrinter(Call& call, int16_t) {
  CommandArgument argument;
  OwnedValue name;
  SetValueFromText(PView(call.text), name);
  CopyValue(name, argument.value);
  RunCommand(kSetCurrentPrinterCommand, {&argument, 1});
  call.error = ProcessOK() == 0;
}

constexpr HostService kServices[] = {
    {kZvTryPrinter, TryPrinter},
    {kZvTryPrintSession, TryPrinter},
    {kZvWaitForPrinter, WaitForPrinter},
    {kZvWaitForPrintSession, WaitForPrinter},
    {kZvReleasePrinter, ReleasePrinter},
    {kZvReleasePrintSession, ReleasePrinter},
    {kZvPrintSettings, LendSettings},
    {kZvStorePrintSettings, StoreSettings},
    {kZvRestorePrintSettings, RestoreSettings},
    {kZvSwapPrintSettings, SwapSettings},
    {kZvSetPrintDestination, SetDestination},
    {kZvPrinterName, TellPrinter},
    {kZvChoosePrinter, ChoosePrinter},
};

}  // namespace

void InstallPrintServices() { RegisterHostServices(kServices); }

}  // namespace zv
