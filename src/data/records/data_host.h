// Dialogs and lists that work with records. Each call works by itself until a higher room fills it.
#pragma once

#include "data/records/table_state.h"

namespace zv {

// Values that a list has fetched for many records at once, by row. They can be read and written
// while the records themselves have not come yet.
class RecordPrefetcher {
 public:
  // From now on it fetches this field too.
  virtual void AddField(int16_t table, int16_t field) = 0;
  // The value stays the prefetcher's. False: it doesn't have it.
  [[nodiscard]] virtual bool Read(int16_t table, int16_t field, int32_t row, TypedValue& value) = 0;
  [[nodiscard]] virtual bool Write(int16_t table, int16_t field, int32_t row,
                                   const TypedValue& value) = 0;

 protected:
  ~RecordPrefetcher() = default;
};

struct RelatedRecordChoice {
  int32_t record = kNoRecord;
  bool wasChosen = false;  // by the user: the field then takes the value of that record
  bool wasCancelled = false;
  bool hasFailed = false;  // there may be one; that nobody could look for it has been reported
};

// Dialogs and lists that work with records. Defaults: nobody is asked and nothing is fetched.
struct DataHost {
  static RelatedRecordChoice FindFirst(int16_t table, int16_t field, int16_t choice,
                                       const TypedValue& value);

  // The record of the table whose field has the value. Lets the user choose among several. `choice`
  // is that of the relation, -1 unless a field is being entered. Default: the first one.
  RelatedRecordChoice (*SelectRecord)(int16_t table, int16_t field, int16_t choice,
                                      const TypedValue& value) = FindFirst;
  // Lets the user edit the table's sort criteria.
  void (*EditSortCriteria)(int16_t table) = [](int16_t) {};
  // Of the running process; null: none.
  RecordPrefetcher* (*Prefetcher)() = []() -> RecordPrefetcher* { return nullptr; };
};
inline constinit DataHost gDataHost;

}  // namespace zv
