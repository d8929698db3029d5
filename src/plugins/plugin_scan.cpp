#include "plugins/plugin_scan.h"

#include <algorithm>
#include <optional>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/document_types.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/resource_files.h"
#include "net/link/database_steps.h"
#include "net/link/request_link.h"
#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "platform/files/modules.h"
#include "plugins/built_in_plugins.h"
#include "plugins/plugin_call.h"
#include "plugins/plugin_table.h"
#include "resources/lang/errors.h"
#include "resources/lang/plugins.h"
#include "shell/base/locations.h"
#include "shell/help/help_files.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/folder_iterator.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr OSType kPluginType = "ZvCB"_4, kBundleType = "BNDL"_4;
constexpr ResType kFamilyResource = "ZvSG"_4, kVersionResource = "ZvID"_4;
constexpr int16_t kNoFile = -1;

// What the structure has stored about the plug-ins that its methods use, in their order there.
std::vector<PStr<31>> gUsedPlugins;
int16_t gNewestFile = kNoFile;  // where searches in all plug-ins begin

bool SameName(PView a, PView b) { return CompareKeyStrings(a, b) == kTextsEqual; }

// --- Versions ---

// What a file says under a type and an id; empty without it.
std::string_view VersionResource(int16_t file, ResType type, int16_t id) {
  const StResFile current(file);
  const Handle resource = Get1Resource(type, id);
  return resource ? std::string_view(*resource, size_t(GetHandleSize(resource)))
                  : std::string_view();
}

std::optional<uint16_t> FamilyOf(int16_t file) {
  ByteReader bytes(VersionResource(file, kFamilyResource, 0));
  const uint16_t family = bytes.U16();
  return bytes.Ok() ? std::optional(family) : std::nullopt;
}

// The file's own version under its own family, under another one the oldest that it accepts of it.
std::optional<uint16_t> VersionFor(int16_t file, uint16_t family) {
  ByteReader bytes(VersionResource(file, kVersionResource, static_cast<int16_t>(family)));
  bytes.PString();
  const uint16_t version = bytes.U16();
  return bytes.Ok() ? std::optional(version) : std::nullopt;
}

int16_t ProgramFile() {
  const StStructureResFile structure;
  return HomeResFile(GetResource(kFamilyResource, 0));
}

bool IsCompatible(int16_t file) {
  const PluginCompatibility result = CheckPluginCompatibility(ProgramFile(), file);
  return result == kCompatible || result == kPluginHasNoVersion;
}

// --- Code ---

struct PluginCode {
  ZvPluginEntry entry = nullptr;
  PluginKind kind = kForeignPlugin;
};

void ReportNoCode(PView plugin, PView reason) {
  ShowErrorDialog(GetIndexedString(kPluginNotUsableText), plugin, reason, kFragmentNotLoadable);
}

PluginCode LoadPluginFragment(const FSSpec& file, PView plugin) {
  FragmentConnection connection = nullptr;
  void* entry = nullptr;
  Str255 reason = {0};
  GetDiskFragment(file, &connection, &entry, reason);
  if (connection) CloseConnection(&connection);  // the code stays
  if (entry) return {reinterpret_cast<ZvPluginEntry>(entry), kFragmentPlugin};
  ReportNoCode(plugin, PView(reason));
  return {};
}

// Older ones have their code in a file beside the contents.
PluginCode LoadPluginBundle(CFBundle& bundle, const VFolder& folder, PView plugin) {
  Str255 reason = {0};
  OSType type = 0;
  CFBundleGetPackageInfo(&bundle, &type, nullptr);
  const bool isLoaded = CFBundleLoadExecutable(&bundle, reason);
  if (isLoaded && (type == kPluginType || type == kBundleType)) {
    if (void* entry = CFBundleGetFunctionPointerForName(&bundle, CFSTR("QuillPack")))
      return {reinterpret_cast<ZvPluginEntry>(entry), kBundlePlugin};
  }
  const std::unique_ptr<VPath> file =
      VFileIterator(folder, kWalkFiles | kWalkResolveAliases).First();
  FSSpec spec;
  if (file && file->GetFSSpec(spec) == 0) return LoadPluginFragment(spec, plugin);
  ReportNoCode(plugin, PView(reason));
  return {};
}

// --- One plug-in ---

enum class Outcome { kLoaded, kPassedOver, kIsTwice };

// Those of one group lie side by side for the user, so that two with one name are a mistake.
bool AreInOneGroup(int16_t a, int16_t b) {
  return (a == kPluginsOfServer) == (b == kPluginsOfServer);
}

const PlugInRecord* FindTwin(const PluginDefinition& plugin) {
  const auto found = std::ranges::find_if(Plugins(), [&](const PlugInRecord& known) {
    return plugin.id < kFirstSharedPluginId ? known.id == plugin.id
                                            : SameName(known.name, plugin.name);
  });
  return found == Plugins().end() ? nullptr : &*found;
}

int16_t AccessGroupOf(int16_t plugin) {
  const Handle group = GetPseudoResource("grac"_4, plugin);
  if (!group) return gStructure.ReadingError() == 0 ? int16_t{0} : kChiefsGroup;
  ByteReader bytes(*group, size_t(GetHandleSize(group)));
  return static_cast<int16_t>(bytes.S32());
}

void ReportFaults(const PluginDefinition& plugin) {
  for (const PluginCommandFault& fault : plugin.faults) {
    PStr<255> text;
    AppendPascalString(text, GetIndexedString(kPluginFaultTexts[fault.kind]), fault.command);
    Alert(text);
  }
}

// Its resource file is the current one, and stays open.
void Register(const PluginDefinition& plugin, const PluginCode& code, int16_t folderKind) {
  const int16_t file = CurResFile();
  ReportFaults(plugin);
  AddPluginRecord({.name = plugin.name,
                   .id = plugin.id,
                   .commandList = plugin.commandList,
                   .kind = code.kind,
                   .folderKind = folderKind,
                   .resourceFile = file,
                   .entry = code.entry,
                   .accessGroup = AccessGroupOf(plugin.id),
                   .isEnabled = code.entry != nullptr});
  AddPluginNames(plugin, file);
  for (size_t i = 0; i < gUsedPlugins.size(); ++i)
    if (SameName(gUsedPlugins[i], plugin.name)) gPluginNames.elementKeys[i] = file;
  gNewestFile = file;
}

int16_t OpenResourcesOf(const VPath& item, const CFBundle* bundle) {
  FSSpec spec;
  const int16_t file = bundle ? CFBundleOpenBundleResourceMap(bundle) : kNoFile;
  if (file != kNoFile || item.GetFSSpec(spec) != 0) return file;
  return OpenResourceForkOfFile(spec, kPermRead);
}

Outcome RegisterOpenFile(const VPath& item, CFBundle* bundle, int16_t folderKind) {
  const std::optional<PluginDefinition> plugin = ReadPluginDefinition();
  if (!plugin || !IsCompatible(CurResFile())) return Outcome::kPassedOver;
  if (const PlugInRecord* twin = FindTwin(*plugin)) {
    if (!AreInOneGroup(twin->folderKind, folderKind)) return Outcome::kPassedOver;
    constexpr int16_t kIsTwice = -9983;
    ShowErrorDialog(GetIndexedString(kPartNotUsableText), plugin->name, {}, kIsTwice);
    return Outcome::kIsTwice;
  }
  FSSpec spec;
  const PluginCode code =
      bundle ? LoadPluginBundle(*bundle, static_cast<const VFolder&>(item), plugin->name)
      : item.GetFSSpec(spec) == 0 ? LoadPluginFragment(spec, plugin->name)
                                  : PluginCode();
  if (!code.entry) return Outcome::kPassedOver;
  Register(*plugin, code, folderKind);
  AddFileTypesOfCurrentFile();
  return Outcome::kLoaded;
}

Outcome LoadPluginFile(const VPath& item, int16_t folderKind) {
  FSRef place;
  if (!item.GetFSRef(place)) return Outcome::kPassedOver;
  const CFOwned<CFURL> url = item.IsFolder() ? CFURLCreateFromFSRef(place) : nullptr;
  const CFOwned<CFBundle> bundle = url ? CFBundleCreate(url.get()) : nullptr;
  const StResFile before(CurResFile());
  const int16_t file = OpenResourcesOf(item, bundle.get());
  if (file == kNoFile) return Outcome::kPassedOver;
  UseResFile(file);
  const Outcome outcome = RegisterOpenFile(item, bundle.get(), folderKind);
  if (outcome != Outcome::kLoaded) CloseResFile(file);
  return outcome;
}

// --- Those for other systems ---

// Only the names of its commands are of use.
void OpenPluginResourceFile(const VPath& item, int16_t folderKind) {
  FSSpec spec;
  if (item.GetFSSpec(spec) != 0) return;
  const StResFile before(CurResFile());
  const int16_t file = OpenResourceForkOfFile(spec, kPermRead);
  if (file == kNoFile) return;
  UseResFile(file);
  const std::optional<PluginDefinition> plugin = ReadPluginDefinition();
  if (plugin && !FindTwin(*plugin))
    Register(*plugin, {}, folderKind);
  else
    CloseResFile(file);
}

void ScanBundleWindowsResources(const VPath& item, int16_t folderKind) {
  if (!item.IsFolder()) return;
  const VFolder contents(static_cast<const VFolder&>(item), VText("Contents"));
  VFileIterator files(VFolder(contents, VText("Windows")), kWalkFiles);
  while (const std::unique_ptr<VPath> file = files.Next()) {
    VText extension;
    file->GetExtension(extension);
    if (extension.EqualsPString(".rsr")) OpenPluginResourceFile(*file, folderKind);
  }
}

// --- All of them ---

// Pages that lie beside its code join the menu Help.
void AddHelpOf(const VPath& item) {
  if (!item.IsFolder()) return;
  const VFolder contents(static_cast<const VFolder&>(item), VText("Contents"));
  VText path;
  if (VFolder(contents, VText("Linux")).GetPosixPath(path))
    AddHelpFolder(std::string(std::string_view(ByteView(path, kUtf8CharSet))));
}

SpecialLocation LocationOf(int16_t folderKind) {
  switch (folderKind) {
    case kPluginsOfDatabase: return kOwnPluginsFolder;
    case kPluginsOfServer: return kPluginsFolder;
    default: return kMacPluginsFolder;
  }
}

bool IsPluginFile(const VPath& item) {
  return item.IsFolder() || static_cast<const VFile&>(item).GetType() == kPluginType;
}

bool ScanPluginFolder(int16_t folderKind) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(LocationOf(folderKind), false);
  if (!folder) return true;
  VFileIterator items(*folder, kWalkFolders | kWalkFiles | kWalkResolveAliases);
  while (const std::unique_ptr<VPath> item = items.Next()) {
    if (!IsPluginFile(*item)) continue;
    const Outcome outcome = LoadPluginFile(*item, folderKind);
    if (outcome == Outcome::kIsTwice) return false;
    if (outcome == Outcome::kPassedOver) ScanBundleWindowsResources(*item, folderKind);
    AddHelpOf(*item);
  }
  return true;
}

void LoadUsedPluginList() {
  constexpr size_t kEntrySize = 64;
  gUsedPlugins.clear();
  const Handle list = GetPseudoResource("CPEL"_4, 0);
  if (list) {
    ByteReader bytes(*list, size_t(GetHandleSize(list)));
    const int32_t count = bytes.S32();
    if (bytes.Expect(count, kEntrySize))
      for (int32_t i = 0; i < count; ++i) gUsedPlugins.push_back(bytes.PStringSlot(kEntrySize));
  }
  gPluginNames.elementKeys.assign(gUsedPlugins.size(), kNoFile);
}

// The administrator of the server can switch plug-ins off. A server may know them by name only.
void ApplySwitchesOfServer() {
  constexpr size_t kRecordSize = 158, kNameSize = 32, kBetweenIdAndSwitch = 15;
  const ServerReply reply = sendxrequest(req_gettabpack);
  ByteReader bytes = reply.Reader();
  while (reply.Error() == 0 && bytes.Left() >= kRecordSize) {
    ByteReader record = bytes.Block(kRecordSize);
    const PStr<31> name = record.PStringSlot(kNameSize);
    const int16_t id = record.S16();
    record.Skip(kBetweenIdAndSwitch);
    if (record.U8() != 0) continue;
    for (PlugInRecord& plugin : Plugins())
      if (id == 0 || id >= kFirstSharedPluginId ? SameName(plugin.name, name) : plugin.id == id)
        plugin.isEnabled = false;
  }
}

bool LoadAll() {
  LoadUsedPluginList();
  if (!LoadPlugins()) return false;
  LoadPluginConstants(gNewestFile);
  return true;
}

// The code stays in memory. Loaded again, it finds its old data, and is told to start anew.
void UnloadPlugins(bool) {
  BroadcastPluginMessage(kZvEnd);
  for (const PlugInRecord& plugin : Plugins())
    if (plugin.resourceFile != 0) CloseResFile(plugin.resourceFile);
  ForgetPlugins();
  ReleasePluginConstants();
  gPluginNames = {};
  ForgetHelpFolders();
}

}  // namespace

PluginCompatibility CheckPluginCompatibility(int16_t programFile, int16_t pluginFile) {
  const std::optional<uint16_t> program = FamilyOf(programFile), plugin = FamilyOf(pluginFile);
  const std::optional<uint16_t> programVersion =
      program ? VersionFor(programFile, *program) : std::nullopt;
  if (!programVersion) return kProgramHasNoVersion;
  const std::optional<uint16_t> pluginVersion =
      plugin ? VersionFor(pluginFile, *plugin) : std::nullopt;
  if (!pluginVersion) return kPluginHasNoVersion;
  if (*plugin == *program) return kNotForThisProgram;
  const std::optional<uint16_t> oldestPlugin = VersionFor(programFile, *plugin);
  if (!oldestPlugin) return kNotForThisProgram;
  if (*pluginVersion < *oldestPlugin) return kPluginIsTooOld;
  const std::optional<uint16_t> oldestProgram = VersionFor(pluginFile, *program);
  return oldestProgram && *programVersion < *oldestProgram ? kProgramIsTooOld : kCompatible;
}

bool LoadPlugins() {
  const StStructureResFile structure;
  gNewestFile = CurResFile();
  LoadBuiltInPlugins();
  const bool areLoaded = ScanPluginFolder(kPluginsOfServer) && ScanPluginFolder(kLocalPlugins) &&
                         ScanPluginFolder(kPluginsOfDatabase);
  if (areLoaded) ApplySwitchesOfServer();
  return areLoaded;
}

void InstallPlugins() {
  InstallPluginCalls();
  AtDatabaseOpen(kLoadPlugins, LoadAll);
  AtDatabaseOpen(kTellOpened, [] {
    BroadcastPluginMessage(kZvInitialise);
    return true;
  });
  AtDatabaseClose(kUnloadPlugins, UnloadPlugins);
}

}  // namespace zv
