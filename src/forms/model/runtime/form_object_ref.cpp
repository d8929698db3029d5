/*
 * Makes references to form objects by name, by shown data or by both, and compares what two
 * objects show.
 */
#include "forms/model/runtime/form_object_ref.h"

#include <algorithm>

#include "forms/model/runtime/form_object.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

bool IsSameField(const ZvFieldReference& a, const ZvFieldReference& b) {
  // Only the first depth entries of the path count, whatever lies behind them. The clamp keeps a
  // depth below 0 or beyond the array from reading outside it.
  return a.table == b.table && a.field == b.field && a.depth == b.depth &&
         std::equal(a.path, a.path + std::clamp<int>(a.depth, 0, std::size(a.path)), b.path);
}

}  // namespace

bool DataDesignation::operator==(const DataDesignation& other) const {
  if (kind != other.kind) return false;
  if (kind == kField) return IsSameField(field, other.field);
  // Two designations of nothing are equal, whatever their other members hold; two variables need
  // the same scope too.
  return kind == kNothing || (variable.scope == other.variable.scope &&
                              CompareKeyStrings(variable.name, other.variable.name) == kTextsEqual);
}

Counted<VFormObjectRef> VFormObjectRef::OfName(PView name) {
  auto reference = MakeCounted<VFormObjectRef>();
  reference->fName = name;
  return reference;
}

Counted<VFormObjectRef> VFormObjectRef::OfData(const DataDesignation& data) {
  auto reference = MakeCounted<VFormObjectRef>();
  reference->fData = data;
  return reference;
}

Counted<VFormObjectRef> VFormObjectRef::OfObject(VFormObject& object) {
  auto reference = OfName(object.GetRecord().name);
  reference->fData = object.GetDesignation();
  return reference;
}

}  // namespace zv
