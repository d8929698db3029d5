/*
 * Keeps variables by name and finds the table that a scope means. A table lists its entries twice,
 * sorted for lookups in another spelling and hashed by exact spelling, which is tried first; both
 * lists must change together. Entries don't move while they exist, so callers may keep pointers to
 * them as long as gVariableRemovals stays the same. Stores compare the old value with the new one
 * before they overwrite it, and ApplyMarks then settles the flag and the stamp.
 */
#include "lang/interp/process/variable_table.h"

#include <bit>
#include <functional>
#include <new>

#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value.h"

namespace zv {
namespace {

constexpr int16_t kNoRoomForVariable = 53;  // the number of the message

constexpr size_t kMaxNameLength = 31;

size_t HashOf(PView name) { return std::hash<std::string_view>()(name); }

VariableEntry* NewEntry(PView name) {
  // The room comes from the memory manager so that a shortage gives null, which CreateVariable
  // reports. DeleteEntry is the counterpart, with the destructor called by hand.
  OwnedPtr room = gMemoryMgr.NewPtr(sizeof(VariableEntry));
  if (!room) return nullptr;
  auto* entry = new (room.release()) VariableEntry;
  entry->name = name;
  // Who has seen one of this name that was deleted since sees that this is another one.
  entry->changeStamp = gVariableRemovals << 16;
  return entry;
}

// Whoever reads a value, changes it and stores it again stores the same memory.
bool ShareMemory(const TypedValue& a, const TypedValue& b) {
  if (a.type != b.type) return false;
  switch (a.type) {
    case kZvText: return a.text.characters == b.text.characters;
    case kZvPicture:
    case kZvBlob: return a.bytes.data == b.bytes.data;
    case kZvPointer: return a.pointer == b.pointer;
    default: return IsArrayType(a.type) && a.array.elements == b.array.elements;
  }
}

void ApplyMarks(VariableEntry& entry, const VariableMarks& marks, bool valueChanged) {
  // Compared before the next line overwrites the flag.
  const bool changed = valueChanged || marks.flag.value_or(entry.flag) != entry.flag;
  entry.flag = marks.flag.value_or(entry.flag);
  // A stamp that was handed in is taken as it is, even when nothing changed; otherwise the stamp
  // goes up by one for a change.
  entry.changeStamp = marks.stamp.value_or(entry.changeStamp + changed);
}

Counted<VZvVariables> gInterprocessVariables;

}  // namespace

bool IsSameVariable(PView a, PView b) { return AreTextsEqual(a, b); }

VZvVariables::VZvVariables(std::span<const PStr<31>> lasting) : fLasting(lasting.size()) {
  for (size_t i = 0; i < lasting.size(); ++i) {
    fLasting[i].name = lasting[i];
    // The pointers stay good because fLasting has its full size from the start and doesn't grow.
    fEntries.insert(fEntries.begin() + FindPlace(lasting[i]).index, &fLasting[i]);
  }
  RebuildExact();
}

VZvVariables::~VZvVariables() {
  for (VariableEntry* entry : fEntries) DeleteEntry(entry);
  ++gVariableRemovals;
}

void VZvVariables::DeleteEntry(VariableEntry* entry) {
  // Entries inside fLasting belong to that vector, which destroys them itself.
  const bool lasts = entry >= fLasting.data() && entry < fLasting.data() + fLasting.size();
  if (lasts) return;
  entry->~VariableEntry();
  DisposePtr(reinterpret_cast<char*>(entry));
}

VariableEntry* VZvVariables::FindExactly(PView name) const {
  if (fExact.empty()) return nullptr;
  // The size is a power of two, so the mask does the work of a remainder. The search ends because
  // the table keeps empty places.
  const size_t mask = fExact.size() - 1;
  for (size_t place = HashOf(name) & mask; fExact[place]; place = (place + 1) & mask) {
    if (fExact[place]->name == name) return fExact[place];
  }
  return nullptr;
}

void VZvVariables::AddToExact(VariableEntry* entry) {
  const size_t mask = fExact.size() - 1;
  size_t place = HashOf(entry->name) & mask;
  while (fExact[place]) place = (place + 1) & mask;
  fExact[place] = entry;
}

void VZvVariables::RebuildExact() {
  // For 5 entries this gives 32 places, the next power of two from 20, and the 17th entry brings
  // the next rebuild. With no entries there is one empty place.
  fExact.assign(std::bit_ceil(4 * fEntries.size()), nullptr);
  for (VariableEntry* entry : fEntries) AddToExact(entry);
}

OrderedPlace VZvVariables::FindPlace(PView name) const {
  return Bisect(GetCount(), [&](int32_t i) {
    const TextOrder order = CompareTexts(fEntries[i]->name, name);
    return order == kTextsEqual ? 0 : order == kFirstTextAfter ? 1 : -1;
  });
}

VariableEntry* VZvVariables::FindVariableEntry(PView name) {
  if (name.empty()) return nullptr;
  VariableEntry* entry = FindExactly(name);
  if (!entry) {
    const OrderedPlace place = FindPlace(name);
    if (!place.found || !IsSameVariable(fEntries[place.index]->name, name)) return nullptr;
    entry = fEntries[place.index];
  }
  // Done before the entry is handed out, while compiled code has variables away from their tables.
  if (gCompiledCode.variablesAway > 0) [[unlikely]]
    gCompiledCode.BringHome(*entry);
  return entry;
}

bool VZvVariables::FindVariable(PView name, TypedValue& value) {
  MakeUndefined(value);
  const VariableEntry* entry = FindVariableEntry(name);
  if (entry) CopyValue(entry->value, value);
  value.flags = 0;
  return entry != nullptr;
}

VariableEntry* VZvVariables::CreateVariable(PView name, OwnedValue value, VariableMarks marks) {
  if (name.empty()) return nullptr;
  const PStr<31> cut(name);
  VariableEntry* entry = FindVariableEntry(cut);
  if (!entry) {
    entry = NewEntry(cut);
    if (!entry) {
      ReportVariableMemoryError(kNoRoomForVariable, kMemoryFull);
      return nullptr;
    }
    fEntries.insert(fEntries.begin() + FindPlace(cut).index, entry);
    // The entry has to be in fEntries by now, since a rebuild fills the table from there.
    2 * fEntries.size() > fExact.size() ? RebuildExact() : AddToExact(entry);
  }
  marks.force = true;
  SetVariableEntryValue(*entry, std::move(value), marks);
  return entry;
}

void VZvVariables::SetVariableEntryValue(VariableEntry& entry, OwnedValue value,
                                         const VariableMarks& marks) {
  const bool changed = marks.force || ValuesDiffer(entry.value, value);
  // Drops the old value without releasing it; otherwise the assignment below would free memory
  // that the new value also holds.
  if (ShareMemory(entry.value, value)) MakeUndefined(entry.value);
  entry.value = std::move(value);
  ApplyMarks(entry, marks, changed);
}

void VZvVariables::SetVariableEntryMarks(VariableEntry& entry, const VariableMarks& marks) {
  ApplyMarks(entry, marks, false);
}

bool VZvVariables::AssignVariable(PView name, const TypedValue& value, BooleanNumbers booleans,
                                  const VariableMarks& marks) {
  VariableEntry* entry = FindVariableEntry(name.substr(0, kMaxNameLength));
  if (!entry) return CreateVariable(name, OwnedValue::CopyOf(value), marks) != nullptr;

  TypedValue before;  // only read where it owns nothing
  CopyValue(entry->value, before);
  if (!ConvertValue(value, entry->value, booleans)) {
    // A typed variable that is still undefined takes the type of its first value.
    if (entry->typed && entry->value.type != kZvUndefined) return false;
    DuplicateValue(value, entry->value);
  }
  // For types with memory ValuesDiffer answers without looking at it, so it doesn't matter that
  // the conversion may have released what the earlier copy points to.
  ApplyMarks(*entry, marks, marks.force || ValuesDiffer(before, entry->value));
  return true;
}

void VZvVariables::DeleteVariable(PView name) {
  while (VariableEntry* entry = FindVariableEntry(name)) {
    std::erase(fEntries, entry);
    // The entry leaves both lists before it is released, as a rebuild reads the names of the
    // entries in fEntries.
    RebuildExact();
    DeleteEntry(entry);
    ++gVariableRemovals;
  }
}

bool ValuesDiffer(const TypedValue& a, const TypedValue& b) {
  if (a.type != b.type) return true;
  switch (a.type) {
    case kZvAlpha: return PView(a.alpha) != PView(b.alpha);
    case kZvString: return PView(a.string.text) != PView(b.string.text);
    case kZvReal: return a.real != b.real;
    case kZvDate: return !(a.date == b.date);
    case kZvBoolean: return a.boolean != b.boolean;
    case kZvInteger: return a.integer != b.integer;
    case kZvLongint:
    case kZvTime: return a.longint != b.longint;
    case kZvInteger64: return a.integer64 != b.integer64;
    // Undefined values come here too, so two of them count as different.
    default: return true;
  }
}

VZvVariables& InterprocessVariables() {
  // Made at the first use, and again after a release, then without the variables it had.
  if (!gInterprocessVariables) gInterprocessVariables = MakeCounted<VZvVariables>();
  return *gInterprocessVariables;
}

void ReleaseInterprocessVariables() { gInterprocessVariables = {}; }

VZvVariables* GetVariablesOfScope(uint8_t scope, int32_t call) {
  if (scope == kInterprocessScope) return &InterprocessVariables();
  TaskUser* user = CurrentTaskUser();
  if (!user) return nullptr;
  if (scope == kProcessScope) return user->processVariables.get();
  if (scope != kLocalScope) return nullptr;
  return call == 0 ? user->localVariables : GetFrameLocals(call);
}

bool GetVariableByName(uint8_t scope, PView name, TypedValue& value, int32_t call) {
  MakeUndefined(value);
  VZvVariables* variables = GetVariablesOfScope(scope, call);
  return variables && variables->FindVariable(name, value);
}

void SetVariableByName(uint8_t scope, PView name, OwnedValue value, int32_t call) {
  VZvVariables* variables = GetVariablesOfScope(scope, call);
  if (variables) variables->CreateVariable(name, std::move(value));
}

}  // namespace zv
