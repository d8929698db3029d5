/*
 * Carries out decoded instructions in a single loop until something asks for a stop. A start
 * address becomes a pointer into the table of PowerProgram; plain instructions move it on by one,
 * jumps within the code shift it, and jumps through a register look their address up anew. What
 * lasts between two calls of Run lies in the machine: the registers, the address of the stop and
 * the jumps that are left. After kLookAround the caller can go on with Run(address), once it has
 * given new jumps.
 */
#include "lang/compiled/power_machine.h"

#include <bit>
#include <cmath>

#include "platform/base/numbers.h"

namespace zv {
namespace {

int32_t Signed(uint32_t number) { return static_cast<int32_t>(number); }
uint32_t Bits(int32_t number) { return static_cast<uint32_t>(number); }

template <class Number>
uint8_t Compare(Number a, Number b, uint8_t flags) {
  // Exactly one of the three is set, and flags adds its own bit: 3 against 5 with flags 1 gives 8
  // | 1 = 9.
  return static_cast<uint8_t>((a < b ? kIsLess : a > b ? kIsGreater : kIsEqual) | flags);
}

uint8_t CompareReals(double a, double b) {
  // With a NaN both comparisons in Compare are false, so it would count as equal there.
  if (std::isunordered(a, b)) return kIsUnordered;
  return Compare(a, b, 0);
}

// Both ends and what lies between them; divisions that have no result leave the dividend.
uint32_t Divide(uint32_t a, uint32_t b) {
  // C++ defines neither x / 0 nor -2147483648 / -1, so both are taken out before the division.
  return b == 0 || (a == 0x80000000 && b == UINT32_MAX) ? a : Bits(Signed(a) / Signed(b));
}

uint32_t ShiftAlgebraic(uint32_t value, uint32_t places, bool& carry) {
  const int32_t shifted = Signed(value) >> (places < 32 ? places : 31);
  // Carry tells that a negative number lost ones at its lower end, so adding it afterwards rounds
  // towards 0: -5 by 1 place gives -3 with carry, and -3 + 1 is -2. From 32 places on the whole
  // value is lost and only the sign is left.
  const uint32_t lost = places < 32 ? value & ((uint64_t{1} << places) - 1) : value;
  carry = Signed(value) < 0 && lost != 0;
  return Bits(shifted);
}

// Subtractions come here as ~a + b + 1, which is b - a; carry then means that nothing was
// borrowed. For a = 3 and b = 5 the sum is 0x100000002, so 2 with carry. carryIn is a copy, so
// carry may refer to the very variable it came from.
uint32_t AddWithCarry(uint32_t a, uint32_t b, bool carryIn, bool& carry) {
  const uint64_t sum = uint64_t{a} + b + carryIn;
  carry = sum >> 32;
  return static_cast<uint32_t>(sum);
}

bool Combine(int32_t operation, bool a, bool b) {
  switch (operation) {
    case 33: return !(a || b);
    case 129: return a && !b;
    case 193: return a != b;
    case 225: return !(a && b);
    case 257: return a && b;
    case 289: return a == b;
    case 417: return a || !b;
    // A number without a case above also ends here, as a plain "or".
    default: return a || b;
  }
}

void CombineConditions(const PowerInstruction& at, std::array<uint8_t, 8>& conditions) {
  // Bits count from the upper end of field 0: bit 6 lies in field 1 under the mask 8 >> 2 = 2,
  // which is kIsEqual. Numbers have to be below 32.
  const auto has = [&](uint8_t bit) { return (conditions[bit / 4] & 8 >> bit % 4) != 0; };
  // Worked out before the field is written, since the target may be one of the two sources.
  const bool result = Combine(at.value, has(at.b), has(at.c));
  const int mask = 8 >> at.a % 4;
  uint8_t& field = conditions[at.a / 4];
  field = static_cast<uint8_t>(result ? field | mask : field & ~mask);
}

uint32_t WordOfConditions(const std::array<uint8_t, 8>& conditions) {
  uint32_t word = 0;
  // Field 0 ends up in the highest four bits. Fields have to stay within 0 to 15, or they would
  // run into their neighbours.
  for (const uint8_t field : conditions) word = word << 4 | field;
  return word;
}

void SetConditions(uint32_t word, int32_t fields, std::array<uint8_t, 8>& conditions) {
  // The highest of the eight bits chooses field 0: 0x40 chooses field 1, which gets bits 24 to 27
  // of the word. Fields not chosen keep their value.
  for (int i = 0; i < 8; ++i)
    if (fields & 0x80 >> i) conditions[i] = word >> (28 - 4 * i) & 15;
}

// A number in the low word of a register for reals. The high one has no meaning.
double WordInReal(int32_t word, double from) {
  // The bits are taken over as they are, so the double isn't a real of that size; kStoreRealAsWord
  // gets the low 32 out again. -1 fills the high word with ones, unless it was made from a NaN.
  const int64_t wide = word;
  return std::bit_cast<double>(std::isnan(from) ? wide & UINT32_MAX : wide);
}

// Rounds to what a float can hold and widens again, as the registers hold doubles.
double Single(double real) { return static_cast<float>(real); }

// Whether a conditional jump is taken. Some also count down.
bool Holds(const PowerInstruction& at, PowerRegisters& r) {
  // These are bits of at.a; at.c is the field to look at and at.b the mask within it.
  enum { kIgnoresCondition = 16, kWanted = 8, kKeepsCount = 4, kUntilZero = 2 };
  const bool counts = !(at.a & kKeepsCount);
  // Counts even if the condition then fails, so Holds may run only once for an instruction. A
  // count of 0 wraps to 0xFFFFFFFF.
  if (counts) --r.count;
  // Without kUntilZero the count must not have reached 0, with it it must. A count of 1 becomes 0
  // here, so the jump is taken only with kUntilZero.
  const bool countFits = !counts || (r.count != 0) != ((at.a & kUntilZero) != 0);
  const bool isSet = (r.conditions[at.c] & at.b) != 0;
  return countFits && ((at.a & kIgnoresCondition) || isSet == ((at.a & kWanted) != 0));
}
// This bit lies above those that Holds reads from the same byte.
bool SetsLink(const PowerInstruction& at) { return at.a & 0x80; }

// T decides how a narrow number is widened: 0xFFFE becomes 0xFFFFFFFE as int16_t, but 0x0000FFFE
// as uint16_t. If the load fails, the target keeps its value.
template <class T, class Register>
bool LoadAs(const WindowMemory& memory, uint32_t place, Register& target) {
  T loaded;
  if (!memory.Load(place, loaded)) return false;
  target = static_cast<Register>(loaded);
  return true;
}

}  // namespace

// The loop is one function, since its registers have to stay in those of the machine below. What
// breaks out of the choice goes on with the next instruction.
#define STOP(reason)                  \
  {                                   \
    address = fProgram.AddressOf(at); \
    return PowerStop::reason;         \
  }
// Places are instructions, counted from the jump itself, so -2 goes back 8 bytes. The pointer
// moves first, so that a stop reports the target and the jump isn't done twice. Run doesn't refill
// jumpsLeft: at 0 or below, the next jump taken stops at once. The braces can't become a do-while,
// as "continue" would then belong to that.
#define JUMP(places)                        \
  {                                         \
    at += places;                           \
    if (--jumpsLeft <= 0) STOP(kLookAround) \
    continue;                               \
  }
// The low two bits are dropped, as instructions lie at multiples of 4. The address is set before
// the search, so that kLeft reports the target; STOP couldn't do it, since there is no place to
// compute it from.
#define GO_TO(target)                       \
  {                                         \
    address = (target) & ~3u;               \
    at = fProgram.Find(address);            \
    if (!at) return PowerStop::kLeft;       \
    if (--jumpsLeft <= 0) STOP(kLookAround) \
    continue;                               \
  }
// Use this before JUMP or GO_TO, which move the pointer it is computed from.
#define FOLLOWING (fProgram.AddressOf(at) + 4)
// Makes both forms of an instruction from one expression. The second also compares the result as a
// signed number with 0, into field 0: 0xFFFFFFFF counts as less. The target may be among the
// sources, since the value is complete before it is stored.
#define COMPUTE(name, value_)                              \
  case name: g[at->a] = (value_); break;                   \
  case name##R: {                                          \
    const uint32_t result = g[at->a] = (value_);           \
    r.conditions[0] = Compare(Signed(result), 0, r.flags); \
    break;                                                 \
  }
// The sum wraps at 32 bits, so a value of -8 leads 8 bytes down. Register 32 stays 0 and can stand
// for an operand that adds nothing.
#define PLACE (g[at->b] + g[at->c] + Bits(at->value))
// The address is computed first, since a load may overwrite the register it comes from. That
// register gets the address only after the access has worked, so a stop leaves it as it was. The
// expression handed in uses the name "place" from here.
#define ACCESS(name, accesses)                 \
  case name:                                   \
  case name##U: {                              \
    const uint32_t place = PLACE;              \
    if (!(accesses)) [[unlikely]]              \
      STOP(kBadAddress)                        \
    if (at->code == name##U) g[at->b] = place; \
    break;                                     \
  }
// Both forms compute in double; the second then rounds the result to a float.
#define REALS(name, singles, value_)     \
  case name: f[at->a] = (value_); break; \
  case singles: f[at->a] = Single(value_); break;

// Where no code lies at the start, this returns kLeft at once with that address.
PowerStop PowerMachine::Run(WindowAddress start) {
  PowerRegisters& r = registers;
  auto& g = r.general;
  auto& f = r.real;
  const PowerInstruction* at = fProgram.Find(address = start);
  if (!at) return PowerStop::kLeft;
  for (;;) {
    switch (at->code) {
      // Places in the table without a method also hold this code, so running into a gap stops
      // here. The default below promises the compiler that no other code occurs: a new PowerCode
      // needs its case here before it may be decoded.
      case kUnknownInstruction: STOP(kUnknown)
      default: __builtin_unreachable();

      // With register 32 as b this just loads the value.
      case kAddImmediate: g[at->a] = g[at->b] + Bits(at->value); break;
      case kMultiplyImmediate: g[at->a] = g[at->b] * Bits(at->value); break;
      // Value minus register: for 10 and 3 it gives 7 with carry, as nothing was borrowed.
      case kSubtractFromImmediate:
        g[at->a] = AddWithCarry(~g[at->b], Bits(at->value), true, r.carry);
        break;
      case kOrImmediate: g[at->a] = g[at->b] | Bits(at->value); break;
      case kXorImmediate: g[at->a] = g[at->b] ^ Bits(at->value); break;
      // Has no plain form, so COMPUTE, which makes two cases, doesn't fit.
      case kAndImmediateR: {
        const uint32_t result = g[at->a] = g[at->b] & Bits(at->value);
        r.conditions[0] = Compare(Signed(result), 0, r.flags);
        break;
      }
        // Shifts by a register look at six bits of it: 40 has the bit 32, so the result is 0,
        // where C++ leaves such a shift undefined. In kRotateAndMask and kRotateAndInsert c is the
        // number of places itself, and value is the mask. Inserting keeps the target outside the
        // mask: 0xAB rotated by 8 under 0xFF00 turns 0x12345678 into 0x1234AB78.
        COMPUTE(kAddCarryingImmediate, AddWithCarry(g[at->b], Bits(at->value), false, r.carry))
        COMPUTE(kAddRegisters, g[at->b] + g[at->c])
        COMPUTE(kSubtractFrom, g[at->c] - g[at->b])
        COMPUTE(kNegate, 0 - g[at->b])
        COMPUTE(kMultiplyLow, g[at->b] * g[at->c])
        COMPUTE(kMultiplyHigh,
                static_cast<uint32_t>(int64_t{Signed(g[at->b])} * Signed(g[at->c]) >> 32))
        COMPUTE(kMultiplyHighUnsigned, static_cast<uint32_t>(uint64_t{g[at->b]} * g[at->c] >> 32))
        COMPUTE(kDivide32, Divide(g[at->b], g[at->c]))
        COMPUTE(kDivideUnsigned, g[at->c] == 0 ? g[at->b] : g[at->b] / g[at->c])
        COMPUTE(kAndRegisters, g[at->b] & g[at->c])
        COMPUTE(kAndComplement, g[at->b] & ~g[at->c])
        COMPUTE(kOrRegisters, g[at->b] | g[at->c])
        COMPUTE(kOrComplement, g[at->b] | ~g[at->c])
        COMPUTE(kXorRegisters, g[at->b] ^ g[at->c])
        COMPUTE(kNand, ~(g[at->b] & g[at->c]))
        COMPUTE(kNor, ~(g[at->b] | g[at->c]))
        COMPUTE(kEquivalent, ~(g[at->b] ^ g[at->c]))
        COMPUTE(kExtendByte, Bits(static_cast<int8_t>(g[at->b])))
        COMPUTE(kExtendHalf, Bits(static_cast<int16_t>(g[at->b])))
        COMPUTE(kCountZeros, static_cast<uint32_t>(std::countl_zero(g[at->b])))
        COMPUTE(kShiftLeft32, g[at->c] & 32 ? 0 : g[at->b] << (g[at->c] & 31))
        COMPUTE(kShiftRight32, g[at->c] & 32 ? 0 : g[at->b] >> (g[at->c] & 31))
        COMPUTE(kShiftAlgebraic, ShiftAlgebraic(g[at->b], g[at->c] & 63, r.carry))
        COMPUTE(kShiftAlgebraicImmediate, ShiftAlgebraic(g[at->b], Bits(at->value), r.carry))
        COMPUTE(kRotateAndMask, std::rotl(g[at->b], at->c) & Bits(at->value))
        COMPUTE(kRotateAndInsert,
                (std::rotl(g[at->b], at->c) & Bits(at->value)) | (g[at->a] & ~Bits(at->value)))
        COMPUTE(kRotateByRegister,
                std::rotl(g[at->b], static_cast<int>(g[at->c] & 31)) & Bits(at->value))

        COMPUTE(kAddCarrying, AddWithCarry(g[at->b], g[at->c], false, r.carry))
        COMPUTE(kSubtractCarrying, AddWithCarry(~g[at->b], g[at->c], true, r.carry))
        COMPUTE(kAddExtended, AddWithCarry(g[at->b], g[at->c], r.carry, r.carry))
        COMPUTE(kSubtractExtended, AddWithCarry(~g[at->b], g[at->c], r.carry, r.carry))
        COMPUTE(kAddToZero, AddWithCarry(g[at->b], 0, r.carry, r.carry))
        COMPUTE(kSubtractFromZero, AddWithCarry(~g[at->b], 0, r.carry, r.carry))
        COMPUTE(kAddToMinusOne, AddWithCarry(g[at->b], UINT32_MAX, r.carry, r.carry))
        COMPUTE(kSubtractFromMinusOne, AddWithCarry(~g[at->b], UINT32_MAX, r.carry, r.carry))

      case kCompare:
        r.conditions[at->c] = Compare(Signed(g[at->a]), Signed(g[at->b]), r.flags);
        break;
      case kCompareImmediate:
        r.conditions[at->c] = Compare(Signed(g[at->a]), at->value, r.flags);
        break;
      // Without Signed, 0xFFFFFFFF is greater than 1 here, while kCompare finds it less.
      case kCompareLogical: r.conditions[at->c] = Compare(g[at->a], g[at->b], r.flags); break;
      case kCompareLogicalImmediate:
        r.conditions[at->c] = Compare(g[at->a], Bits(at->value), r.flags);
        break;
      // The flags stay out of it, since the lowest bit means unordered here.
      case kCompareReals: r.conditions[at->c] = CompareReals(f[at->a], f[at->b]); break;
      case kCombineConditions: CombineConditions(*at, r.conditions); break;
      case kMoveConditions: r.conditions[at->a] = r.conditions[at->b]; break;
      case kFromConditions: g[at->a] = WordOfConditions(r.conditions); break;
      case kToConditions: SetConditions(g[at->a], at->value, r.conditions); break;
      case kFromLink: g[at->a] = r.link; break;
      case kToLink: r.link = g[at->a]; break;
      case kFromCount: g[at->a] = r.count; break;
      case kToCount: r.count = g[at->a]; break;
      // Flags come back to bit 31 and the carry to bit 29, where kToFlags looks for them.
      case kFromFlags: g[at->a] = uint32_t{r.flags} << 31 | uint32_t{r.carry} << 29; break;
      case kToFlags:
        // Leaves 0 or 1, and 1 is kIsUnordered, so comparisons can add it to their result as it
        // is.
        r.flags = g[at->a] >> 31;
        r.carry = g[at->a] >> 29 & 1;
        break;

      case kJump: JUMP(at->value) case kCall : r.link = FOLLOWING; JUMP(at->value)
      case kJumpIf:
        if (r.conditions[at->c] & at->b) JUMP(at->value)
        break;
      case kJumpUnless:
        if (!(r.conditions[at->c] & at->b)) JUMP(at->value)
        break;
      case kJumpWhileCounting:
        // Counts before it looks: a count of 1 ends the loop, while 0 wraps and goes on.
        if (--r.count != 0) JUMP(at->value) break;
      case kJumpConditionally: {
        // The link is set whether or not the jump is taken, and before it, while the pointer is
        // still on this instruction.
        const bool holds = Holds(*at, r);
        if (SetsLink(*at)) r.link = FOLLOWING;
        if (holds) JUMP(at->value)
        break;
      }
      case kReturn: GO_TO(r.link)
      case kJumpToCount: GO_TO(r.count)
      case kCallCount: r.link = FOLLOWING; GO_TO(r.count)
      case kToLinkConditionally:
      case kToCountConditionally: {
        const bool holds = Holds(*at, r);
        // Read after Holds, which may have counted down, and before the link is overwritten, since
        // the jump may go to the old link.
        const uint32_t target = at->code == kToLinkConditionally ? r.link : r.count;
        if (SetsLink(*at)) r.link = FOLLOWING;
        if (holds) GO_TO(target)
        break;
      }

        ACCESS(kLoadWord, fMemory.Load(place, g[at->a]))
        ACCESS(kLoadByte, LoadAs<uint8_t>(fMemory, place, g[at->a]))
        ACCESS(kLoadHalf, LoadAs<uint16_t>(fMemory, place, g[at->a]))
        ACCESS(kLoadSigned, LoadAs<int16_t>(fMemory, place, g[at->a]))
        ACCESS(kLoadSingle, LoadAs<float>(fMemory, place, f[at->a]))
        ACCESS(kLoadDouble, fMemory.Load(place, f[at->a]))
        ACCESS(kStoreWord, fMemory.Store(place, g[at->a]))
        ACCESS(kStoreByte, fMemory.Store(place, static_cast<uint8_t>(g[at->a])))
        ACCESS(kStoreHalf, fMemory.Store(place, static_cast<uint16_t>(g[at->a])))
        ACCESS(kStoreSingle, fMemory.Store(place, static_cast<float>(f[at->a])))
        ACCESS(kStoreDouble, fMemory.Store(place, f[at->a]))
      case kStoreRealAsWord:
        // Takes the low half of the bits without any conversion, which fits what WordInReal has
        // put there.
        if (!fMemory.Store(PLACE, static_cast<uint32_t>(std::bit_cast<uint64_t>(f[at->a]))))
          STOP(kBadAddress)
        break;
      case kLoadWordReversed:
        // Load has already turned the bytes 01 02 03 04 into 0x01020304; reversing once more gives
        // 0x04030201.
        if (!fMemory.Load(PLACE, g[at->a])) STOP(kBadAddress)
        g[at->a] = ReverseBytes(g[at->a]);
        break;
      case kStoreWordReversed:
        if (!fMemory.Store(PLACE, ReverseBytes(g[at->a]))) STOP(kBadAddress)
        break;
      case kLoadHalfReversed:
        // Reversed as 16 bits, 0x1234 becomes 0x3412; as 32 bits it would end in the upper half.
        if (!LoadAs<uint16_t>(fMemory, PLACE, g[at->a])) STOP(kBadAddress)
        g[at->a] = ReverseBytes(static_cast<uint16_t>(g[at->a]));
        break;
      case kStoreHalfReversed:
        if (!fMemory.Store(PLACE, ReverseBytes(static_cast<uint16_t>(g[at->a])))) STOP(kBadAddress)
        break;
      case kLoadMultiple:
        // From register a up to 31, so 29 loads three words. The address is computed once, before
        // a load can change its registers.
        for (uint32_t i = at->a, place = PLACE; i < 32; ++i, place += 4)
          if (!fMemory.Load(place, g[i])) STOP(kBadAddress)
        break;
      case kStoreMultiple:
        for (uint32_t i = at->a, place = PLACE; i < 32; ++i, place += 4)
          if (!fMemory.Store(place, g[i])) STOP(kBadAddress)
        break;
      case kMakeFrame: {
        // The limit is checked before anything is written, and the stack pointer moves only after
        // the store. A stop thus leaves the old frame in place. A frame exactly at the limit still
        // fits.
        const uint32_t place = PLACE;
        if (place < stackLimit) STOP(kStackIsFull)
        if (!fMemory.Store(place, g[at->a])) STOP(kBadAddress)
        g[at->b] = place;
        break;
      }

        // For products, value is the number of a register. The fused forms round product and sum
        // together, and the negative ones turn the sign of the finished result.
        REALS(kAddReals, kAddSingles, f[at->b] + f[at->c])
        REALS(kSubtractReals, kSubtractSingles, f[at->b] - f[at->c])
        REALS(kMultiplyReals, kMultiplySingles, f[at->b] * f[at->value])
        REALS(kDivideReals, kDivideSingles, f[at->b] / f[at->c])
        REALS(kMultiplyAdd, kMultiplyAddSingles, std::fma(f[at->b], f[at->value], f[at->c]))
        REALS(kMultiplySubtract, kMultiplySubtractSingles,
              std::fma(f[at->b], f[at->value], -f[at->c]))
        REALS(kNegativeMultiplyAdd, kNegativeMultiplyAddSingles,
              -std::fma(f[at->b], f[at->value], f[at->c]))
        REALS(kNegativeMultiplySubtract, kNegativeMultiplySubtractSingles,
              -std::fma(f[at->b], f[at->value], -f[at->c]))
      case kRoundToSingle: f[at->a] = Single(f[at->c]); break;
      // The source goes along as the second argument, since the converted number no longer shows
      // whether it was a NaN.
      case kRealToWord: f[at->a] = WordInReal(rinttol(f[at->c]), f[at->c]); break;
      case kRealToWordCut: f[at->a] = WordInReal(TruncToLong(f[at->c]), f[at->c]); break;
      case kMoveReal: f[at->a] = f[at->c]; break;
      case kNegateReal: f[at->a] = -f[at->c]; break;
      case kAbsoluteReal: f[at->a] = std::fabs(f[at->c]); break;
      case kNegativeAbsoluteReal: f[at->a] = -std::fabs(f[at->c]); break;
      // -0.0 counts as >= 0 and takes the register in value; a NaN fails the comparison and takes
      // c.
      case kSelectReal: f[at->a] = f[at->b] >= 0 ? f[at->value] : f[at->c]; break;
    }
    // Needs no check for the end of the table, as its last place stays unknown and stops the loop.
    ++at;
  }
}

}  // namespace zv
