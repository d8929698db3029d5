// Fields of whole selections into arrays, and arrays into records: the server does either at once.
#pragma once

#include <cstdint>
#include <vector>

#include "lang/values/value_ops.h"
#include "platform/base/bytes.h"
#include "platform/base/memory.h"

namespace zv {

struct TableState;

// Pairs of a field and the array that takes or gives its values.
class ACVCritArray {
 public:
  // The tables' current records stay in either case.
  enum RecordUse : uint8_t {
    kTakesOverChanges,
    kOnlyReads,  // the process doesn't look what else has changed on the server
  };
  explicit ACVCritArray(int16_t table, RecordUse use = kTakesOverChanges)
      : fTable(table), fUse(use) {}

  // `table` 0 is the main one. An undefined value becomes an array of the field's own type.
  void AddValueEntry(OwnedValue array, int16_t table, int16_t field);
  void AddVariableEntry(const VariableRef& variable, int16_t table, int16_t field);

  // Reports errors unless `silent`; the database error value has them in any case.
  enum Reporting : uint8_t { kReports, kSilent };
  // From one position to another, both included, as far as the selection goes. Answers the number
  // of elements. Records that others have deleted leave the selection when all of it is read; in a
  // part of it they keep their places, with empty elements.
  int32_t SelectionToArrays(int32_t first, int32_t last, Reporting reporting = kReports);
  // Of an element, from 1: its record has been deleted.
  bool IsGone(int32_t element) const;
  // The same positions are read next, with the same entries. The server looks for them meanwhile.
  void AskAhead(int32_t first, int32_t last) const;
  // Element n goes into the n-th record of the selection, or into a new one where there is none.
  // `usesSelection` false: all are new.
  [[nodiscard]] bool ArraysToSelection(bool usesSelection, Reporting reporting = kReports);

  // Null: there is no such entry, from 0, or it has no value.
  const TypedValue* GetEntryValue(int32_t index) const;

 private:
  struct Entry {
    int16_t table, field;
    OwnedValue value;
    bool hasVariable = false;
    VariableRef variable;
  };

  int16_t MainTable(int16_t table) const { return table != 0 ? table : fTable; }
  static bool TravelsAsText(const Entry& entry);
  void FetchVariables();
  ByteWriter RequestFor(int32_t first, int32_t last) const;
  int16_t Receive(int32_t first, int32_t last, bool& typesDiffer);
  bool MaySave(int32_t count) const;
  void FollowWrittenValues(TableState& state) const;

  const int16_t fTable;
  const RecordUse fUse;
  std::vector<Entry> fEntries;
  int32_t fReceived = 0;       // elements of each array
  std::vector<int32_t> fGone;  // of these, ascending
};

// Arrays of reals would cut the last digits off long whole numbers, so these travel as texts. Where
// a real can hold each of them, they are an array of reals all the same, as other numbers are.
OwnedValue NumbersOfTexts(const TypedValue& texts);

}  // namespace zv
