// Lists that wait while methods and their forms work. Relations leave the tables alone whose
// records are open in windows, but methods and forms would work with wrong records then. So these
// are led to the tables of lists, too, and afterwards the lists find everything again as it was.
// What methods have selected on purpose stays.
#pragma once

#include <cstdint>
#include <list>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "data/records/entered_record.h"
#include "data/records/table_state.h"

namespace zv {

// Who has a table open in a window, by his address. Relations can lead to those of lists alone.
enum class OpenTable : uint8_t { kList, kRecord, kDialog, kInUse };
void NoteOpenTable(const void* owner, int16_t table, OpenTable what);
void ForgetOpenTable(const void* owner);
bool IsOpen(int16_t table, OpenTable what);
bool IsListOpen(int16_t table);
bool IsListInUse(int16_t table);

// A list while it draws or prints: its selection must stay, whatever its methods relate to.
class ListInUse {
 public:
  explicit ListInUse(int16_t table) { NoteOpenTable(this, table, OpenTable::kInUse); }
  ~ListInUse() { ForgetOpenTable(this); }
  ListInUse(const ListInUse&) = delete;
  ListInUse& operator=(const ListInUse&) = delete;
};

// The selection of a list, of which the server keeps a copy.
class SelectionOfList {
 public:
  explicit SelectionOfList(TableState& state);
  int16_t Table() const { return fTable; }
  bool IsChanged(const TableState& state) const;   // by whomever
  bool IsReplaced(const TableState& state) const;  // by a method that wanted to
  void BringBack(TableState& state);               // where relations have changed it
  // Also where a method has selected others, which happens. False: none has.
  bool Keep(TableState& state);
  void Drop();

 private:
  void SelectAgain(TableState& state);

  int16_t fTable;
  std::string fCopy;  // has this name; empty: nothing is selected
  KnownSelection fKnown;
  bool fIsForRecord;  // see SelectedForRecords
};

// While somebody goes through a selection, record by record, and runs methods for each.
class WalkedSelection {
 public:
  explicit WalkedSelection(TableState& state) : fState(state), fSelection(state) {}
  ~WalkedSelection();
  WalkedSelection(const WalkedSelection&) = delete;
  WalkedSelection& operator=(const WalkedSelection&) = delete;

  int16_t Table() const { return fSelection.Table(); }
  // To be called behind the methods. True: they have selected others, whose record is in hand yet.
  bool Keep();

  // For who goes by positions: the number of the record there, which has its turn.
  std::optional<int32_t> Take(int32_t position);
  void PutBack();  // what was taken last: it has its turn later
  // Where it stands behind Keep: what was deleted meanwhile is gone, and the others have moved up.
  // Where it is gone itself, the next one still stands behind this position, which may be -1.
  int32_t Position() const { return fPosition; }

 private:
  void FindPosition();

  TableState& fState;
  SelectionOfList fSelection;
  int32_t fPosition = fState.position;
  int32_t fCount = fState.selectionCount;
  std::unordered_set<int32_t> fTaken;
  int32_t fLastTaken = kNoRecord;
};

// While records of a table are printed or worked on one by one, and methods look up what belongs to
// each. Behind them an open form lists what belongs to its own record, and a method goes on with
// the records that it had in hand.
class RowsOfOpenRecord {
 public:
  explicit RowsOfOpenRecord(int16_t walked);
  explicit RowsOfOpenRecord(const TableSet& tables);  // of these alone

 private:
  const EnteredRecords fRecords;
  std::list<WalkedSelection> fSelections;
};

// While records of a table are printed, or methods run that look others up where nobody has asked
// for these, as on a page or for a tip. Behind them a method goes on with the records and
// selections that it had in hand before, of all other tables, and the user with his open records
// and lists.
class RecordsInHand {
 public:
  static constexpr int16_t kNone = 0;
  explicit RecordsInHand(int16_t printed = kNone);
  ~RecordsInHand();
  RecordsInHand(const RecordsInHand&) = delete;
  RecordsInHand& operator=(const RecordsInHand&) = delete;

 private:
  struct Before {
    int16_t table;
    bool isLoaded;
    int16_t ledFrom;
    int32_t position, count;
    std::optional<KnownSelection> nothing;  // was selected
  };
  std::vector<Before> fBefore;
  std::optional<RowsOfOpenRecord> fKept;
};

// While a form is open that a method shows. Current records come back, too.
class ListsBehind {
 public:
  explicit ListsBehind(int16_t formTable);
  ~ListsBehind();
  ListsBehind(const ListsBehind&) = delete;
  ListsBehind& operator=(const ListsBehind&) = delete;

 private:
  struct List {
    SelectionOfList selection;
    int32_t record;
  };
  std::vector<List> fLists;
  std::vector<SelectionOfList> fOfMethod;  // that has opened the form
  std::optional<EnteredRecords> fCurrent;
};

// While a method shows a list: the records that its rows lead to, as the method has had them in
// hand. It goes on with them where the list leaves none, as behind a row that was entered.
class RelatedInHand {
 public:
  explicit RelatedInHand(int16_t table);
  ~RelatedInHand();
  RelatedInHand(const RelatedInHand&) = delete;
  RelatedInHand& operator=(const RelatedInHand&) = delete;

 private:
  struct InHand {
    int16_t table;
    int32_t record;
    int16_t ledFrom;
  };
  const int16_t fTable;
  std::vector<InHand> fRecords;
};

// While a command of a method follows relations, whose records the method goes on with.
class RelationsOfMethod {
 public:
  RelationsOfMethod();
  ~RelationsOfMethod();
  RelationsOfMethod(const RelationsOfMethod&) = delete;
  RelationsOfMethod& operator=(const RelationsOfMethod&) = delete;

 private:
  const TableSet fLists;
};
// For lists that go on, after the method.
void BringBackLists();

}  // namespace zv
