#include "web/server/preference_page.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/structure/chooser_names.h"
#include "forms/runtime/userenv/character_map.h"
#include "net/components/network_options.h"
#include "resources/forms/shell/preferences.h"
#include "resources/lang/errors.h"
#include "resources/web/server.h"
#include "shell/dialog_rows.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/setting_choice.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/host/system_services.h"
#include "users/access/user_tables.h"
#include "web/pages/page_cache.h"
#include "web/pages/web_folder.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

constexpr int32_t kKilobyte = 1024;
constexpr int32_t kSmallestLimit = 100000;  // bytes of a request
constexpr int32_t kMinute = 3600;           // ticks

constexpr char kEncrypts[] = "WebSSL", kPort[] = "TCPport", kSecurePort[] = "sslport",
               kAddress[] = "ipaddrlist", kFolder[] = "WebPath", kChoosesFolder[] = "BtnBrowse1",
               kHomePage[] = "WebHomePage", kChoosesPage[] = "BtnBrowse2", kSet[] = "WebCharSet",
               kMapsIn[] = "WebFIn", kMapsOut[] = "WebFOut", kChecksPasswords[] = "WebDvPass",
               kChecksUsers[] = "WebQuillPass", kUser[] = "WebGenUser",
               kUsesCache[] = "bAllowWebCache", kCacheSize[] = "WebCache",
               kClearsCache[] = "WebCacheClear", kSessionMinutes[] = "TimeOutWeb",
               kLargestRequest[] = "WebLargestRequest", kKeepsAlive[] = "WebUseKeepAlive",
               kMostRequests[] = "WebKAMax", kRequestPause[] = "WebKATimeout",
               kHasSessions[] = "WebSessions";

constexpr int32_t kMostKilobytes = INT32_MAX / kKilobyte;

int32_t SessionMinutes(const WebSettings& settings) {  // 0: they never end by themselves
  const bool ends = settings.sessionTimeout < WebSettings::kNever - 1;
  return ends ? std::max(settings.sessionTimeout / kMinute, 1) : 0;
}

int32_t RequestKilobytes(const WebSettings& settings) {  // 0: any
  return settings.maximumRequest == INT32_MAX ? 0 : settings.maximumRequest / kKilobyte;
}
void SetRequestKilobytes(WebSettings& settings, double kilobytes) {
  const bool hasLimit = kilobytes > 0 && kilobytes <= kMostKilobytes;
  settings.maximumRequest =
      hasLimit ? std::max(static_cast<int32_t>(kilobytes) * kKilobyte, kSmallestLimit) : INT32_MAX;
}

// Of the settings in use, which know their limits.
DialogRow<WebSettings> LimitedRow(const char* variable, int32_t WebSettings::*value,
                                  void (*Set)(int32_t)) {
  DialogRow<WebSettings> row = NumberRow(variable, value, kAnyNumber);
  row.set = [Set](WebSettings&, double number) { Set(static_cast<int32_t>(number)); };
  return row;
}

const DialogRow<WebSettings> kRows[] = {
    FlagRow("bweb", &WebSettings::startsWithDatabase),
    FlagRow(kChecksPasswords, &WebSettings::checksPasswords),
    FlagRow(kChecksUsers, &WebSettings::checksDatabaseUsers),
    FlagRow(kUsesCache, &WebSettings::usesCache),
    FlagRow("WebLog", &WebSettings::writesLog),
    FlagRow("WebRemoveSlash", &WebSettings::removesSlash),
    FlagRow(kKeepsAlive, &WebSettings::keepsAlive),
    FlagRow("vSoapAllow", &WebSettings::allowsSoap),
    FlagRow("WebVars", &WebSettings::tagsAreComments),
    FlagRow("WebExtChars", &WebSettings::extendedCharacters),
    FlagRow("WebJSControl", &WebSettings::checksWithScripts),
    TextRow(kFolder, &WebSettings::folder),
    TextRow(kHomePage, &WebSettings::homePage),
    TextRow("vSoapServiceName", &WebSettings::soapServiceName),
    TextRow("vSoapNamespace", &WebSettings::soapNamespace),
    TextRow("vSoapPrefix", &WebSettings::soapPrefix),
    NumberRow("WebMaxTasks", &WebSettings::maximumProcesses, kAnyNumber),
    NumberRow("WebFewestIdle", &WebSettings::minimumIdle, kAnyNumber),
    NumberRow("WebMostIdle", &WebSettings::maximumIdle, kAnyNumber),
    LimitedRow("WebPriority", &WebSettings::priority, SetWebPriority),
    LimitedRow(kMostRequests, &WebSettings::keepAliveMaximum, SetWebKeepAliveMax),
    LimitedRow(kRequestPause, &WebSettings::keepAliveTimeout, SetWebKeepAliveTimeout),
    {.variable = kCacheSize,
     .get = [](WebSettings& settings) { return settings.cacheSize / kKilobyte; },
     .set = [](WebSettings& settings,
               double size) { settings.cacheSize = static_cast<int32_t>(size) * kKilobyte; },
     .range = {0, kMostKilobytes}},
    {.variable = kLargestRequest, .get = RequestKilobytes, .set = SetRequestKilobytes},
    {.variable = kSessionMinutes,
     .get = SessionMinutes,
     .set = [](WebSettings&,
               double minutes) { SetWebSessionTimeout(static_cast<int32_t>(minutes) * 60); },
     .range = {0, WebSettings::kNever / 60}}};

// What the elements of the menus stand for, the maps as the user has changed them, and all settings
// when the dialog was opened. There is one such dialog at a time.
struct Choices {
  std::vector<uint32_t> addresses;
  WebSettings maps, shown;
} gChoices;
SettingChoice gUser(kUser);

void ShowChoice(DialogContext& dialog, const char* variable, NameChoice& choice, size_t selected) {
  choice.Select(static_cast<int32_t>(selected) + 1);
  DefineDialogVariable(dialog, variable, std::move(choice.names), true);
}

size_t PositionOf(const std::vector<uint32_t>& values, uint32_t value) {
  return static_cast<size_t>(std::ranges::find(values, value) - values.begin());
}

void ShowAddresses(DialogContext& dialog) {
  constexpr uint32_t kAll = 0, kThisMachineAlone = 0x7F000001;
  uint32_t own[20];
  const auto count = static_cast<size_t>(std::max(GetInterfaceAddresses(own), 0));
  std::vector<uint32_t>& addresses = gChoices.addresses;
  addresses = {kAll, kThisMachineAlone};
  addresses.insert(addresses.end(), own, own + count);
  const uint32_t current = gWebSettings.address;
  if (PositionOf(addresses, current) == addresses.size()) addresses.push_back(current);
  NameChoice names;
  for (const uint32_t address : addresses)
    names.Add(
        address == kAll ? GetIndexedString(kAllAddressesText) : PStr<255>(IPAddressToText(address)),
        0);
  ShowChoice(dialog, kAddress, names, PositionOf(addresses, current));
}

void ShowCharacterSets(DialogContext& dialog) {
  NameChoice names;
  for (int16_t item = 1;; ++item) {
    const PStr<255> name = GetIndexedString(kCharacterSetTexts[item]);
    if (name.IsEmpty()) break;
    names.Add(name, item);
  }
  ShowChoice(dialog, kSet, names, static_cast<size_t>(gWebSettings.characterSet));
}

void ShowUsers(DialogContext& dialog) {
  NameChoice names;
  names.Add(GetIndexedString(kNobodyText), kNoUser);
  if (const auto tables = CurrentUserTables())
    for (const int16_t user : tables->LivingUsers()) names.Add(tables->User(user)->name, user);
  names.SelectNumber(static_cast<int16_t>(gWebSettings.genericUser));
  gUser.Show(dialog, std::move(names));
}

int32_t ChosenSet(DialogContext& dialog) {
  return std::max(GetDialogNumVariable(dialog, kSet) - 1, 0);
}

void EnableDependents(DialogContext& dialog) {
  for (const char* button : {kMapsIn, kMapsOut})
    EnableDialogVariable(dialog, button, ChosenSet(dialog) == WebSettings::kUserDefinedSet);
  for (const auto& [variable, needed] :
       {std::pair(kSecurePort, kEncrypts), std::pair(kChecksUsers, kChecksPasswords),
        std::pair(kCacheSize, kUsesCache), std::pair(kMostRequests, kKeepsAlive),
        std::pair(kRequestPause, kKeepsAlive)})
    EnableDialogVariable(dialog, variable, GetDialogNumVariable(dialog, needed) != 0);
}

void ShowWebSettings(DialogContext& dialog) {
  const StoredWebSettings stored;
  SetDialogNumVariable(dialog, kEncrypts, gWebSettings.isSecure);
  ShowRows(dialog, kRows, gWebSettings);
  SetDialogNumVariable(dialog, kHasSessions, gWebSettings.isPlain == 0);
  SetDialogNumVariable(dialog, kPort, gWebSettings.port);
  SetDialogNumVariable(dialog, kSecurePort, gWebSettings.sslPort);
  gChoices.maps = gChoices.shown = gWebSettings;
  ShowAddresses(dialog);
  ShowCharacterSets(dialog);
  ShowUsers(dialog);
  EnableDependents(dialog);
}

// As the settings write paths, from the volume on.
void ChooseFolder(DialogContext& dialog) {
  VGetFolderDialogFilter filter;
  const std::unique_ptr<VFolder> folder = VSystem::ChooseFolderDialog(filter);
  FSRef place;
  if (!folder || !folder->GetFSRef(place)) return;
  std::string path = "/" + FolderPathText(place);
  std::ranges::replace(path, ':', '/');
  if (WebFolderFromPath(path, nullptr, place) != 0) return Alert(kUnusableDocumentNameText);
  SetDialogTextVariable(dialog, kFolder, path);
}

// Of those in the web folder.
void ChoosePage(DialogContext& dialog) {
  VGetFileDialogFilter filter;
  const std::unique_ptr<VFile> file = VSystem::RunGetFileDialog(filter);
  FSRef place;
  if (!file || !file->GetFSRef(place)) return;
  const std::string folder(GetDialogTextVariable(dialog, kFolder).View());
  std::string path = "/" + FolderPathText(place);
  std::ranges::replace(path, ':', '/');
  while (path.ends_with('/')) path.pop_back();
  const bool isInside = path.starts_with(folder.ends_with('/') ? folder : folder + "/");
  if (!isInside) return VSystem::Beep();
  path.erase(0, folder.size());
  SetDialogTextVariable(dialog, kHomePage, path.substr(path.find_first_not_of('/')));
}

void HitObject(DialogContext& dialog, PView object) {
  WebSettings& maps = gChoices.maps;
  if (object == kChoosesFolder) ChooseFolder(dialog);
  if (object == kChoosesPage) ChoosePage(dialog);
  if (object == kMapsIn) RunAsciiMapDialog(MapUse::kWebInput, maps.fromWeb);
  if (object == kMapsOut) RunAsciiMapDialog(MapUse::kWebOutput, maps.toWeb);
  if (object == kClearsCache) WebCacheReset();
  if (object == kSet && maps.characterSet != ChosenSet(dialog)) {
    maps.characterSet = ChosenSet(dialog);
    ReadCharacterMaps(maps);
  }
  EnableDependents(dialog);
}

uint16_t PortIn(DialogContext& dialog, const char* variable, uint16_t otherwise) {
  const int32_t port = GetDialogNumVariable(dialog, variable);
  return port > 0 && port <= UINT16_MAX ? static_cast<uint16_t>(port) : otherwise;
}

// As the dialog has them, if the user has changed them: others may have stored theirs meanwhile.
void TakeChanges(DialogContext& dialog, WebSettings& settings) {
  const WebSettings& shown = gChoices.shown;
  for (const DialogRow<WebSettings>& row : kRows) {
    WebSettings changed = shown;
    if (TakeRow(dialog, row, changed)) TakeRow(dialog, row, settings);  // limited ones are set now
  }
  const auto take = [&](auto WebSettings::*member, auto value) {
    if (value != shown.*member) settings.*member = value;
  };
  take(&WebSettings::isSecure, GetDialogNumVariable(dialog, kEncrypts) != 0);
  take(&WebSettings::isPlain, GetDialogNumVariable(dialog, kHasSessions) == 0);
  take(&WebSettings::port, PortIn(dialog, kPort, shown.port));
  if (const uint16_t port = PortIn(dialog, kSecurePort, shown.sslPort); port != shown.sslPort)
    SetWebSSLPort(port);
  take(&WebSettings::characterSet, gChoices.maps.characterSet);
  take(&WebSettings::fromWeb, gChoices.maps.fromWeb);
  take(&WebSettings::toWeb, gChoices.maps.toWeb);
  const auto address = static_cast<size_t>(GetDialogNumVariable(dialog, kAddress) - 1);
  if (address < gChoices.addresses.size()) take(&WebSettings::address, gChoices.addresses[address]);
  settings.genericUser = gUser.Changed(dialog).value_or(settings.genericUser);
}

void StoreWebSettings(DialogContext& dialog) {
  const StoredWebSettings stored;
  const WebSettings before = gWebSettings;
  WebSettings& settings = gWebSettings;
  TakeChanges(dialog, settings);
  if (settings == before) return;
  WritePrefLong("eSSL"_4, -101, settings.isSecure);
  SaveWebSettings();
  LoadWebSettings();
  WebCacheApplySize();
}

}  // namespace

void InstallWebPreferences() {
  RegisterPreferencePage({.formPage = kWebPreferences,
                          .Load = ShowWebSettings,
                          .Hit = HitObject,
                          .Store = StoreWebSettings});
  for (const int16_t page : {kWebVisitorPreferences, kWebServicePreferences})
    RegisterPreferencePage({.formPage = page,  // stored with the others
                            .Load = [](DialogContext&) {},
                            .Store = [](DialogContext&) {}});
}

}  // namespace zv
