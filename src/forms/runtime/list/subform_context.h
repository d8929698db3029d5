// The list that a subform shows inside another form: subrecords of the record there, or the
// selection of any table.
#pragma once

#include <memory>

#include "forms/runtime/list/list_context.h"

namespace zv {

class sousrec final : public VFormListContext {
 public:
  sousrec(VFormContext& around, VFormObject& object, TableDefinition table);

  VFormObject* GetSubformObject() const override { return &fObject; }
  SubformRecord& GetSubformRecord() const { return *AsSubformRecord(&fObject.GetRecord()); }

  // A subrecord that was opened is changed in place. Its changes stay, or are taken back.
  bool HasSavedSubrecord() const { return fSavedCopy != nullptr; }  // false: it is a new one
  void DropSavedSubrecord();
  void RestoreSavedSubrecord();

 protected:
  void NormaliseMarkers(ListMarkers& markers) const override;
  std::unique_ptr<VDrawListFormIterator> MakeDrawIterator(bool runRowEvent,
                                                          const DrawnRows& rows) override;
  bool LoadRowRecord(int32_t row, bool modify) override;
  bool LoadNewRecord() override;

 private:
  void UseDetailForm();

  VFormObject& fObject;
  std::unique_ptr<RecordBuffer> fSavedCopy;  // of the subrecord that is entered
};

// Null: there is nothing to show, or the user may not see it.
std::unique_ptr<sousrec> CreateSubformContext(VFormObject& object);

}  // namespace zv
