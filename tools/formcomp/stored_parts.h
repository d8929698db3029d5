#pragma once

// What the readers and writers of stored forms share.

#include "platform/base/bytes.h"
#include "tools/formcomp/form_description.h"

namespace zv {

// Its data is what `put` writes.
template <class Put>
void PutChunk(ByteWriter& out, uint32_t id, const Put& put) {
  out.U32(id);
  const size_t length = out.Size();
  out.U32(0);
  put(out);
  const size_t size = out.Size() - length - sizeof(uint32_t);
  out.SetU32(length, static_cast<uint32_t>(size));
  out.Zeros(size % 2);
}

void PutFrame(ByteWriter& out, const ItemFrame& frame);
ItemFrame TakeFrame(ByteReader& bytes);

// With their length in front.
void PutEvents(ByteWriter& out, uint64_t events);
uint64_t TakeEvents(ByteReader& bytes);

// All but the two texts, which follow.
void PutEntryRules(ByteWriter& out, const ItemEntryRules& rules);
ItemEntryRules TakeEntryRules(ByteReader& bytes);

}  // namespace zv
