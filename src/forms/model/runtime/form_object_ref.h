// How commands name objects of forms: by a name, or by the data that they show. A reference holds
// no object, so it stays good while forms open and close.
#pragma once

#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"
#include "zvvalue.h"

namespace zv {

class VFormObject;

// What an object shows.
struct DataDesignation {
  enum Kind : uint8_t { kNothing, kField, kVariable } kind = kNothing;
  ZvFieldReference field{};  // table 0: that of the form
  VariableRef variable;

  bool operator==(const DataDesignation& other) const;  // names of variables by their characters
};

class VFormObjectRef : public VObject, public IRefCountable {
 public:
  // A name may end with "@", which stands for any characters. An empty one fits no object.
  static Counted<VFormObjectRef> OfName(PView name);
  static Counted<VFormObjectRef> OfData(const DataDesignation& data);
  static Counted<VFormObjectRef> OfObject(VFormObject& object);  // by both

  bool HasNamePattern() const { return !fName.IsEmpty(); }
  const PStr<31>& GetName() const { return fName; }
  const DataDesignation& GetData() const { return fData; }
  bool DesignatesVariable() const { return fData.kind == DataDesignation::kVariable; }
  bool DesignatesField() const {
    return fData.kind == DataDesignation::kField && fData.field.table != 0;
  }

 private:
  PStr<31> fName;
  DataDesignation fData;
};

}  // namespace zv
