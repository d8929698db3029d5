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

 protected:
  void NormaliseMarkers(ListMarkers& markers) const override;
  std::unique_ptr<VDrawListFormIterator> MakeDrawIterator(const Rows& rows,
                                                          bool runRowEvent) override;

 private:
  VFormObject& fObject;
};

// Null: there is nothing to show, or the user may not see it.
std::unique_ptr<sousrec> CreateSubformContext(VFormObject& object);

}  // namespace zv
