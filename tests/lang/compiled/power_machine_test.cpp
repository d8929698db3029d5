// The machine beside another one that is well known: both run the same random code.
#include "lang/compiled/power_machine.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#if __has_include(<unicorn/unicorn.h>)
#include <unicorn/unicorn.h>
// The header alone decides whether the comparing test is built. Whether the library is there shows
// only when the test runs.
#define ZV_HAS_PEER 1
#endif

namespace zv {
namespace {

constexpr uint32_t kData = 0x4000000, kDataSize = 0x8000;  // numbers, then reals in the upper half
// These three hold addresses and the index for a whole block. Target gives only r3 to r28, so no
// random instruction writes over them.
constexpr int kDataRegister = 29, kRealsRegister = 31, kIndexRegister = 30;

// Where the parts of an instruction have their places, from its highest bit.
uint32_t At(uint32_t value, int last) { return value << (31 - last); }

// Makes random PowerPC instructions that both machines can run to the end: accesses stay inside
// the data, and jumps go only forward. The test also draws its registers and memory from here, so
// the seed fixes a whole run, and one more draw anywhere changes all that follows.
class RandomCode {
 public:
  explicit RandomCode(uint32_t seed) : fRandom(seed) {}

  // The cases are weights out of 14: two each for Immediate, Arithmetic, Logic, Memory and Reals,
  // one each for the other four.
  uint32_t Next() {
    switch (Below(14)) {
      case 0:
      case 1: return Immediate();
      case 2:
      case 3: return Arithmetic();
      case 4:
      case 5: return Logic();
      case 6: return Rotation();
      case 7: return Comparison();
      case 8: return Jump();
      case 9:
      case 10: return Memory();
      case 11: return Special();
      default: return Reals();
    }
  }
  uint32_t Below(uint32_t end) { return fRandom() % end; }
  uint32_t Word() {
    // minstd_rand stays below 2^31, so only the small numbers, -3 to 3, can be negative here: a
    // draw of 1 gives 1 - 3, which wraps to 0xFFFFFFFE.
    return Below(3) == 0 ? Below(7) - 3 : fRandom();
  }  // small ones are interesting

 private:
  // Gives 3 to 28. The upper end protects the registers that hold the addresses.
  uint32_t Target() { return 3 + Below(26); }
  // At least every fourth draw is r3, so both operands are often the same register and results get
  // used again.
  uint32_t Source() { return Below(4) == 0 ? 3 : Target(); }
  // A choice that is listed twice comes twice as often.
  uint32_t OneOf(std::initializer_list<uint32_t> choices) {
    return choices.begin()[Below(static_cast<uint32_t>(choices.size()))];
  }

  uint32_t Immediate() {
    const uint32_t opcode = OneOf({7, 8, 12, 13, 14, 15, 24, 25, 26, 27, 28, 29});
    // At takes the bit where a field ends, counted from the highest: At(14, 5) is 14 << 26, or
    // 0x38000000.
    return At(opcode, 5) | At(Target(), 10) | At(Target(), 15) | Below(0x10000);
  }
  uint32_t Arithmetic() {
    const uint32_t operation =
        OneOf({8, 10, 11, 40, 75, 104, 136, 138, 200, 202, 232, 234, 235, 266, 459, 491});
    // An operation with one source must leave the field of the second one zero.
    const bool hasOne = OneSource(operation);
    return At(31, 5) | At(Target(), 10) | At(Source(), 15) | At(hasOne ? 0 : Source(), 20) |
           At(operation, 30) | Below(2);
  }
  static bool OneSource(uint32_t operation) {
    // Of the operations listed in Arithmetic, the range takes in 200, 202, 232 and 234, while 235
    // behind it has two sources.
    return operation == 104 || (operation >= 200 && operation <= 234);
  }
  uint32_t Logic() {
    const uint32_t operation =
        OneOf({24, 26, 28, 60, 124, 284, 316, 412, 444, 476, 536, 792, 824, 922, 954});
    const bool hasOne = operation == 26 || operation >= 922;
    return At(31, 5) | At(Source(), 10) | At(Target(), 15) |
           At(hasOne             ? 0
              : operation == 824 ? Below(32)
                                 : Source(),
              20) |
           At(operation, 30) | Below(2);
  }
  uint32_t Rotation() {
    const uint32_t opcode = OneOf({20, 21, 23});
    return At(opcode, 5) | At(Source(), 10) | At(Target(), 15) |
           At(opcode == 23 ? Source() : Below(32), 20) | At(Below(32), 25) | At(Below(32), 30) |
           Below(2);
  }
  uint32_t Comparison() {
    // The field ends at bit 8, so bits 9 and 10 stay zero.
    const uint32_t field = At(Below(8), 8);
    switch (Below(6)) {
      case 0: return At(10, 5) | field | At(Source(), 15) | Below(0x10000);
      case 1: return At(11, 5) | field | At(Source(), 15) | Below(0x10000);
      case 2: return At(31, 5) | field | At(Source(), 15) | At(Source(), 20);
      case 3: return At(31, 5) | field | At(Source(), 15) | At(Source(), 20) | At(32, 30);
      case 4: return At(63, 5) | field | At(Below(32), 15) | At(Below(32), 20);
      default:
        return At(19, 5) | At(Below(32), 10) | At(Below(32), 15) | At(Below(32), 20) |
               At(OneOf({33, 129, 193, 225, 257, 289, 417, 449}), 30);
    }
  }
  // Over the next instruction, by a condition or the count.
  uint32_t Jump() {
    // The distance of 8 counts from the jump itself. As it always leads forward, no block can
    // loop, whatever the condition or the count is.
    return At(16, 5) | At(OneOf({0, 2, 4, 8, 10, 12, 16, 18, 20}), 10) | At(Below(32), 15) | 8;
  }
  uint32_t Memory() {
    // Leaves the last 256 bytes of the lower half free, so an access of several bytes that begins
    // here doesn't run into the reals.
    const uint32_t place = Below(kDataSize / 2 - 256);
    if (Below(3) == 0) {
      const uint32_t operation = OneOf({23, 87, 279, 343, 151, 215, 407, 534, 662, 790, 918, 983});
      // The index register holds less than kDataSize / 2 - 4, so even four bytes from there end
      // inside the lower half.
      return At(31, 5) | At(Target(), 10) | At(kDataRegister, 15) | At(kIndexRegister, 20) |
             At(operation, 30);
    }
    return At(OneOf({32, 34, 36, 38, 40, 42, 44, 47}), 5) | At(3 + Below(26), 10) |
           At(kDataRegister, 15) | place;
  }
  uint32_t Special() {
    switch (Below(5)) {
      case 0: return At(31, 5) | At(Target(), 10) | At(19, 30);
      case 1: return At(31, 5) | At(Source(), 10) | At(Below(256), 19) | At(144, 30);
      case 2: return At(31, 5) | At(Target(), 10) | At(9, 15) | At(339, 30);
      case 3: return At(31, 5) | At(Source(), 10) | At(9, 15) | At(467, 30);
      default: return At(19, 5) | At(Below(8), 8) | At(Below(8), 13);
    }
  }
  uint32_t Reals() {
    // All 32 real registers may be written, since none of them holds an address.
    const uint32_t a = At(Below(32), 10), b = At(Below(32), 15), c = At(Below(32), 20),
                   d = At(Below(32), 25);
    if (Below(3) == 0) {  // new ones, so that not all become infinite
      // Gives multiples of 8 up to 0x3FF8, the last real of the upper half.
      const uint32_t place = Below(kDataSize / 16) * 8 & 0x3FF8;
      // 50 stands here twice, so it comes up two times in three.
      return At(OneOf({50, 50, 54}), 5) | a | At(kRealsRegister, 15) | place;
    }
    const uint32_t opcode = At(OneOf({59, 63}), 5);
    switch (Below(7)) {
      // The product has its second factor in field d, and c stays zero.
      case 0: return opcode | a | b | d | At(25, 30);
      case 1: return opcode | a | b | c | d | At(OneOf({28, 29, 30, 31}), 30);
      case 2: return At(63, 5) | a | b | c | d | At(23, 30);
      case 3: return At(63, 5) | a | c | At(OneOf({12, 40, 72, 136, 264}), 30);
      default: return opcode | a | b | c | At(OneOf({18, 20, 21}), 30);
    }
  }

  std::minstd_rand fRandom;
};

#ifdef ZV_HAS_PEER

// The other machine. It isn't linked: a machine without it still builds the tests.
class Peer {
 public:
  // Without the library fEngine stays null, Exists answers false and the test is skipped before
  // anything else is called.
  Peer() : fLibrary(dlopen("libunicorn.so.2", RTLD_NOW)) {
    if (fLibrary) Call<decltype(uc_open)>("uc_open")(UC_ARCH_PPC, kMode, &fEngine);
  }
  ~Peer() {
    if (fEngine) Call<decltype(uc_close)>("uc_close")(fEngine);
  }
  // A copy would close the same engine a second time.
  Peer(const Peer&) = delete;
  Peer& operator=(const Peer&) = delete;

  bool Exists() const { return fEngine != nullptr; }
  // The engine works on the caller's bytes themselves, so what the test writes there later is seen
  // without mapping again. Address and size must be whole pages of 4096 bytes.
  void Map(uint64_t address, size_t size, void* bytes) {
    ASSERT_EQ(UC_ERR_OK, Call<decltype(uc_mem_map_ptr)>("uc_mem_map_ptr")(fEngine, address, size,
                                                                          UC_PROT_ALL, bytes));
  }
  void Set(int name, uint64_t value) {
    Call<decltype(uc_reg_write)>("uc_reg_write")(fEngine, name, &value);
  }
  uint64_t Get(int name) {
    // A 32-bit register fills only part of the eight bytes, so the rest must be zero beforehand.
    uint64_t value = 0;
    Call<decltype(uc_reg_read)>("uc_reg_read")(fEngine, name, &value);
    return value;
  }
  uc_err Run(uint64_t start, uint64_t end) {
    // The two zeros set no limit of time or of instructions: only reaching end, or an error, stops
    // the run.
    return Call<decltype(uc_emu_start)>("uc_emu_start")(fEngine, start, end, 0, 0);
  }

 private:
  static constexpr uc_mode kMode = static_cast<uc_mode>(UC_MODE_PPC32 | UC_MODE_BIG_ENDIAN);
  template <class Function>
  Function* Call(const char* name) {
    // The type comes from the header and the address from the name, so both must mean the same
    // function. Nothing checks that they do.
    return reinterpret_cast<Function*>(dlsym(fLibrary, name));
  }
  void* const fLibrary;
  uc_engine* fEngine = nullptr;
};

// Any two NaNs count as the same, since their bits may differ between machines. All else must
// agree bit by bit, so 0.0 and -0.0 differ.
bool AreSame(double a, double b) {
  return (std::isnan(a) && std::isnan(b)) ||
         std::bit_cast<uint64_t>(a) == std::bit_cast<uint64_t>(b);
}

double RealAt(const char* bytes) { return *reinterpret_cast<const beF64*>(bytes); }

// Each block gives both machines the same code, registers and memory, runs them, then compares
// conditions, count, registers and data.
TEST(PowerMachineTest, DoesWhatAnotherOneDoes) {
  Peer peer;
  if (!peer.Exists()) GTEST_SKIP() << "libunicorn isn't installed: see tools/test_packages.txt";
  constexpr uint32_t kCode = 0x1000000, kLength = 4096, kBlocks = 250;
  // Rounds up to whole pages: 4104 words of 4 bytes, 250 times, are 4104000 bytes, which become
  // 1002 pages or 4104192 bytes.
  constexpr uint32_t kCodeSize = (kLength + 8) * 4 * kBlocks / 0x1000 * 0x1000 + 0x1000;
  WindowMemory memory;
  ASSERT_TRUE(memory.Exists());
  PowerProgram program(kCode, kCodeSize);
  const std::unique_ptr<char, void (*)(void*)> pages(
      static_cast<char*>(std::aligned_alloc(0x1000, kCodeSize + kDataSize)), std::free);
  char *const code = pages.get(), *const data = code + kCodeSize;
  peer.Map(kCode, kCodeSize, code);
  peer.Map(kData, kDataSize, data);
  peer.Set(UC_PPC_REG_MSR, 1 << 13);  // with reals
  RandomCode random(2026);

  for (uint32_t block = 0; block < kBlocks; ++block) {
    // Each block has addresses of its own, so code that the peer has already translated never
    // changes under it.
    const uint32_t start = block * (kLength + 8) * 4;
    auto* const words = reinterpret_cast<beu32*>(code + start);
    // The peer keeps its carry from the block before, while the machine is made anew. Adding 0
    // can't carry, so it clears both.
    words[0] = At(12, 5) | At(3, 10) | At(3, 15);  // both begin without a carry
    for (uint32_t i = 1; i < kLength; ++i) words[i] = random.Next();
    // These do nothing. A jump in the last random place skips the first of them and still lands
    // inside the block.
    for (uint32_t i = kLength; i < kLength + 8; ++i) words[i] = 0x60000000;
    program.Decode(kCode + start, {code + start, 4 * (kLength + 8)});

    char* const own = memory.At(kData, kDataSize);
    for (uint32_t i = 0; i < kDataSize / 2; i += 4)
      *reinterpret_cast<beu32*>(own + i) = random.Word();
    // Multiples of 1/256, so a word of 384 is stored as 1.5.
    for (uint32_t i = kDataSize / 2; i < kDataSize; i += 8)
      *reinterpret_cast<beF64*>(own + i) = static_cast<int32_t>(random.Word()) / 256.0;
    std::memcpy(data, own, kDataSize);

    PowerMachine machine(program, memory);
    PowerRegisters& r = machine.registers;
    for (int i = 0; i < 32; ++i) r.general[i] = random.Word();
    // Must come after the loop, which has filled these three with random words too.
    r.general[kDataRegister] = kData;
    r.general[kRealsRegister] = kData + kDataSize / 2;
    r.general[kIndexRegister] = random.Below(kDataSize / 2 - 4);
    for (int i = 0; i < 32; ++i) r.real[i] = static_cast<int32_t>(random.Word()) / 65536.0;
    for (int i = 0; i < 32; ++i) {
      peer.Set(UC_PPC_REG_0 + i, r.general[i]);
      peer.Set(UC_PPC_REG_FPR0 + i, std::bit_cast<uint64_t>(r.real[i]));
    }
    // The peer would otherwise go on with the conditions and the count of the block before.
    peer.Set(UC_PPC_REG_CR, 0);
    peer.Set(UC_PPC_REG_CTR, 0);

    // What follows the block isn't decoded yet, so running off its end stops the machine with
    // kUnknown. An instruction it doesn't know does the same, which is why the address is checked
    // next.
    ASSERT_EQ(PowerStop::kUnknown, machine.Run(kCode + start)) << "block " << block;
    const uint32_t end = machine.address;
    const auto instruction = [&](uint32_t at) { return uint32_t{words[(at - kCode - start) / 4]}; };
    ASSERT_EQ(kCode + start + 4 * (kLength + 8), end) << std::hex << instruction(end);
    // Stops four words before the end, among those that do nothing, when all random instructions
    // are done.
    ASSERT_EQ(UC_ERR_OK, peer.Run(kCode + start, end - 16));

    uint32_t conditions = 0;
    // The first field ends up in the highest four bits, as the peer's register has it.
    for (const uint8_t field : r.conditions) conditions = conditions << 4 | field;
    ASSERT_EQ(peer.Get(UC_PPC_REG_CR), conditions) << "block " << block;
    ASSERT_EQ(peer.Get(UC_PPC_REG_CTR), r.count) << "block " << block;
    for (int i = 0; i < 32; ++i) {
      ASSERT_EQ(static_cast<uint32_t>(peer.Get(UC_PPC_REG_0 + i)), r.general[i])
          << "r" << i << " block " << block;
      ASSERT_TRUE(AreSame(std::bit_cast<double>(peer.Get(UC_PPC_REG_FPR0 + i)), r.real[i]))
          << "f" << i << " block " << block;
    }
    // The lower half must agree byte by byte. The reals above it go through AreSame, as NaNs may
    // differ in their bits.
    ASSERT_EQ(0, std::memcmp(data, own, kDataSize / 2)) << "block " << block;
    for (uint32_t i = kDataSize / 2; i < kDataSize; i += 8)
      ASSERT_TRUE(AreSame(RealAt(data + i), RealAt(own + i))) << "block " << block;
  }
}

#endif

// A method that never ends, one that calls itself for ever, and wild addresses.
TEST(PowerMachineTest, StopsWhatGoesWrong) {
  WindowMemory memory;
  PowerProgram program(WindowMemory::kFirstAddress, 0x1000);
  const auto run = [&](std::initializer_list<uint32_t> words, uint32_t stack) {
    std::string code;
    for (const uint32_t word : words) {
      const beu32 stored(word);
      code.append(reinterpret_cast<const char*>(&stored), 4);
    }
    // All runs decode to the same address of one program, but each gets a new machine.
    program.Decode(WindowMemory::kFirstAddress, code);
    PowerMachine machine(program, memory);
    machine.registers.general[1] = stack;
    machine.stackLimit = 0x4000000;
    return machine.Run(WindowMemory::kFirstAddress);
  };
  EXPECT_EQ(PowerStop::kLookAround, run({0x48000000}, 0));                       // b .
  // Each round lowers r1 by 256, so the 0x10000 bytes above stackLimit are used up after 256
  // rounds.
  EXPECT_EQ(PowerStop::kStackIsFull, run({0x9421FF00, 0x4BFFFFFC}, 0x4010000));  // stwu; b back
  EXPECT_EQ(PowerStop::kBadAddress, run({0x80600000}, 0));                       // lwz r3,0(0)
  EXPECT_EQ(PowerStop::kBadAddress,
            run({0x3C80FFFF, 0x90640000}, 0));           // to the end of all addresses
  EXPECT_EQ(PowerStop::kUnknown, run({0x44000002}, 0));  // sc
  // The jump goes 0x1000 on, just behind a program of 0x1000 bytes.
  EXPECT_EQ(PowerStop::kUnknown, run({0x48001000}, 0));  // b out of the method
  EXPECT_EQ(PowerStop::kLeft, run({0x4E800020}, 0));     // blr to 0
}

}  // namespace
}  // namespace zv
