/*
 * Reads the settings that the database keeps as resources in its structure file and turns them
 * into values that the server can use. Nothing is remembered between calls: each reader asks the
 * resources again, so a caller who wants a changed setting has to call once more. Missing
 * resources are no error. The number readers fall back to a default, the name readers leave what
 * the caller has put in, and the rest have an answer of their own for that case.
 */
#include "server/server_settings.h"

#include "net/protocol/access_list.h"
#include "net/protocol/data_cache.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "platform/base/bytes.h"
#include "platform/base/machine.h"
#include "toolbox/core/stored_settings.h"

namespace zv::server {
namespace {

constexpr ResType kServiceName = "PBNM"_4, kPublishedName = "SENM"_4;
constexpr int16_t kOfDatabase = -1;

// The number stands at the start of the resource, and anything after it is ignored. A resource too
// short to hold it leaves the reader not Ok and counts as missing.
int32_t ReadNumber(DatabaseResources& resources, ResType type, int16_t id, int32_t otherwise) {
  const auto stored = resources.Get(kStructureFile, type, id);
  if (!stored) return otherwise;
  ByteReader bytes(stored->data);
  const int32_t number = bytes.S32();
  return bytes.Ok() ? number : otherwise;
}

int32_t ReadNumber(DatabaseResources& resources, const StoredSetting& setting) {
  return ReadNumber(resources, setting.type, setting.id, setting.otherwise);
}

// Leaves `name` alone when the resource is missing or its string is empty, so the caller has to
// put the default there first.
void ReadName(DatabaseResources& resources, ResType type, std::string& name) {
  const auto stored = resources.Get(kStructureFile, type, kOfDatabase);
  if (!stored) return;
  const std::string_view text = ByteReader(stored->data).PString();
  if (!text.empty()) name = text;
}

}  // namespace

Publication ReadPublication(DatabaseResources& resources, const std::string& databaseName) {
  Publication publication{.database = databaseName};
  publication.isOn = ReadNumber(resources, kIsPublishedSetting) != 0;
  ReadName(resources, kServiceName, publication.service);
  ReadName(resources, kPublishedName, publication.database);
  return publication;
}

uint16_t ReadPort(DatabaseResources& resources) {
  // Checked as a 32-bit number before the cast, which would turn 70000 into port 4464.
  const int32_t port = ReadNumber(resources, kServerPortSetting);
  return static_cast<uint16_t>(port > 0 && port <= UINT16_MAX ? port
                                                              : kServerPortSetting.otherwise);
}

bool ReadWhetherToEncrypt(DatabaseResources& resources) {
  return ReadNumber(resources, kServerEncryptsSetting) != 0;
}

std::vector<std::string> ReadAccessList(DatabaseResources& resources) {
  const auto stored = resources.Get(kStructureFile, kAccessListType, kAccessListID);
  // Qualified, because the plain name would find this function, which hides the one in zv.
  return zv::ReadAccessList(stored ? stored->data : std::string_view());
}

int32_t ReadDataCacheSize(DatabaseResources& resources) {
  DataCacheSettings settings;
  // Each id fills one member, whose present value is the default, so a missing resource changes
  // nothing.
  for (const auto& [id, value] : kDataCacheIds)
    settings.*value = ReadNumber(resources, kDataCacheType, id, settings.*value);
  return settings.Size(HostPhysicalMemory());
}

int16_t ReadWebUser(DatabaseResources& resources) {
  constexpr int16_t kOfWebServer = -101;
  return static_cast<int16_t>(ReadNumber(resources, "wgen"_4, kOfWebServer, 0));
}

int16_t ReadUsualUser(DatabaseResources& resources) {
  return static_cast<int16_t>(ReadNumber(resources, "dusr"_4, kOfDatabase, 0));
}

bool ListsUsers(DatabaseResources& resources) {
  const auto prefs = resources.Get(kStructureFile, kStructureType, 0);
  // Without the preferences the answer is no.
  return prefs && !ByteReader(prefs->data).Get<StructurePrefs>().hidesUsers;
}

// Goes by the type alone, whatever the id of the resource.
bool IsServerSetting(ResType type) {
  return type == kDataCacheType || type == kIsPublishedSetting.type || type == kServiceName ||
         type == kPublishedName || type == kAccessListType;
}

}  // namespace zv::server
