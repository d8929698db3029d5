// The records that the user has highlighted in the lists of a table. The language knows them as the
// set "UserSet".
#pragma once

#include <cstdint>
#include <utility>

#include "data/records/record_bits.h"
#include "toolbox/core/object.h"

namespace zv {

class VUserSet final : public VObject, public IRefCountable {
 public:
  // Bits from bitCount on are clear.
  struct Bits {
    RecordBits bytes;
    int32_t bitCount = 0;

    void SetBitCount(int32_t count);
  };

  explicit VUserSet(int16_t table) : fTable(table) {}

  int16_t Table() const { return fTable; }
  int32_t ChangeCount() const { return fChangeCount; }  // lists compare it with what they last drew

  bool Contains(int32_t record) const;
  int32_t Count() const;
  // From a record on; -1: none. Those of the transaction come behind the others.
  int32_t FirstMember(int32_t from, bool includeTransaction) const;

  bool Add(int32_t record);  // false: it is no record
  void Remove(int32_t record);
  void Clear();
  // Adds what the selection has from a record to a position. Answers the table's current position.
  int32_t LoadRange(int32_t anchorRecord, int32_t endPosition);

  // Whole sets.
  const Bits& Records() const { return fRecords; }
  const Bits& TransactionRecords() const { return fTransactionRecords; }
  void SetRecords(Bits records) {
    fRecords = std::move(records);
    ++fChangeCount;
  }
  void SetTransactionRecords(Bits records) {
    fTransactionRecords = std::move(records);
    ++fChangeCount;
  }
  // With their transaction. For lists that is no change of what is highlighted.
  void ForgetTransactionRecords() {
    fTransactionRecords = {};
    fCachedAt = fChangeCount - 1;
  }
  Bits TakeBits() {  // leaves no records, but those of the transaction
    ++fChangeCount;
    return std::exchange(fRecords, {});
  }

  // After a change, lists scroll to the first highlighted record.
  bool showsHighlighted = true;

 private:
  const int16_t fTable;
  Bits fRecords, fTransactionRecords;
  int32_t fChangeCount = 0;
  mutable int32_t fCachedCount = 0, fCachedAt = 0;
};

}  // namespace zv
