#include "net/link/server_code.h"

#include <algorithm>
#include <memory>
#include <span>

#include "net/components/network_options.h"
#include "net/link/connection_hold.h"
#include "net/link/server_session.h"
#include "net/tcp/server_address.h"
#include "resources/net/link.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/archive/folder_archive.h"

namespace zv {
namespace {

constexpr char kAnswersFile[] = "ServerCode.xml", kAnswersPath[] = "/ServerCode/Server";
constexpr char kPreferencesFile[] = "ClientLocalPrefs.xml";
constexpr char kAllowedServersPath[] = "/ClientLocal/AllowServerCode";

// By address: what a server calls itself is no proof.
bool Has(const VArrayString& servers) {
  for (int32_t i = 1; i <= servers.GetCount(); ++i) {
    PStr<80> allowed;
    servers.GetAt(i)->ToPString(allowed);
    if (allowed == gCurrentServer.addressText) return true;
  }
  return false;
}

bool IsAllowedByPreferences() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  if (!folder) return false;
  VFile file(*folder, VText(kPreferencesFile));
  VXmlPrefsFile preferences(file);
  VArrayString servers;
  if (!preferences.Load()) return false;
  preferences.GetStringList(kAllowedServersPath, servers);
  return Has(servers);
}

bool AskUser() {
  return AlertDanger(nullptr, kAskTrustServerText,
                     {PView(gCurrentServer.name), PView(gCurrentServer.addressText)});
}

// Who has refused chooses a server again, and is asked again.
bool AskUserOnce() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
  if (!folder) return AskUser();
  VFile file(*folder, VText(kAnswersFile));
  VXmlPrefsFile answers(file);
  VArrayString servers;
  if (answers.Load()) answers.GetStringList(kAnswersPath, servers);
  if (Has(servers)) return true;
  if (!AskUser()) return false;
  servers.AppendObject(std::make_unique<VText>(PView(gCurrentServer.addressText)));
  if (answers.SetStringList(kAnswersPath, servers)) answers.Save();
  return true;
}

void ShowProgress(PView title, ExtractionPhase phase, int64_t done, int64_t total) {
  constexpr int32_t kSteps = 1000;  // the bytes may be more than a progress window counts
  if (title.empty()) return gProcesses.YieldIfSliceElapsed();
  if (phase == kExtractionStarts)
    return gDialogHost.OpenProgress({.title = title, .canStop = false});
  if (phase == kExtractionEnds) return gDialogHost.CloseProgress();
  const int64_t step = total > 0 ? std::min(done, total) * kSteps / total : 0;
  gDialogHost.UpdateProgress(static_cast<int32_t>(step), kSteps);
}

}  // namespace

bool IsServerOnThisMachine() {
  constexpr uint32_t kLoopback = 127;
  const std::shared_ptr<ServerConnection> connection = ConnectionOwner().connection;
  uint32_t address, own[20];
  if (!connection || GetPeerAddress(connection->Session(), address) != 0) return false;
  const std::span<uint32_t> ours(own, ListInterfaceAddresses(own));
  return address >> 24 == kLoopback || std::ranges::count(ours, address) > 0;
}

bool MayRunCodeOfServer() {
  return IsServerOnThisMachine() || IsAllowedByPreferences() || AskUserOnce();
}

bool ExpandServerArchive(VFile& archive, const VFolder& destination, PView progressTitle) {
  VFileFolderUnStream reader;
  reader.SetProgressCallback([&](ExtractionPhase phase, int64_t done, int64_t total, bool&) {
    ShowProgress(progressTitle, phase, done, total);
  });
  return reader.SetArchiveFile(&archive) == 0 &&
         reader.SetDestinationFolder(destination.GetPathText()) == 0 && reader.Extract() == 0;
}

}  // namespace zv
