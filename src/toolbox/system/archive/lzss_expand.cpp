/*
 * Rebuilds the original bytes from the coded bits, until `length` bytes are out. At the start of
 * each block of items Run has two tables filled, for items and for distances; the item table in
 * turn needs the one for lengths, read just before it. An item is then a literal or a match, and a
 * match copies from the output already written. A false result from one of the reading methods
 * ends the work, and ExpandBlockLZSS reports kDamagedBlock with part of the output perhaps
 * written.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <new>
#include <span>

#include "platform/base/memory.h"
#include "toolbox/system/archive/lzss.h"
#include "toolbox/system/archive/lzss_codes.h"

namespace zv {
namespace {

using namespace lzss;

// The highest bit of a byte comes first. Behind the end there are zeros.
class BitReader {
 public:
  BitReader(const uint8_t* bytes, int32_t count) : fIn(bytes), fEnd(bytes + count) {}

  // The next bit to be read is the highest of fBits. `count` must be at least 1, for a shift by 64
  // is undefined; Take sees to that for itself.
  uint32_t Peek(int count) {  // 32 at most
    if (fHeld < count) Fill();
    return static_cast<uint32_t>(fBits >> (64 - count));
  }
  void Skip(int count) {
    fBits <<= count;
    fHeld -= count;
  }
  uint32_t Take(int count) {
    if (count == 0) return 0;
    const uint32_t bits = Peek(count);
    Skip(count);
    return bits;
  }

 private:
  // With 5 bits held, eight bytes are loaded and shifted down by 5; seven count, which makes 61
  // bits held. The load leaves at least 56, more than a Peek can ask for.
  void Fill() {
    if (fEnd - fIn >= 8) {
      beu64 next;
      std::memcpy(&next, fIn, sizeof next);
      fBits |= next >> fHeld;  // what doesn't count as held yet comes again
      const int whole = (63 - fHeld) / 8;
      fIn += whole;
      fHeld += whole * 8;
      return;
    }
    // fHeld grows even when no bytes are left; that makes the zeros behind the end.
    for (; fHeld <= 56; fHeld += 8)
      if (fIn != fEnd) fBits |= uint64_t{*fIn++} << (56 - fHeld);
  }

  const uint8_t *fIn, *fEnd;
  uint64_t fBits = 0;
  int fHeld = 0;
};

// Finds the symbol of a code. Short codes, which are most, are looked up at once.
template <int kSymbols, int kDirectBits>
class CodeTable {
 public:
  // A block with one symbol has no codes for it.
  void SetSingle(int symbol) {
    fSingle = static_cast<uint16_t>(symbol);
    fIsSingle = true;
  }

  // False: some bits would be no code, or several.
  bool SetLengths(std::span<const uint8_t> lengths);

  int Take(BitReader& in) const {
    if (fIsSingle) return fSingle;
    const uint32_t bits = in.Peek(kLongestCode);
    const Entry entry = fDirect[bits >> (kLongestCode - kDirectBits)];
    if (entry.length) {
      in.Skip(entry.length);
      return entry.symbol;
    }
    // fEndOfLength[16] is 65536, above any 16 bits, so the search ends. If codes of 13 bits begin
    // at 65520, bits 65533 give (65533 - 65520) >> 3 = 1, the second symbol of that length.
    int length = kDirectBits + 1;
    while (bits >= fEndOfLength[length]) ++length;
    in.Skip(length);
    return fSorted[fFirstSorted[length] +
                   ((bits - fEndOfLength[length - 1]) >> (kLongestCode - length))];
  }

 private:
  struct Entry {
    uint16_t symbol;
    uint8_t length;  // 0: a longer code
  };

  bool fIsSingle = false;
  uint16_t fSingle = 0;
  std::array<Entry, 1 << kDirectBits> fDirect;
  // Codes with the same length follow each other; shorter ones come first. Codes are aligned to 16
  // bits here.
  std::array<uint32_t, kLongestCode + 1> fEndOfLength;
  std::array<uint16_t, kLongestCode + 1> fFirstSorted;
  std::array<uint16_t, kSymbols> fSorted;  // by code
};

template <int kSymbols, int kDirectBits>
bool CodeTable<kSymbols, kDirectBits>::SetLengths(std::span<const uint8_t> lengths) {
  fIsSingle = false;
  std::array<uint16_t, kLongestCode + 1> counts{};
  for (const uint8_t length : lengths) ++counts[length];
  uint32_t code = 0;
  uint16_t sorted = 0;
  fEndOfLength[0] = 0;
  for (int length = 1; length <= kLongestCode; ++length) {
    fFirstSorted[length] = sorted;
    sorted = static_cast<uint16_t>(sorted + counts[length]);
    code += uint32_t{counts[length]} << (kLongestCode - length);
    fEndOfLength[length] = code;
  }
  // The codes must fill the range of 16 bits exactly. Lengths 1, 2, 2 give 32768 + 16384 + 16384 =
  // 65536; lengths 1, 2 leave a quarter without a code and are refused.
  if (code != 1u << kLongestCode) return false;

  std::array<uint16_t, kLongestCode + 1> next = fFirstSorted;
  for (size_t symbol = 0; symbol < lengths.size(); ++symbol)
    if (lengths[symbol]) fSorted[next[lengths[symbol]]++] = static_cast<uint16_t>(symbol);
  // Clears what the block before left; entries still at 0 after the loop send Take to the search
  // for longer codes.
  fDirect.fill({});
  auto entry = fDirect.begin();
  for (int length = 1; length <= kDirectBits; ++length) {
    // A code takes all entries that begin with it: one of 10 bits fills 4 of 4096.
    for (int i = 0; i < counts[length]; ++i)
      entry = std::fill_n(entry, 1 << (kDirectBits - length),
                          Entry{fSorted[fFirstSorted[length] + i], static_cast<uint8_t>(length)});
  }
  return true;
}

class Expander {
 public:
  Expander(const uint8_t* source, int32_t count) : fIn(source, count) {}

  bool Run(uint8_t* destination, int32_t length);

 private:
  template <class Table>
  bool ReadCodes(Table& table, int symbols, int countBits, bool hasZeros);
  bool ReadItemCodes();
  int ReadLength();
  int32_t ReadDistance();

  BitReader fIn;
  CodeTable<kItemCodes, 12> fItems;
  CodeTable<kDistanceCodes, 8> fDistances;
  CodeTable<kLengthCodes, 8> fLengths;
};

bool Expander::Run(uint8_t* destination, int32_t length) {
  uint8_t* out = destination;
  uint8_t* const end = destination + length;
  for (int items = 0; out != end; --items) {
    if (items == 0) {
      constexpr int kNoCount = 65536;  // zeros behind the last block are a block of zeros, too
      const auto count = static_cast<int>(fIn.Take(16));
      items = count ? count : kNoCount;
      if (!ReadItemCodes() || !ReadCodes(fDistances, kDistanceCodes, kDistanceCountBits, false))
        return false;
    }
    const int item = fItems.Take(fIn);
    if (item < 256) {
      *out++ = static_cast<uint8_t>(item);
      continue;
    }
    const int32_t back = ReadDistance();
    if (back > out - destination) return false;
    const auto count = std::min<ptrdiff_t>(item - 256 + kShortestMatch, end - out);
    // Byte by byte, since a match may overlap its own output: 1 back and 5 long repeats the last
    // byte five times.
    for (const uint8_t* const last = out + count; out != last; ++out) *out = out[-back];
  }
  return true;
}

// Undoes DistanceCodeOf: code 3 and the bits 01 give 4 + 1, and 1 more for a distance counted from
// 0: 6 bytes back.
int32_t Expander::ReadDistance() {
  const int code = fDistances.Take(fIn);
  if (code < 2) return code + 1;
  return static_cast<int32_t>((1u << (code - 1)) + fIn.Take(code - 1)) + 1;
}

int Expander::ReadLength() {
  const auto length = static_cast<int>(fIn.Take(3));
  if (length <= kLongestShortLength) return length;
  // The bound cuts a long row of ones short; the sum then exceeds 16 and ReadCodes refuses it.
  int more = 0;
  while (fIn.Take(1) && more < kLongestCode) ++more;
  return length + more;
}

template <class Table>
bool Expander::ReadCodes(Table& table, int symbols, int countBits, bool hasZeros) {
  std::array<uint8_t, 1 << kLengthCountBits> lengths{};
  const auto count = static_cast<int>(fIn.Take(countBits));
  if (count == 0) {
    const auto single = static_cast<int>(fIn.Take(countBits));
    table.SetSingle(single);
    return single < symbols;
  }
  if (count > symbols) return false;
  for (int i = 0; i < count;) {
    const int length = ReadLength();
    if (length > kLongestCode) return false;
    lengths[i++] = static_cast<uint8_t>(length);
    // May pass `count`, which ends the loop; the lengths passed over stay 0.
    if (hasZeros && i == kLengthsBeforeZeros) i += static_cast<int>(fIn.Take(kZerosBits));
  }
  return table.SetLengths(std::span(lengths).first(symbols));
}

bool Expander::ReadItemCodes() {
  if (!ReadCodes(fLengths, kLengthCodes, kLengthCountBits, true)) return false;
  const auto count = static_cast<int>(fIn.Take(kItemCountBits));
  if (count == 0) {
    const auto single = static_cast<int>(fIn.Take(kItemCountBits));
    fItems.SetSingle(single);
    return single < kItemCodes;
  }
  if (count > kItemCodes) return false;
  std::array<uint8_t, kItemCodes> lengths{};
  for (int i = 0; i < count;) {
    const int code = fLengths.Take(fIn);
    switch (code) {
      case kOneZero: ++i; break;
      case kSomeZeros: i += kFewestSomeZeros + static_cast<int>(fIn.Take(kSomeZerosBits)); break;
      case kManyZeros: i += kFewestManyZeros + static_cast<int>(fIn.Take(kManyZerosBits)); break;
      // Codes 3 to 18 mean lengths 1 to 16. Runs of zeros only move `i`, so one that passes the
      // end writes nothing.
      default: lengths[i++] = static_cast<uint8_t>(code - kLengthBias);
    }
  }
  return fItems.SetLengths(lengths);
}

}  // namespace

int32_t ExpandBlockLZSS(const void* source, void* destination, int32_t length, int32_t extra) {
  const std::unique_ptr<Expander> expander(
      new (std::nothrow) Expander(static_cast<const uint8_t*>(source), extra));
  if (!expander) return kMemoryFull;
  return expander->Run(static_cast<uint8_t*>(destination), length) ? length : kDamagedBlock;
}

}  // namespace zv
