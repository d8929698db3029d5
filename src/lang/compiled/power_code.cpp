/*
 * Translates PowerPC instruction words into records that name the operation and its operands, so
 * that the bits are taken apart only once. DecodeInstruction chooses by the highest six bits and
 * leaves the larger families to functions of their own; a word that none of them knows becomes an
 * empty instruction. PowerProgram keeps one record for each word of its block, at the same index,
 * which is why jumps count in places and not in bytes.
 */
#include "lang/compiled/power_code.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

// Relies on the order of the enumeration: the form that records, updates its base, works on
// singles or writes a special register stands directly behind its plain form. A code put between
// the two would turn one operation into another.
constexpr PowerCode Plus(PowerCode code, uint32_t steps) {
  return static_cast<PowerCode>(code + steps);
}

struct Word {
  uint32_t bits;
  // As the manuals count: bit 0 is the highest.
  uint32_t Get(int first, int last) const { return bits << first >> (31 - last + first); }
  uint8_t Register(int first) const { return static_cast<uint8_t>(Get(first, first + 4)); }
  // The lower half with its sign: 0xFFFC gives -4, where Unsigned gives 65532.
  int32_t Signed() const { return static_cast<int16_t>(bits); }
  int32_t Unsigned() const { return static_cast<uint16_t>(bits); }
  bool Records() const { return bits & 1; }
};

// Both ends belong to the mask, and it runs around the word if first lies behind last: 24 to 31
// gives 0xFF, 30 to 1 gives 0xC0000003. The case of 31 is kept apart because a shift by 32 is
// undefined.
int32_t MaskOf(uint32_t first, uint32_t last) {
  const uint32_t from = UINT32_MAX >> first, to = ~(last == 31 ? 0 : UINT32_MAX >> (last + 1));
  return static_cast<int32_t>(first <= last ? from & to : from | to);
}

// Register 0 stands for the number 0 in sums of addresses: this one holds that.
constexpr uint8_t kNoRegister = 32;
constexpr uint8_t kStackPointer = 1;
// For bases only. An index register goes through unchanged, since there 0 means the register
// itself.
uint8_t BaseOf(uint8_t number) { return number == 0 ? kNoRegister : number; }

// Splits the number of a condition bit into its field of four and a mask within it: bit 6 gives
// field 1 and mask 2. The frequent relative jumps without link get codes of their own; the others
// keep the options for the general code to weigh.
PowerInstruction Conditional(const Word word, PowerCode general, int32_t value) {
  enum { kAlways = 20, kIf = 12, kUnless = 4, kWhileCounting = 16 };
  const uint8_t bit = word.Register(11);
  const auto field = static_cast<uint8_t>(bit / 4), mask = static_cast<uint8_t>(8 >> bit % 4);
  const uint8_t options = word.Register(6) & 0x1E;  // the last bit is a hint
  if (general == kJumpConditionally && !word.Records()) {
    if (options == kAlways) return {kJump, 0, 0, 0, value};
    if (options == kIf) return {kJumpIf, 0, mask, field, value};
    if (options == kUnless) return {kJumpUnless, 0, mask, field, value};
    if (options == kWhileCounting) return {kJumpWhileCounting, 0, 0, 0, value};
  }
  // The highest bit of the options says that the link is set.
  const auto linked = static_cast<uint8_t>(options | (word.Records() ? 0x80 : 0));
  return {general, linked, mask, field, value};
}

PowerInstruction DecodeConditions(const Word word) {
  // With both of these bits set, neither the count nor a condition is looked at.
  const bool isAlways = (word.Register(6) & 0x14) == 0x14;
  switch (word.Get(21, 30)) {
    case 0:
      return {kMoveConditions, static_cast<uint8_t>(word.Get(6, 8)),
              static_cast<uint8_t>(word.Get(11, 13)), 0, 0};
    case 16:
      if (isAlways && !word.Records()) return {kReturn};
      return Conditional(word, kToLinkConditionally, 0);
    case 528:
      if (isAlways) return {word.Records() ? kCallCount : kJumpToCount};
      return Conditional(word, kToCountConditionally, 0);
    case 150: return {kOrImmediate, 0, 0, 0, 0};  // waits for what was loaded as code
    case 33:
    case 129:
    case 193:
    case 225:
    case 257:
    case 289:
    case 417:
    case 449:
      // Here the bits stay whole numbers from 0 to 31, and the extended number goes along as the
      // value, because it alone tells which combination is meant.
      return {kCombineConditions, word.Register(6), word.Register(11), word.Register(16),
              static_cast<int32_t>(word.Get(21, 30))};
    default: return {};
  }
}

// The number is the second one in a word, below the opcode. The table that holds it also settles
// the order of the operands.
struct Extended {
  uint32_t number;
  PowerCode code;
};

// a := b op c; the target comes first in the word.
constexpr Extended kArithmetic[] = {
    {8, kSubtractCarrying},   {10, kAddCarrying},           {11, kMultiplyHighUnsigned},
    {40, kSubtractFrom},      {75, kMultiplyHigh},          {104, kNegate},
    {136, kSubtractExtended}, {138, kAddExtended},          {200, kSubtractFromZero},
    {202, kAddToZero},        {232, kSubtractFromMinusOne}, {234, kAddToMinusOne},
    {235, kMultiplyLow},      {266, kAddRegisters},         {459, kDivideUnsigned},
    {491, kDivide32}};
// The same, but the target comes second.
constexpr Extended kLogic[] = {{24, kShiftLeft32},
                               {26, kCountZeros},
                               {28, kAndRegisters},
                               {60, kAndComplement},
                               {124, kNor},
                               {284, kEquivalent},
                               {316, kXorRegisters},
                               {412, kOrComplement},
                               {444, kOrRegisters},
                               {476, kNand},
                               {536, kShiftRight32},
                               {792, kShiftAlgebraic},
                               {824, kShiftAlgebraicImmediate},
                               {922, kExtendHalf},
                               {954, kExtendByte}};
// Where there is an update form, its number is higher by 32: 23 loads a word, 55 does so and
// updates the base.
constexpr Extended kIndexed[] = {
    {23, kLoadWord},           {55, kLoadWordU},         {87, kLoadByte},
    {119, kLoadByteU},         {279, kLoadHalf},         {311, kLoadHalfU},
    {343, kLoadSigned},        {375, kLoadSignedU},      {151, kStoreWord},
    {183, kStoreWordU},        {215, kStoreByte},        {247, kStoreByteU},
    {407, kStoreHalf},         {439, kStoreHalfU},       {535, kLoadSingle},
    {567, kLoadSingleU},       {599, kLoadDouble},       {631, kLoadDoubleU},
    {663, kStoreSingle},       {695, kStoreSingleU},     {727, kStoreDouble},
    {759, kStoreDoubleU},      {983, kStoreRealAsWord},  {534, kLoadWordReversed},
    {662, kStoreWordReversed}, {790, kLoadHalfReversed}, {918, kStoreHalfReversed}};

// Null if the number is missing. The tables for one opcode share no number, so the order in which
// they are searched does not matter.
template <size_t kCount>
const Extended* Find(const Extended (&table)[kCount], uint32_t number) {
  const auto* found = std::ranges::find(table, number, &Extended::number);
  return found != std::end(table) ? found : nullptr;
}

// The word holds the two halves of the number swapped, the lower five bits first. Registers other
// than these three give an empty instruction.
PowerInstruction DecodeSpecialRegister(const Word word, bool isWritten) {
  const uint32_t number = word.Get(16, 20) << 5 | word.Get(11, 15);
  constexpr PowerCode kFirst[] = {kFromFlags, kFromLink, kFromCount};
  constexpr uint32_t kNumbers[] = {1, 8, 9};
  const auto* found = std::ranges::find(kNumbers, number);
  if (found == std::end(kNumbers)) return {};
  return {Plus(kFirst[found - kNumbers], isWritten), word.Register(6)};
}

PowerInstruction DecodeExtended(const Word word) {
  const uint32_t number = word.Get(21, 30);
  const uint8_t first = word.Register(6), second = word.Register(11), third = word.Register(16);
  const auto field = static_cast<uint8_t>(word.Get(6, 8));
  if (const Extended* found = Find(kArithmetic, number))
    return {Plus(found->code, word.Records()), first, second, third, 0};
  // The last five bits are handed on twice, as a register and as a value, because the immediate
  // shift takes them as its distance.
  if (const Extended* found = Find(kLogic, number))
    return {Plus(found->code, word.Records()), second, first, third, third};
  if (const Extended* found = Find(kIndexed, number)) {
    // Plain and update forms alternate in the enumeration from kLoadWord up to kStoreRealAsWord,
    // so an odd distance means update. The codes from there on have no such form.
    const bool isUpdate = found->code < kStoreRealAsWord && (found->code - kLoadWord) % 2 == 1;
    // An update writes the sum back to its base, and base 0 names no register to write to.
    if (isUpdate && second == 0) return {};
    // Storing a word below the stack pointer and moving it there in one step is how a function
    // opens its frame, so this gets its own code, here as in DecodeMemory.
    const bool makesFrame = found->code == kStoreWordU && second == kStackPointer;
    return {makesFrame ? kMakeFrame : found->code, first, BaseOf(second), third, 0};
  }
  switch (number) {
    case 0: return {kCompare, second, third, field, 0};
    case 32: return {kCompareLogical, second, third, field, 0};
    case 19: return {kFromConditions, first};
    // The value has one bit for each of the eight condition fields.
    case 144: return {kToConditions, first, 0, 0, static_cast<int32_t>(word.Get(12, 19))};
    case 339: return DecodeSpecialRegister(word, false);
    case 467: return DecodeSpecialRegister(word, true);
    default: return {};
  }
}

PowerInstruction DecodeReals(const Word word, bool areSingles) {
  const uint8_t a = word.Register(6), b = word.Register(11), c = word.Register(16);
  const int32_t fourth = word.Register(21);
  if (word.Records()) return {};
  constexpr Extended kFour[] = {{18, kDivideReals},
                                {20, kSubtractReals},
                                {21, kAddReals},
                                {25, kMultiplyReals},
                                {28, kMultiplySubtract},
                                {29, kMultiplyAdd},
                                {30, kNegativeMultiplySubtract},
                                {31, kNegativeMultiplyAdd}};
  // The short number is tried first, since the bits before it may hold the fourth register. The
  // long numbers below cannot be mistaken for it: 40, for example, ends in 8, which is not in the
  // table.
  if (const Extended* found = Find(kFour, word.Get(26, 30)))
    return {Plus(found->code, areSingles), a, b, c, fourth};
  if (areSingles) return {};
  if (word.Get(26, 30) == 23) return {kSelectReal, a, b, c, fourth};
  switch (word.Get(21, 30)) {
    // The ordered and the unordered comparison are treated alike.
    case 0:
    case 32: return {kCompareReals, b, c, static_cast<uint8_t>(word.Get(6, 8)), 0};
    case 12: return {kRoundToSingle, a, 0, c, 0};
    case 14: return {kRealToWord, a, 0, c, 0};
    case 15: return {kRealToWordCut, a, 0, c, 0};
    case 40: return {kNegateReal, a, 0, c, 0};
    case 72: return {kMoveReal, a, 0, c, 0};
    case 136: return {kNegativeAbsoluteReal, a, 0, c, 0};
    case 264: return {kAbsoluteReal, a, 0, c, 0};
    default: return {};
  }
}

// Opcodes 32 to 55, each with its update form behind it.
PowerInstruction DecodeMemory(const Word word, uint32_t opcode) {
  // Indexed by half the distance from 32: opcode 37 gives place 2, kStoreWord, and being odd it is
  // the update form.
  constexpr PowerCode kKinds[] = {kLoadWord,   kLoadByte,   kStoreWord,   kStoreByte,
                                  kLoadHalf,   kLoadSigned, kStoreHalf,   kLoadMultiple,
                                  kLoadSingle, kLoadDouble, kStoreSingle, kStoreDouble};
  const uint8_t a = word.Register(6), b = BaseOf(word.Register(11));
  const bool isUpdate = opcode & 1;
  const PowerCode kind = kKinds[(opcode - 32) / 2];
  // In this pair the odd opcode is the store, not an update, so it has to leave before the tests
  // for updates.
  if (kind == kLoadMultiple)
    return {isUpdate ? kStoreMultiple : kLoadMultiple, a, b, kNoRegister, word.Signed()};
  if (isUpdate && word.Register(11) == 0) return {};
  if (kind == kStoreWord && isUpdate && b == kStackPointer)
    return {kMakeFrame, a, b, kNoRegister, word.Signed()};
  // An address is base plus register plus value. Here the register is the one that holds 0; in the
  // indexed forms the value is 0 instead.
  return {Plus(kind, isUpdate), a, b, kNoRegister, word.Signed()};
}

int32_t PlacesOf(int32_t bytes) { return bytes / 4; }

}  // namespace

PowerInstruction DecodeInstruction(uint32_t bits) {
  const Word word{bits};
  const uint32_t opcode = word.Get(0, 5);
  const uint8_t first = word.Register(6), second = word.Register(11), third = word.Register(16);
  const auto field = static_cast<uint8_t>(word.Get(6, 8));
  const int32_t mask = MaskOf(word.Get(21, 25), word.Get(26, 30));
  const bool isAbsolute = bits & 2;
  if (opcode >= 32 && opcode <= 55) return DecodeMemory(word, opcode);
  switch (opcode) {
    case 7: return {kMultiplyImmediate, first, second, 0, word.Signed()};
    case 8: return {kSubtractFromImmediate, first, second, 0, word.Signed()};
    case 10: return {kCompareLogicalImmediate, second, 0, field, word.Unsigned()};
    case 11: return {kCompareImmediate, second, 0, field, word.Signed()};
    case 12: return {kAddCarryingImmediate, first, second, 0, word.Signed()};
    case 13: return {kAddCarryingImmediateR, first, second, 0, word.Signed()};
    // With register 0 as base this loads a constant, which is why BaseOf is needed here but not
    // for the carrying sums above.
    case 14: return {kAddImmediate, first, BaseOf(second), 0, word.Signed()};
    case 15: return {kAddImmediate, first, BaseOf(second), 0, static_cast<int32_t>(bits << 16)};
    case 16:
      if (isAbsolute) return {};
      // The mask removes the two lowest bits, which are flags and no part of the distance.
      return Conditional(word, kJumpConditionally, PlacesOf(static_cast<int16_t>(bits & 0xFFFC)));
    case 18:
      if (isAbsolute) return {};
      // Shifting up by 6 and back spreads the sign of the 26-bit distance: 0x03FFFFFC becomes -4
      // bytes, which is one place back.
      return {bits & 1 ? kCall : kJump, 0, 0, 0,
              PlacesOf(static_cast<int32_t>((bits & 0x03FFFFFC) << 6) >> 6)};
    case 19: return DecodeConditions(word);
    // From here on the target is the second register in the word, so the two change places in the
    // record.
    case 20: return {Plus(kRotateAndInsert, word.Records()), second, first, third, mask};
    case 21: return {Plus(kRotateAndMask, word.Records()), second, first, third, mask};
    case 23: return {Plus(kRotateByRegister, word.Records()), second, first, third, mask};
    case 24: return {kOrImmediate, second, first, 0, word.Unsigned()};
    case 25: return {kOrImmediate, second, first, 0, static_cast<int32_t>(bits << 16)};
    case 26: return {kXorImmediate, second, first, 0, word.Unsigned()};
    case 27: return {kXorImmediate, second, first, 0, static_cast<int32_t>(bits << 16)};
    case 28: return {kAndImmediateR, second, first, 0, word.Unsigned()};
    case 29: return {kAndImmediateR, second, first, 0, static_cast<int32_t>(bits << 16)};
    case 31: return DecodeExtended(word);
    case 59: return DecodeReals(word, true);
    case 63: return DecodeReals(word, false);
    default: return {};
  }
}

// Has one place more than the block has words, so 64 bytes give 17 places, all zero at first.
PowerProgram::PowerProgram(WindowAddress start, uint32_t size)
    : fStart(start),
      fCount(size / 4 + 1),
      fPlaces(static_cast<PowerInstruction*>(std::calloc(fCount, sizeof(PowerInstruction)))) {}

// The address must lie in the block, a multiple of four from its start. Values are copied out of
// the words, so code has to be relocated before it is decoded; later changes to it are not seen
// here.
void PowerProgram::Decode(WindowAddress address, std::string_view code) {
  PowerInstruction* const first = &fPlaces[(address - fStart) / 4];
  const auto count = static_cast<int32_t>(code.size() / 4);
  for (int32_t i = 0; i < count; ++i) {
    const auto* word = reinterpret_cast<const beu32*>(code.data()) + i;
    PowerInstruction& made = first[i] = DecodeInstruction(*word);
    const bool jumps = made.code >= kJump && made.code <= kJumpConditionally;
    // Jumps must stay within the piece being decoded: with 10 instructions, a jump by 2 from index
    // 8 would reach index 10 and becomes an empty instruction.
    if (jumps && (i + made.value < 0 || i + made.value >= count)) made = {};
  }
}

// Empties the places of code that leaves the block, so that nothing decoded earlier remains there.
// Address and size are meant as in Decode.
void PowerProgram::Forget(WindowAddress address, uint32_t size) {
  std::fill_n(&fPlaces[(address - fStart) / 4], size / 4, PowerInstruction{});
}

}  // namespace zv
