// Pointers of compiled code: to variables, elements of arrays, fields and tables.
#include "data/structure/tables.h"
#include "lang/compiled/compiled_operators.h"
#include "lang/compiled/compiled_run.h"
#include "lang/compiled/routine_groups.h"
#include "lang/interp/values/field_value.h"
#include "platform/ui/sound.h"
#include "zvcode.h"

namespace zv {
namespace {

// Lies over the name of a WindowPointer. The length counts the bytes behind it, 1 for the tag and
// 4 for the place, so that a usable reference has 5.
struct Reference {
  uint8_t length, tag;
  beu32 place;
};
// Compiled code writes these bytes itself, so the layout has to stay that of ZvCodeReference.
static_assert(sizeof(Reference) == sizeof(ZvCodeReference));

// What a pointer leads to, or a reference with its indexes.
struct Aim {
  // kNothing is a nil pointer; kUnknown is a reference whose variable can't be found.
  enum Kind : uint8_t { kNothing, kVariable, kField, kUnknown } kind = kNothing;
  WindowAddress variable = 0;
  // Without an index the aim is the whole variable.
  int32_t element = kNoElement, second = kNoElement;
  ZvFieldReference field{};
  bool operator==(const Aim& other) const {
    // An unknown aim equals nothing, not even itself, while two nil pointers are equal.
    if (kind != other.kind || kind == kUnknown) return false;
    if (kind == kVariable)
      return variable == other.variable && element == other.element && second == other.second;
    // Comparing all bytes works because FieldOf leaves the path behind the depth at zero.
    return kind == kNothing || std::memcmp(&field, &other.field, sizeof field) == 0;
  }
};

ZvFieldReference FieldOf(const uint8_t* stored) {
  const auto* const words = reinterpret_cast<const be16*>(stored);
  // The depth comes from the window and may be anything. The clamp bounds the loop below: 9
  // becomes 5, and a negative depth means no path.
  ZvFieldReference field{words[0], words[1], std::clamp<int16_t>(words[2], 0, 5), {}};
  for (int16_t i = 0; i < field.depth; ++i) field.path[i] = words[3 + i];
  return field;
}

Aim AimOf(CompiledRun& run, const WindowPointer& pointer) {
  Aim aim;
  if (!pointer.isVariable) {
    aim.field = FieldOf(pointer.name);
    // Only two zeros make a nil pointer. A pointer to a table has 0 for its field alone and still
    // counts.
    if (aim.field.table != 0 || aim.field.field != 0) aim.kind = Aim::kField;
    return aim;
  }
  const auto& reference = *reinterpret_cast<const Reference*>(pointer.name);
  // The pointer holds just a tag and a place, so the variable is looked up anew at each use.
  aim.variable =
      reference.length == 5 ? run.Code().Resolve(reference.tag, reference.place) : WindowAddress{0};
  aim.kind = run.Values().At(aim.variable) ? Aim::kVariable : Aim::kUnknown;
  aim.element = pointer.element;
  aim.second = pointer.secondElement;
  return aim;
}

// Of a value that holds a pointer.
Aim AimOfValue(CompiledRun& run, WindowAddress address) {
  // Values of other types, and pointers with too few bytes, count as nil.
  const WindowValue* const value = run.Values().At(run.Source(address));
  if (!value || value->type != kZvPointer) return {};
  const std::span<const char> bytes = run.Values().Handles().Bytes(value->pointer);
  if (bytes.size() < sizeof(WindowPointer)) return {};
  return AimOf(run, *reinterpret_cast<const WindowPointer*>(bytes.data()));
}

// Gives the target a handle of its own with a copy of the pointer, so that no two values share
// one. The old content is released first, which is why the pointer passed in must not lie in the
// memory of the target.
void StorePointer(CompiledRun& run, WindowAddress target, const WindowPointer& pointer) {
  run.Values().Release(run.Target(target));
  WindowValue* const value = run.Values().At(target);
  if (!value) return;
  const WindowAddress made = run.Values().Handles().New(sizeof pointer, target);
  value->type = kZvPointer;
  value->pointer = made;
  if (made != 0) std::memcpy(run.Values().Handles().Bytes(made).data(), &pointer, sizeof pointer);
}

// Makes a pointer to a whole variable; MakeElementPointer puts in the indexes afterwards.
WindowPointer PointerTo(WindowAddress variable, uint8_t isVariable, uint8_t scope) {
  WindowPointer pointer{.isVariable = isVariable,
                        .scope = scope,
                        .name = {},
                        .element = be32(kNoElement),
                        .secondElement = be32(kNoElement)};
  auto& reference = *reinterpret_cast<Reference*>(pointer.name);
  reference = {5, kZvVariableAddress, beu32(variable)};
  return pointer;
}

int32_t IndexAt(CompiledRun& run, WindowAddress value) {
  // Address 0 says that no index was given, which differs from an index of 0.
  return value == 0 ? kNoElement : ValueToLongint(run.Values().Read(run.Source(value)));
}

bool IsIndexGood(CompiledRun& run, const Aim& aim) {
  if (aim.element == kNoElement) return true;
  run.Source(aim.variable);
  if (!run.Values().HasElement(aim.variable, aim.element)) return false;
  const WindowAddress row = run.Values().RowAt(aim.variable, aim.element);
  // For the indexes 2 and 7, element 2 is looked for in the variable and then 7 in the row found
  // there. Where RowAt gives 0, there is no row to test the second index against.
  return row == 0 || aim.second == kNoElement || run.Values().HasElement(row, aim.second);
}

// The value is the source when the field is written and the target when it is read.
void FollowToField(CompiledRun& run, const Aim& aim, WindowAddress value, bool isWritten) {
  if (isWritten) {
    WriteFieldOfCode(run, aim.field, run.Values().Read(run.Source(value)));
  } else {
    OwnedValue read;
    ReadFieldForCode(aim.field, read, run.Context().Table());
    if (!run.Values().Assign(run.Target(value), read)) run.Report(kUnexpectedType);
  }
  ActOnError(run);  // the record may be a related one, which can't always be had
}

void FollowToVariable(CompiledRun& run, const Aim& aim, WindowAddress value, bool isWritten) {
  WindowValues& values = run.Values();
  // Tested at every use: the array may have changed its size since the pointer was made, and
  // MakeElementPointer tests in checked code only.
  if (!IsIndexGood(run, aim)) return RefuseNumber(run, kIndexOutOfRange);
  bool fits = false;
  if (isWritten) {
    // Read into a value of its own before the target is prepared, so that both may be the same
    // variable.
    const OwnedValue given = values.Read(run.Source(value));
    run.Target(aim.variable);
    fits = aim.element == kNoElement
               ? values.Assign(aim.variable, given)
               : values.WriteElement(aim.variable, aim.element, aim.second, given);
  } else {
    run.Source(aim.variable);
    const OwnedValue read = aim.element == kNoElement
                                ? values.Read(aim.variable)
                                : values.ReadElement(aim.variable, aim.element, aim.second);
    fits = values.Assign(run.Target(value), read);
  }
  if (!fits) run.Report(kUnexpectedType);
}

}  // namespace

// Ends the run, so callers return at once and leave the variable untouched.
void RefuseNumber(CompiledRun& run, int16_t error) {
  constexpr int16_t kBeep = 10;
  run.Report(error);
  SysBeep(kBeep);
  run.Abort();
}

void ComparePointers(CompiledRun& run) {
  // Equal pointers give 0 and others 1, hence the negation.
  run.Return(!(AimOfValue(run, run.Argument(0)) == AimOfValue(run, run.Argument(1))));
}

void MakePointer(CompiledRun& run) {
  const WindowAddress place = run.Argument(1);
  const WindowValue* const named = run.Values().At(place);
  if (!named) return run.Report(kMalformedPointer);
  if (named->type == kZvField && named->flags == 1) {
    // All zeros at first, so isVariable is 0, by which AimOf knows a pointer to a field.
    WindowPointer pointer{};
    const ZvFieldReference field = FieldOf(named->payload);
    auto* const words = reinterpret_cast<be16*>(pointer.name);
    words[0] = field.field;
    words[1] = field.table;
    words[2] = field.depth;
    for (int16_t i = 0; i < field.depth; ++i) words[3 + i] = field.path[i];
    return StorePointer(run, run.Argument(0), pointer);
  }
  // Two bytes in one number: 0x0103 means isVariable 1 and scope 3.
  const uint32_t kind = run.Argument(2);
  StorePointer(run, run.Argument(0),
               PointerTo(place, static_cast<uint8_t>(kind >> 8), static_cast<uint8_t>(kind)));
}

void MakeElementPointer(CompiledRun& run) {
  const auto* const reference = run.Code().Memory().RecordAt<Reference>(run.Argument(1));
  const bool isKnown = reference && reference->length == 5;
  const WindowAddress variable =
      isKnown ? run.Code().Resolve(reference->tag, reference->place) : WindowAddress{0};
  if (!run.Values().At(variable)) {
    // A sound reference to place 0 is told as a nil pointer, all else as an unknown one.
    run.Report(isKnown && reference->place == 0 ? int16_t{kNilPointer} : int16_t{kUnknownPointer});
    return run.Abort();
  }
  Aim aim{.kind = Aim::kVariable, .variable = variable, .field = {}};
  aim.element = IndexAt(run, run.Argument(2));
  aim.second = IndexAt(run, run.Argument(3));
  // In code that isn't checked, a wrong index is found only when the pointer is followed.
  if (run.Code().IsChecked() && !IsIndexGood(run, aim)) return RefuseNumber(run, kIndexOutOfRange);
  const CompiledCode::Place place = run.Code().VariableAt(variable);
  // A variable that belongs to no block is one of the method itself, so its scope is local.
  WindowPointer pointer =
      PointerTo(variable, 1, place.block ? place.block->Scope() : uint8_t{kLocalScope});
  pointer.element = aim.element;
  pointer.secondElement = aim.second;
  StorePointer(run, run.Argument(0), pointer);
}

void AssignPointer(CompiledRun& run) {
  const WindowValue* const source = run.Values().At(run.Source(run.Argument(1)));
  const std::span<const char> bytes = source && source->type == kZvPointer
                                          ? run.Values().Handles().Bytes(source->pointer)
                                          : std::span<char>();
  // Assigning a nil pointer just empties the target.
  if (bytes.size() < sizeof(WindowPointer))
    return run.Values().Release(run.Target(run.Argument(0)));
  // Copied out first: where a pointer is assigned to itself, StorePointer releases the very bytes
  // it would read.
  const WindowPointer copy = *reinterpret_cast<const WindowPointer*>(bytes.data());
  StorePointer(run, run.Argument(0), copy);
}

// Where an array of pointers is followed, the first index chooses the pointer.
void FollowPointer(CompiledRun& run) {
  // The argument leads to four addresses: the value, the pointer and up to two indexes.
  const auto* const access = run.Code().Memory().RecordAt<std::array<beu32, 4>>(run.Argument(0));
  if (!access) return run.Report(kMalformedPointer);
  const auto [value, pointer, index, second] = *access;
  int32_t element = IndexAt(run, index), further = IndexAt(run, second);
  Aim aim;
  const WindowValue* const held = run.Values().At(run.Source(pointer));
  if (held && held->type == kZvPointerArray) {
    if (!run.Values().HasElement(pointer, element)) return RefuseNumber(run, kIndexOutOfRange);
    const std::span<const char> bytes = run.Values().Handles().Bytes(held->array.elements);
    // The elements are whole pointers side by side, and HasElement has already bounded the index.
    aim = AimOf(run, reinterpret_cast<const WindowPointer*>(bytes.data())[element]);
    // The first index is used up, so the second moves into its place.
    element = std::exchange(further, kNoElement);
  } else {
    aim = AimOfValue(run, pointer);
  }
  // Indexes add to those of the pointer. A pointer to element 3, followed with index 2, leads to
  // (3, 2); one to a whole array, followed with 4 and 5, to (4, 5).
  if (element != kNoElement) {
    (aim.element == kNoElement ? aim.element : aim.second) = element;
    if (further != kNoElement) aim.second = further;
  }
  const bool isWritten = run.Number(1) != 0;
  switch (aim.kind) {
    case Aim::kVariable: return FollowToVariable(run, aim, value, isWritten);
    case Aim::kField: return FollowToField(run, aim, value, isWritten);
    // The run has to end here, or the code would go on with a value that it never got.
    default:
      run.Report(aim.kind == Aim::kNothing ? int16_t{kNilPointer} : int16_t{kMalformedPointer});
      run.Abort();
  }
}

void ClearVariable(CompiledRun& run) {
  const auto* const reference = run.Code().Memory().RecordAt<Reference>(run.Argument(0));
  // A reference of another length names no variable, and nothing is cleared.
  if (!reference || reference->length != 5) return;
  run.Values().Clear(run.Target(run.Code().Resolve(reference->tag, reference->place)));
}

}  // namespace zv
