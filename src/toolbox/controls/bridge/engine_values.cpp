/*
 * Carries values between the toolbox's VValue objects and the two forms that the engine uses, the
 * TypedValue record and the field block of a HostCall. Into a record, the type already there
 * decides and the value is converted to it; only an untyped record takes its type from the value.
 * ValueToVariable instead starts from a cleared record and picks the type itself. The way back
 * builds a new value and, when asked, frees what the record held. Texts, pictures, blobs, pointers
 * and array elements lie in handles that the record owns, so DisposeEngineValue has to run before
 * such a record is dropped.
 */
#include "toolbox/controls/bridge/engine_values.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "platform/ui/ui_types.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/blob_pointer.h"
#include "toolbox/core/scalars.h"
#include "toolbox/graphics/pictures/image_data.h"

namespace zv::VEngine {
namespace {

// The pairs are searched in both directions, and the first match wins, so their order counts. From
// type to kind, kZvLongint gives kLongValue because that row stands before kBigLongValue, and
// kZvLongintArray gives an array of kLongValue, not one of big longs or times.
struct TypeOfKind {
  ValueKind kind;
  uint8_t type;
};
// What an untyped record becomes.
constexpr TypeOfKind kTypes[] = {
    {kBooleanValue, kZvBoolean},
    {kWordValue, kZvInteger},
    {kLongValue, kZvLongint},
    {kBigLongValue, kZvLongint},
    {kRealValue, kZvReal},
    {kTimeValue, kZvTime},
    {kDateValue, kZvDate},
    {kStringValue, kZvText},
    {ValueKind(kArrayOfValues + kBooleanValue), kZvBooleanArray},
    {ValueKind(kArrayOfValues + kWordValue), kZvIntegerArray},
    {ValueKind(kArrayOfValues + kLongValue), kZvLongintArray},
    {ValueKind(kArrayOfValues + kBigLongValue), kZvLongintArray},
    {ValueKind(kArrayOfValues + kRealValue), kZvRealArray},
    {ValueKind(kArrayOfValues + kTimeValue), kZvLongintArray},
    {ValueKind(kArrayOfValues + kDateValue), kZvDateArray},
    {ValueKind(kArrayOfValues + kStringValue), kZvTextArray},
};

// Kinds without a row, such as pictures, blobs and pointers, give kZvUndefined, which
// ValueToEngine takes as a refusal.
uint8_t TypeForKind(int32_t kind) {
  for (const TypeOfKind& entry : kTypes) {
    if (entry.kind == kind) return entry.type;
  }
  return kZvUndefined;
}

// Overwrites the handle without freeing it, so the caller must have disposed of the old one or
// pass a zeroed text. The length field has only 16 bits, which is why the characters come from
// TextHandleFromString with its upper limit. Without a handle the length is 0.
void SetText(ZvText& text, const VValue& value, int32_t element = kCurrentElement) {
  VText characters;
  value.GetString(characters, nullptr, element);
  text.characters = TextHandleFromString(characters).release();
  text.length = static_cast<int16_t>(text.characters ? GetHandleSize(text.characters) : 0);
}

// The view points into the handle's own block and must not outlive it. The shorter of the two
// lengths counts: a stored length of 10 with a handle of 6 bytes gives 6 characters.
std::string_view TextOf(const ZvText& text) {
  if (!text.characters || text.length <= 0) return {};
  const int32_t size = GetHandleSize(text.characters);
  return {*text.characters, static_cast<size_t>(std::min<int32_t>(text.length, size))};
}

// --- Arrays into records ---

// Room for elements 0 to n; the old ones are gone, and all are zero. False: no memory.
bool MakeElements(ZvArray& array, int32_t count, int64_t bytes) {
  // A size that doesn't fit in 32 bits is passed on as -1, since a plain cast could turn it into a
  // small number and yield a block that is too short for the elements.
  OwnedHandle elements = gMemoryMgr.NewHandleClear(bytes > INT32_MAX ? -1 : Size(bytes));
  if (!elements) return false;
  // The old block goes only when the new one exists, so after a failure the array still has its
  // elements and count. Handles inside the old elements are not freed here; FillTexts sees to that
  // itself.
  if (array.elements) DisposeHandle(array.elements);
  array.elements = elements.release();
  array.count = count;
  return true;
}

// Element 0 takes room too but is not filled: 3 doubles need 4 * 8 = 32 bytes. The right side of
// the assignment is evaluated first, so read(i) is done before the handle is dereferenced.
template <class Element, class Read>
bool FillElements(ZvArray& array, int32_t count, Read read) {
  if (!MakeElements(array, count, (int64_t{count} + 1) * sizeof(Element))) return false;
  for (int32_t i = 1; i <= count; ++i) HPtr<Element>(array.elements)[i] = read(i);
  return true;
}

bool FillTexts(TypedValue& record, const VValue& value, int32_t count) {
  TypedValue old = record;
  // With the pointer cleared, MakeElements can't dispose of the old block, whose elements still
  // hold the text handles. If there is no memory the pointer is put back, and the record is as it
  // was.
  record.array.elements = nullptr;
  if (!MakeElements(record.array, count, (int64_t{count} + 1) * sizeof(ZvText))) {
    record.array.elements = old.array.elements;
    return false;
  }
  // The copy still has the old type, count and block, which is what DisposeEngineValue needs to
  // find and free the old texts.
  DisposeEngineValue(old);
  for (int32_t i = 1; i <= count; ++i) {
    ZvText text{};
    SetText(text, value, i);
    HPtr<ZvText>(record.array.elements)[i] = text;
  }
  return true;
}

// The block starts with the slot size in two bytes, followed by slots of that size, each a length
// byte and its characters. The array keeps the slot size it had, so this is read before
// MakeElements frees the old block; an array without one gets 255. With slots of 21 bytes and 2
// elements the block has 2 + 3 * 21 = 65 bytes, and element 1 starts at byte 23.
bool FillStrings(ZvArray& array, const VValue& value, int32_t count) {
  int16_t slotSize = 255;
  if (array.elements && GetHandleSize(array.elements) >= Size(sizeof slotSize)) {
    std::memcpy(&slotSize, *array.elements, sizeof slotSize);
  }
  // A slot needs its length byte and at least one character, and a length byte can't count beyond
  // 255 characters, hence 2 to 256.
  slotSize = std::clamp<int16_t>(slotSize, 2, 256);
  if (!MakeElements(array, count, sizeof slotSize + (int64_t{count} + 1) * slotSize)) return false;
  std::memcpy(*array.elements, &slotSize, sizeof slotSize);
  VStr<255> text;
  for (int32_t i = 1; i <= count; ++i) {
    value.GetString(text, nullptr, i);
    // The address is taken from the handle again in every round, after GetString has run, and not
    // kept across calls.
    auto* slot = reinterpret_cast<unsigned char*>(*array.elements) + sizeof slotSize;
    text.ToPString(PBuffer(slot + i * slotSize, slotSize));
  }
  return true;
}

// One bit per element, with bit 0 for element 0: 7 elements fit in (7 + 8) / 8 = 1 byte, 8
// elements need 2. Only true elements are written, which relies on the new block being zeroed.
bool FillBooleans(ZvArray& array, const VValue& value, int32_t count) {
  if (!MakeElements(array, count, (int64_t{count} + 8) / 8)) return false;
  for (int32_t i = 1; i <= count; ++i) {
    // The lowest bit comes first, as GetBooleanArrayBit reads it: element 10 is bit 2 of byte 1.
    if (value.GetBoolean(i)) (*array.elements)[i / 8] |= static_cast<char>(1 << i % 8);
  }
  return true;
}

// The record's type chooses the form of the elements, and the value's own element type doesn't
// matter. ValueToEngine passes only the array types that have a case here, so a false `done` means
// that memory ran out.
OSErr FillArray(const VValue& value, TypedValue& record) {
  if (!value.IsArray()) return kUiParamErr;
  const auto& source = static_cast<const VArrayValue&>(value);
  const int32_t count = source.GetCount();
  bool done = false;
  switch (record.type) {
    case kZvRealArray:
      done = FillElements<double>(record.array, count, [&](int32_t i) { return value.GetReal(i); });
      break;
    case kZvIntegerArray:
      done =
          FillElements<int16_t>(record.array, count, [&](int32_t i) { return value.GetWord(i); });
      break;
    case kZvLongintArray:
      done =
          FillElements<int32_t>(record.array, count, [&](int32_t i) { return value.GetLong(i); });
      break;
    case kZvDateArray:
      done = FillElements<ZvDate>(record.array, count, [&](int32_t i) { return value.GetDate(i); });
      break;
    case kZvTextArray: done = FillTexts(record, value, count); break;
    case kZvStringArray: done = FillStrings(record.array, value, count); break;
    case kZvBooleanArray: done = FillBooleans(record.array, value, count); break;
  }
  // Set last, so a failed fill leaves the old current element beside the old elements.
  if (done) record.array.current = source.GetCurrent();
  return done ? 0 : static_cast<OSErr>(kMemoryFull);
}

// --- Arrays out of records ---

// How many elements the handle really has.
int32_t CountElements(const ZvArray& array, int32_t elementSize, int32_t header = 0) {
  if (!array.elements) return 0;
  // Element 0 is taken off, so 20 bytes of 4-byte elements hold elements 1 to 4. If the record
  // claims 10, the answer is 4; a negative count or a block that is too short gives 0.
  const int32_t there = (GetHandleSize(array.elements) - header) / elementSize - 1;
  return std::clamp(array.count, 0, std::max(there, 0));
}

// With element 0, as far as the handle has them.
template <class Element>
std::span<Element> AllElements(const ZvArray& array) {
  // Element 0 is included because it can own a handle too, and DisposeEngineValue must free that
  // one as well.
  if (!array.elements || GetHandleSize(array.elements) < Size{sizeof(Element)}) return {};
  return {HPtr<Element>(array.elements), CountElements(array, sizeof(Element)) + size_t{1}};
}

// Frees the block alone. Handles within the elements must be disposed of before, as they can't be
// reached afterwards. The cleared fields make a second call harmless.
void DisposeElements(ZvArray& array) {
  if (array.elements) DisposeHandle(std::exchange(array.elements, nullptr));
  array.count = array.current = 0;
}

// The setter's parameter tells what is stored: without const and reference, `const DateRecord&` is
// read as DateRecord.
template <class Array, class Element>
std::unique_ptr<VArrayValue> ArrayFrom(const ZvArray& source,
                                       void (Array::*set)(Element, int32_t)) {
  using Stored = std::remove_cvref_t<Element>;
  const int32_t count = CountElements(source, sizeof(Stored));
  // The new array gets the count that the record claims, though only elements found in the handle
  // are set. The others stay as the constructor left them.
  auto array = std::make_unique<Array>(source.count < 0 ? 0 : source.count);
  for (int32_t i = 1; i <= count; ++i) (*array.*set)(HPtr<Stored>(source.elements)[i], i);
  return array;
}

std::unique_ptr<VArrayValue> TextsFrom(const ZvArray& source) {
  const int32_t count = CountElements(source, sizeof(ZvText));
  auto array = std::make_unique<VArrayString>(std::max(source.count, 0));
  for (int32_t i = 1; i <= count; ++i) {
    auto text = std::make_unique<VText>();
    text->SetChars(TextOf(HPtr<ZvText>(source.elements)[i]), kMacCharSet);
    array->SetAt(std::move(text), i);
  }
  return array;
}

// Of the smallest class that holds the text.
std::unique_ptr<VString> StringFor(PView text) {
  std::unique_ptr<VString> made;
  if (text.size() < 8) {
    made = std::make_unique<VStr<8>>();
  } else if (text.size() < 16) {
    made = std::make_unique<VStr<15>>();
  } else if (text.size() < 32) {
    made = std::make_unique<VStr<31>>();
  } else if (text.size() < 64) {
    made = std::make_unique<VStr<63>>();
  } else if (text.size() < 128) {
    made = std::make_unique<VStr<127>>();
  } else {
    made = std::make_unique<VStr<255>>();
  }
  made->FromPString(text);
  return made;
}

std::unique_ptr<VArrayValue> StringsFrom(const ZvArray& source) {
  auto array = std::make_unique<VArrayString>(std::max(source.count, 0));
  int16_t slotSize = 0;
  if (!source.elements || GetHandleSize(source.elements) < Size(sizeof slotSize)) return array;
  std::memcpy(&slotSize, *source.elements, sizeof slotSize);
  // CountElements divides by the slot size, so 0 must not get there. The array returned has the
  // right count but no texts set.
  if (slotSize < 1) return array;
  const int32_t count = CountElements(source, slotSize, sizeof slotSize);
  for (int32_t i = 1; i <= count; ++i) {
    const char* slot = *source.elements + sizeof slotSize + i * slotSize;
    // The length byte is read unsigned, or lengths above 127 would turn negative, and it is kept
    // within the slot: with slots of 21 bytes, a length byte of 30 gives 20 characters.
    const int32_t length = std::min<int32_t>(static_cast<uint8_t>(*slot), slotSize - 1);
    array->SetAt(StringFor({std::string_view(slot + 1, length)}), i);
  }
  return array;
}

std::unique_ptr<VArrayValue> BooleansFrom(const TypedValue& record) {
  auto array = std::make_unique<VArrayBoolean>(std::max(record.array.count, 0));
  // Runs over the full count without looking at the handle's size, because GetBooleanArrayBit
  // answers false for elements beyond it.
  for (int32_t i = 1; i <= array->GetCount(); ++i) {
    array->FromBoolean(GetBooleanArrayBit(record, i), i);
  }
  return array;
}

// Null for types that have no array class here, picture arrays among them; ValueFromEngine then
// answers null too.
std::unique_ptr<VArrayValue> ArrayFromEngine(const TypedValue& record) {
  switch (record.type) {
    case kZvRealArray: return ArrayFrom<VArrayReal, double>(record.array, &VArrayReal::FromReal);
    case kZvIntegerArray:
      return ArrayFrom<VArrayWord, int16_t>(record.array, &VArrayWord::FromWord);
    case kZvLongintArray:
      return ArrayFrom<VArrayLong, int32_t>(record.array, &VArrayLong::FromLong);
    case kZvDateArray:
      return ArrayFrom<VArrayDate, const DateRecord&>(record.array, &VArrayDate::FromDate);
    case kZvTextArray: return TextsFrom(record.array);
    case kZvStringArray: return StringsFrom(record.array);
    case kZvBooleanArray: return BooleansFrom(record);
    default: return nullptr;
  }
}

// An empty blob gives null, not an empty VBlob, so callers must expect null for a type that is
// supported.
std::unique_ptr<VValue> BlobFrom(Handle data, int32_t length) {
  const int32_t size = data ? std::min(length, GetHandleSize(data)) : 0;
  return size > 0 ? std::make_unique<VBlob>(*data, size) : nullptr;
}

// Pictures of the language carry where they were dragged to, and how they are drawn there.
constexpr int32_t kPictureTrailer = 6;
// Pictures have this type in field blocks, while records use kZvPicture.
constexpr int16_t kPictureFieldType = 3;

// The trailer is cut off: 106 bytes give a picture of 100. With nothing left after that, the
// answer is an empty picture and not null, unlike BlobFrom.
std::unique_ptr<VValue> PictureFrom(Handle data, int32_t length) {
  auto picture = std::make_unique<VPictData>();
  const int32_t size = data ? std::min(length, GetHandleSize(data)) - kPictureTrailer : 0;
  if (size > 0) picture->SetFromBuffer(*data, size);
  return picture;
}

std::unique_ptr<VString> TextFrom(std::string_view characters) {
  auto text = std::make_unique<VText>();
  text->SetChars(characters, kMacCharSet);
  return text;
}

std::unique_ptr<VString> AlphaFrom(PView characters) {
  auto text = std::make_unique<VStr<255>>();
  text->FromPString(characters);
  return text;
}

}  // namespace

// An object that says it is null, which is what an undefined record becomes. A null pointer
// instead means that no value could be made.
std::unique_ptr<VValue> MakeNullValue() {
  auto empty = std::make_unique<VEmpty>();
  empty->SetNull(true);
  return empty;
}

// The switch holds types that the table lacks, since there strings lead only to kZvText and
// kZvTextArray. Types found in neither, such as kZvPointer, count as empty.
ValueKind KindOfEngineType(uint8_t type) {
  switch (type) {
    case kZvAlpha:
    case kZvString: return kStringValue;
    case kZvPicture: return kPictureValue;
    case kZvBlob: return kBlobValue;
    case kZvStringArray: return ValueKind(kArrayOfValues + kStringValue);
    case kZvPictureArray: return ValueKind(kArrayOfValues + kPictureValue);
  }
  for (const TypeOfKind& entry : kTypes) {
    if (entry.type == type) return entry.kind;
  }
  return kEmptyValue;
}

// Answers 0 or an error. A typed record keeps its type, so a text stored into a kZvLongint goes
// through GetLong.
OSErr ValueToEngine(const VValue& value, TypedValue& record) {
  if (record.type == kZvUndefined) {
    const uint8_t type = TypeForKind(value.GetKind());
    // Both tests come before the record is touched, so a refused value leaves it undefined.
    if (type == kZvUndefined || KeepsUntypedValues()) return kUiParamErr;
    record = {};
    record.type = type;
  }
  VStr<255> text;
  switch (record.type) {
    case kZvAlpha:
      value.GetString(text);
      text.ToPString(record.alpha);
      return 0;
    case kZvString:
      value.GetString(text);
      text.ToPString(record.string.text);
      return 0;
    case kZvReal: record.real = value.GetReal(); return 0;
    case kZvText:
      // SetText would overwrite this handle, and its memory would be lost.
      if (record.text.characters) DisposeHandle(record.text.characters);
      SetText(record.text, value);
      return 0;
    case kZvDate: record.date = value.GetDate(); return 0;
    case kZvBoolean: record.boolean = value.GetBoolean(); return 0;
    case kZvInteger: record.integer = value.GetWord(); return 0;
    case kZvLongint: record.longint = value.GetLong(); return 0;
    case kZvTime: record.time = value.GetTime(); return 0;
    case kZvRealArray:
    case kZvIntegerArray:
    case kZvLongintArray:
    case kZvDateArray:
    case kZvTextArray:
    case kZvStringArray:
    case kZvBooleanArray: return FillArray(value, record);
    // Pictures, blobs and pointers can't be stored this way. ValueToVariable fills pictures and
    // pointers itself.
    default: return kUiParamErr;
  }
}

// Clears the record without disposing of anything, so it must own nothing on entry. On success the
// caller owns the handles in it. An empty value succeeds and leaves the record undefined; arrays,
// blobs and big longs are refused.
bool ValueToVariable(const VValue& value, TypedValue& record) {
  record = {};
  record.type = kZvUndefined;
  switch (value.GetKind()) {
    case kEmptyValue: return true;
    // Words widen to longints here, whereas an untyped record in ValueToEngine would become
    // kZvInteger.
    case kWordValue: record.type = kZvLongint; break;
    case kStringValue:
      record.type = kZvString;
      record.string.capacity = 255;
      break;
    case kPointerValue:
      record.type = kZvPointer;
      // The record takes over the handle, and DisposeEngineValue gives it back.
      record.pointer = static_cast<const VPointer&>(value).ToHandle().release();
      return true;
    case kPictureValue: {
      record.type = kZvPicture;
      OwnedHandle data = PictureHandleFromValue(value);
      // Measured before release() empties the owner. A picture without data passes as size 0 with
      // a null handle and still counts as success.
      const int32_t size = data ? GetHandleSize(data.get()) : 0;
      record.bytes = {size, data.release()};
      return true;
    }
    case kBooleanValue:
    case kLongValue:
    case kRealValue:
    case kTimeValue:
    case kDateValue: record.type = TypeForKind(value.GetKind()); break;
    default: return false;
  }
  // The type is set by now, so ValueToEngine skips its branch for untyped records, and
  // KeepsUntypedValues has no say.
  return ValueToEngine(value, record) == 0;
}

// Null for types without a value class here, such as kZvPointer and picture arrays, and for an
// empty blob. An undefined record gives a null value object instead.
std::unique_ptr<VValue> ValueFromEngine(TypedValue& record, bool takesOver) {
  std::unique_ptr<VValue> value;
  switch (record.type) {
    case kZvAlpha: value = AlphaFrom(record.alpha); break;
    case kZvString: value = AlphaFrom(record.string.text); break;
    case kZvReal: value = std::make_unique<VReal>(record.real); break;
    case kZvText: value = TextFrom(TextOf(record.text)); break;
    case kZvDate: value = std::make_unique<VDate>(record.date); break;
    case kZvUndefined: value = MakeNullValue(); break;
    case kZvBoolean: value = std::make_unique<VBoolean>(record.boolean != 0); break;
    case kZvInteger: value = std::make_unique<VWord>(record.integer); break;
    case kZvLongint: value = std::make_unique<VLong>(record.longint); break;
    case kZvTime: value = std::make_unique<VHour>(record.time); break;
    case kZvPicture: value = PictureFrom(record.bytes.data, record.bytes.size); break;
    case kZvBlob: value = BlobFrom(record.bytes.data, record.bytes.size); break;
    default:
      if (auto array = ArrayFromEngine(record)) {
        array->SetCurrent(record.array.current);
        value = std::move(array);
      }
  }
  // Comes last because the conversions read straight from the record's handles. It also runs when
  // no value could be made, so a caller that hands over the record needn't free it in either case.
  if (takesOver) DisposeEngineValue(record);
  return value;
}

// Handles are set to null and sizes to 0, so a second call finds nothing to free. The type stays,
// and types whose value lies in the record itself are left unchanged.
void DisposeEngineValue(TypedValue& record) {
  const auto dispose = [](ZvHandle& handle) {
    if (handle) DisposeHandle(std::exchange(handle, nullptr));
  };
  switch (record.type) {
    case kZvText:
      dispose(record.text.characters);
      record.text.length = 0;
      break;
    case kZvPicture:
    case kZvBlob:
      dispose(record.bytes.data);
      record.bytes.size = 0;
      break;
    case kZvPointer: dispose(record.pointer); break;
    case kZvTextArray:
      // The texts go first, as their handles are stored in the block that DisposeElements frees.
      for (ZvText& text : AllElements<ZvText>(record.array)) dispose(text.characters);
      return DisposeElements(record.array);
    case kZvPictureArray:
      for (ZvHandle& picture : AllElements<ZvHandle>(record.array)) dispose(picture);
      return DisposeElements(record.array);
    case kZvRealArray:
    case kZvIntegerArray:
    case kZvLongintArray:
    case kZvDateArray:
    case kZvStringArray:
    case kZvBooleanArray: return DisposeElements(record.array);
    default: break;
  }
}

// The type stands in long1 and decides which field holds the value: booleans and integers share
// shortArg3, longints and times share long5, and texts, pictures and blobs come in the handle.
// That handle is only read and stays with the call.
std::unique_ptr<VValue> ValueFromFieldBlock(const HostCall& call) {
  switch (call.long1) {
    case kZvAlpha:
    case kZvString: return AlphaFrom(call.name);
    case kZvReal: return std::make_unique<VReal>(call.real);
    case kZvText: {
      const int32_t length = call.ValueLength();
      // At length 0 the handle is not dereferenced, so it may be null.
      return TextFrom(length ? std::string_view(*call.ValueHandle(), length) : std::string_view());
    }
    case kZvDate:
      return std::make_unique<VDate>(DateRecord{call.dateDay, call.dateMonth, call.dateYear});
    // Only the low byte counts: 0x0100 is false, 0x0001 true.
    case kZvBoolean: return std::make_unique<VBoolean>((call.shortArg3 & 0xFF) != 0);
    case kZvInteger: return std::make_unique<VWord>(call.shortArg3);
    case kZvLongint: return std::make_unique<VLong>(static_cast<int32_t>(call.long5));
    case kZvTime: return std::make_unique<VHour>(static_cast<int32_t>(call.long5));
    case kPictureFieldType: return PictureFrom(call.ValueHandle(), call.ValueLength());
    case kZvBlob: return BlobFrom(call.ValueHandle(), call.ValueLength());
    default: return nullptr;
  }
}

// Fills the same fields that ValueFromFieldBlock reads, but doesn't write the type into long1.
// False means that nothing in the call was changed: the value is an array, the field type has no
// case, or a blob field was offered another kind.
bool ValueToFieldBlock(const VValue& value, int16_t fieldType, HostCall& call) {
  if (value.IsArray()) return false;
  switch (fieldType) {
    case kZvAlpha: {
      VStr<80> text;
      value.GetString(text);
      text.ToPString(call.Name());
      return true;
    }
    case kZvReal: call.real = value.GetReal(); return true;
    case kZvText: {
      VText text;
      value.GetString(text);
      OwnedHandle characters = text.ToNewHandle(kMacCharSet, false);
      // Taken first, because the order in which the arguments below are evaluated isn't fixed, and
      // after release() the owner has no handle to measure. The call then holds the handle, and
      // nothing here frees it.
      const int32_t length = characters ? GetHandleSize(characters.get()) : 0;
      call.SetValueHandle(characters.release(), length);
      return true;
    }
    case kPictureFieldType: {
      OwnedHandle data = PictureHandleFromValue(value);
      const int32_t size = data ? GetHandleSize(data.get()) : 0;
      call.SetValueHandle(data.release(), size);
      return true;
    }
    case kZvDate: {
      const DateRecord date = value.GetDate();
      call.dateDay = date.day, call.dateMonth = date.month, call.dateYear = date.year;
      return true;
    }
    case kZvBoolean: call.shortArg3 = value.GetBoolean(); return true;
    case kZvInteger: call.shortArg3 = value.GetWord(); return true;
    case kZvLongint: call.long5 = value.GetLong(); return true;
    case kZvTime: call.long5 = value.GetTime(); return true;
    case kZvBlob: {
      if (value.GetKind() != kBlobValue) return false;
      // The data is locked in a copy, since the value is const and belongs to the caller. The call
      // gets a new handle with the bytes, so the copy can go at the end of the block.
      auto copy = value.Clone();
      auto& blob = static_cast<VBlob&>(*copy);
      const int32_t size = blob.GetSize();
      call.SetValueHandle(gMemoryMgr.NewHandleFromData(blob.LockData(), size).release(), size);
      return true;
    }
    default: return false;
  }
}

// Element 0 is allowed. A wrong type or an element out of range answers false, the same as a
// cleared bit.
bool GetBooleanArrayBit(const TypedValue& record, int32_t element) {
  if (record.type != kZvBooleanArray || element < 0 || element > record.array.count) return false;
  // The count alone isn't enough, as the handle may be shorter: element 10 needs a second byte.
  if (!record.array.elements || element / 8 >= GetHandleSize(record.array.elements)) return false;
  return ((*record.array.elements)[element / 8] >> element % 8) & 1;
}

// The caller owns the result, a copy with room for the trailer that PictureFrom cuts off again:
// 100 bytes of picture make 106. Null if the value is no picture, has no data, or memory runs out;
// in the last case the copy is freed on return.
OwnedHandle PictureHandleFromValue(const VValue& value) {
  const auto* picture = dynamic_cast<const VPictData*>(&value);
  if (!picture || !picture->HasData()) return nullptr;
  OwnedHandle data = gMemoryMgr.DuplicateHandle(picture->GetHandle());
  const bool fits =
      data && gMemoryMgr.SetHandleSizeClear(data.get(), picture->GetDataSize() + kPictureTrailer);
  return fits ? std::move(data) : nullptr;
}

OwnedHandle TextHandleFromString(const VString& text) {
  OwnedHandle characters = text.ToNewHandle(kMacCharSet, false);
  // The limit applies to the bytes after conversion to the Mac character set, and the rest of a
  // longer text is dropped without an error.
  if (characters && GetHandleSize(characters.get()) > kLongestText) {
    SetHandleSize(characters.get(), kLongestText);
  }
  return characters;
}

}  // namespace zv::VEngine
