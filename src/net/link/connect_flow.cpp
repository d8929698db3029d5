/*
 * Decides which server the client uses and opens its database. First it tries a server without
 * asking: the one a built client finds by itself, else one chosen earlier, else the connection
 * file from startup. If that doesn't open, the connect dialog returns until a database opens or
 * the user cancels. The other entry points leave their wish in two shared variables: gNextServer
 * is used up by the next search for a server, while gProposedServer fills in the dialog and stays
 * until it is replaced or withdrawn.
 */
#include "net/link/connect_flow.h"

#include <optional>

#include "net/components/component_table.h"
#include "net/components/network_options.h"
#include "net/components/server_calls.h"
#include "net/link/built_client.h"
#include "net/link/database_open.h"
#include "net/link/link_host.h"
#include "net/link/server_choice.h"
#include "net/link/server_session.h"
#include "platform/ui/ui_events.h"
#include "resources/net/link.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kServerFile[] = "EnginedServer.xml";
constexpr char kSearchedNamePath[] = "/Network/SelectName", kAddressPath[] = "/Connection/IPAdress";
// 600 ticks limit the search on the network to ten seconds.
constexpr int32_t kAnswerTime = 1000, kSearchTicks = 600;

std::optional<ConnectionFile> gNextServer;  // that the user chose while a database was open
std::optional<ConnectionFile> gProposedServer;

// What the program's folder says about the server of a built client.
PStr<255> ReadServerFile(const char* path) {
  PStr<255> text;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kExtensionsFolder, false);
  if (!folder) return text;
  VFile file(*folder, VText(kServerFile));
  VXmlPrefsFile document(file);
  VText value;
  if (document.Load() && document.GetString(path, value)) value.ToPString(text);
  return text;
}

// Writes only for built clients, because only ConnectAutomatically reads the address back, and it
// serves no others. The file is changed only if it can be loaded, so this never creates one.
void RememberAddress(PView address) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kExtensionsFolder, false);
  if (!folder || !IsBuiltClient()) return;
  VFile file(*folder, VText(kServerFile));
  VXmlPrefsFile document(file);
  if (document.Load() && document.SetString(kAddressPath, VText(address))) document.Save();
}

// If not, the user is told.
bool FindsServer(const ConnectionBlock& server) {
  if (ServerExists(server)) return true;
  Alert(kNoServerThereText);
  return false;
}

void TellOfUselessFile(const VFile& file) {
  VText name;
  file.GetName(name);
  PStr<255> text;
  name.ToPString(text);
  AppendPascalString(text, text,
                     GetIndexedString(file.Exists() ? kNoConnectionFileText : kFileIsMissingText));
  Alert(text);
}

bool ReadStartupConnectionFile(ConnectionFile& server) {
  if (gStartupConnectionFile.IsEmpty()) return false;
  VFile file(gStartupConnectionFile);
  ConnectionFile contents;
  if (!ReadConnectionFile(file, contents)) return TellOfUselessFile(file), false;
  if (!FindsServer(contents.server)) return false;
  // Assigned only after every check, so a failure leaves the caller's server as it was.
  server = contents;
  return true;
}

// The answers are texts, three for each server: its database, its machine and its address.
bool TakeAddressOf(PView database, const uint8_t* list, int32_t count, PBuffer address) {
  for (int32_t i = 0; i < count; ++i) {
    const PView name(list);
    // Each text is a length byte followed by its characters, so its length plus 1 leads to the
    // next. A database name of 4 characters takes 5 bytes, and the machine begins at list + 5. The
    // list must hold three whole texts for each server counted.
    const uint8_t* machine = list + *list + 1;
    const uint8_t* place = machine + *machine + 1;
    if (AreTextsEqual(name, database)) {
      address.Assign(PView(place));
      return true;
    }
    list = place + *place + 1;
  }
  return false;
}

bool FindBuiltClientServer(ConnectionBlock& server) {
  const int16_t component = FindNetworkComponent(kZvNetTcpKind);
  const PStr<255> name = BuiltServerName();
  intptr_t browser;
  // The browser is opened last, so none of these failures leaves one to be closed.
  if (component == 0 || name.IsEmpty() || OpenServerBrowser(component, browser) != 0) return false;
  SendServerQuery(component, browser, std::string(name.View()) + ".Zvc", kAnswerTime);
  const bool isFound = WaitYielding(
      [&] {
        const uint8_t* list;
        // An error while collecting counts as no answer yet, and the wait goes on until the time
        // is up.
        int32_t count;
        return CollectServerAnswers(component, browser, list, count) == 0 &&
               TakeAddressOf(name, list, count, server.addressText);
      },
      kSearchTicks);
  CloseServerBrowser(component, browser);
  server.serverName = name;
  server.kind = kZvNetTcpKind;
  return isFound;
}

// The first time from the file that the program was opened with, later as the user chose.
bool FindServer(ConnectionFile& server) {
  if (ConnectAutomatically(server)) return true;
  if (gNextServer) {
    // Taken out as it is used, so a choice serves for one attempt only.
    server = *std::exchange(gNextServer, std::nullopt);
    return true;
  }
  static bool isFirst = true;
  // The flag falls before the file is read, so even a useless file is tried here only once. Calls
  // that returned above leave the flag standing.
  return std::exchange(isFirst, false) && ReadStartupConnectionFile(server);
}

// No other server gets the login. What this one hasn't asked for is left for the next try.
bool OpenDatabaseWithLogin(ConnectionFile& server) {
  gStartupLogin = server.login;
  const bool isOpen = OpenDatabase(server.server);
  server.login = std::exchange(gStartupLogin, {});
  return isOpen;
}

}  // namespace

bool OpenDatabaseInteractive() {
  ConnectionFile server;
  if (FindServer(server) && OpenDatabaseWithLogin(server)) return true;
  // After a failed opening, server still holds the last address and login; RunConnectDialog
  // compares the next choice with them to decide whether the login may stay.
  do {
    if (!RunConnectDialog(server, false)) return false;
  } while (!OpenDatabaseWithLogin(server));
  return true;
}

void ChooseOtherServer(bool startsWithServers) {
  if (!gDatabaseIsOpen) return;
  ConnectionFile server;
  // The dialog comes first, so cancelling it leaves the open database alone. The choice is stored
  // only once the database has been left, and before the reopening, so that FindServer can pick it
  // up.
  if (!RunConnectDialog(server, startsWithServers) || !gLinkHost.LeaveDatabase()) return;
  gNextServer = server;
  gLinkHost.ReopenDatabase();
}

bool ProposeServer(VFile& file) {
  ConnectionFile contents;
  if (!ReadConnectionFile(file, contents)) return TellOfUselessFile(file), false;
  const std::string_view name = contents.server.serverName.View();
  // Drops the file's extension: "Shop.north.xml" becomes "Shop.north". A name whose only dot comes
  // first stays whole, as it would otherwise become empty.
  if (const size_t extension = name.rfind('.'); extension != name.npos && extension > 0)
    contents.server.serverName = PStr<255>(name.substr(0, extension));
  gProposedServer = contents;
  return true;
}

// "https://name:port/page" says which machine it is. The port is that of its pages.
void ProposeServer(PView address) {
  std::string_view machine = address;
  machine.remove_prefix(std::min(machine.find("://") + 3, machine.size()));
  machine = machine.substr(0, machine.find_first_of("/?#"));
  machine.remove_prefix(machine.find('@') + 1);
  machine = machine.substr(0, machine.find(':'));
  gProposedServer = ConnectionFile{.server = {.serverName = machine, .addressText = machine}};
}

void WithdrawProposedServer() { gProposedServer.reset(); }

bool ChooseCurrentServerAgain() {
  const int16_t component = DefaultNetworkComponent();
  intptr_t session, connection;
  if (ConnectToServerAddress(gCurrentServer.address, session, connection, component) != 0)
    return false;
  // The connection only proves that the server answers, so it is closed at once. The server is
  // then noted for the next opening; nothing is reopened here.
  CloseNetworkSession(session, component);
  gNextServer = ConnectionFile{.server = {.serverName = gCurrentServer.typedName,
                                          .addressText = gCurrentServer.addressText,
                                          .kind = GetNetworkComponent(component)->kind}};
  return true;
}

bool RunConnectDialog(ConnectionFile& server, bool startsWithServers) {
  gWindowHost.CloseSplash();
  const PStr<255> searched = ReadServerFile(kSearchedNamePath);
  if (!searched.IsEmpty()) SetSearchedServiceName(searched);
  ConnectionBlock choice;
  do {
    // Made anew in each round, so a proposed server is filled in again after a choice that failed.
    ServerChooser chooser(startsWithServers);
    if (gProposedServer) {
      chooser.GoToPage(kAddressPage);
      chooser.typedAddress = gProposedServer->server.addressText;
      chooser.typedName = gProposedServer->server.serverName;
    }
    if (!gShowServerChooser(chooser)) return false;
    choice = chooser.Choice();
    chooser.Remember();
  } while (choice.kind == 0 || !FindsServer(choice));
  // A login stays with its address. Choosing the proposed address takes over all that was
  // proposed, login included; choosing the same address as in the last try keeps that login; any
  // other loses it. After a try with "alpha", choosing "beta" empties the login. This must come
  // before the assignment below, which overwrites the address compared here.
  if (gProposedServer && gProposedServer->server.addressText == choice.addressText)
    server = *gProposedServer;
  else if (server.server.addressText != choice.addressText)
    server.login = {};
  server.server = choice;
  RememberAddress(choice.addressText);
  return true;
}

bool ConnectAutomatically(ConnectionFile& found) {
  // Holding the Option key turns the automatic way off, so that the user of a built client can get
  // to the dialog.
  if (!IsBuiltClient() || (GetCurrentKeyModifiers() & kOptionModifier)) return false;
  if (ReadStartupConnectionFile(found)) return true;
  // The caller's record may still hold another server and its login; neither may mix with what is
  // found here.
  found = {};
  ConnectionBlock& server = found.server;
  server.kind = NetworkComponentKindOrDefault(kZvNetTcpKind);
  server.addressText = ReadServerFile(kAddressPath);
  // The remembered address is tried first, since the search on the network can take its full ten
  // seconds.
  if (!server.addressText.IsEmpty() && ServerExists(server)) return true;
  if (!FindBuiltClientServer(server) || !ServerExists(server)) return false;
  // Only an address that came from the search is written, so that the next start can do without
  // searching.
  RememberAddress(server.addressText);
  return true;
}

}  // namespace zv
