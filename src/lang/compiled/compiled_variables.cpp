/*
 * Keeps two copies of a variable in step: one in window memory, where compiled code works, and a
 * twin among the variables of the interpreter. BeforeAccess runs ahead of the code's reads and
 * writes; once a turn it has TakeOver fetch a twin whose change stamp has moved, and it lists what
 * may change. HandOver then gives plain values back at once but only marks arrays, blobs and
 * pictures as away, and these come home when somebody asks for the twin. A layout must have passed
 * IsSound before a block is built on it, since the block's place map counts on its rules.
 */
#include "lang/compiled/compiled_variables.h"

#include <algorithm>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/compiled_host.h"
#include "lang/values/array_value.h"
#include "toolbox/core/bisection.h"
#include "toolbox/core/text_compare.h"
#include "zvcode.h"

namespace zv {
namespace {

constexpr uint32_t kCounterSize = 4, kMarkDistance = 6;  // in front of a value
constexpr uint8_t kOwnersMark = 0x80;
constexpr uint8_t kNotCounted = 3;  // in the flags of a value
// Places name their variable by a 16-bit index, with -1 for none.
constexpr size_t kMostVariables = INT16_MAX;

uint32_t gTurn = 1;
bool gLooksForTwin = false;  // which is no reason to bring a value home

uint32_t SizeOf(const StoredVariable& variable) {
  if (variable.type % 128 != kZvString) return sizeof(WindowValue);
  // A string takes 5 bytes and its capacity, but at least a whole WindowValue: capacity 200 gives
  // 205.
  return std::max<uint32_t>(sizeof(WindowValue),
                            5 + static_cast<uint32_t>(std::clamp<int16_t>(variable.size, 0, 255)));
}

// Those that code changes in place, without the variable itself.
bool IsChangedInPlace(uint8_t type) {
  return IsArrayType(type) || type == kZvBlob || type == kZvPicture;
}

bool IsVariableType(uint8_t type) {
  return (type >= kZvReal && type <= kZvText) || (type >= kZvDate && type <= kZvBoolean) ||
         (type >= kZvInteger && type <= kZvTime) || (type >= kZvArray2D && type <= kZvInteger64) ||
         type == kZvBlob;
}

// Code may have looked at an array only, and whoever shows it goes by its stamp.
bool AreArraysSame(const TypedValue& one, const TypedValue& other) {
  // A 2D array never counts as the same, nor does a value that is no array, so Give stores those
  // each time.
  const bool isAlike = one.type == other.type && IsArrayType(one.type) && one.type != kZvArray2D &&
                       one.array.count == other.array.count &&
                       one.array.current == other.array.current;
  bool areSame =
      isAlike && (one.type != kZvStringArray || GetStringSlotSize(one) == GetStringSlotSize(other));
  for (int32_t i = 0; areSame && i <= one.array.count; ++i) {
    TypedValue element, its;
    GetArrayElementValue(one, i, kNoElement, element);
    GetArrayElementValue(other, i, kNoElement, its);
    areSame = element.type == kZvText ? ValueText(element) == ValueText(its)
                                      : !ValuesDiffer(element, its);
    ReleaseElementValue(element);
    ReleaseElementValue(its);
  }
  return areSame;
}

}  // namespace

void BeginTurnOfCode() { ++gTurn; }

bool VariableLayout::IsSound() const {
  // base is tested first, so that size - base can't wrap.
  if (size > WindowMemory::kWatchedSize / 4 || base > size || sizeOfOthers > size - base ||
      variables.size() > kMostVariables)
    return false;
  std::vector<bool> isTaken(size);
  std::fill_n(isTaken.begin() + base, sizeOfOthers, true);
  const StoredVariable* before = nullptr;
  for (const StoredVariable& variable : variables) {
    const int64_t value = int64_t{base} + variable.offset;
    const int64_t first = value - (variable.isCounted ? kMarkDistance : 0);
    const int64_t end = value + SizeOf(variable);
    // The place map has one entry for two bytes, so two variables must not share a pair; hence the
    // even start. A counted variable begins 6 bytes before its value, with mark and counter.
    if (first < 0 || end > size || first % 2 != 0 || !IsVariableType(variable.type % 128))
      return false;
    // Find searches by bisection and needs names in strictly rising order, which also rules out
    // duplicates.
    if (before && !(before->name.View() < variable.name.View())) return false;
    before = &variable;
    for (int64_t i = first; i < end; ++i) {
      if (isTaken[static_cast<size_t>(i)]) return false;
      isTaken[static_cast<size_t>(i)] = true;
    }
  }
  return true;
}

int32_t VariableLayout::Find(PView name) const {
  // Only the wanted name is folded, so the layout must hold names in upper case without
  // diacritics.
  const std::string wanted = UpperCaseStripDiacriticsHandle(name);
  const auto found = std::ranges::lower_bound(
      variables, std::string_view(wanted), {},
      [](const StoredVariable& variable) { return std::string_view(variable.name.View()); });
  const bool isFound = found != variables.end() && std::string_view(found->name.View()) == wanted;
  return isFound ? static_cast<int32_t>(found - variables.begin()) : -1;
}

VariableBlock::VariableBlock(WindowValues& values, const VariableLayout& layout, uint8_t scope,
                             Counted<VZvVariables> twins)
    : fValues(values),
      fLayout(layout),
      fScope(scope),
      fTwins(std::move(twins)),
      fStart(values.Memory().Allocate(layout.size, WindowMemory::kWatched)),
      fVariableOfPlace(layout.size / 2 + 1, int16_t{-1}),
      fBonds(layout.variables.size()) {
  if (!Exists()) return;
  const std::string_view first = std::string_view(layout.firstBytes).substr(0, layout.size);
  if (!first.empty())
    std::memcpy(values.Memory().At(fStart, layout.size), first.data(), first.size());
  for (size_t i = 0; i < fBonds.size(); ++i) Initialise(static_cast<int32_t>(i));
  // Whoever stores a value there before the code has looked finds the declared type.
  for (size_t i = 0; i < fBonds.size(); ++i)
    if (!IsArrayType(layout.variables[i].type % 128)) TwinOf(static_cast<int32_t>(i));
}

VariableBlock::~VariableBlock() {
  if (!Exists()) return;
  for (size_t i = 0; i < fBonds.size(); ++i) {
    SetAway(fBonds[i], false);
    fValues.Release(AddressOf(static_cast<int32_t>(i)));
  }
  fValues.Memory().Free(fStart, fLayout.size, WindowMemory::kWatched);
}

void VariableBlock::Initialise(int32_t index) {
  const StoredVariable& variable = fLayout.variables[index];
  const WindowAddress address = AddressOf(index);
  WindowValue& value = *fValues.At(address);
  const uint8_t type = variable.type % 128;
  value.type = IsArrayType(type) ? uint8_t{kZvUndefined} : type;
  value.flags = !variable.isCounted ? kNotCounted : fScope == kInterprocessScope;
  if (IsArrayType(type)) value.declared = {type, 0, variable.size};
  if (type == kZvString) value.string.capacity = std::clamp<int16_t>(variable.size, 0, 255);
  // From the mark, or the value if there is none, to the end, rounded up: a counted value at byte
  // 6 with 205 bytes fills places 0 to 105.
  const uint32_t first = (address - fStart - (variable.isCounted ? kMarkDistance : 0)) / 2;
  std::fill_n(fVariableOfPlace.begin() + first,
              (address - fStart + SizeOf(variable) + 1) / 2 - first, static_cast<int16_t>(index));
  if (variable.isCounted) *fValues.Memory().RecordAt<be32>(address - kCounterSize) = 1;
}

int32_t VariableBlock::VariableAt(WindowAddress address) const {
  const int16_t index = Contains(address) ? fVariableOfPlace[(address - fStart) / 2] : int16_t{-1};
  return index >= 0 && AddressOf(index) == address ? index : -1;
}

VariableEntry* VariableBlock::TwinOf(int32_t index) {
  Bond& bond = fBonds[index];
  // The pointer holds only while no variable has been removed since it was found.
  if (bond.twin && bond.removals == gVariableRemovals) return bond.twin;
  const PView name = fLayout.variables[index].name;
  gLooksForTwin = true;
  VariableEntry* twin = fTwins->FindVariableEntry(name);
  gLooksForTwin = false;
  if (!twin) {
    // The twin starts with the window's value, and equal stamps tell TakeOver there is nothing to
    // fetch.
    twin = fTwins->CreateVariable(name, fValues.Read(AddressOf(index)));
    if (twin) bond.stamp = twin->changeStamp;
  }
  if (twin && !twin->typed && twin->value.type == kZvUndefined) {  // others have only named it
    fTwins->SetVariableEntryValue(*twin, fValues.Read(AddressOf(index)), {});
    bond.stamp = twin->changeStamp;
  }
  if (twin) twin->typed = true;
  bond.twin = twin;
  bond.removals = gVariableRemovals;
  return twin;
}

void VariableBlock::BeforeAccess(WindowAddress address, uint32_t size, bool changes) {
  // 4 bytes at byte 10 of the block touch places 5 and 6.
  for (uint32_t place = (address - fStart) / 2; place <= (address + size - 1 - fStart) / 2;
       ++place) {
    const int16_t index = place < fVariableOfPlace.size() ? fVariableOfPlace[place] : int16_t{-1};
    if (index < 0) continue;
    Bond& bond = fBonds[index];
    // Fetching comes first: afterwards isChanged would keep the twin's newer value out.
    if (bond.looked != gTurn) TakeOver(index);
    // In-place kinds count as changed even when only read, as code can alter them later without
    // passing here.
    if (bond.isChanged || !(changes || IsChangedInPlace(fValues.At(AddressOf(index))->type)))
      continue;
    bond.isChanged = true;
    fChanged.push_back(index);
  }
}

// What doesn't fit into the variable goes no further: its twin gets the value back.
void VariableBlock::TakeOver(int32_t index) {
  Bond& bond = fBonds[index];
  bond.looked = gTurn;
  // The window has the newer value here, and fetching would overwrite it.
  if (bond.isAway || bond.isChanged) return;
  const VariableEntry* twin = TwinOf(index);
  if (!twin) return;
  const WindowAddress address = AddressOf(index);
  if (twin->changeStamp == bond.stamp) {
    // Lists choose the current element without changing the array.
    if (WindowValue& own = *fValues.At(address); IsArrayType(own.type))
      own.array.current = static_cast<int16_t>(twin->value.array.current);
    return;
  }
  const bool isCleared = twin->value.type == kZvUndefined;
  if (isCleared) fValues.Clear(address);
  // After a clear or a value that doesn't fit, the twin must get what the window now holds, so the
  // variable is listed for HandOver.
  if (isCleared || !fValues.Assign(address, twin->value)) {
    bond.isChanged = true;
    fChanged.push_back(index);
  }
  bond.stamp = twin->changeStamp;
  // The counter in front of the value rises by one with each fetch, and the top bit of the mark
  // repeats the twin's flag.
  if (!fLayout.variables[index].isCounted) return;
  *fValues.Memory().RecordAt<be32>(address - kCounterSize) += 1;
  char& mark = *fValues.Memory().At(address - kMarkDistance, 1);
  mark = static_cast<char>(twin->flag ? mark | kOwnersMark : mark & ~kOwnersMark);
}

void VariableBlock::Give(int32_t index) {
  Bond& bond = fBonds[index];
  bond.isChanged = false;
  // With isAway already off, a HandOver for this twin during the store finds nothing to give.
  SetAway(bond, false);
  VariableEntry* const twin = TwinOf(index);
  if (!twin) return;
  const WindowAddress address = AddressOf(index);
  VariableMarks marks;
  if (fLayout.variables[index].isCounted)
    marks.flag = (*fValues.Memory().At(address - kMarkDistance, 1) & kOwnersMark) != 0;
  OwnedValue value = fValues.Read(address);
  // An unchanged array keeps its twin's stamp, so it isn't taken for new. The mark is compared
  // too, as it alone may have changed.
  if (marks.flag.value_or(twin->flag) != twin->flag || !AreArraysSame(value, twin->value))
    fTwins->SetVariableEntryValue(*twin, std::move(value), marks);
  bond.stamp = twin->changeStamp;
}

// Those who have found the variable before look for it anew.
void VariableBlock::SetAway(Bond& bond, bool isAway) {
  // The difference of the two flags is 1, -1 or 0, so repeated calls don't count twice.
  gCompiledCode.variablesAway += isAway - bond.isAway;
  gVariableRemovals += isAway && !bond.isAway;
  bond.isAway = isAway;
}

void VariableBlock::HandOver() {
  if (fChanged.empty()) return;
  std::vector<int32_t> away;
  for (const int32_t index : fChanged) {
    // Plain values are copied now. An array, blob or picture stays in the window, and its copy is
    // made only once its twin is asked for.
    if (!IsChangedInPlace(fValues.At(AddressOf(index))->type)) {
      Give(index);
    } else if (TwinOf(index)) {
      SetAway(fBonds[index], true);
      fBonds[index].isChanged = false;
      away.push_back(index);
    }
  }
  fChanged.clear();
}

void VariableBlock::HandOver(VariableEntry& twin) {
  if (gLooksForTwin) return;
  for (size_t i = 0; i < fBonds.size(); ++i)
    if (fBonds[i].isAway && fBonds[i].twin == &twin) return Give(static_cast<int32_t>(i));
}

}  // namespace zv
