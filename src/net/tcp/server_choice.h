// What the user does in the connection dialog, without its window.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "net/tcp/discovery.h"
#include "net/tcp/tcp_preferences.h"
#include "toolbox/core/type_ahead.h"

namespace zv {

// The row that a key selects, of `count` rows in order: by an arrow, or by the first characters
// that were typed one after the other. -1: none.
int FindRowByKey(TypeAhead& typed, uint8_t character, uint32_t ticks, int selected, int count,
                 const std::function<std::string_view(int)>& textOfRow);

class ServerChoice {
 public:
  ServerChoice() { fPreferences.Load(); }

  const std::vector<StoredServer>& Favourites() const { return fPreferences.Favourites(); }
  const std::vector<FoundServer>& Servers() const { return fServers; }  // by database and machine
  static std::string NameOf(const FoundServer& server);

  // The texts and rows at hand; -1: no row is selected.
  PStr<255> name, address;
  int favourite = -1, server = -1;

  bool AddFavourite();  // the texts; false: they can't be one
  void RemoveFavourite();
  void SelectFavourite(int row);
  void SelectServer(int row);

  void ForgetServers();
  // Its row; -1: it is in the list already. It is selected when its name is that of the text.
  int AddServer(const FoundServer& found);

  bool CanAdd() const { return !name.IsEmpty() && !address.IsEmpty(); }
  bool CanRemove() const { return favourite >= 0; }
  bool CanAccept() const { return !address.IsEmpty(); }
  void Accept();  // keeps the texts as the server used last

 private:
  TcpPreferences fPreferences;
  std::vector<FoundServer> fServers;
};

}  // namespace zv
