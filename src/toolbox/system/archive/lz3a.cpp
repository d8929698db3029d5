/*
 * Codes a block as literal bytes and copies of 3 to 18 bytes, where a copy names a slot of a table
 * of earlier positions instead of a distance. The compressor looks up the bytes ahead in one
 * partition of the table; the expander rebuilds that table from the bytes it has put out. Both
 * must therefore note the same positions in the same order, literals two items late. Up to 16
 * items follow a control word that has one bit for each of them. A block whose coded form outgrows
 * the source is stored as it is.
 */
#include "toolbox/system/archive/lz3a.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <utility>

#include "platform/base/memory.h"

namespace zv {
namespace {

constexpr int kSlots = 4096, kPartitionSlots = 8;
constexpr int kLongestCopy = 18, kShortestCopy = 3;
constexpr int kGroupItems = 16;
constexpr int kHeaderSize = 4;
constexpr uint8_t kCoded = 0, kStored = 1;
// What a copy may refer to before there is anything else.
constexpr uint8_t kStartText[kLongestCopy + 1] = "123456789012345678";

using Bytes = const uint8_t*;

// Positions of bytes seen before, by the three bytes that begin there. The slots of a partition are
// filled in turn.
class PositionTable {
 public:
  // Each slot can be read before anything is noted: it points at 18 bytes that FindCopy may
  // compare and a coded copy may name.
  PositionTable() { std::ranges::fill(fSlots, Bytes{kStartText}); }

  // The hash picks one of 512 partitions and gives its first slot, a multiple of 8. It reads three
  // bytes, so `p` needs two more behind it.
  static int PartitionOf(Bytes p) {
    const uint32_t key = (uint32_t{p[0]} << 8) ^ (uint32_t{p[1]} << 4) ^ p[2];
    return static_cast<int>(key * 40543 >> 4 & 0x1FF) * kPartitionSlots;
  }

  Bytes At(int slot) const { return fSlots[slot]; }
  // All partitions share one turn, so even a note in another partition decides which slot the next
  // one takes.
  void Note(int partition, Bytes position) {
    fSlots[partition + fTurn] = position;
    fTurn = (fTurn + 1) % kPartitionSlots;
  }

 private:
  Bytes fSlots[kSlots];
  int fTurn = 0;
};

class Compressor {
 public:
  Compressor(Bytes source, uint8_t* destination, int32_t length)
      : fSource(source), fEnd(source + length), fDestination(destination) {}

  int32_t Run();

 private:
  struct Copy {
    int slot = 0, length = 0;
  };

  void CodeItem();
  Copy FindCopy(int partition) const;
  void WriteCopy(int partition, const Copy& copy);
  void WriteLiteral(int partition);
  void AddToGroup(bool isCopy) {
    fControl |= isCopy << fItems;
    ++fItems;
  }
  void BeginGroup() {
    fControlPlace = fOut;
    fOut += 2;
    fControl = fItems = 0;
  }
  void EndGroup() {
    fControlPlace[0] = static_cast<uint8_t>(fControl);
    fControlPlace[1] = static_cast<uint8_t>(fControl >> 8);
  }
  int32_t Store();

  static constexpr int kNone = -1;

  PositionTable fTable;
  Bytes fSource, fEnd;
  Bytes fIn = fSource;
  uint8_t *fDestination, *fOut = fDestination, *fControlPlace = nullptr;
  uint32_t fControl = 0;
  int fItems = 0;
  // Literals enter the table with a delay of two items: their three bytes must have been expanded.
  int fLastLiteral = kNone, fLiteralBefore = kNone;  // partitions
};

int32_t Compressor::Run() {
  std::fill_n(fDestination, kHeaderSize, kCoded);
  fOut += kHeaderSize;
  BeginGroup();
  while (fIn != fEnd) {
    // No more than the source's length has been written when this passes. A whole group then adds
    // at most 16 copies of 2 bytes and the next control word: the 34 bytes of extra room.
    if (fOut - fDestination > fEnd - fSource) return Store();
    // So long as no item can reach the end, whole groups are coded without a look at it.
    const bool isFarFromEnd = fEnd - fIn >= kGroupItems * kLongestCopy;
    for (int i = isFarFromEnd ? kGroupItems : 1; i > 0; --i) CodeItem();
    if (fItems < kGroupItems) continue;
    EndGroup();
    BeginGroup();
  }
  if (fOut - fDestination > fEnd - fSource && fEnd != fSource) return Store();
  // The control word begun for a group without items is left out; an empty source gives just the 4
  // bytes of the header.
  if (fItems == 0) return static_cast<int32_t>(fControlPlace - fDestination);
  fControl |= 0xFFFFu << fItems;
  EndGroup();
  return static_cast<int32_t>(fOut - fDestination);
}

void Compressor::CodeItem() {
  // The last 17 bytes at most stay literals, so FindCopy can compare 18 without looking for the
  // end. They needn't be noted, as no copy follows them.
  if (fEnd - fIn < kLongestCopy) {
    *fOut++ = *fIn++;
    return AddToGroup(false);
  }
  const int partition = PositionTable::PartitionOf(fIn);
  const Copy copy = FindCopy(partition);
  copy.length < kShortestCopy ? WriteLiteral(partition) : WriteCopy(partition, copy);
}

Compressor::Copy Compressor::FindCopy(int partition) const {
  Copy best;
  for (int slot = partition; slot < partition + kPartitionSlots; ++slot) {
    const Bytes candidate = fTable.At(slot);
    // A candidate that differs here can't be longer than the best so far.
    if (candidate[best.length] != fIn[best.length]) continue;
    int length = 0;
    while (length < kLongestCopy && candidate[length] == fIn[length]) ++length;
    if (length > best.length) best = {slot, length};
    if (length == kLongestCopy) break;
  }
  return best;
}

// Slot 0x5A3 and length 7 become 0x54 0xA3: the slot's upper four bits, the length less 3, then
// the slot's lower eight bits.
void Compressor::WriteCopy(int partition, const Copy& copy) {
  *fOut++ = static_cast<uint8_t>((copy.slot >> 8) << 4 | (copy.length - kShortestCopy));
  *fOut++ = static_cast<uint8_t>(copy.slot);
  AddToGroup(true);
  // The waiting literals lie right before the copy and are noted before it, the older one first,
  // as ExpandCopy does.
  if (fLastLiteral != kNone) {
    if (fLiteralBefore != kNone) fTable.Note(std::exchange(fLiteralBefore, kNone), fIn - 2);
    fTable.Note(std::exchange(fLastLiteral, kNone), fIn - 1);
  }
  fTable.Note(partition, fIn);
  fIn += copy.length;
}

void Compressor::WriteLiteral(int partition) {
  *fOut++ = *fIn;
  AddToGroup(false);
  if (fLiteralBefore != kNone) fTable.Note(fLiteralBefore, fIn - 2);
  fLiteralBefore = std::exchange(fLastLiteral, partition);
  ++fIn;
}

int32_t Compressor::Store() {
  fDestination[0] = kStored;
  std::copy(fSource, fEnd, fDestination + kHeaderSize);
  return static_cast<int32_t>(fEnd - fSource) + kHeaderSize;
}

class Expander {
 public:
  Expander(Bytes source, int32_t count, uint8_t* destination, int32_t room)
      : fIn(source + kHeaderSize),
        fEnd(source + count),
        fDestination(destination),
        fRoomEnd(destination + room) {}

  int32_t Run() {
    while (fIn != fEnd && ExpandItem()) {
    }
    return static_cast<int32_t>(fOut - fDestination);
  }

 private:
  bool ExpandItem();  // false: the coded bytes or the room end within it
  bool ExpandCopy();

  PositionTable fTable;
  Bytes fIn, fEnd;
  uint8_t *fDestination, *fRoomEnd, *fOut = fDestination;
  uint32_t fControl = 0;
  int fItems = 0;     // left in the group
  int fLiterals = 0;  // not in the table yet
};

bool Expander::ExpandItem() {
  if (fItems == 0) {
    if (fEnd - fIn < 2) return false;
    fControl = fIn[0] | uint32_t{fIn[1]} << 8;
    fIn += 2;
    fItems = kGroupItems;
    // No item yet: Run first checks again whether coded bytes are left.
    return true;
  }
  const bool isCopy = fControl & 1;
  fControl >>= 1;
  --fItems;
  if (isCopy) return ExpandCopy();
  if (fOut == fRoomEnd) return false;
  *fOut++ = *fIn++;
  if (++fLiterals == 3) {
    fTable.Note(PositionTable::PartitionOf(fOut - 3), fOut - 3);
    fLiterals = 2;
  }
  return true;
}

bool Expander::ExpandCopy() {
  if (fEnd - fIn < 2) return false;
  const int slot = (fIn[0] & 0xF0) << 4 | fIn[1];
  const int length = (fIn[0] & 0x0F) + kShortestCopy;
  fIn += 2;
  if (fRoomEnd - fOut < length) return false;
  const Bytes begin = fOut;
  // Fetched before any note, as the compressor chose the slot before its own; a waiting literal
  // may take this very slot.
  Bytes from = fTable.At(slot);
  for (int i = 0; i < length; ++i) *fOut++ = *from++;  // it may reach into what it writes
  for (; fLiterals > 0; --fLiterals)
    fTable.Note(PositionTable::PartitionOf(begin - fLiterals), begin - fLiterals);
  // FindCopy searched just this partition, so the slot gives it without a hash: 0x5A3 lies in the
  // one from 0x5A0 on.
  fTable.Note(slot / kPartitionSlots * kPartitionSlots, begin);
  return true;
}

}  // namespace

int32_t CompressBlockLZ3a(const void* source, void* destination, int32_t length, int32_t) {
  const std::unique_ptr<Compressor> compressor(new (std::nothrow) Compressor(
      static_cast<Bytes>(source), static_cast<uint8_t*>(destination), length));
  return compressor ? compressor->Run() : kMemoryFull;
}

int32_t ExpandBlockLZ3a(const void* source, void* destination, int32_t length, int32_t extra) {
  const auto* coded = static_cast<Bytes>(source);
  if (extra < kHeaderSize) return kDamagedBlock;
  if (coded[0] == kStored) {
    const int32_t count = std::min(extra - kHeaderSize, length);
    std::memcpy(destination, coded + kHeaderSize, static_cast<size_t>(count));
    return count;
  }
  const std::unique_ptr<Expander> expander(
      new (std::nothrow) Expander(coded, extra, static_cast<uint8_t*>(destination), length));
  return expander ? expander->Run() : kMemoryFull;
}

}  // namespace zv
