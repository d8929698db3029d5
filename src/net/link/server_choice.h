// What the dialog shows in which the user chooses a server: favourites, servers that answer on the
// network, and an address to be typed.
#pragma once

#include <cstdint>
#include <vector>

#include "net/link/connection_file.h"

namespace zv {

enum ServerPage : int16_t {
  kFavoritesPage = 1,
  kTcpPage = 2,
  kIpxPage = 3,
  kAppleTalkPage = 4,
  kAddressPage = 5,
};

class ServerChooser {
 public:
  // Begins with the favourites, if there are any and unless they are to be passed over.
  explicit ServerChooser(bool startsWithServers);
  ~ServerChooser();
  ServerChooser(const ServerChooser&) = delete;
  ServerChooser& operator=(const ServerChooser&) = delete;

  struct Row {
    PStr<255> name, detail, address;  // the detail is the machine's name
    int16_t kind = 0;                 // of the component
    bool operator==(const Row&) const = default;
  };

  bool HasPage(ServerPage page) const;  // its component is there
  ServerPage Page() const { return fPage; }
  // Passes over pages that aren't there, in the direction of the step.
  void GoToPage(ServerPage page);
  PStr<63> ComponentName(ServerPage page) const;

  // Of the page, sorted by name. Rows count from 0; -1: none is selected.
  const std::vector<Row>& Rows() const { return fPage == kFavoritesPage ? fFavorites : fServers; }
  int32_t Selected() const { return fSelected; }
  void Select(int32_t row);
  void MoveSelection(int32_t by);
  void DeleteFavorite();

  // Of AppleTalk: servers answer for one zone at a time.
  const std::vector<PStr<255>>& Zones() const { return fZones; }
  void SearchZone(PView zone);

  // Asks the network again now and then. True: the rows have changed.
  bool Idle();
  // Nobody has answered in the time that servers take.
  bool IsSearchInVain() const;

  // On the page for addresses; both are needed for a choice.
  PStr<255> typedAddress, typedName;

  bool HasChoice() const;
  bool MayAccept() const { return fPage == kAddressPage || HasChoice(); }
  ConnectionBlock Choice() const;
  // The choice becomes the newest favourite.
  void Remember() const;

 private:
  int16_t ComponentOf(ServerPage page) const;
  void ReadFavorites();
  void OpenPage();
  void ClosePage();
  void ReadZones();
  bool CollectAnswers();
  int16_t ChoiceKind() const;  // of the component that the page looks with

  ServerPage fPage = kFavoritesPage;
  std::vector<Row> fFavorites, fServers;
  std::vector<PStr<255>> fZones;
  PStr<255> fSearched;
  int32_t fSelected = -1;

  intptr_t fBrowser = 0;  // 0: the page doesn't look for servers
  int32_t fAnswerTime = 0;
  uint32_t fSearchStart = 0, fLastQuery = 0;
  bool fHasQueried = false, fReplacesRows = false;
};

}  // namespace zv
