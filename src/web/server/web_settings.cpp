/*
 * Moves the web server's settings between the preferences and gWebSettings, and offers setters
 * that keep single values in range. Three tables pair a preference's type and id with a member of
 * WebSettings, so that loading and saving walk the same lists; values with special defaults or
 * formats are handled one by one after them. Loading fills a local copy and replaces gWebSettings
 * when all could be read. StoredWebSettings uses that load to show the stored values for a while,
 * and then puts back what methods had chosen for the running server.
 */
#include "web/server/web_settings.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <numeric>
#include <span>

#include "net/components/network_options.h"
#include "net/crypto/crypto_bundle.h"
#include "platform/files/resources.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/system/intl/dialects.h"
#include "users/access/security_token.h"

namespace zv {
namespace {

constexpr int16_t kSettingId = -101;

// A row here is both read and written. The member's initial value in WebSettings serves as the
// default when nothing is stored.
struct NumberSetting {
  OSType type;
  int16_t id;
  int32_t WebSettings::*value;
};
constexpr NumberSetting kNumbers[] = {
    {"tim!"_4, -101, &WebSettings::sessionTimeout},
    {"cook"_4, -101, &WebSettings::usesCookies},
    {"wvar"_4, -101, &WebSettings::tagsAreComments},
    {"wpgc"_4, -101, &WebSettings::cacheSize},
    {"keMR"_4, -101, &WebSettings::keepAliveMaximum},
    {"keTI"_4, -101, &WebSettings::keepAliveTimeout},
    {"wePR"_4, -101, &WebSettings::priority},
    {"wjsc"_4, -101, &WebSettings::checksWithScripts},
    {"wcgi"_4, -101, &WebSettings::isPlain},
    {"wprs"_4, -101, &WebSettings::minimumIdle},
    {"wprs"_4, -102, &WebSettings::maximumIdle},
    {"wprs"_4, -103, &WebSettings::maximumProcesses},
    {"ZvCo"_4, -101, &WebSettings::allowsConnect},
};

// Stored as 0 or 1; any other number than 0 is read as True.
struct SwitchSetting {
  OSType type;
  int16_t id;
  bool WebSettings::*value;
};
constexpr SwitchSetting kSwitches[] = {
    {"wpgo"_4, -101, &WebSettings::usesCache},
    {"wsla"_4, -101, &WebSettings::removesSlash},
    {"wpas"_4, -101, &WebSettings::checksDatabaseUsers},
    {"wpas"_4, -102, &WebSettings::checksPasswords},
    {"keAl"_4, -101, &WebSettings::keepsAlive},
    {"wcon"_4, -101, &WebSettings::reusesContexts},
    {"wasw"_4, -101, &WebSettings::startsWithDatabase},
    {"wlog"_4, -101, &WebSettings::writesLog},
    {"SOOK"_4, -101, &WebSettings::allowsSoap},
};

// The older id is read when the first has nothing, but isn't written. After a save the text is
// found under the first id.
struct TextSetting {
  OSType type;
  int16_t id, olderId;  // 0: there is no other
  PStr<255> WebSettings::*value;
};
constexpr TextSetting kTexts[] = {
    {"path"_4, -101, 0, &WebSettings::folder},
    {"hmpg"_4, -101, 0, &WebSettings::homePage},
    {"SOse"_4, -101, 0, &WebSettings::soapServiceName},
    {"SOna"_4, -101, 0, &WebSettings::soapNamespace},
    {"SOpr"_4, -101, -1, &WebSettings::soapPrefix},
};

// Each of these was once written under one id and read under the other.
constexpr int16_t kRequestSizeIds[] = {-1, -101};

int32_t DefaultCharacterSet() {
  // By CodePageFamily.
  constexpr int8_t kSets[kCodePageFamilies] = {0, 1, 2, 0, 3, 8, 10, 9, 7, 6, 6, 0, 0, 0, 0, 0, 11};
  // For example family 4 gives set 3 and family 16 gives set 11. A dialect without a family gives
  // set 0.
  const int32_t family = DialectToFamily(kDefaultDialect);
  return family < 0 ? 0 : kSets[family];
}

PStr<255> ReadText(const TextSetting& setting, const PStr<255>& otherwise) {
  PStr<255> text;
  if (ReadPrefPString(setting.type, setting.id, text) == 0) return text;
  if (setting.olderId != 0 && ReadPrefPString(setting.type, setting.olderId, text) == 0)
    return text;
  return otherwise;
}

// The upper half of a map, from the program's own resources.
void TakeUpperHalf(int16_t id, CharacterMap& map) {
  // A missing or short resource leaves the map as it was. Bytes below 128 aren't touched, so plain
  // ASCII keeps its identity.
  const Handle stored = GetResource("MapC"_4, id);
  if (stored && GetHandleSize(stored) >= 256) std::memcpy(&map[128], *stored + 128, 128);
}

struct MapIds {
  int16_t fromWeb, toWeb;
};
// Each set has a pair of neighbouring negative ids: set 4 gives -116 and -117, set 12 gives -132
// and -133.
MapIds IdsOfSet(int32_t set) {
  return {static_cast<int16_t>(-2 * set - 108), static_cast<int16_t>(-2 * set - 109)};
}

void ReadMap(int16_t id, int16_t otherId, CharacterMap& map) {
  // Read into a buffer of its own, so that a failed read can't leave half a map behind. The first
  // place that can be read wins; if neither can, the map keeps what the caller put there.
  CharacterMap stored;
  for (const int16_t place : {id, otherId}) {
    if (ReadPrefResource("Webf"_4, place, stored.data(), 256, kStructurePreferences) != 0) continue;
    map = stored;
    return;
  }
}

// The order matters, as each limit is bounded by the one before it. With 5 processes at most, 20
// idle at most and 15 idle at least, all three become 10.
void ClampProcessLimits(WebSettings& settings) {
  settings.maximumProcesses = std::clamp(settings.maximumProcesses, 10, 32000);
  settings.maximumIdle = std::min(settings.maximumIdle, settings.maximumProcesses);
  settings.minimumIdle = std::min(settings.minimumIdle, settings.maximumIdle);
}

}  // namespace

void ReadCharacterMaps(WebSettings& settings) {
  // Both maps start as identity and then get the program's upper halves, so that they are usable
  // even if no stored map is found.
  std::iota(settings.fromWeb.begin(), settings.fromWeb.end(), uint8_t{0});
  settings.toWeb = settings.fromWeb;
  TakeUpperHalf(128, settings.fromWeb);
  TakeUpperHalf(129, settings.toWeb);
  constexpr int32_t kLastSetWithTables = 11;
  const int32_t set = settings.characterSet;
  // These sets are done with the program's tables. The user's own set, 4, and sets above 11 go on
  // to the stored maps.
  if (set != WebSettings::kUserDefinedSet && set <= kLastSetWithTables) return;
  const MapIds ids = IdsOfSet(set);
  ReadMap(ids.fromWeb, -101, settings.fromWeb);
  ReadMap(ids.toWeb, -102, settings.toWeb);
}

bool LoadWebSettings() {
  // Compared again at the end: if a preference couldn't be read in between, the settings in use
  // stay whole and the answer is theirs.
  const int32_t unread = CountUnreadPreferences();
  WebSettings settings;
  settings.folder = GetIndexedString(kWebFolderText);
  settings.homePage = "index.html";
  settings.soapServiceName = "A_WebService";
  settings.soapNamespace = "http://zvclient/namespace/default";
  settings.soapPrefix = "proxy_";

  for (const NumberSetting& setting : kNumbers)
    settings.*setting.value = ReadPrefLong(setting.type, setting.id, settings.*setting.value);
  for (const SwitchSetting& setting : kSwitches)
    settings.*setting.value = ReadPrefLong(setting.type, setting.id, settings.*setting.value) != 0;
  for (const TextSetting& setting : kTexts)
    settings.*setting.value = ReadText(setting, settings.*setting.value);

  settings.genericUser = GetWebDefaultUser();
  settings.characterSet = ReadPrefLong("cset"_4, kSettingId, DefaultCharacterSet());
  // The default depends on the set read just before: other sets than 0 send their extended bytes
  // as they are.
  settings.extendedCharacters = ReadPrefLong("xchr"_4, kSettingId, settings.characterSet > 0);
  settings.port = static_cast<uint16_t>(ReadPrefLong("wcpt"_4, kSettingId, settings.port));
  settings.sslPort = static_cast<uint16_t>(ReadPrefLong("sslP"_4, kSettingId, settings.sslPort));
  settings.isSecure = ReadPrefLong("eSSL"_4, kSettingId, true) != 0;
  // The smaller of the two wins, and a missing one counts as no limit. With 65536 under one id and
  // nothing under the other, the limit is 65536.
  for (const int16_t id : kRequestSizeIds)
    settings.maximumRequest =
        std::min(settings.maximumRequest, ReadPrefLong("rmax"_4, id, INT32_MAX));
  uint8_t address[4]{};
  if (ReadPrefResource("webl"_4, kSettingId, address, 4, kStructurePreferences) == 0)
    settings.address = uint32_t{address[3]} << 24 | address[2] << 16 | address[1] << 8 | address[0];
  // Needs characterSet, which decides where the maps come from.
  ReadCharacterMaps(settings);
  ClampProcessLimits(settings);
  if (CountUnreadPreferences() != unread) return gWebSettings.isSecure;

  gWebSettings = settings;
  // The encryption code has its own copy of the switch, which has to change together with the
  // settings.
  gEncryption.web = settings.isSecure;
  return settings.isSecure;
}

bool SaveWebSettings() {
  WebSettings& settings = gWebSettings;
  ClampProcessLimits(settings);
  // Checking database users is a kind of password check, so it can't stay on alone. Like the
  // limits above, this also changes the settings in use.
  if (!settings.checksPasswords) settings.checksDatabaseUsers = false;

  for (const NumberSetting& setting : kNumbers)
    WritePrefLong(setting.type, setting.id, settings.*setting.value);
  for (const SwitchSetting& setting : kSwitches)
    WritePrefLong(setting.type, setting.id, settings.*setting.value);
  for (const TextSetting& setting : kTexts)
    WritePrefPString(setting.type, setting.id, settings.*setting.value);

  WritePrefLong("cset"_4, kSettingId, settings.characterSet);
  WritePrefLong("xchr"_4, kSettingId, settings.extendedCharacters);
  // One who was never chosen follows the passwords, and must not outlive their absence.
  if (settings.genericUser != GetWebDefaultUser())
    WritePrefLong("wgen"_4, kSettingId, settings.genericUser);
  WritePrefLong("wcpt"_4, kSettingId, settings.port);
  WritePrefLong("sslP"_4, kSettingId, settings.sslPort);
  // Both ids get the same value, since loading takes the smaller one and an old entry would
  // otherwise still hold.
  for (const int16_t id : kRequestSizeIds) WritePrefLong("rmax"_4, id, settings.maximumRequest);
  const uint32_t ip = settings.address;
  const uint8_t address[] = {static_cast<uint8_t>(ip), static_cast<uint8_t>(ip >> 8),
                             static_cast<uint8_t>(ip >> 16), static_cast<uint8_t>(ip >> 24)};
  WritePrefResource("webl"_4, kSettingId, address, sizeof address, kStructurePreferences);
  const MapIds ids = IdsOfSet(settings.characterSet);
  WritePrefResource("Webf"_4, ids.fromWeb, settings.fromWeb.data(), 256, kStructurePreferences);
  WritePrefResource("Webf"_4, ids.toWeb, settings.toWeb.data(), 256, kStructurePreferences);
  // The encryption switch isn't written here. The answer is the stored one, or the one in use if
  // none is stored.
  return ReadPrefLong("eSSL"_4, kSettingId, settings.isSecure) != 0;
}

// The copy of the settings in use has to be made before the load replaces them.
StoredWebSettings::StoredWebSettings() : fInUse(gWebSettings) {
  LoadWebSettings();
  fStored = gWebSettings;
}

StoredWebSettings::~StoredWebSettings() {
  WebSettings& settings = gWebSettings;
  // A value equal to the stored one wasn't changed, so the one in use returns. If 18000 is stored
  // and a method chose 36000, 36000 comes back; if someone enters 7200 meanwhile, that stays.
  if (settings.homePage == fStored.homePage) settings.homePage = fInUse.homePage;
  if (settings.sessionTimeout == fStored.sessionTimeout)
    settings.sessionTimeout = fInUse.sessionTimeout;
}

// The network code gets the value after the cast to 16 bits, so both hold the same port.
void SetWebSSLPort(int32_t port) {
  gWebSettings.sslPort = static_cast<uint16_t>(port);
  SetSSLPort(gWebSettings.sslPort);
}

void SetWebKeepAliveTimeout(int32_t seconds) { gWebSettings.keepAliveTimeout = seconds; }

void SetWebSessionTimeout(int32_t seconds) {
  // 300 seconds become 18000 ticks. Zero, negative numbers and those above 35791394, whose ticks
  // wouldn't fit, become the value for sessions that don't end.
  constexpr int32_t kTicks = 60, kNeverEnds = WebSettings::kNever - 1;
  gWebSettings.sessionTimeout =
      seconds <= 0 || seconds > kNeverEnds / kTicks ? kNeverEnds : seconds * kTicks;
}

void SetWebKeepAliveMax(int32_t count) {
  // The sign is dropped before the limit applies: -50 gives 50, and 1 gives 3.
  gWebSettings.keepAliveMaximum = std::max(std::abs(count), 3);
}

// The sign is dropped here too: -2 gives 2, and -7 gives 4.
void SetWebPriority(int32_t priority) { gWebSettings.priority = std::min(std::abs(priority), 4); }

}  // namespace zv
