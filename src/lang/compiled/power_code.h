// Machine code of 32-bit PowerPC processors, decoded once for power_machine.h. Instructions of the
// system, vectors, and those that note overflows are none of it.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string_view>

#include "lang/compiled/window_memory.h"

namespace zv {

// Those that also compare their result with 0 follow their plain form.
enum PowerCode : uint8_t {
  kUnknownInstruction,
  // a := b op c, or op value
  kAddImmediate,
  kMultiplyImmediate,
  kSubtractFromImmediate,
  kAddCarryingImmediate,
  kAddCarryingImmediateR,
  kOrImmediate,
  kXorImmediate,
  kAndImmediateR,
  kAddRegisters,
  kAddRegistersR,
  kSubtractFrom,
  kSubtractFromR,
  kNegate,
  kNegateR,
  kMultiplyLow,
  kMultiplyLowR,
  kMultiplyHigh,
  kMultiplyHighR,
  kMultiplyHighUnsigned,
  kMultiplyHighUnsignedR,
  kDivide32,
  kDivide32R,
  kDivideUnsigned,
  kDivideUnsignedR,
  kAndRegisters,
  kAndRegistersR,
  kAndComplement,
  kAndComplementR,
  kOrRegisters,
  kOrRegistersR,
  kOrComplement,
  kOrComplementR,
  kXorRegisters,
  kXorRegistersR,
  kNand,
  kNandR,
  kNor,
  kNorR,
  kEquivalent,
  kEquivalentR,
  kExtendByte,
  kExtendByteR,
  kExtendHalf,
  kExtendHalfR,
  kCountZeros,
  kCountZerosR,
  kShiftLeft32,
  kShiftLeft32R,
  kShiftRight32,
  kShiftRight32R,
  kShiftAlgebraic,
  kShiftAlgebraicR,
  kShiftAlgebraicImmediate,
  kShiftAlgebraicImmediateR,
  kRotateAndMask,
  kRotateAndMaskR,
  kRotateAndInsert,
  kRotateAndInsertR,
  kRotateByRegister,
  kRotateByRegisterR,
  // with the carry
  kAddCarrying,
  kAddCarryingR,
  kSubtractCarrying,
  kSubtractCarryingR,
  kAddExtended,
  kAddExtendedR,
  kSubtractExtended,
  kSubtractExtendedR,
  kAddToZero,
  kAddToZeroR,
  kSubtractFromZero,
  kSubtractFromZeroR,
  kAddToMinusOne,
  kAddToMinusOneR,
  kSubtractFromMinusOne,
  kSubtractFromMinusOneR,
  // conditions: the field is c
  kCompare,
  kCompareImmediate,
  kCompareLogical,
  kCompareLogicalImmediate,
  kCompareReals,
  kCombineConditions,
  kMoveConditions,
  kFromConditions,
  kToConditions,
  kFromLink,
  kToLink,
  kFromCount,
  kToCount,
  kFromFlags,
  kToFlags,
  // jumps: value leads to another place of the same code, from here
  kJump,
  kCall,
  kJumpIf,
  kJumpUnless,
  kJumpWhileCounting,
  kJumpConditionally,
  kReturn,
  kToLinkConditionally,
  kJumpToCount,
  kCallCount,
  kToCountConditionally,
  // memory at b + c + value; "U": b becomes that address
  kLoadWord,
  kLoadWordU,
  kLoadByte,
  kLoadByteU,
  kLoadHalf,
  kLoadHalfU,
  kLoadSigned,
  kLoadSignedU,
  kStoreWord,
  kStoreWordU,
  kStoreByte,
  kStoreByteU,
  kStoreHalf,
  kStoreHalfU,
  kLoadSingle,
  kLoadSingleU,
  kLoadDouble,
  kLoadDoubleU,
  kStoreSingle,
  kStoreSingleU,
  kStoreDouble,
  kStoreDoubleU,
  kStoreRealAsWord,
  kLoadWordReversed,
  kStoreWordReversed,
  kLoadHalfReversed,
  kStoreHalfReversed,
  kLoadMultiple,
  kStoreMultiple,
  kMakeFrame,  // a word stored below the stack pointer, which follows it
  // reals: a := b op c, with a fourth register in value
  kAddReals,
  kAddSingles,
  kSubtractReals,
  kSubtractSingles,
  kMultiplyReals,
  kMultiplySingles,
  kDivideReals,
  kDivideSingles,
  kMultiplyAdd,
  kMultiplyAddSingles,
  kMultiplySubtract,
  kMultiplySubtractSingles,
  kNegativeMultiplyAdd,
  kNegativeMultiplyAddSingles,
  kNegativeMultiplySubtract,
  kNegativeMultiplySubtractSingles,
  kRoundToSingle,
  kRealToWord,
  kRealToWordCut,
  kMoveReal,
  kNegateReal,
  kAbsoluteReal,
  kNegativeAbsoluteReal,
  kSelectReal,
};

struct PowerInstruction {
  PowerCode code = kUnknownInstruction;
  uint8_t a = 0, b = 0, c = 0;
  int32_t value = 0;
};

PowerInstruction DecodeInstruction(uint32_t word);

// Part of the window in which methods lie. Each instruction has its place in a table, so that a
// jump to anywhere finds it at once.
class PowerProgram {
 public:
  PowerProgram(WindowAddress start, uint32_t size);
  bool Exists() const { return fPlaces != nullptr; }  // false: there was no room

  // A method. Its jumps lead nowhere outside; what is no instruction can only not be run.
  void Decode(WindowAddress address, std::string_view code);
  void Forget(WindowAddress address, uint32_t size);

  // Null: there is no code, and never was.
  const PowerInstruction* Find(WindowAddress address) const {
    const uint32_t offset = address - fStart;
    return offset % 4 == 0 && offset / 4 < fCount ? &fPlaces[offset / 4] : nullptr;
  }
  WindowAddress AddressOf(const PowerInstruction* place) const {
    return fStart + 4 * static_cast<uint32_t>(place - fPlaces.get());
  }

 private:
  const WindowAddress fStart;
  const uint32_t fCount;
  // The last one stays unknown. Most are never touched, so they take no memory.
  struct Release {
    void operator()(PowerInstruction* places) const { std::free(places); }
  };
  std::unique_ptr<PowerInstruction[], Release> fPlaces;
};

}  // namespace zv
