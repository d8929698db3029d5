/*
 * Answers commands about the machine, its folders, the database, the program and its user, and
 * lets methods change a few settings. InstallSystemCommands ties each handler to its command
 * number; a handler then reads its arguments from CommandParams and leaves its answer there. The
 * handlers keep no state of their own but read and change shared objects such as gSettings,
 * gSession, gProcesses and gDebugger. Names of the data and log files are asked of the server
 * through NameFromServer, and a refusal leaves those two text results unset. Several numbers lead
 * to handlers with a fixed answer or no effect.
 */
#include "lang/commands/system_commands.h"

#include <cmath>
#include <optional>
#include <string>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/process_globals.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "platform/base/clock.h"
#include "platform/ui/sound.h"
#include "resources/lang/errors.h"
#include "resources/lang/system_commands.h"
#include "shell/base/folder_paths.h"
#include "shell/preferences/preferences_dialog.h"
#include "shell/progress.h"
#include "shell/session.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/host/machine_info.h"
#include "users/access/access_tests.h"
#include "web/pages/web_folder.h"

namespace zv {
namespace {

// --- The machine and its user ---

template <SystemInfo kInfo>
void SystemText(CommandParams& params) {
  PStr<255> text;
  GetSystemInfoString(kInfo, text);
  SetResultText(params, text.View());
}

// The result is the error code, while the answer itself goes into the second argument if there is
// one. A selector shorter than four characters gives -1 and leaves that argument as it was.
void SystemValue(CommandParams& params) {
  const std::string_view selector = ArgText(params, 1);
  if (selector.size() < 4) return SetResultNumber(params, -1);
  int32_t answer = 0;
  // The selector is read as one 32-bit number, which needs the four bytes that the test above has
  // made sure of.
  const OSErr error = Gestalt(ByteReader(selector).U32(), &answer);
  // Written after an error too, so a method has to look at the result before it uses the answer.
  if (HasArg(params, 2)) SetArgumentLongint(params, 2, answer);
  SetResultNumber(params, error);
}

void MakeBeep(CommandParams& params) {
  constexpr int16_t kUsualLength = 30;
  const int16_t length = HasArg(params, 1) ? ArgInteger(params, 1) : kUsualLength;
  // Only a missing argument gets the usual length: an explicit zero or a negative one makes no
  // sound.
  if (length > 0) SysBeep(length);
}

void Ticks(CommandParams& params) { SetResultNumber(params, TickCount()); }

// --- Folders ---

void FolderPath(CommandParams& params) {
  const PStr<255> path = GetFolderPathByType(ArgLongint(params, 1));
  SetResultText(params, path.View());
  // OK is the only sign of failure here; the empty path is still given as the result.
  SetOK(!path.IsEmpty());
}

void SystemFolderPath(CommandParams& params) {
  SetResultText(params, GetSystemFolderPath(ArgLongint(params, 1)).View());
}
void TemporaryFolderPath(CommandParams& params) {
  SetResultText(params, GetTemporaryFolderPath().View());
}
void ApplicationFolderPath(CommandParams& params) {
  SetResultText(params, GetAppFolderGrandparentPath().View());
}

void WebFolderPath(CommandParams& params) {
  // The root folder is asked for only once it has been resolved. Otherwise the result is an empty
  // text and OK is 0.
  const bool isThere = WebResolveRootFolder(false);
  SetResultText(params, isThere ? FolderPathText(WebRootFolder()) : std::string());
  SetOK(isThere);
}

// --- The database and the program ---

// Nothing: it refuses, which has been reported.
std::optional<std::string> NameFromServer(RequestCode request) {
  const ServerReply reply = sendxrequest(request);
  ReportRefusal(reply.Error());
  if (reply.Error() != 0) return std::nullopt;
  // A copy, since the reply ends with this function, and cut to the first 255 bytes.
  return std::string(reply.Bytes().substr(0, 255));
}

void DataFileName(CommandParams& params) {
  // No argument means the first data file. Any number but 1 gives an empty text without asking the
  // server, and a refusal leaves the result unset.
  const bool isFirst = !HasArg(params, 1) || ArgLongint(params, 1) == 1;
  const auto name = isFirst ? NameFromServer(req_dataname) : std::string();
  if (name) SetResultText(params, *name);
}

void DataFileNames(CommandParams& params) {
  // The server is asked only if there is an array to fill. After a refusal the array still gets
  // its one element, an empty text.
  if (TypedValue* names = BeginResultTextArray(params, 1))
    AppendResultArrayElement(*names, NameFromServer(req_dataname).value_or(std::string()));
}

void LogFileName(CommandParams& params) {
  const auto name = NameFromServer(req_logname);
  if (name) SetResultText(params, *name);
  // OK needs a name with something in it: a refusal and an empty name both clear it, though only
  // the empty name is also set as the result.
  SetOK(name && !name->empty());
}

void ServerName(CommandParams& params) { SetResultText(params, gCurrentServer.name.View()); }

void ProgramVersion(CommandParams& params) {
  const auto version = static_cast<uint32_t>(gSettings.applicationVersion);
  std::string digits;
  // Writes hexadecimal digits from the highest down: eight with a star, else the lowest four. A
  // version of 0x12345678 gives 12345678 with the star and 5678 without.
  for (int shift = HasStar(params, 1) ? 28 : 12; shift >= 0; shift -= 4)
    digits += "0123456789ABCDEF"[version >> shift & 0xF];
  SetResultText(params, digits);
}

void IsCompiled(CommandParams& params) { SetResultBoolean(params, gCompiledVariables.AreUsed()); }

void CurrentUser(CommandParams& params) {
  SetResultText(params, gUserHost.Identity(gProcesses.Current()).name.View());
}

void Quit(CommandParams&) {
  // Noted before QuitSession is called, so that it is already known while the session ends.
  gSession.quittingProcess = gProcesses.Current();
  QuitSession();
}

// --- The running method ---

void StopMethod(CommandParams&) {
  constexpr int16_t kStopped = 2000;
  // The handler stops nothing itself: it leaves the code as the pending runtime error and returns.
  PendingRuntimeError() = kStopped;
}

void EndTrace(CommandParams&) {
  gDebugger.CloseTraceWindow();
  // Without a task user there is no trace mark to clear, and only the window is closed.
  if (TaskUser* user = CurrentTaskUser()) user->isTraced = false;
}

// --- Settings ---

void SetDefaultCentury(CommandParams& params) {
  const int32_t century = ArgLongint(params, 1);
  Settings& settings = ChangeSettingsOfMethods();
  // Clamped while still 32 bits wide: 70000 narrowed first would wrap to 4464 and could pass for a
  // valid century.
  settings.century = static_cast<int16_t>(std::clamp(century, 0, kLastYear / 100));
  // Only the last two digits count, so 1985 gives 85. The remainder of a negative number is
  // negative or zero and becomes 0. Without this argument the old pivot stays.
  if (HasArg(params, 2))
    settings.centuryPivot = static_cast<int16_t>(std::max(ArgLongint(params, 2) % 100, 0));
}

// What stored methods of older databases call.

void DoNothing(CommandParams&) {}
void ClearOK(CommandParams&) { SetOK(false); }
// Whether a text, a picture or a BLOB begins with anything but a zero.
void BeginsWithByte(CommandParams& params) {
  const TypedValue& value = ArgValue(params, 1);
  std::string_view bytes = ArgText(params, 1);
  // Pictures and BLOBs have their bytes in a handle, so these replace what ArgText gave. A null
  // handle counts as empty, and an empty value answers false below.
  if (const Handle data = value.bytes.data; value.type == kZvPicture || value.type == kZvBlob)
    bytes = data ? std::string_view(*data, size_t(GetHandleSize(data))) : std::string_view();
  SetResultBoolean(params, !bytes.empty() && bytes[0] != 0);
}

// The number that a module gives to a resource: there are no modules, so it is its own.
void ResourceOfModule(CommandParams& params) {
  SetOK(false);
  // Narrowed to 16 bits: 128 stays 128, and 65664 also comes back as 128.
  SetResultNumber(params, static_cast<int16_t>(ArgLongint(params, 3)));
}
// Makes one handler for each fixed answer. The arguments are not looked at.
template <int32_t kNumber>
void AnswerNumber(CommandParams& params) {
  SetResultLongint(params, kNumber);
}

void SquareRoot(CommandParams& params) {
  // The type is set along with the value, since a TypedValue is read by its type.
  params.result.type = kZvReal;
  params.result.real = std::sqrt(ArgReal(params, 1));
}

void OpenPreferences(CommandParams& params) {
  const bool isAllowed = IsCurrentUserDesignerOrAdmin();
  if (!isAllowed) Alert(kMayNotChangePreferencesText);
  // The dialog opens only for those who are allowed, because && stops at the first false. A
  // refused user and a dialog that reports false both leave OK at 0.
  SetOK(isAllowed && RunPreferencesDialog(ArgText(params, 1)));
}

}  // namespace

void InstallSystemCommands() {
  RegisterCommand(kComputerNameCommand, SystemText<kComputerName>);
  RegisterCommand(kComputerUserCommand, SystemText<kLoginName>);
  RegisterCommand(kSystemValueCommand, SystemValue);
  RegisterCommand(kBeepCommand, MakeBeep);
  RegisterFunction(kTickCountCommand, Ticks);
  RegisterCommand(kFolderPathCommand, FolderPath);
  RegisterCommand(kSystemFolderPathCommand, SystemFolderPath);
  RegisterCommand(kTemporaryFolderPathCommand, TemporaryFolderPath);
  RegisterCommand(kApplicationFolderPathCommand, ApplicationFolderPath);
  RegisterCommand(kWebFolderPathCommand, WebFolderPath);
  RegisterCommand(kDataFileNameCommand, DataFileName);
  RegisterCommand(kDataFileNamesCommand, DataFileNames);
  RegisterCommand(kLogFileNameCommand, LogFileName);
  RegisterCommand(kServerNameCommand, ServerName);
  RegisterCommand(kProgramVersionCommand, ProgramVersion);
  RegisterCommand(kIsCompiledCommand, IsCompiled);
  RegisterCommand(kCurrentUserCommand, CurrentUser);
  RegisterCommand(kQuitProgramCommand, Quit);
  RegisterCommand(kStopMethodCommand, StopMethod);
  RegisterCommand(kEndTraceCommand, EndTrace);
  RegisterCommand(kSetDefaultCenturyCommand, SetDefaultCentury);
  RegisterFunction(kSquareRootCommand, SquareRoot);
  RegisterCommand(kLogEventCommand, DoNothing);  // this platform has no log for it
  RegisterCommand(kShowProgressCommand, [](CommandParams&) { SetProgressShown(true); });
  RegisterCommand(kHideProgressCommand, [](CommandParams&) { SetProgressShown(false); });
  RegisterFunction(k294Command, BeginsWithByte);
  RegisterCommand(kOpenPreferencesCommand, OpenPreferences);
  RegisterCommand(k311Command, DoNothing);
  RegisterCommand(k361Command, ClearOK);
  RegisterCommand(k699Command, ResourceOfModule);
  RegisterCommand(k910Command, ClearOK);
  RegisterFunction(k369Command, AnswerNumber<0>);
  RegisterFunction(k398Command, AnswerNumber<0>);
  RegisterFunction(k494Command, AnswerNumber<4>);
}

}  // namespace zv
