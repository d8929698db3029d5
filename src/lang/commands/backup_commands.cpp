/*
 * Runs a backup, and tells methods about the last and next backup and the last restore. The two
 * information commands fetch stored settings, choose by the number in argument 1 and write into
 * the variables of arguments 2 and 3. If the settings can't be fetched, these variables keep what
 * they have. The server tasks are refused with an error.
 */
#include "lang/commands/backup_commands.h"

#include "lang/interp/run/command_args.h"
#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/target_args.h"
#include "resources/lang/backup_commands.h"
#include "users/backups/backup_info.h"

namespace zv {
namespace {

constexpr int32_t kMoment = 0, kOutcome = 2, kNextMoment = 4;

void SetMoment(const CommandParams& params, const BackupMoment& moment) {
  SetArgumentDate(params, 2, {moment.date.day, moment.date.month, moment.date.year});
  SetArgumentTime(params, 3, moment.time);
}

// The backup returns 0 for success, which alone makes OK true.
void BackUp(CommandParams&) { SetOK(BackUpDatabase() == 0); }

void BackupInfo(CommandParams& params) {
  BackupSettings settings;
  std::string place;
  if (!FetchBackupSettings(settings, place)) return;
  switch (ArgLongint(params, 1)) {
    case kMoment:
      // While the number of the current set is 0, an empty moment is given instead of the stored
      // one.
      SetMoment(params, settings.currentSet == 0 ? BackupMoment() : settings.last);
      break;
    case kOutcome:
      SetArgumentLongint(params, 2, settings.status);
      SetVariableArgumentString(params, 3, BackupStatusText(settings.status).View());
      break;
    case kNextMoment: SetMoment(params, BackupNextDate(settings, CurrentMoment())); break;
    default: break;
  }
}

void RestoreInfo(CommandParams& params) {
  BackupMoment last;
  if (!FetchRestoreSettings(last)) return;
  const int32_t what = ArgLongint(params, 1);
  if (what == kMoment) SetMoment(params, last);
  if (what != kOutcome) return;
  // The outcome of a restore is given as 0 with an empty text. Other numbers than these two change
  // nothing.
  SetArgumentLongint(params, 2, 0);
  SetVariableArgumentString(params, 3, {});
}

// What former servers did by these is done by the server itself.
template <int16_t kError>
void RefuseServerTask(CommandParams& params) {
  // OK is already false when the error is raised.
  SetOK(false);
  RaiseError(params, kError);
}

}  // namespace

void InstallBackupCommands() {
  RegisterCommand(kBackUpCommand, BackUp);
  RegisterCommand(kBackupInfoCommand, BackupInfo);
  RegisterCommand(kRestoreInfoCommand, RestoreInfo);
  RegisterCommand(kServerTask1Command, RefuseServerTask<1421>);
  RegisterCommand(kServerTask2Command, RefuseServerTask<1414>);
  RegisterCommand(kServerTask3Command, RefuseServerTask<1414>);
}

}  // namespace zv
