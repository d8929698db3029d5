/*
 * Turns the source into literals and matches, gathers them as items, and writes them in blocks,
 * each with Huffman codes of its own. Run takes matches from the finder and hands items to Add,
 * which calls WriteBlock when enough have gathered; Run writes the rest. WriteBlock goes over the
 * items twice, first to count symbols and then to write them, since the codes must be finished in
 * between. Only the lengths of codes are written: both sides number the codes by length and then
 * by symbol, so the lengths are enough.
 */
#include <algorithm>
#include <array>
#include <memory>
#include <new>
#include <span>
#include <utility>

#include "platform/base/memory.h"
#include "toolbox/system/archive/lzss.h"
#include "toolbox/system/archive/lzss_codes.h"
#include "toolbox/system/archive/match_finder.h"

namespace zv {
namespace {

using namespace lzss;

// The highest bit of a byte comes first.
class BitWriter {
 public:
  explicit BitWriter(uint8_t* out) : fOut(out) {}

  // `bits` must not reach beyond `count`, or it would change bits put before. Fewer than 8 bits
  // stay held; older ones still in fBits fall away in the cast.
  void Put(int count, uint32_t bits) {
    fBits = fBits << count | bits;
    fHeld += count;
    for (; fHeld >= 8; fHeld -= 8) *fOut++ = static_cast<uint8_t>(fBits >> (fHeld - 8));
  }
  uint8_t* Finish() {
    if (fHeld > 0) Put(8 - fHeld, 0);
    return fOut;
  }

 private:
  uint8_t* fOut;
  uint64_t fBits = 0;
  int fHeld = 0;
};

// A Huffman code whose symbols have so many bits as their frequencies ask for.
template <int kSymbols>
class Code {
 public:
  void Count(int symbol) { ++fFrequencies[symbol]; }
  void Finish();  // no more is counted

  // The only symbol takes no bits. 0 when there is none.
  bool HasSingle() const { return fIsSingle; }
  int Single() const { return fSingle; }

  // Empty for a single symbol, whose length Finish leaves at 0. WriteItemCodes writes this size of
  // 0 as the sign that the symbol itself follows.
  std::span<const uint8_t> UsedLengths() const {
    size_t used = kSymbols;
    while (used > 0 && fLengths[used - 1] == 0) --used;
    return std::span(fLengths).first(used);
  }
  void Put(BitWriter& out, int symbol) const { out.Put(fLengths[symbol], fCodes[symbol]); }

 private:
  using Counts = std::array<int, kLongestCode + 1>;
  static Counts CountLengths(std::span<const uint32_t> frequencies);

  std::array<uint32_t, kSymbols> fFrequencies{};
  std::array<uint8_t, kSymbols> fLengths{};
  std::array<uint16_t, kSymbols> fCodes{};
  bool fIsSingle = false;
  int fSingle = 0;
};

template <int kSymbols>
void Code<kSymbols>::Finish() {
  std::array<uint16_t, kSymbols> order;  // the rarest first
  int count = 0;
  for (int symbol = 0; symbol < kSymbols; ++symbol)
    if (fFrequencies[symbol]) order[count++] = static_cast<uint16_t>(symbol);
  if (count < 2) {
    fIsSingle = true;
    fSingle = count ? order[0] : 0;
    return;
  }
  std::stable_sort(order.begin(), order.begin() + count,
                   [this](int a, int b) { return fFrequencies[a] < fFrequencies[b]; });
  std::array<uint32_t, kSymbols> frequencies;
  std::transform(order.begin(), order.begin() + count, frequencies.begin(),
                 [this](int symbol) { return fFrequencies[symbol]; });
  const Counts counts = CountLengths(std::span(frequencies).first(count));

  const uint16_t* symbol = order.data();
  for (int length = kLongestCode; length > 0; --length)
    for (int i = 0; i < counts[length]; ++i) fLengths[*symbol++] = static_cast<uint8_t>(length);
  // First code of each length. One code of 1 bit and two of 2 bits give next[1] = 0 and next[2] =
  // (0 + 1) << 1 = 2, hence the codes 0, 10 and 11.
  std::array<uint32_t, kLongestCode + 2> next{};
  for (int length = 1; length <= kLongestCode; ++length)
    next[length + 1] = (next[length] + counts[length]) << 1;
  for (int i = 0; i < kSymbols; ++i)
    if (fLengths[i]) fCodes[i] = static_cast<uint16_t>(next[fLengths[i]]++);
}

// How many codes have each length. Joins the two rarest again and again; what was joined comes out
// in order too, so that two queues are enough.
template <int kSymbols>
typename Code<kSymbols>::Counts Code<kSymbols>::CountLengths(
    std::span<const uint32_t> frequencies) {
  // Needs two frequencies or more, in rising order. Nodes from `leaves` on are the joined ones: 1,
  // 1, 2 make node 3 of weight 2 from the first two, then node 4 of weight 4 from leaf 2 and node
  // 3.
  const auto leaves = static_cast<int>(frequencies.size());
  std::array<uint32_t, 2 * kSymbols> weights;
  std::array<int, 2 * kSymbols> parents;
  std::ranges::copy(frequencies, weights.begin());
  int leaf = 0, joined = leaves, end = leaves;
  const auto takeRarest = [&] {
    const bool isLeaf = leaf < leaves && (joined == end || weights[leaf] <= weights[joined]);
    return isLeaf ? leaf++ : joined++;
  };
  for (; end < 2 * leaves - 1; ++end) {
    const int a = takeRarest(), b = takeRarest();
    weights[end] = weights[a] + weights[b];
    parents[a] = parents[b] = end;
  }

  Counts counts{};
  std::array<int, 2 * kSymbols> depths;
  depths[end - 1] = 0;
  // A parent has a higher index than its children, so its depth is known first. In the example the
  // depths are 2, 2 and 1.
  for (int node = end - 2; node >= 0; --node) {
    depths[node] = depths[parents[node]] + 1;
    if (node < leaves) ++counts[std::min(depths[node], kLongestCode)];
  }
  // Codes that were cut leave too little room: one makes way for two that are a bit longer.
  int32_t excess = -(1 << kLongestCode);
  for (int length = 1; length <= kLongestCode; ++length)
    excess += counts[length] << (kLongestCode - length);
  // Measured in codes of 16 bits, each round frees one: a code of 16 bits goes, and one of, say,
  // 15 bits, worth 2, becomes two worth 1 each. The number of codes stays the same.
  for (; excess > 0; --excess) {
    int length = kLongestCode - 1;
    while (counts[length] == 0) --length;
    --counts[kLongestCode];
    --counts[length];
    counts[length + 1] += 2;
  }
  return counts;
}

class Compressor {
 public:
  Compressor(std::span<const uint8_t> source, uint8_t* destination)
      : fSource(source), fMatches(source), fOut(destination) {}

  uint8_t* Run();

 private:
  struct Item {
    uint16_t code;
    uint16_t distance;  // from 0; of matches
  };
  // Blocks end where they would fill the method's usual buffer, in which a literal takes a byte, a
  // match three, and each eight items one more.
  static constexpr int kFullBlock = 16384 - 24;

  void AddLiteral(uint8_t byte) { Add({byte, 0}, 1); }
  void AddMatch(const Match& match);
  void Add(const Item& item, int size);

  void WriteBlock();
  void WriteItemCodes(const Code<kItemCodes>& items);
  template <int kSymbols>
  void WriteCodes(const Code<kSymbols>& code, int countBits, bool hasZeros);
  void WriteLength(int length);

  std::span<const uint8_t> fSource;
  MatchFinder fMatches;
  BitWriter fOut;
  // Fullness is checked once in eight items, and each item adds at least 1 to fSize. So fCount
  // can't pass 16359 + 8, which fits here and in the 16 bits of a block's count.
  std::array<Item, kFullBlock + 8> fItems;
  int fCount = 0, fSize = 0;
};

// A match waits for the next one, which may be longer.
uint8_t* Compressor::Run() {
  const auto length = static_cast<int32_t>(fSource.size());
  Match match = fMatches.FindNext();
  for (int32_t position = 0; position < length;) {
    const Match next = fMatches.FindNext();
    if (match.length < kShortestMatch || next.length > match.length) {
      AddLiteral(fSource[position++]);
      match = next;
      continue;
    }
    AddMatch(match);
    // The finder must advance once for each byte. Of a match of 5 bytes two positions were
    // searched already, so three are skipped before the search behind the match.
    for (int32_t i = 2; i < match.length; ++i) fMatches.SkipNext();
    position += match.length;
    match = fMatches.FindNext();
  }
  if (fCount > 0) WriteBlock();
  return fOut.Finish();
}

// Lengths 3 to 256 become codes 256 to 509, behind the 256 literals.
void Compressor::AddMatch(const Match& match) {
  Add({static_cast<uint16_t>(256 + match.length - kShortestMatch),
       static_cast<uint16_t>(match.distance - 1)},
      3);
}

void Compressor::Add(const Item& item, int size) {
  if (fCount % 8 == 0) {
    if (fSize >= kFullBlock) WriteBlock();
    ++fSize;
  }
  fItems[fCount++] = item;
  fSize += size;
}

void Compressor::WriteBlock() {
  Code<kItemCodes> items;
  Code<kDistanceCodes> distances;
  const auto block = std::span(fItems).first(fCount);
  for (const Item& item : block) {
    items.Count(item.code);
    if (item.code >= 256) distances.Count(DistanceCodeOf(item.distance));
  }
  items.Finish();
  distances.Finish();
  fOut.Put(16, static_cast<uint32_t>(fCount));
  WriteItemCodes(items);
  WriteCodes(distances, kDistanceCountBits, false);
  for (const Item& item : block) {
    items.Put(fOut, item.code);
    if (item.code < 256) continue;
    const int code = DistanceCodeOf(item.distance);
    distances.Put(fOut, code);
    // A stored distance of 5, binary 101, has code 3 and is followed by 01; distances 0 and 1 need
    // no more than their code.
    if (code > 1) fOut.Put(code - 1, item.distance & ((1u << (code - 1)) - 1));
  }
  fCount = fSize = 0;
}

template <int kSymbols>
void Compressor::WriteCodes(const Code<kSymbols>& code, int countBits, bool hasZeros) {
  if (code.HasSingle()) {
    fOut.Put(countBits, 0);
    return fOut.Put(countBits, static_cast<uint32_t>(code.Single()));
  }
  const std::span<const uint8_t> lengths = code.UsedLengths();
  fOut.Put(countBits, static_cast<uint32_t>(lengths.size()));
  for (size_t i = 0; i < lengths.size();) {
    WriteLength(lengths[i++]);
    if (!hasZeros || i != kLengthsBeforeZeros) continue;
    constexpr uint32_t kMost = (1 << kZerosBits) - 1;
    uint32_t zeros = 0;
    while (zeros < kMost && i < lengths.size() && lengths[i] == 0) ++zeros, ++i;
    // Written even if no length follows: ReadCodes takes these bits whenever the third length is
    // in.
    fOut.Put(kZerosBits, zeros);
  }
}

void Compressor::WriteLength(int length) {
  if (length <= kLongestShortLength) return fOut.Put(3, static_cast<uint32_t>(length));
  // Length 9 gives 111110: the expander reads 111 as 7, then two more ones and the zero.
  const int bits = length - 3;  // ones, and a zero at the end
  fOut.Put(bits, (1u << bits) - 2);
}

void Compressor::WriteItemCodes(const Code<kItemCodes>& items) {
  struct Piece {
    uint8_t code, bits;
    uint16_t value;
  };
  std::array<Piece, kItemCodes> pieces;
  int count = 0;
  Code<kLengthCodes> lengthCode;
  const auto add = [&](const Piece& piece) {
    pieces[count++] = piece;
    lengthCode.Count(piece.code);
  };
  const auto addZeros = [&](int zeros) {
    // Runs of 3 to 18 and from 20 on have a code each; 19 fits neither and is split into 1 and 18.
    if (zeros == kFewestManyZeros - 1) add({kOneZero}), --zeros;
    if (zeros >= kFewestManyZeros)
      return add({kManyZeros, kManyZerosBits, static_cast<uint16_t>(zeros - kFewestManyZeros)});
    if (zeros >= kFewestSomeZeros)
      return add({kSomeZeros, kSomeZerosBits, static_cast<uint16_t>(zeros - kFewestSomeZeros)});
    for (; zeros > 0; --zeros) add({kOneZero});
  };

  const std::span<const uint8_t> lengths = items.UsedLengths();
  int zeros = 0;
  // The last length isn't 0, so no run of zeros is left over behind the loop.
  for (const uint8_t length : lengths) {
    if (length == 0) {
      ++zeros;
      continue;
    }
    addZeros(std::exchange(zeros, 0));
    add({static_cast<uint8_t>(length + kLengthBias)});
  }
  lengthCode.Finish();
  WriteCodes(lengthCode, kLengthCountBits, true);
  fOut.Put(kItemCountBits, static_cast<uint32_t>(lengths.size()));
  if (items.HasSingle()) fOut.Put(kItemCountBits, static_cast<uint32_t>(items.Single()));
  for (const Piece& piece : std::span(pieces).first(count)) {
    lengthCode.Put(fOut, piece.code);
    fOut.Put(piece.bits, piece.value);
  }
}

}  // namespace

// An empty source gives no bytes at all, as no block is written.
int32_t CompressBlockLZSS(const void* source, void* destination, int32_t length, int32_t) {
  const std::span text(static_cast<const uint8_t*>(source), static_cast<size_t>(length));
  auto* const out = static_cast<uint8_t*>(destination);
  const std::unique_ptr<Compressor> compressor(new (std::nothrow) Compressor(text, out));
  return compressor ? static_cast<int32_t>(compressor->Run() - out) : kMemoryFull;
}

}  // namespace zv
