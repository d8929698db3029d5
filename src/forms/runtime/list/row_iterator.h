// Loads the records of the rows of a list one after the other while they are drawn.
#pragma once

#include <cstdint>

#include "toolbox/core/object.h"

namespace zv {

class VFormContext;
class VFormListContext;

// Whether the form's objects or methods may look at other tables. Following a relation changes
// their selections, which the user has made.
bool MayUseRelatedRecords(VFormContext& form);

class VDrawListFormIterator : public VObject {
 public:
  VDrawListFormIterator(VFormListContext& list, bool runRowEvent)
      : runRowEvent(runRowEvent), fList(list) {}

  virtual void RunRowEvent() = 0;
  virtual void LoadRow(int32_t row) = 0;
  virtual void EndRow(int32_t row) = 0;

  bool runRowEvent;  // until a method stops it

 protected:
  VFormListContext& List() const { return fList; }

 private:
  VFormListContext& fList;
};

// Rows of a selection. Their records are only read: nobody is kept from changing them.
class VDrawListFormIterator_Table final : public VDrawListFormIterator {
 public:
  using VDrawListFormIterator::VDrawListFormIterator;

  void RunRowEvent() override;
  void LoadRow(int32_t row) override;
  void EndRow(int32_t row) override;
};

// Rows of a subform: subrecords, which are in memory, or a selection.
class VDrawListFormIterator_Subform final : public VDrawListFormIterator {
 public:
  using VDrawListFormIterator::VDrawListFormIterator;

  void RunRowEvent() override;
  void LoadRow(int32_t row) override;
  void EndRow(int32_t row) override;
};

}  // namespace zv
