// Raw bytes, and what the language's pointers point at, as values. Neither can be read as another
// kind, stored or compared.
#pragma once

#include "toolbox/core/memory.h"
#include "toolbox/core/typed_value.h"
#include "toolbox/core/value.h"

namespace zv {

class VBlob final : public VValueSingle {
 public:
  VBlob() = default;
  VBlob(const void* bytes, int32_t size) : fBlock(gMemoryMgr.NewHandleFromData(bytes, size)) {}

  int32_t GetSize() const { return fBlock ? gMemoryMgr.GetHandleSize(fBlock.get()) : 0; }
  // Null when there are none. They stay where they are as long as the value lives.
  char* LockData() { return fBlock ? gMemoryMgr.LockHandle(fBlock.get()) : nullptr; }

  std::unique_ptr<VValue> Clone() const override;
  int32_t GetKind() const override { return kBlobValue; }
  bool IsComparable() const override { return false; }
  int32_t CompareTo(const VValue&, bool = false, int32_t = kCurrentElement) const override {
    return kNotComparable;
  }

 private:
  OwnedHandle fBlock;
};

enum PointerKind : int32_t {
  kPointsAtNothing = 0,
  kPointsAtVariable = 1,
  kPointsAtTable = 2,
  kPointsAtField = 3,
};

class VPointer : public VValueSingle {
 public:
  VPointer() = default;
  explicit VPointer(const PointerRecord& record) : fRecord(record) {}

  PointerKind GetPointerKind() const;
  const PointerRecord& GetRecord() const { return fRecord; }
  OwnedHandle ToHandle() const;  // holds the record

  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VPointer>(fRecord); }
  int32_t GetKind() const override { return kPointerValue; }
  bool IsComparable() const override { return false; }
  void Clear(int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue&, bool = false, int32_t = kCurrentElement) const override {
    return kNotComparable;
  }

 private:
  PointerRecord fRecord = {};
};

}  // namespace zv
