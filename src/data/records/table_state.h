// What a process has of the database: the current record, the selection and the forms of each
// table, and its transaction. It is a part of the process's record.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "data/records/named_set.h"
#include "net/protocol/record_format.h"
#include "net/protocol/table_set.h"
#include "platform/base/memory.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

class VUserSet;
struct RecordBuffer;
struct TableFormSettings;

// The record of a table that references to its fields mean.
struct CurrentRecord {
  int32_t record = kNoRecord;
  std::unique_ptr<RecordBuffer> buffer;
  bool isLoaded = false;     // also with a new record
  bool isModified = false;   // by any field since it was loaded or saved
  bool withoutLock = false;  // it can be read only, and nothing is to be released
  bool lockedByOther = false;
  bool isUnread = false;    // the server has refused it, and nobody knows what it holds
  bool isReleased = false;  // others may have it as long as nobody changes it here
  bool wasLocked = false;   // before relations came, by those who had loaded it alone
  int16_t ledFrom = 0;      // relations have come from this table's record; 0: it was loaded alone
  uint32_t made = 0;        // tells new records apart, also once they are saved; 0: it was read
  int32_t changeCount = 0;  // raised whenever another record, or none, becomes the current one
};

// What the client knows of a selection, which the server holds.
struct KnownSelection {
  int32_t selectionCount = 0;
  bool hasFailed = false;        // it couldn't be made, and only looks empty
  int32_t position = 0;          // of the current record; none when it is outside the selection
  int32_t selectionStamp = 0;    // the server's; another one: another selection
  int32_t selectionChanges = 0;  // counts them here, for views that follow the selection
  int32_t otherSelections = 0;   // those that brought more than a record added or deleted
  int32_t cacheExtent = 0;       // how many positions the blocks cover
  std::vector<std::vector<int32_t>> recordBlocks;  // 64 record numbers each; empty: not fetched
};

// By a field, or by a formula.
struct SortCriterion {
  bool ascending = true;
  int16_t field = 0;
  int16_t fieldTable = 0;  // 0: the table that is sorted
  OwnedHandle formula;     // tokens
};

struct TableState : CurrentRecord, KnownSelection {
  explicit TableState(int16_t table);
  ~TableState();

  // Makes another record the current one, or none. Answers the one before.
  CurrentRecord ReplaceRecord(CurrentRecord next = {});

  const int16_t table;

  std::vector<CurrentRecord> pushed;  // while others take their place

  bool isReadOnly = false;             // the process never locks records of this table
  bool recordNumbersSent = false;      // the server holds numbers for records to come
  int32_t transactionRecordCount = 0;  // created in the open transaction

  Counted<VUserSet> userSet;  // records that the user highlighted

  std::vector<SortCriterion> sortCriteria;
  bool sortCriteriaUsed = false;  // the next one begins a new list

  // Current forms, and what is set for each field.
  std::unique_ptr<TableFormSettings> forms;
};

// Where queries leave what they find.
struct QueryDestination {
  enum Kind : int16_t { kCurrentSelection, kSet, kNamedSelection, kVariable };
  Kind kind = kCurrentSelection;
  PStr<80> name;
  VariableRef variable;  // receives the number of records found
  int32_t limit = 0;     // the search ends with so many records; 0: none
};

// A related record that was changed in a form, which then went to another one. It is saved or
// dropped with the form's own one.
struct LeftRecord {
  int16_t table = 0;
  CurrentRecord record;
};

// What the process had in hand of a table before that was set aside; see tables_aside.h.
struct SetAsideTable {
  int16_t table = 0;
  CurrentRecord record;
  KnownSelection selection;
  std::vector<int32_t> subtableChanges;
  bool wasReadOnly = false;
};
struct SetAsideRecords {
  std::vector<SetAsideTable> tables;
  std::vector<LeftRecord> leftChanged;
};

struct RecordState {
  RecordState();
  ~RecordState();

  // Table t has entry t - 1. Empty while no database is open.
  std::vector<std::unique_ptr<TableState>> tables;
  // Relations don't load records of these tables, and what is loaded of them isn't locked.
  TableSet tablesLeftAlone;
  TableSet sentTablesLeftAlone;  // as the server knows them, see SendPeutLoadRec
  QueryDestination queryDestination;

  // All relations are followed by themselves, whatever the structure says.
  bool allManyToOneAutomatic = false, allOneToManyAutomatic = false;

  // With local names, newest first. While a transaction is open, each set has a second one for the
  // records that were created in it.
  std::vector<NamedSet> sets, transactionSets;

  std::vector<LeftRecord> leftChanged;
  std::vector<SetAsideRecords> setAside;  // by lists that draw, rows and forms, the innermost last

  bool inTransaction = false;
  bool isMethodTransaction = false;   // a method wants to end it
  bool formsUseTransactions = false;  // since it began
  bool transactionFails = false;      // validating it will cancel it
  int16_t sortNesting = 0;            // sorts of this client that are running
};

// Null when the process has none of the table, as while no database is open.
TableState* StateOfTable(RecordState& records, int16_t table);
TableState* StateOfTable(int16_t table);  // in the running process

// Makes the states that are missing, up to the number of tables that the database has.
void InitTableStates(RecordState& records);

}  // namespace zv
