// The file "TCP.pref": the server that was used last, and the user's favourites.
#pragma once

#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

struct StoredServer {
  PStr<255> name, address;
};

class TcpPreferences {
 public:
  // A missing or damaged file has no favourites.
  void Load();
  [[nodiscard]] bool Save() const;

  const std::vector<StoredServer>& Favourites() const { return fFavourites; }  // by name
  // Its position; -1: there is one of that name, a text is empty, or there are too many.
  int AddFavourite(PView name, PView address);
  void RemoveFavourite(int position);

  StoredServer last;

 private:
  std::vector<StoredServer> fFavourites;
};

}  // namespace zv
