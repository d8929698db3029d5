// Work whose window had to go before it could be stored, as when the server was lost. It lasts as
// long as the program, and is there again as soon as somebody works with the same database; until
// then quitting asks about it.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "toolbox/core/name_list.h"
#include "toolbox/screen/alerts.h"

namespace zv {

std::string NameOfOpenDatabase();  // and where it is

template <class Work>
class KeptWork {
 public:
  // `isOffered`: the user has it, or knows why not, until it is offered again.
  void Keep(Work work, bool isOffered) {
    fKept.push_back({std::move(work), NameOfOpenDatabase(), isOffered});
  }
  bool IsEmpty() const { return fKept.empty(); }
  void OfferAgain() {
    for (Kept& kept : fKept) kept.isOffered = false;
  }
  // The program ends, and nobody else would ask about those of other databases.
  void BringToOpenDatabase() {
    for (Kept& kept : fKept) kept.database = NameOfOpenDatabase();
  }

  std::vector<Work> TakeThoseOfOpenDatabase() {
    std::vector<Work> taken;
    if (fKept.empty()) return taken;
    const std::string database = NameOfOpenDatabase();
    std::erase_if(fKept, [&](Kept& kept) {
      const bool isWanted = !kept.isOffered && kept.database == database;
      if (isWanted) taken.push_back(std::move(kept.work));
      return isWanted;
    });
    return taken;
  }
  std::optional<Work> TakeLatestOfOpenDatabase() {
    std::vector<Work> all = TakeThoseOfOpenDatabase();
    if (all.empty()) return {};
    Work latest = std::move(all.back());
    all.pop_back();
    for (Work& other : all) Keep(std::move(other), false);
    return latest;
  }

  // The question gets their names. `goOn` shows the user those of the open database when he doesn't
  // want to lose them.
  template <class NameOf>
  bool MayBeLost(TextId question, const NameOf& nameOf, void (*goOn)()) const {
    std::string names;
    bool isHere = false;
    for (const Kept& kept : fKept) {
      AddName(names, nameOf(kept.work));
      isHere |= kept.database == NameOfOpenDatabase();
    }
    if (names.empty() || AlertDanger(nullptr, question, {PView(names)})) return true;
    if (isHere) goOn();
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

  std::vector<Kept> fKept;
};

}  // namespace zv
