#pragma once

// What a session is working on: selections, sets, its transaction, how it searches.

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "server/indexes.h"
#include "server/record_sets.h"
#include "server/schema.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {

// Methods read a selection into arrays, and write them back by their places. Meanwhile others may
// have deleted some of its records, and those behind them have moved up.
class ArrayPlaces {
 public:
  // Somebody knows these places as they are now.
  void Read(size_t begin, size_t end);
  void MoveUp(size_t first);
  // False: arrays of this size are older than that, and would go into the wrong records.
  bool Fit(size_t size) const;

 private:
  bool HaveMoved() const { return fFirstMoved != SIZE_MAX; }

  size_t fFirstMoved = SIZE_MAX;
  size_t fOldSize = 0;      // of the longest arrays from before
  std::set<size_t> fSizes;  // of those since then
};

struct TableWork {
  std::vector<int32_t> selection;
  // Clients keep what they know of the selection as long as this stays.
  int32_t stamp = 1;
  bool loadsWithoutLock = false;
  int32_t reservedSequence = 0;  // given to a record that isn't saved yet
  ArrayPlaces arrays;

  void Select(std::vector<int32_t> records) {
    selection = std::move(records);
    ++stamp;
    arrays = {};
  }
  // Others have deleted the rest. The client learns all of these.
  void Keep(std::vector<int32_t> records);
};

struct NamedSet {
  std::string name;
  int16_t table = 0;
  int32_t current = -1;  // the record that was current when the set was made
  RecordSet records;     // those that everybody sees
  // Those that processes have made in their open transactions: each process sees its own.
  std::map<int16_t, RecordSet> created;

  RecordSet SeenBy(int16_t process) const;
  void Fill(int16_t process, const RecordSet& seen);
};

struct NamedSelection {
  std::string name;
  int16_t table = 0;
  int32_t position = 0;
  std::vector<int32_t> records;
  int16_t process = 0;   // whose new records they may hold
  ArrayPlaces arrays{};  // that were read while it was the selection
};

// Names are equal when their letters are.
template <class Item>
class NamedItems {
 public:
  Item* Find(std::string_view name) {
    const auto found = fItems.find(TextKey(name));
    return found == fItems.end() ? nullptr : &found->second;
  }
  Item& Put(Item item) { return fItems[TextKey(item.name)] = std::move(item); }
  bool Remove(std::string_view name) { return fItems.erase(TextKey(name)) > 0; }
  auto begin() { return fItems.begin(); }
  auto end() { return fItems.end(); }

 private:
  std::map<std::string, Item> fItems;
};

struct NamedWork {
  NamedItems<NamedSet> sets;
  NamedItems<NamedSelection> selections;

  void ForgetNewRecordsOf(int16_t process);
  size_t Bytes();
};

// Changes that only the session sees until they are validated.
struct Transaction {
  bool isOpen = false;
  std::map<std::pair<int, int32_t>, std::string> changed;  // empty: deleted
  std::map<int, std::vector<std::string>> created;         // in order of their numbers
  size_t bytes = 0;                                        // of all these
  // Of those records, which the indexes don't know yet.
  std::set<std::pair<Indexes::UniqueValue, int32_t>> uniqueValues;
};

// Where the records go that a search finds.
struct SearchDestination {
  enum Kind : int16_t { kSelection = 0, kSet = 1, kNamedSelection = 2, kCountOnly = 3 };
  int16_t kind = kSelection;
  int32_t limit = 0;  // 0: none
  std::string name;
};

// Which relations are followed without being asked for.
struct RelationSwitches {
  enum Switch : uint8_t { kUnchanged = 0, kAsDefined = 1, kManual = 2, kAutomatic = 3 };
  struct Pair {
    uint8_t manyToOne = kAsDefined, oneToMany = kAsDefined;
  };
  bool areAllManyToOneAutomatic = false, areAllOneToManyAutomatic = false;
  std::map<std::pair<int, FieldPath>, Pair> fields;  // where the relations start
};

struct Work {
  std::map<int, TableWork> tables;
  NamedWork named;
  Transaction transaction;
  SearchDestination destination;
  int32_t searchLimit = 0;
  RelationSwitches relations;

  size_t Bytes();  // in memory, more or less
};

}  // namespace zv::server
