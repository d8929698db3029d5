// Numbers, texts, dates and bytes: what compiled code leaves to the program. Each routine reads its
// arguments as include/zvcode.h lists them.
#include <array>
#include <cmath>
#include <utility>

#include "lang/compiled/compiled_run.h"
#include "lang/compiled/routine_groups.h"
#include "lang/interp/run/binary_operators.h"
#include "platform/base/numbers.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/real_math.h"
#include "zvcode.h"

namespace zv {
namespace {

// Source brings a watched variable up to date before its characters are read. The result is a
// view, so whoever writes to the target must first have taken what it needs.
std::string_view TextOf(CompiledRun& run, int n) {
  return run.Values().Characters(run.Source(run.Argument(n)));
}

// --- Texts. The sources may be the target itself, so what they make is put together aside. ---

constexpr int32_t kNoMemory = -108;

template <int kSources>
std::string Joined(CompiledRun& run) {
  std::string text(TextOf(run, 1));
  if constexpr (kSources == 2) text += TextOf(run, 2);
  return text;
}

template <int kSources>
void MakeText(CompiledRun& run) {
  // The result is complete before the target is touched, so a source that is also the target is
  // read with its old characters. What exceeds kMaxTextLength is cut off without an error.
  const std::string text = Joined<kSources>(run).substr(0, kMaxTextLength);
  const WindowAddress target = run.Target(run.Argument(0));
  run.Return(run.Values().SetCharacters(target, text) ? 0 : kNoMemory);
}

// A store that fails is reported in checked code only; the code gets 0 in either case.
void PutString(CompiledRun& run, std::string_view text) {
  if (!run.Values().SetCharacters(run.Target(run.Argument(0)), text))
    run.ReportIfChecked(kTextTooLong);
  run.Return(0);
}

template <int kSources>
void MakeString(CompiledRun& run) {
  PutString(run, Joined<kSources>(run));
}

// Both lookups must succeed: memory out of reach gives an empty view, as a length of 0 does.
std::string_view PascalAt(CompiledRun& run, WindowAddress address) {
  const char* const first = run.Code().Memory().At(address, 1);
  const uint32_t length = first ? static_cast<uint8_t>(*first) : 0;
  const char* const text = run.Code().Memory().At(address + 1, length);
  return first && text ? std::string_view(text, length) : std::string_view();
}

void CharactersToString(CompiledRun& run) {
  PutString(run, std::string(PascalAt(run, run.Argument(1))));
}

void StringToCharacters(CompiledRun& run) {
  const std::string_view text = TextOf(run, 1).substr(0, 255);
  char* const target =
      run.Code().Memory().At(run.Argument(0), static_cast<uint32_t>(text.size()) + 1);
  if (!target) return;
  // Characters first, length last, and with memmove: source and target may overlap, and an early
  // length byte could destroy the first source character.
  if (!text.empty()) std::memmove(target + 1, text.data(), text.size());
  *target = static_cast<char>(text.size());
}

// Position 0 of a string is its length.
template <bool kIsString>
void TakeCharacter(CompiledRun& run) {
  const std::string_view text = TextOf(run, 1);
  const int32_t position = run.Number(2);
  // For texts !kIsString is 1 and makes 1 the lowest position. With "abc", position 3 gives c, 4
  // is refused, and 0 gives code 3 for a string but is refused for a text.
  const bool isThere = position >= !kIsString && position <= std::ssize(text);
  if (!isThere) run.ReportIfChecked(kNoSuchCharacter);
  const char character = !isThere        ? '\0'
                         : position == 0 ? static_cast<char>(text.size())
                                         : text[static_cast<size_t>(position) - 1];
  // isThere is also the length, 0 or 1, so a missing character leaves the target empty.
  run.Values().SetCharacters(run.Target(run.Argument(0)), {&character, isThere});
}

void SetCharacter(CompiledRun& run) {
  // Both errors below return before anything is written, and unchecked code gets them too.
  const std::string source(TextOf(run, 1));
  const int32_t position = run.Number(2);
  const WindowAddress target = run.Target(run.Argument(0));
  std::string text(run.Values().Characters(target));
  const bool isString = run.Values().At(target) && run.Values().At(target)->type == kZvString;
  if (source.empty()) return run.Report(kNoCharacter);
  if (position < !isString || position > std::ssize(text)) return run.Report(kNoSuchCharacter);
  // Position 0 sets the length: a source character with code 2 cuts "abc" to "ab", code 5 adds two
  // zero characters.
  if (position == 0)
    text.resize(static_cast<uint8_t>(source[0]));
  else
    text[static_cast<size_t>(position) - 1] = source[0];
  run.Values().SetCharacters(target, text);
}

// --- Numbers ---

template <int kWhenFirstIsLess>
void CompareReals(CompiledRun& run) {
  const double a = run.Real(0), b = run.Real(1);
  // Near equality comes first. For 1.0 and 2.0 the result is kWhenFirstIsLess, for 2.0 and 1.0 its
  // negative; the last -1 is left for a NaN, in both variants.
  run.Return(RealsNearlyEqual(a, b) ? 0
             : a < b                ? kWhenFirstIsLess
             : a > b                ? -kWhenFirstIsLess
                                    : -1);
}

void Multiply(CompiledRun& run) { run.Return(run.Number(0) * run.Number(1)); }

// What can't be divided is left to the language's rules where nobody checks.
template <int32_t (*kDivide)(int32_t, int32_t), int16_t kError>
void Divide(CompiledRun& run) {
  if (run.Number(1) == 0 && run.Code().IsChecked()) {
    run.Report(kError);
    // Abort only sets a flag; LeaveFor sees it after this routine and ends the run, so the code
    // never goes on without a quotient.
    return run.Abort();
  }
  run.Return(run.Number(1) == 0 ? 0 : kDivide(run.Number(0), run.Number(1)));
}

void ChangeReal(CompiledRun& run) {
  auto* const target = run.Code().Memory().RecordAt<beF64>(run.Argument(1));
  if (!target) return;
  // Touch comes before the old value is read, as it can bring a newer value of a watched variable
  // here. It also announces the change.
  run.Code().Memory().Touch(run.Argument(1), sizeof(double), true);
  const double source = run.Real(0), before = *target;
  switch (run.Number(0)) {
    case 0: *target = before + source; break;
    case 2: *target = before - source; break;
    case 4: *target = before * source; break;
    case 6: *target = before / source; break;
    case 22: *target = WholeQuotient(before, source); break;
    default: break;
  }
}

void Power(CompiledRun& run) {
  // The second real is the base: 3.0 and then 2.0 give 8.0. The result is returned even if
  // argument 0 leads to no memory.
  const double result = std::pow(run.Real(1), run.Real(0));
  run.Code().Memory().Touch(run.Argument(0), sizeof(double), true);
  if (auto* const target = run.Code().Memory().RecordAt<beF64>(run.Argument(0))) *target = result;
  run.ReturnReal(result);
}

void ConvertNumber(CompiledRun& run) {
  const WindowMemory& memory = run.Code().Memory();
  const WindowAddress from = run.Argument(1), to = run.Argument(2);
  double real = 0;
  int32_t number = 0;
  int16_t half = 0;
  // Each case loads before it stores, so both addresses may be the same; after a failed load the
  // target keeps its bytes.
  switch (run.Number(0)) {
    case 1:
      if (memory.Load(from, number)) memory.Store(to, static_cast<double>(number));
      break;
    case 2:
      if (memory.Load(from, real)) memory.Store(to, rinttol(real));
      break;
    case 3:
      if (memory.Load(from, half)) memory.Store(to, static_cast<double>(half));
      break;
    case 4:
      if (memory.Load(from, real)) memory.Store(to, static_cast<int16_t>(rinttol(real)));
      break;
    case 5:
      if (memory.Load(from, real)) memory.Store(to, -real);
      break;
    default: break;
  }
}

void CompareDates(CompiledRun& run) {
  const WindowValue* const a = run.Values().At(run.Source(run.Argument(1)));
  const WindowValue* const b = run.Values().At(run.Source(run.Argument(2)));
  if (!a || !b) return run.Return(0);
  const auto parts = [](const WindowValue& value) {
    return std::array<int16_t, 3>{value.date.year, value.date.month, value.date.day};
  };
  // The year decides first, then month and day: 31 December 1999 against 1 January 2000 gives -1.
  // Argument 0 is 0 where only the register is wanted.
  const int32_t order = parts(*a) < parts(*b) ? -1 : parts(*a) > parts(*b);
  if (run.Argument(0) != 0) run.Code().Memory().Store(run.Argument(0), static_cast<int16_t>(order));
  run.Return(order);
}

// --- What values own ---

void ReleaseValue(CompiledRun& run) {
  const WindowValue* const value = run.Values().At(run.Target(run.Argument(0)));
  if (value && !IsArrayType(value->type)) run.Values().Release(run.Argument(0));
}

void DisposeHandle(CompiledRun& run) { run.Values().Handles().Dispose(run.Argument(0)); }

// A list of places in the frame of a method: those of handles, then those of arrays.
void ReleaseLocals(CompiledRun& run) {
  const WindowMemory& memory = run.Code().Memory();
  WindowAddress list = run.Argument(0);
  const WindowAddress frame = run.Argument(1);
  // The list is a 16-bit count with that many 32-bit offsets from the frame, twice. Two handles
  // and one array take 2 + 8 + 2 + 4 = 16 bytes. The first part that can't be read ends the walk.
  for (const bool areArrays : {false, true}) {
    int16_t count = 0;
    if (!memory.Load(list, count)) return;
    list += 2;
    for (int16_t i = 0; i < count; ++i, list += 4) {
      uint32_t offset = 0, handle = 0;
      if (!memory.Load(list, offset)) return;
      if (areArrays) {
        run.Values().Release(frame + offset);
      } else if (memory.Load(frame + offset, handle)) {
        run.Values().Handles().Dispose(handle);
        memory.Store(frame + offset, uint32_t{0});
      }
    }
  }
}

void CopyBytes(CompiledRun& run) {
  const OwnedValue value = run.Values().Read(run.Source(run.Argument(1)));
  const WindowAddress target = run.Target(run.Argument(0));
  const WindowValue* const to = run.Values().At(target);
  if (!to || (to->type != kZvPicture && to->type != kZvBlob)) return;
  OwnedValue copy;
  if (value.type == kZvPicture || value.type == kZvBlob) CopyValue(value, copy);
  // The target keeps its type, so a picture's bytes can go into a blob and the other way round; a
  // source of another type empties it.
  copy.type = to->type;
  if (value.type != kZvPicture && value.type != kZvBlob) copy.bytes = {};
  run.Return(run.Values().Write(target, copy) ? 0 : kNoMemory);
  MakeUndefined(copy);  // the memory is the first one's
}

void TakeBytes(CompiledRun& run) {
  const WindowAddress from = run.Target(run.Argument(1)), to = run.Target(run.Argument(0));
  WindowValue* const source = run.Values().At(from);
  WindowValue* const target = run.Values().At(to);
  const auto hasBytes = [](const WindowValue* value) {
    return value && (value->type == kZvPicture || value->type == kZvBlob);
  };
  // Taking from oneself must stop here, as the Release below would give away the very bytes to be
  // moved.
  if (!hasBytes(source) || !hasBytes(target) || from == to) return;
  run.Values().Release(to);
  target->bytes = std::exchange(source->bytes, {});
  // The recorded holder must follow the bytes: an abort releases what places on the stack hold,
  // and these bytes may now belong to a variable.
  run.Values().Handles().SetHolder(target->bytes.data, to);
}

// --- The run itself ---

void CheckIndex(CompiledRun& run) {
  const int32_t index = run.Number(2);
  // The last index, argument 1, is allowed: with 5, indexes 0 to 5 pass, -1 and 6 are refused.
  const bool isGood = run.Number(0) != kZvUndefined && index >= 0 && index <= run.Number(1);
  if (isGood) return run.Return(index);
  RefuseNumber(run, kIndexOutOfRange);
}

void CheckLowerBound(CompiledRun& run) {
  // A good number needs no Return: argument 0 came in the register that carries the result.
  if (run.Number(0) >= run.Number(1)) return;
  RefuseNumber(run, kBelowLowerBound);
}

void EnterMethod(CompiledRun& run) {
  if (run.Code().IsChecked() && gDebugLogIsOn)
    WriteDebugLogLine(std::string("meth ") + std::string(PascalAt(run, run.Argument(0))));
  constexpr uint32_t kReserve = 32768;
  // In 32 bits a huge frame size would wrap and seem to fit: 4294967295 + 32768 would become
  // 32767. The code gets 1 without room and must act on it, as the run isn't aborted here.
  const bool hasRoom = run.FreeStack() >= uint64_t{run.Argument(1)} + kReserve;
  if (!hasRoom) run.Report(kNoStack);
  run.Return(!hasRoom);
}

void DebugBreak(CompiledRun& run) {
  const std::string_view text = PascalAt(run, run.Argument(0));
  if (gDebugLogIsOn) WriteDebugLogLine("break " + std::string(text));
}

void DoNothing(CompiledRun&) {}

void AbortProcess(CompiledRun& run) {
  StopMethods();
  run.Abort();
}

// Indexed by routine number. An entry that isn't set stays null and is called without a test, so
// each number that code uses needs its line here.
constexpr auto kRoutines = [] {
  std::array<CompiledRoutine, kZvRoutineCount> routines{};
  routines[kZvCallCommand] = routines[kZvCallCommandAgain] = CallCommandOfCode;
  routines[kZvCompareReals] = CompareReals<1>;
  routines[kZvCompareRealsTwice] = CompareReals<-1>;
  routines[kZvComparePointers] = ComparePointers;
  routines[kZvStringToText] = routines[kZvTextToText] = MakeText<1>;
  routines[kZvStringToString] = routines[kZvTextToString] = MakeString<1>;
  for (int i = kZvJoinTextText; i <= kZvJoinStringString; ++i) routines[i] = MakeText<2>;
  for (int i = kZvJoinTextTextAsString; i <= kZvJoinStringStringAsString; ++i)
    routines[i] = MakeString<2>;
  routines[kZvCharacterOfString] = TakeCharacter<true>;
  routines[kZvCharacterOfText] = TakeCharacter<false>;
  routines[kZvMultiply] = Multiply;
  routines[kZvDivide] = Divide<DivLong, kDivisionByZero>;
  routines[kZvModulo] = Divide<ModLong, kModuloByZero>;
  routines[kZvCharactersToString] = CharactersToString;
  routines[kZvStringToCharacters] = StringToCharacters;
  routines[kZvChangeReal] = ChangeReal;
  routines[kZvReleaseLocals] = ReleaseLocals;
  routines[kZvMakePointer] = MakePointer;
  routines[kZvFollowPointer] = FollowPointer;
  routines[kZvAssignPointer] = AssignPointer;
  routines[kZvCompareDates] = CompareDates;
  routines[kZvMakeElementPointer] = MakeElementPointer;
  routines[kZvAssignBytes] = routines[kZvCopyBytes] = CopyBytes;
  routines[kZvClearValue] = ReleaseValue;
  routines[kZvAbort] = AbortProcess;
  routines[kZvSetCharacter] = SetCharacter;
  routines[kZvCallPlugin] = CallPluginOfCode;
  routines[kZvTakeBytes] = TakeBytes;
  routines[kZvClearVariable] = ClearVariable;
  routines[kZvCheckIndex] = CheckIndex;
  routines[kZvCheckLowerBound] = CheckLowerBound;
  routines[kZvEnterMethod] = EnterMethod;
  routines[kZvNothing] = DoNothing;
  routines[kZvDebugBreak] = DebugBreak;
  routines[kZvDisposeHandle] = DisposeHandle;
  routines[kZvPower] = Power;
  routines[kZvConvertNumber] = ConvertNumber;
  return routines;
}();

}  // namespace

// Checks no range: LeaveFor passes only numbers from 0 to below kZvRoutineCount.
CompiledRoutine RoutineOf(int32_t number) { return kRoutines[number]; }

}  // namespace zv
