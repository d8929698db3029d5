// Work whose window had to go before it could be stored, as when the server was lost. It is there
// again as soon as somebody designs the same database; until then quitting asks about it.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "design/common/design_process.h"
#include "net/link/server_session.h"
#include "toolbox/screen/alerts.h"

namespace zv {

template <class Work>
class KeptWork {
 public:
  // `isOffered`: the user has it, or knows why not, until the design environment opens again.
  void Keep(Work work, bool isOffered) {
    fKept.push_back({std::move(work), OpenDatabase(), isOffered});
  }
  bool IsEmpty() const { return fKept.empty(); }
  void OfferAgain() {
    for (Kept& kept : fKept) kept.isOffered = false;
  }
  std::vector<Work> TakeThoseOfOpenDatabase() {
    std::vector<Work> taken;
    if (fKept.empty()) return taken;
    const std::string database = OpenDatabase();
    std::erase_if(fKept, [&](Kept& kept) {
      const bool isWanted = !kept.isOffered && kept.database == database;
      if (isWanted) taken.push_back(std::move(kept.work));
      return isWanted;
    });
    return taken;
  }

  // The question is an item of a 'STR#' list, and gets their names. Who goes on with them finds
  // those of this database in the design environment.
  template <class NameOf>
  bool MayBeLost(int16_t texts, int16_t question, const NameOf& nameOf) const {
    std::string names;
    bool isHere = false;
    for (const Kept& kept : fKept) {
      names += (names.empty() ? "" : ", ") + std::string(PView(nameOf(kept.work)));
      isHere |= kept.database == OpenDatabase();
    }
    if (names.empty() || AlertDanger(nullptr, texts, question, {PView(names)})) return true;
    if (isHere) OpenDesign();
    return false;
  }

  template <class Visit>
  void ForEach(const Visit& visit) const {
    for (const Kept& kept : fKept) visit(kept.work);
  }

 private:
  struct Kept {
    Work work;
    std::string database;
    bool isOffered;
  };

  static std::string OpenDatabase() {
    return std::string(gCurrentServer.name.View()) + '\r' +
           std::string(gCurrentServer.addressText.View());
  }

  std::vector<Kept> fKept;
};

}  // namespace zv
