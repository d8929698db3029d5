#include "plugins/services/services.h"

#include <algorithm>
#include <array>

#include "data/assets/server_files.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/task_user.h"
#include "net/link/database_parameters.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "plugins/plugin_table.h"
#include "plugins/services/table_service.h"
#include "shell/base/folder_paths.h"
#include "shell/base/locations.h"
#include "shell/environment.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/files/safe_file_name.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

using Call = HostCallBlock;

std::string_view GivenBytes(const Call& call) {
  return call.handle && call.long2 > 0
             ? std::string_view(AtAddress<const char>(call.handle), static_cast<size_t>(call.long2))
             : std::string_view();
}

void AnswerReply(Call& call, ServerReply reply) {
  call.error = reply.Error();
  call.handle = call.error == 0 ? GiveAway(reply.TakeBody()) : 0;
}

// --- Files that the server keeps, known by a name and two numbers ---

ServerFile FileOf(const Call& call) {
  return {PView(call.text), static_cast<uint32_t>(call.long3), static_cast<uint32_t>(call.long4)};
}

void ReadFile(Call& call, int16_t) {
  call.handle = 0;
  if (call.text[0] != 0) AnswerReply(call, ReadServerFile(FileOf(call)));
}

void WriteFile(Call& call, int16_t) {
  call.error =
      call.text[0] == 0 ? int16_t{kZvNoMemory} : WriteServerFile(FileOf(call), GivenBytes(call));
}

void TellWhetherFileExists(Call& call, int16_t) { call.long1 = ServerFileExists(FileOf(call)); }

// --- Data blocks, known by three numbers ---

ByteWriter DataRequest(const Call& call) {
  ByteWriter body;
  body.U16(static_cast<uint16_t>(call.long1));
  body.U32(static_cast<uint32_t>(call.long3));
  body.U16(static_cast<uint16_t>(call.long4));
  return body;
}

void ReadData(Call& call, int16_t) {
  ByteWriter body = DataRequest(call);
  body.Zeros(2);
  AnswerReply(call, sendxrequest(req_readdata, body.View()));
}

void WriteData(Call& call, int16_t) {
  ByteWriter body = DataRequest(call);
  body.Bytes(GivenBytes(call));
  call.error = sendxrequest(req_writedata, body.View()).Error();
}

void TellUsage(Call& call, int16_t) {
  const ServerReply reply = sendxrequest(req_serverusage);
  ByteReader reader = reply.Reader(ServerByteOrder());
  call.long1 = reader.S32();
  call.long2 = reader.S32();
}

// --- Users and groups: those that the designer made, then those of the administrator ---

constexpr size_t kNameWidth = 32;

void AnswerNames(Call& call, const ByteWriter& names) {
  call.handle = reinterpret_cast<intptr_t>(NewHandleOf(names.Data(), names.Size()));
  if (!call.handle) call.error = kZvNoMemory;
}

void ListUsers(Call& call, int16_t) {
  const std::shared_ptr<const UserTables> tables = CurrentUserTables();
  ByteWriter names;
  const auto add = [&](int step) {
    intptr_t count = 0;
    for (int id = step; tables && tables->User(static_cast<int16_t>(id)); id += step, ++count)
      names.PStringSlot(tables->User(static_cast<int16_t>(id))->name.View(), kNameWidth);
    return count;
  };
  call.long1 = add(1);
  call.long2 = add(-1);
  AnswerNames(call, names);
}

void ListGroups(Call& call, int16_t) {
  const std::shared_ptr<const UserTables> tables = CurrentUserTables();
  ByteWriter names;
  const auto add = [&](const std::vector<UserGroup>& groups) {
    for (const UserGroup& group : groups) names.PStringSlot(group.name.View(), kNameWidth);
    return std::ssize(groups);
  };
  call.long1 = tables ? add(tables->FirstGroups()) : 0;
  call.long2 = tables ? add(tables->SecondGroups()) : 0;
  AnswerNames(call, names);
}

// --- The program ---

PerProcess<bool> gIsQuiet;  // a plug-in has asked for the mark

void NoteInterest(Call& call, int16_t) { *gIsQuiet = call.long1 == 0; }

// Bits of the flags, counted from the highest.
constexpr intptr_t Flag(int bit) { return intptr_t{1} << (31 - bit); }

void DescribeHost(Call& call, int16_t) {
  enum { kAlways1 = 1, kWantsMessages = 3, kIsCompiled = 4, kAlways5 = 5, kServesWeb = 7 };
  const TaskUser* user = CurrentTaskUser();
  call.handle = call.long4 = 0;
  call.flag2 = 0;
  std::ranges::fill(call.name, uint8_t{0});
  const VMacResFile* file = VEngine::GetHostResFile();
  call.long5 = file ? file->GetFileReference() : CurResFile();
  call.long2 = gSettings.applicationVersion;
  PBuffer(call.text).Assign(gCurrentServer.name);
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  int32_t number = 0;
  int16_t volume = 0;
  if (folder) folder->GetVolumeAndNodeID(&number, &volume, true);
  call.dateDay = volume;
  call.long3 = number;
  call.long1 = Flag(kAlways1) | Flag(kAlways5);
  if (!*gIsQuiet) call.long1 |= Flag(kWantsMessages);
  if (gCompiledVariables.AreUsed()) call.long1 |= Flag(kIsCompiled);
  if (user && user->isWeb) call.long1 |= Flag(kServesWeb);
}

void TellEnvironment(Call& call, int16_t) {
  enum : intptr_t { kDesign = 0, kUserEnvironment = 1, kOwnMenus = 2 };
  call.long1 = gUserEnvironmentIsOn ? kUserEnvironment : IsDesignProcess() ? kDesign : kOwnMenus;
}

void UseParameter(Call& call, int16_t) {
  const auto value = static_cast<int32_t>(call.long2);
  call.long1 = DatabaseParameter(call.shortArg1, static_cast<int32_t>(call.long1),
                                 call.flag1 == 1 ? std::optional(value) : std::nullopt);
}

void TellValueSize(Call& call, int16_t) {
  constexpr int16_t kUnknownKind = -9941;
  const bool isReal = call.long5 == intptr_t{"real"_4} || call.long5 == intptr_t{"reel"_4};
  call.shortArg3 = isReal ? int16_t{sizeof(double)} : int16_t{0};
  if (!isReal) call.error = kUnknownKind;
}

// The last one, when several have this id.
void FindPlugin(Call& call, int16_t) {
  call.long2 = FindPluginById(static_cast<int16_t>(call.long1));
  const PlugInRecord* plugin = PluginOfNumber(static_cast<int32_t>(call.long2));
  call.handle = plugin ? plugin->data : 0;
}

// --- Places ---

// In the preferences folder, as if the database had a folder of its own there.
void TellDatabasePath(Call& call, int16_t) {
  PStr<255> folder;
  SafeFileName(VText(gCurrentServer.name)).ToPString(folder);
  const std::string path = std::string(GetLocationPath(kPreferencesFolder, false).View()) +
                           std::string(folder.View()) + ":";
  PBuffer(call.text).Assign(path.size() <= 255 ? PView(path) : PView());
}

void TellFolder(Call& call, int16_t) {
  const PStr<255> path = call.long3 == intptr_t{"GZvF"_4}
                             ? GetFolderPathByType(static_cast<int32_t>(call.long1))
                             : GetLocationPath(kPreferencesFolder, false);
  PBuffer(call.text).Assign(path);
}

constexpr HostService kServices[] = {
    {kZvReadServerFile, ReadFile},
    {kZvWriteServerFile, WriteFile},
    {kZvServerFileExists, TellWhetherFileExists},
    {kZvReadServerData, ReadData},
    {kZvWriteServerData, WriteData},
    {kZvServerUsage, TellUsage},

    {kZvUserNames, ListUsers},
    {kZvGroupNames, ListGroups},

    {kZvHostInformation, DescribeHost},
    {kZvNoteInterest, NoteInterest, true},
    {kZvEnvironment, TellEnvironment},
    {kZvFindPlugin, FindPlugin},
    {kZvValueSize, TellValueSize},
    {kZvDatabaseParameter, UseParameter},

    {kZvDatabaseFolder,
     [](Call& call, int16_t) { PBuffer(call.text).Assign(GetAppFolderGrandparentPath()); }},
    {kZvDatabasePath, TellDatabasePath},
    {kZvFolderPath, TellFolder},
};

}  // namespace

void InstallProgramServices() { RegisterHostServices(kServices); }

}  // namespace zv
