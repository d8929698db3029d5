#include "net/link/database_settings.h"

#include <unistd.h>

#include <cstdlib>
#include <utility>

#include "net/components/network_options.h"
#include "net/link/registered_client.h"
#include "net/link/server_session.h"
#include "net/protocol/access_list.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr int16_t kStructureSetting = -1;

// Of those who would connect to this program.
void ApplyAccessList() {
  std::vector<const char*> texts;
  for (const std::string& pattern : gDatabaseSettings.accessList) texts.push_back(pattern.c_str());
  SetAcceptFilter(texts.data(), static_cast<int32_t>(texts.size()));
}

// How other clients would find this one.
void ApplyPublication() {
  PStr<255> name;
  if (ReadPrefPString("PBNM"_4, kStructureSetting, name) == 0) SetPublishedServiceName(name);
  SetBroadcastLookup(kIsPublishedSetting.IsOn());
  SetServerPort(kServerPortSetting.Read());
}

int16_t ReadStructureSetting() {
  const Handle setting = gStructure.GetResource("XXZv"_4, 256);
  if (!setting) return 0;
  return ByteReader(*setting, static_cast<size_t>(GetHandleSize(setting))).S16();
}

// The path was chosen on another machine. It counts where the folder exists; none is made for it.
std::string ChosenTemporaryFolder() {
  PStr<255> chosen;
  if (!kChoosesTemporaryFolderSetting.IsOn()) return {};
  if (ReadPrefPString("tmpf"_4, kStructureSetting, chosen) != 0 || chosen.IsEmpty()) return {};
  VText path;
  const bool isThere = VFolder(0, 0, chosen).GetPosixPath(path);
  const std::string found =
      isThere ? std::string(std::string_view(ByteView(path, kUtf8CharSet))) : std::string();
  return access(found.c_str(), W_OK | X_OK) == 0 ? found : std::string();
}

// All that looks for such a folder goes by the environment, also the programs that this one starts.
void ApplyTemporaryFolder() {
  constexpr char kVariable[] = "TMPDIR";
  static const std::string usual = std::getenv(kVariable) ? std::getenv(kVariable) : "";
  const std::string chosen = ChosenTemporaryFolder();
  const std::string& folder = chosen.empty() ? usual : chosen;
  folder.empty() ? unsetenv(kVariable) : setenv(kVariable, folder.c_str(), true);
}

}  // namespace

std::optional<std::vector<std::string>> StoredAccessList() {
  const Handle list = gStructure.GetResource(kAccessListType, kAccessListID);
  if (list) return ReadAccessList(BytesOfHandle(list));
  if (gStructure.ReadingError() != 0) return {};
  return std::vector<std::string>();
}

void ApplyDatabaseSettings() {
  LoadDisplaySettings();
  gSettings.wildcardOnlyAtEnds = ReadPrefLong("cmps"_4, kStructureSetting, 0) != 0;
  gCurrentServer.reconnects = kReconnectsSetting.IsOn();
  if (gCurrentServer.reconnects) SetAutoReconnect(true);
  const std::vector<std::string> nobody{"-*"};  // an empty list would let everybody in
  gDatabaseSettings = {ReadStructureSetting(), StoredAccessList().value_or(nobody)};
  ApplyTemporaryFolder();
  ApplyAccessList();
  ApplyPublication();
  if (kRegistersClientSetting.IsOn()) StartRegisteredClient();
}

void FollowAccessList() {
  RegisterResourceListener(kAccessListType, [](uint32_t, int16_t, int16_t) {
    auto list = StoredAccessList();
    if (!list) return;  // the one from before holds
    gDatabaseSettings.accessList = std::move(*list);
    ApplyAccessList();
  });
}

}  // namespace zv
