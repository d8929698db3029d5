// Makes the records of the rows of a list the current ones, one after the other, while they are
// drawn. At its end all records are as they were.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "data/records/drawn_records.h"
#include "data/records/form_settings.h"
#include "data/records/past_open_records.h"
#include "forms/runtime/list/prefetcher.h"
#include "toolbox/core/object.h"

namespace zv {

class VFormContext;
class VFormListContext;

// Of the form, its objects or its table.
bool MayRunMethods(VFormContext& form);
// Whether the form's objects or methods may look at other tables. Following a relation takes
// requests.
bool MayUseRelatedRecords(VFormContext& form);

struct DrawnRows {
  int32_t first = 0, count = 0;
};

// Records of a selection, in the rows where they stand.
class SelectedRows {
 public:
  SelectedRows(VFormListContext& list, const DrawnRows& rows);
  void Load(int32_t row);

 private:
  bool InstallLearned(int32_t row);

  const DrawnRows fDrawn;
  const DrawnRecords::Related fRelated;
  const OpenRecordsPassed fPassed;  // rows in a form show its record as it is
  DrawnRecords fRecords;
  VDBPrefetcher fPrefetcher;
};

class VDrawListFormIterator : public VObject {
 public:
  VDrawListFormIterator(VFormListContext& list, bool runRowEvent)
      : runRowEvent(runRowEvent), fList(list) {}

  virtual void RunRowEvent() = 0;
  virtual void LoadRow(int32_t row) = 0;

  bool runRowEvent;  // until a method stops it

 protected:
  VFormListContext& List() const { return fList; }

 private:
  VFormListContext& fList;
};

// Rows of a selection.
class VDrawListFormIterator_Table final : public VDrawListFormIterator {
 public:
  VDrawListFormIterator_Table(VFormListContext& list, bool runRowEvent, const DrawnRows& rows);

  void RunRowEvent() override;
  void LoadRow(int32_t row) override;

 private:
  SelectedRows fRows;
};

// Rows of a subform: subrecords, which are in memory, or a selection.
class VDrawListFormIterator_Subform final : public VDrawListFormIterator {
 public:
  VDrawListFormIterator_Subform(VFormListContext& list, bool runRowEvent, const DrawnRows& rows);
  ~VDrawListFormIterator_Subform() override;

  void RunRowEvent() override;
  void LoadRow(int32_t row) override;

 private:
  const SubtablePlace fPlace;  // nowhere: it is a selection
  std::optional<SelectedRows> fRows;
  RecordBuffer* fSubrecord = nullptr;  // the current one before
  std::vector<int32_t> fSubtableChanges;
};

}  // namespace zv
