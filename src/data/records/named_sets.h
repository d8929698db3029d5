// Sets of records of a table, which methods know by name. The server keeps them, but for those with
// a local name, which the process has.
//
// While a transaction is open, the records created in it belong to sets too.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "data/records/named_set.h"
#include "data/records/user_set.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Errors are those of the language, above 0, or of the server. A set that couldn't be made isn't
// there afterwards, also if there was one of that name, and who uses it gets no records.
constexpr int16_t kNoSuchSetError = 39, kSetsOfTwoTablesError = 35;

// For sets and named selections, until the name is cleared. One that is there all the same is used
// first.
void NoteUnmade(PView name);
void ForgetUnmade(PView name);
bool IsUnmade(PView name);
void DropUnmadeSet(PView name);

bool IsLocalSetName(PView name);

[[nodiscard]] int16_t CreateSetFromSelection(PView name, int16_t table, int32_t position);
[[nodiscard]] int16_t CreateEmptySet(PView name, int16_t table);
[[nodiscard]] int16_t CopySet(PView source, PView destination);
[[nodiscard]] int16_t ClearNamedSet(PView name);

// The table's current record.
[[nodiscard]] int16_t AddToNamedSet(PView name, int16_t table, bool add);

// 0 also when there is none of that name. Nothing: GetLastRequestError.
[[nodiscard]] std::optional<int32_t> CountRecordsInSet(PView name);
// Record -1: the current one of the set's table.
[[nodiscard]] int16_t FindRecordInSet(PView name, int32_t record, bool& isThere);

enum class SetOperation : int16_t { kIntersection = 1, kUnion = 2, kDifference = 3 };
[[nodiscard]] int16_t CombineSets(SetOperation operation, PView first, PView second, PView result);

// The set becomes the selection of its table, in which nothing is selected after an error. Table 0:
// there is no such set.
struct UsedSet {
  int16_t error = 0, table = 0;
  int32_t position = 0;
};
UsedSet UseNamedSet(PView name);

// Whole sets, for documents and arrays; without the records of the open transaction.
[[nodiscard]] int16_t GetNamedSet(PView name, NamedSet& set);
// Those alone; none: `created` stays as it was.
[[nodiscard]] int16_t GetCreatedInSet(PView name, NamedSet& created);
[[nodiscard]] int16_t StoreNamedSet(NamedSet set);

// Highlighted records.
[[nodiscard]] bool SendSetToServer(const VUserSet& userSet, PView name);
[[nodiscard]] bool LoadNamedSetIntoUserSet(VUserSet& userSet, PView name);
// False: nothing is selected, which has been reported.
[[nodiscard]] bool SendUserSetAsSelection(VUserSet& userSet);
// Leaves those that are selected. 0, or an error: all are still there.
[[nodiscard]] int16_t KeepSelected(VUserSet& userSet);

// Local sets while a transaction is validated: the server follows what was created in it.
class FollowedSets {
 public:
  FollowedSets();
  ~FollowedSets();
  FollowedSets(const FollowedSets&) = delete;
  FollowedSets& operator=(const FollowedSets&) = delete;

  void TakeLastingNumbers();  // when it has ended, and is stored

 private:
  struct Followed {
    PStr<80> set;
    int16_t table;
    std::string selection;  // of the server
  };
  std::vector<Followed> fSets;
};

// Of the records that an operation on a selection found locked.
constexpr char kLockedSet[] = "LockedSet";
// Makes it. Failures have been reported.
void StoreLockedSet(int16_t table, std::span<const int32_t> records);
// A local set of record numbers, in any order. See RecordNumbersToSelectionOrSet for all others.
[[nodiscard]] int16_t MakeLocalSet(PView name, int16_t table, std::span<const int32_t> records);

}  // namespace zv
