/*
 * Takes the program from a chosen server to a running database. The server becomes the current one
 * and is connected, its resource caches are refreshed, and then the registered opening steps run
 * in groups, with the login and the checks of the structure between them. Each stage needs what
 * the one before it has fetched, so the first failure ends the chain. A failure after the
 * connection stands also closes the session, and one during the steps first runs the closing steps
 * for the structure. The current server and the flag for an open database are shared with the rest
 * of the program.
 */
#include "net/link/database_open.h"

#include <span>
#include <vector>

#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/crypto/crypto_bundle.h"
#include "net/link/database_settings.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/menu_bar_load.h"
#include "net/link/request_link.h"
#include "net/link/server_catalogue.h"
#include "net/link/server_code.h"
#include "net/link/server_connection.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "net/protocol/resource_types.h"
#include "resources/net/link.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/alerts.h"
#include "zvnet.h"

namespace zv {
namespace {

constexpr uint8_t kCurrentKind = 15;
constexpr int16_t kMostTables = 255;
constexpr int16_t kStructureVersion = 4444, kWrongStructureError = -9989, kNoServerMessage = 120;

// Why the server refused; none: the error has no text of its own.
TextId RefusalText(int16_t error) {
  // An empty answer sends ShowConnectionError on to the general message, which shows the code
  // itself.
  switch (error) {
    case -13: return kServerIsClosingText;
    case -12: return kServerHasNoRoomText;
    case -108: return kServerShortOfMemoryText;
    case kZvNetRefused: return kServerRefusesText;
    case kZvNetMustEncrypt: return kServerEncryptsText;
    case kZvNetUntrusted: return kServerIsUntrustedText;
    default: return {};
  }
}

void ShowConnectionError(int16_t error) {
  if (const TextId text = RefusalText(error))
    Alert(text);
  else if (error != 0)
    gLanguageHost.ShowErrorText(kNoServerMessage, error);
}

void SetCurrentServer(const ConnectionBlock& server) {
  // The old address must be freed before UseNetworkComponent below changes the default component,
  // since that is the one it is handed back to.
  if (gCurrentServer.address != 0)
    FreeServerAddress(gCurrentServer.address, DefaultNetworkComponent());
  const PView name = server.serverName.IsEmpty() ? server.addressText : server.serverName;
  gCurrentServer = {name, name, server.addressText};
  NameCurrentServer(name);
  gEncryption.client = false;  // until the name of this server asks for it
  UseNetworkComponent(server.kind);
}

// Relies on SetCurrentServer having run: both the address text and the default component come from
// there.
int16_t Connect() {
  if (const int16_t error = ResolveServerAddress(gCurrentServer.addressText, gCurrentServer.address,
                                                 DefaultNetworkComponent());
      error != 0)
    return error;
  // A server that doesn't answer is told of here, and nothing is lost yet.
  gLinkHost.Current().alertsAllowed = false;
  const int16_t error = OpenServerConnection(gCurrentServer.address);
  // Alerts come back on before the error is looked at, so that a failed attempt doesn't leave them
  // off.
  gLinkHost.Current().alertsAllowed = true;
  return error;
}

// Databases of older kinds may be opened only by those who can bring them up to date.
bool MayUseStructure() {
  // The record has the number of tables at byte 0, the kind at byte 4 and the version at byte 10.
  // With 255 tables and version 4444 it passes; with 256 it is refused for everybody. A kind other
  // than 15 is refused only to those who aren't administrators. Without a record there is nothing
  // to object to.
  const Handle record = gStructure.GetResource(kStructureType, 0);
  if (!record) return true;
  ByteReader bytes(*record, static_cast<size_t>(GetHandleSize(record)));
  const int16_t tables = bytes.S16();
  bytes.Seek(4);
  const uint8_t kind = bytes.U8();
  bytes.Seek(10);
  if (bytes.S16() != kStructureVersion || tables < 0 || tables > kMostTables) {
    gLanguageHost.ReportErrorCode(kWrongStructureError);
    return false;
  }
  if (kind == kCurrentKind || gUserHost.IsAdministrator()) return true;
  Alert(kDatabaseIsOlderText);
  return false;
}

bool HasCodeToRun() {
  // Only a program that uses compiled variables needs both resources; one of them alone isn't
  // enough.
  if (!gCompiledVariables.AreUsed()) return true;
  if (gStructure.GetResource("VART"_4, 0) && gStructure.GetResource("MPPC"_4, 0)) return true;
  Alert(kNoCompiledCodeText);
  return false;
}

// Without an answer nobody knows whether the database has passwords.
bool LogIn() {
  const ServerReply asks = sendxrequest(req_doisdialogpass);
  // Whether the reply has a body, not what is in it, tells the login that a password is wanted.
  return asks.Error() == 0 && gUserHost.LogIn(asks.HasBody());
}

// Over a slow line it takes its time.
class OpeningProgress {
 public:
  // Lives as long as the function that makes it. So the window of ReadStructure is gone before
  // LogIn talks to the user, and ReadTables opens another one.
  explicit OpeningProgress(bool canStop = true) {
    const std::string title = TextOf(kOpeningDatabaseText);
    gDialogHost.OpenProgress(
        {.title = PStr<255>(title + std::string(gCurrentServer.name.View())), .canStop = canStop});
  }
  ~OpeningProgress() { gDialogHost.CloseProgress(); }
  OpeningProgress(const OpeningProgress&) = delete;
  OpeningProgress& operator=(const OpeningProgress&) = delete;
};

// False: one has failed, or the user has had enough.
bool RunSteps(std::initializer_list<DatabaseOpenStep> steps) {
  for (const DatabaseOpenStep step : steps) {
    // The step's own number is the progress: kCountRecords shows as 4 of 17. The user's wish to
    // stop is noticed between steps, before the next one begins.
    if (!gDialogHost.UpdateProgress(step, kDatabaseOpenSteps) || !RunDatabaseOpenStep(step))
      return false;
  }
  return true;
}

// What the next steps ask first, one after the other.
void AskForTimeAndUsers() {
  const be16 one(1), wholeTable(2);
  const ServerRequest requests[] = {{req_currenttime, BytesOf(one)},
                                    {req_hello, BytesOf(one)},
                                    {req_getlistusers, BytesOf(wholeTable)}};
  AskServerAhead(requests);
}

bool ReadStructure() {
  const OpeningProgress progress;
  AskForTimeAndUsers();
  // The check for code needs the structure file, which the first step opens, and comes before the
  // structure is read.
  return RunSteps({kOpenStructureFile, kInstallPasswords, kReadUsers}) && HasCodeToRun() &&
         RunSteps({kReadStructure});
}

bool ReadTables() {
  const OpeningProgress progress;
  if (!RunSteps({kCountRecords, kLoadModules, kLoadTables, kLoadMethods})) return false;
  gMenuBars.clear();  // of another database
  LoadMenuBars();     // one without menus can still be opened
  return RunSteps({kReadStructureSettings});
}

bool StartDatabase() {
  const OpeningProgress progress(false);
  // Set before the steps run, because they already count on an open database. If one fails,
  // OpenDatabase takes it back.
  gDatabaseIsOpen = true;
  if (!RunSteps({kStartCompiledCode, kStartEnvironment})) return false;
  if (!RunSteps({kLoadPlugins})) {
    // Unlike a failure of the other steps, this one ends the program. The return below matters
    // where the hook does come back.
    gLinkHost.QuitWithoutServer();
    return false;
  }
  ApplyDatabaseSettings();
  FollowAccessList();
  return RunSteps(
      {kTellOpened, kReadDatabaseSettings, kStartWebServer, kDropPrivileges, kShowDatabase});
}

// The first questions to a server need no answers of each other.
void AskWhatIsKnownToCome(std::span<const CacheKind> caches) {
  const std::vector<be32> kinds(caches.begin(), caches.end());
  std::vector<ServerRequest> requests;
  // The loop goes by reference, so that BytesOf gets the elements of `kinds`, which last until the
  // requests are sent, and not copies that end with each turn.
  for (const be32& kind : kinds) requests.push_back({req_GetZvXCatInfo, BytesOf(kind)});
  for (const RequestCode request : {req_getcheckres, req_ListPseudoResFiles, req_doisdialogpass})
    requests.push_back({request});
  AskServerAhead(requests);
}

}  // namespace

bool ConnectToServer(const ConnectionBlock& server) {
  SetCurrentServer(server);
  if (const int16_t error = Connect(); error != 0) {
    ShowConnectionError(error);
    return false;
  }
  constexpr CacheKind kCaches[] = {kStructureCache, kOwnPluginCache, kPluginCache, kExtrasCache};
  AskWhatIsKnownToCome(kCaches);
  RefreshServerResourceCache(kStructureCache);  // it tells the name of the database
  // Stands between the first cache and the others: without consent to run the server's code, its
  // plug-ins aren't fetched. The connection is already open here, so it has to be closed.
  if (!MayRunCodeOfServer()) {
    CloseServerSession();
    return false;
  }
  // The first entry, the structure's cache, is done already; three are left.
  for (const CacheKind kind : std::span(kCaches).subspan(1)) RefreshServerResourceCache(kind);
  return true;
}

// When ConnectToServer fails, no opening step has run yet, so there is nothing for the closing
// steps to undo.
bool OpenDatabase(const ConnectionBlock& server) {
  gDatabaseIsOpen = false;
  gWindowHost.CloseSplash();
  if (!ConnectToServer(server)) return false;
  if (ReadStructure() && LogIn() && MayUseStructure() && ReadTables() && StartDatabase())
    return true;
  gDatabaseIsOpen = false;
  // Runs the three steps from kReleaseSemaphores to kCloseStructureFiles; kUnloadNetwork is the
  // end and stays out. They come before the session closes, and false says that another database
  // may follow.
  RunDatabaseCloseSteps(kReleaseSemaphores, kUnloadNetwork, false);
  CloseServerSession();
  return false;
}

}  // namespace zv
