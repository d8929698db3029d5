// Changes of records that a form finds when its entry begins: made by the method that shows it, or
// in the form around it. They stay when the user gives up what he and the form have changed since.
#pragma once

#include <cstdint>
#include <vector>

#include "data/records/table_state.h"

namespace zv {

class EarlierChanges {
 public:
  void Note() { Note(0); }

  // The current record of the table, and those that would be saved with it, are as they are stored,
  // but for the changes that were noted. They stay the current ones: methods go on with them. Not
  // for a new one, or one that can't be read: it is unloaded. Where the record relates to another
  // one than before, the one from before is back, and those further on.
  void BringBack(int16_t table) const;
  void BringBackRelated(int16_t table) const;  // without the table's own one

  // For methods that run before a save, and again where that is refused: also records that are
  // still unchanged, the table's own one and those of forms around.
  void NoteBeforeSave(int16_t table) { Note(table); }
  void BringBackRefused(int16_t table) const;
  // The same where they were saved, but have gone with their transaction.
  void BringBackUnstored(int16_t table);

 private:
  struct ChangedRecord {
    int16_t table = 0;
    uint32_t stored = 0;   // the serial of its stored values: another one, and it was saved since
    CurrentRecord record;  // a copy; without a buffer there was no memory for it
  };
  void Note(int16_t own);
  void NoteRecord(int16_t table, CurrentRecord& record);
  const ChangedRecord* Find(int16_t table, const CurrentRecord& current) const;
  void BringBackLeft() const;
  void GoBack(int16_t table) const;
  void BringBackRecord(TableState& state) const;

  std::vector<ChangedRecord> fRecords;
  std::vector<uint32_t> fLeft;  // changed and left before that, by their serials
  struct Current {
    int32_t record;
    int16_t ledFrom;
  };
  std::vector<Current> fCurrent;  // table t has entry t - 1
};

}  // namespace zv
