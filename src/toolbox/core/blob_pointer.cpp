/*
 * Copies raw bytes into a block of their own, and tells from a pointer's record what it points at.
 */
#include "toolbox/core/blob_pointer.h"

namespace zv {

std::unique_ptr<VValue> VBlob::Clone() const {
  auto copy = std::make_unique<VBlob>();
  if (fBlock) copy->fBlock = gMemoryMgr.DuplicateHandle(fBlock.get());
  return copy;
}

PointerKind VPointer::GetPointerKind() const {
  // The flag decides before the table number is looked at.
  if (fRecord.isVariable) return kPointsAtVariable;
  if (fRecord.field.table == 0) return kPointsAtNothing;
  return fRecord.field.field == 0 ? kPointsAtTable : kPointsAtField;
}

OwnedHandle VPointer::ToHandle() const {
  return gMemoryMgr.NewHandleFromData(&fRecord, sizeof fRecord);
}

void VPointer::Clear(int32_t) { fRecord = {}; }

}  // namespace zv
