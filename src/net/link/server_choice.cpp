/*
 * Keeps the state behind a choice of server: a page of favorites, pages that search a network, and
 * a page for a typed address. GoToPage closes the browser of one page and opens that of the next.
 * While a network page is open, Idle has to be called repeatedly: it sends the queries and merges
 * the answers into the sorted rows. Choice turns the selected row or the typed text into a
 * connection, which Remember stores as a favorite.
 */
#include "net/link/server_choice.h"

#include <algorithm>
#include <tuple>

#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "platform/base/clock.h"
#include "shell/base/locations.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

constexpr int32_t kFirstAnswerTime = 1000, kLaterAnswerTime = 3000;
// Ten seconds, at 60 ticks a second.
constexpr uint32_t kQueryTicks = 600;
constexpr int16_t kIpxKind = 4, kAppleTalkKind = 1;
constexpr char kOwnZone[] = "*";

bool ComesBefore(const ServerChooser::Row& a, const ServerChooser::Row& b) {
  return CompareTexts(a.name, b.name) == kFirstTextBefore;
}

// Three length-prefixed strings one after the other.
std::vector<PStr<255>> ReadStrings(const uint8_t* list, int32_t count) {
  // The count is of strings, not of servers: CollectAnswers asks for three per server, ReadZones
  // for one per zone. Each string takes its length byte and its text, so one of length 5 moves the
  // list on by 6.
  std::vector<PStr<255>> strings;
  for (int32_t i = 0; i < count; ++i) {
    strings.emplace_back(PView(list));
    list += *list + 1;
  }
  return strings;
}

}  // namespace

// The favorites are read first because an empty list also leads to the network page.
ServerChooser::ServerChooser(bool startsWithServers) {
  ReadFavorites();
  if (startsWithServers || fFavorites.empty()) GoToPage(kTcpPage);
}

ServerChooser::~ServerChooser() { ClosePage(); }

// Returns 0 when the component isn't there, and for pages that search no network. The other
// methods take 0 to mean that there is nothing to open.
int16_t ServerChooser::ComponentOf(ServerPage page) const {
  switch (page) {
    case kTcpPage: return FindNetworkComponent(kZvNetTcpKind);
    case kIpxPage: return FindNetworkComponent(kIpxKind);
    case kAppleTalkPage: return FindNetworkComponent(kAppleTalkKind);
    default: return 0;
  }
}

bool ServerChooser::HasPage(ServerPage page) const {
  return page == kFavoritesPage || page == kAddressPage || ComponentOf(page) != 0;
}

PStr<63> ServerChooser::ComponentName(ServerPage page) const {
  PStr<63> name;
  GetNetworkComponentName(ComponentOf(page), name);
  return name;
}

void ServerChooser::GoToPage(ServerPage page) {
  // A page without its component is skipped in the direction of the move: forward when the asked
  // page lies after the current one, otherwise back.
  const int step = page < fPage ? -1 : 1;
  int reached = page;
  while (!HasPage(static_cast<ServerPage>(reached))) reached += step;
  // Taken before the page changes, since HasChoice and Choice go by fPage. A server picked from a
  // list thus fills the fields of the address page.
  const ConnectionBlock choice = HasChoice() ? Choice() : ConnectionBlock();
  ClosePage();
  fPage = static_cast<ServerPage>(reached);
  if (fPage == kAddressPage) {
    typedAddress = choice.addressText;
    typedName = choice.serverName;
  }
  OpenPage();
}

void ServerChooser::OpenPage() {
  fServers.clear();
  fSelected = fPage == kFavoritesPage && !fFavorites.empty() ? 0 : -1;
  fAnswerTime = kFirstAnswerTime;
  fSearchStart = TickCount();
  fHasQueried = false;
  if (ComponentOf(fPage) != 0) OpenServerBrowser(ComponentOf(fPage), fBrowser);
  if (fPage == kAppleTalkPage) ReadZones();
}

// Must run while fPage is still the page whose component opened the browser. Setting fBrowser to 0
// makes a second call do nothing and stops Idle.
void ServerChooser::ClosePage() {
  if (fBrowser != 0) CloseServerBrowser(ComponentOf(fPage), fBrowser);
  fBrowser = 0;
}

void ServerChooser::ReadZones() {
  const uint8_t* list;
  int32_t count;
  CollectNamedServerAnswers(ComponentOf(fPage), fBrowser, list, count, &fSearched);
  fZones = ReadStrings(list, count);
  // The program's own zone, which AppleTalk writes as an asterisk, comes last, so the list has at
  // least one entry.
  fZones.emplace_back(kOwnZone);
}

// Clearing fHasQueried makes the next Idle send a query for the new zone at once. The browser
// stays open.
void ServerChooser::SearchZone(PView zone) {
  fSearched = zone;
  fServers.clear();
  fSelected = -1;
  fSearchStart = TickCount();
  fHasQueried = false;
}

void ServerChooser::ReadFavorites() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kFavoritesFolder, false);
  if (!folder) return;
  std::vector<std::pair<int64_t, Row>> found;
  VFileIterator files(*folder, kWalkFiles);
  while (const std::unique_ptr<VPath> entry = files.Next()) {
    VFile& file = static_cast<VFile&>(*entry);
    ConnectionFile contents;
    // Files that can't be read as connections are left out, and so are servers whose network
    // component is missing.
    if (!ReadConnectionFile(file, contents)) continue;
    const ConnectionBlock& server = contents.server;
    if (FindNetworkComponent(server.kind) == 0) continue;
    found.push_back({file.GetModificationDate(nullptr, nullptr),
                     {server.serverName, {}, server.addressText, server.kind}});
  }
  // The one used last comes first.
  std::stable_sort(found.begin(), found.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  for (auto& [date, row] : found) fFavorites.push_back(std::move(row));
  fSelected = fFavorites.empty() ? -1 : 0;
}

// A row outside the list clears the selection, which is -1.
void ServerChooser::Select(int32_t row) {
  const bool exists = row >= 0 && row < static_cast<int32_t>(Rows().size());
  fSelected = exists ? row : -1;
}

void ServerChooser::MoveSelection(int32_t by) {
  const auto last = static_cast<int32_t>(Rows().size()) - 1;
  // With three rows the limits are 0 and 2, so a step beyond an end stays there, and a step either
  // way from no selection lands on row 0. Without rows last is -1; min and max then keep the
  // limits in order, as clamp requires, and Select refuses the result.
  Select(std::clamp(fSelected + by, std::min(0, last), std::max(0, last)));
}

void ServerChooser::DeleteFavorite() {
  if (fPage != kFavoritesPage || fSelected < 0) return;
  const auto row = fFavorites.begin() + fSelected;
  // The file is found by the server's name, so it has to go before the row that holds this name.
  if (const std::unique_ptr<VFolder> folder = GetSpecialLocation(kFavoritesFolder, false))
    VFile(*folder, VText(row->name)).Delete();
  fFavorites.erase(row);
  // The row that moved up takes over the selection. After the last of three it goes from 2 to 1,
  // and after the only one to -1.
  Select(std::min(fSelected, static_cast<int32_t>(fFavorites.size()) - 1));
}

// Returns whether the rows changed. The first call on a page queries at once, later ones when more
// than kQueryTicks have passed. The unsigned difference stays right when the tick counter wraps
// around.
bool ServerChooser::Idle() {
  if (fBrowser == 0) return false;
  if (!fHasQueried || TickCount() - fLastQuery > kQueryTicks) {
    SendServerQuery(ComponentOf(fPage), fBrowser, fSearched, fAnswerTime);
    fAnswerTime = kLaterAnswerTime;
    fLastQuery = TickCount();
    // After a repeated query the next answers replace the old rows, so servers that have gone drop
    // out.
    fReplacesRows = fHasQueried;
    fHasQueried = true;
  }
  return CollectAnswers();
}

bool ServerChooser::IsSearchInVain() const {
  constexpr uint32_t kPatience = 120;
  return fServers.empty() && TickCount() - fSearchStart > kPatience;
}

bool ServerChooser::CollectAnswers() {
  const uint8_t* list;
  int32_t count;
  // Without answers the old rows stay, and the pending replacement waits for a later call.
  if (CollectServerAnswers(ComponentOf(fPage), fBrowser, list, count) != 0 || count == 0)
    return false;
  const std::vector<PStr<255>> texts = ReadStrings(list, 3 * count);
  // Copied before the rows change, so that the selection can follow the server and not its
  // position. If the new rows lack it, nothing is selected.
  const Row selected = fSelected < 0 ? Row() : fServers[static_cast<size_t>(fSelected)];
  const std::vector<Row> before = fServers;
  // Clears the rows once per query. Further answers to the same query are added, and the search
  // below drops repeated ones.
  if (std::exchange(fReplacesRows, false)) fServers.clear();
  for (size_t i = 0; i + 2 < texts.size(); i += 3) {
    const Row row{texts[i], texts[i + 1], texts[i + 2], ChoiceKind()};
    if (std::find(fServers.begin(), fServers.end(), row) == fServers.end()) fServers.push_back(row);
  }
  std::stable_sort(fServers.begin(), fServers.end(), ComesBefore);
  const auto found = std::find(fServers.begin(), fServers.end(), selected);
  fSelected = found == fServers.end() ? -1 : static_cast<int32_t>(found - fServers.begin());
  return fServers != before;
}

int16_t ServerChooser::ChoiceKind() const {
  switch (fPage) {
    case kIpxPage: return kIpxKind;
    case kAppleTalkPage: return kAppleTalkKind;
    // A favorite doesn't get its kind from here: its row carries the one stored in its file.
    default: return kZvNetTcpKind;
  }
}

bool ServerChooser::HasChoice() const {
  if (fPage == kAddressPage) return !typedAddress.IsEmpty() && !typedName.IsEmpty();
  return fSelected >= 0;
}

ConnectionBlock ServerChooser::Choice() const {
  // Without a choice the block is empty, so callers ask HasChoice first when that matters.
  if (!HasChoice()) return {};
  if (fPage == kAddressPage) return {typedName, typedAddress, kZvNetTcpKind};
  const Row& row = Rows()[static_cast<size_t>(fSelected)];
  return {row.name, row.address, row.kind};
}

void ServerChooser::Remember() const {
  if (HasChoice()) std::ignore = WriteFavorite(Choice());  // only offered again
}

}  // namespace zv
