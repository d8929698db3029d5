// A variable that a list box shows. It may come, go and change its type at any time, so it is asked
// for anew by whoever needs it.
#pragma once

#include "lang/interp/process/variable_table.h"

namespace zv {

class VFormContext;

class BoundVariable {
 public:
  BoundVariable() = default;
  BoundVariable(VFormContext& form, VariableRef variable)
      : fForm(&form), fVariable(std::move(variable)) {}

  const VariableRef& GetRef() const { return fVariable; }
  bool HasName() const { return !fVariable.name.IsEmpty(); }
  bool IsSameAs(const VariableRef& other) const;

  // Those of the process or dialog that the form belongs to. Null: there is no such variable.
  VariableEntry* Find() const;
  // Unless it holds something else than nothing.
  void MakeArray(uint8_t arrayType, int16_t slotSize = 0);
  void Replace(OwnedValue value);

  // Since this was asked last.
  bool HasChanged();
  void Changed();  // after the value was changed where it is

 private:
  VFormContext* fForm = nullptr;
  VariableRef fVariable;
  mutable VariableEntry* fEntry = nullptr;
  mutable uint32_t fRemovals = 0;
  uint32_t fSeenStamp = ~0u;
  bool fHasExisted = false;
};

class BoundArray : public BoundVariable {
 public:
  using BoundVariable::BoundVariable;

  // Good until foreign code runs. Null: it holds no array.
  TypedValue* Array() const;
  TypedValue* Array(uint8_t arrayType) const;  // null also for arrays of other types
  int32_t Count() const;                       // 0 without an array
};

}  // namespace zv
