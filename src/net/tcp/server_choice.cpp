/*
 * Keeps the choice in the connection dialog consistent: two lists, favourites and servers found,
 * fill the same name and address texts. Selecting in one list clears the selection in the other,
 * and a row of -1 clears both but leaves the texts. Found servers are sorted in as they come, so
 * rows shift and the selection has to shift with them.
 */
#include "net/tcp/server_choice.h"

#include <algorithm>
#include <tuple>

#include "platform/base/clock.h"

namespace zv {

int FindRowByKey(TypeAhead& typed, uint8_t character, uint32_t ticks, int selected, int count,
                 const std::function<std::string_view(int)>& textOfRow) {
  enum : uint8_t { kHome = 1, kEnd = 4, kUp = 30, kDown = 31, kFirstPrintable = 32 };
  if (count == 0) return -1;
  switch (character) {
    case kHome: return 0;
    case kEnd: return count - 1;
    case kUp: return std::max(selected - 1, 0);
    case kDown: return std::min(selected + 1, count - 1);
    default: break;
  }
  if (character < kFirstPrintable) return selected;
  // The rows must be sorted for this. With rows Ale, Beer and Rum, the typed text C selects Rum,
  // the first that isn't less; Z is past them all and selects the last.
  const std::string& text = typed.Type(static_cast<char>(character), ticks);
  for (int row = 0; row < count; ++row)
    if (textOfRow(row) >= text) return row;
  return count - 1;
}

std::string ServerChoice::NameOf(const FoundServer& server) {
  return server.database + "\t" + server.machine;
}

bool ServerChoice::AddFavourite() {
  const int row = fPreferences.AddFavourite(name, address);
  if (row >= 0) favourite = row;
  return row >= 0;
}

void ServerChoice::RemoveFavourite() {
  if (favourite >= 0) fPreferences.RemoveFavourite(favourite);
  favourite = -1;
}

void ServerChoice::SelectFavourite(int row) {
  favourite = row;
  server = -1;
  if (row < 0) return;
  name = Favourites()[static_cast<size_t>(row)].name;
  address = Favourites()[static_cast<size_t>(row)].address;
}

void ServerChoice::SelectServer(int row) {
  server = row;
  favourite = -1;
  if (row < 0) return;
  const FoundServer& found = fServers[static_cast<size_t>(row)];
  name = NameOf(found);
  address = FormatIPv4(found.ip);
}

void ServerChoice::ForgetServers() {
  fServers.clear();
  server = -1;
}

int ServerChoice::AddServer(const FoundServer& found) {
  const auto order = [](const FoundServer& server) {
    return std::tie(server.database, server.machine, server.ip);
  };
  const auto place =
      std::lower_bound(fServers.begin(), fServers.end(), found,
                       [&](const auto& a, const auto& b) { return order(a) < order(b); });
  if (place != fServers.end() && *place == found) return -1;
  const auto row = static_cast<int>(place - fServers.begin());
  fServers.insert(place, found);
  // A row put in at or above the selected one pushes it down: with server 2, an insertion at 1 or
  // 2 makes it 3.
  if (server >= row) ++server;
  if (name == NameOf(found)) SelectServer(row);
  return row;
}

void ServerChoice::Accept() {
  fPreferences.last = {name, address};
  std::ignore = fPreferences.Save();  // the choice holds without
}

}  // namespace zv
