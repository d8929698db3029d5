/*
 * Turns values into bytes and back by way of two switches over the array type, WriteElement and
 * ReadElement, which must agree on the width and form of an element. SmallestElement goes with
 * them: it lets ReadElements hold a count against the message before it reads that many.
 * WriteArray writes the layout that ReadElements takes apart, and ReadArray and SkipValue differ
 * only in whether they keep the elements. WriteCell stands apart: it goes by field types and uses
 * other widths, so its bytes can't be read as elements.
 */
#include "server/values.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace zv::server {
namespace {

void WriteReal(ByteWriter& out, double real) {
  be80 extended;
  dtox80(&real, &extended);
  out.Put(extended);
}

void WriteDate(ByteWriter& out, const Value& value) {
  const Date date = DateOf(value);
  for (const int16_t part : {date.day, date.month, date.year}) out.U16(uint16_t(part));
}

void WriteLongBytes(ByteWriter& out, std::string_view bytes) {
  out.U32(uint32_t(bytes.size()));
  out.Bytes(bytes);
}

// The result points into the value's text, so the value must outlive it. WriteElement keeps the
// converted value in a local for that reason.
std::string_view ShortText(const Value& value, size_t longest) {
  return std::string_view(value.text).substr(0, longest);
}

Value ReadDate(ByteReader& in) {
  const int16_t day = in.S16(), month = in.S16(), year = in.S16();
  return DateValue({day, month, year});
}

// Values are converted to the type of the array first, except dates and pictures. What isn't bytes
// goes into a picture array as an empty picture, a length of 0.
void WriteElement(ByteWriter& out, uint8_t type, int stringLength, const Value& value) {
  switch (type) {
    case kZvRealArray: return WriteReal(out, ConvertValue(value, kRealField).real);
    case kZvIntegerArray: return out.U16(uint16_t(ConvertValue(value, kIntegerField).integer));
    case kZvLongintArray: return out.U32(uint32_t(ConvertValue(value, kLongintField).integer));
    case kZvDateArray: return WriteDate(out, value);
    case kZvPictureArray: return WriteLongBytes(out, value.kind == Value::kBytes ? value.text : "");
    // The slot has a length byte in front of the characters: a string length of 20 takes 21 bytes,
    // however short the text is.
    case kZvStringArray:
      return out.PStringSlot(ConvertValue(value, kTextField).text, size_t(stringLength) + 1);
    default: {
      const Value text = ConvertValue(value, kTextField);
      // Longer texts are cut at 32767 bytes, though the reader takes the length as an unsigned
      // number.
      const std::string_view bytes = ShortText(text, INT16_MAX);
      out.U16(uint16_t(bytes.size()));
      out.Bytes(bytes);
    }
  }
}

Value ReadElement(ByteReader& in, uint8_t type, size_t stringWidth) {
  switch (type) {
    case kZvRealArray: {
      const auto extended = in.Get<be80>();
      return RealValue(x80tod(&extended));
    }
    case kZvIntegerArray: return IntegerValue(in.S16());
    case kZvLongintArray: return IntegerValue(in.S32());
    case kZvDateArray: return ReadDate(in);
    case kZvPictureArray: return {Value::kBytes, std::string(in.Bytes(in.U32()))};
    case kZvStringArray: return TextValue(std::string(in.PStringSlot(stringWidth)));
    default: return TextValue(std::string(in.Bytes(in.U16())));
  }
}

// For pictures and texts this is their length alone, 4 or 2 bytes, as they may be empty.
size_t SmallestElement(uint8_t type, size_t stringWidth) {
  switch (type) {
    case kZvRealArray: return 10;
    case kZvLongintArray:
    case kZvPictureArray: return 4;
    case kZvDateArray: return 6;
    case kZvStringArray: return stringWidth;
    default: return 2;
  }
}

bool IsArray(uint8_t type) {
  return (type >= kZvRealArray && type <= kZvPictureArray) || type == kZvStringArray ||
         type == kZvBooleanArray;
}

// `take` gets each element, which may need more memory than its part of the message.
bool ReadElements(ByteReader& in, const auto& take) {
  constexpr int32_t kMostElements = 32 << 20;
  const uint8_t type = in.U8();
  const int32_t count = in.S32();
  in.Skip(4);
  if (!IsArray(type) || count < 0 || count > kMostElements) return false;
  if (type == kZvBooleanArray) {
    // Element 0 has a bit as well, so count + 1 bits are rounded up to bytes: 7 values take one
    // byte, 8 take two. Value 10 is bit 2 of byte 1, counted from the lowest. The loop asks Ok
    // before it looks at a bit, because a failed read needn't give that many bytes.
    const std::string_view bits = in.Bytes((size_t(count) + 8) / 8);
    for (size_t i = 1; in.Ok() && i <= size_t(count); ++i)
      take(IntegerValue(bits[i / 8] >> i % 8 & 1));
    return in.Ok();
  }
  const size_t stringWidth = type == kZvStringArray ? in.U16() : 0;
  // A width of 0 has no room for the length byte, and would make the smallest element 0 bytes
  // long, so that the next check would let any count pass.
  if (type == kZvStringArray && stringWidth == 0) return false;
  // Element 0 counts too: an array of three reals needs 4 times 10 bytes.
  if (!in.Expect(int64_t(count) + 1, SmallestElement(type, stringWidth))) return false;
  // Element 0 is read only to get past it.
  ReadElement(in, type, stringWidth);
  for (int32_t i = 0; i < count && in.Ok(); ++i) take(ReadElement(in, type, stringWidth));
  return in.Ok();
}

}  // namespace

// Integers of 64 bits go into reals, as a longint array would cut them; above 2 to the 53rd they
// lose their last digits. Times travel as plain numbers.
uint8_t ArrayTypeOf(FieldType type) {
  switch (type) {
    case kRealField:
    case kInteger64Field: return kZvRealArray;
    case kIntegerField: return kZvIntegerArray;
    case kLongintField:
    case kTimeField: return kZvLongintArray;
    case kDateField: return kZvDateArray;
    case kBooleanField: return kZvBooleanArray;
    case kPictureField:
    case kBlobField: return kZvPictureArray;
    default: return kZvTextArray;
  }
}

// Names would be 0 in an array of numbers. Numbers go into all arrays of numbers, as in
// assignments.
uint8_t ArrayTypeFor(uint8_t wanted, FieldType type) {
  const uint8_t own = ArrayTypeOf(type);
  const auto isApart = [](uint8_t array) {
    return array == kZvDateArray || array == kZvPictureArray;
  };
  const bool isOfTexts = wanted == kZvTextArray || wanted == kZvStringArray;
  // An integer field keeps a wanted string array, but an alpha field turns a wanted integer array
  // into a text array. Dates and pictures get their own type whatever is wanted.
  const bool fits =
      IsArray(wanted) && !isApart(own) && !isApart(wanted) && (own != kZvTextArray || isOfTexts);
  return fits ? wanted : own;
}

void WriteArray(ByteWriter& out, uint8_t type, int stringLength, const std::vector<Value>& values) {
  // The length must fit into one byte, and ReadElements refuses a slot without room for it.
  stringLength = std::clamp(stringLength, 1, 255);
  out.U8(type);
  out.U32(uint32_t(values.size()));
  out.U32(0);  // the current element
  if (type == kZvBooleanArray) {
    // The bit of element 0 stays clear; the size must match the one that ReadElements works out
    // from the count.
    std::string bits((values.size() + 8) / 8, '\0');
    for (size_t i = 1; i <= values.size(); ++i)
      if (ConvertValue(values[i - 1], kBooleanField).integer != 0) bits[i / 8] |= char(1 << i % 8);
    return out.Bytes(bits);
  }
  if (type == kZvStringArray) out.U16(uint16_t(stringLength + 1));
  WriteElement(out, type, stringLength, {});
  for (const Value& value : values) WriteElement(out, type, stringLength, value);
}

// Elements are appended to what is there already. After a failure those read so far remain, so the
// values count only when this is true.
bool ReadArray(ByteReader& in, std::vector<Value>& values) {
  return ReadElements(in, [&](Value element) { values.push_back(std::move(element)); });
}

bool SkipValue(ByteReader& in) {
  // ReadElements reads the type byte itself, so arrays start again from here.
  const ByteReader start = in;
  const uint8_t type = in.U8();
  switch (type) {
    case kZvReal: in.Skip(10); break;
    case kZvText: in.Skip(in.U16()); break;
    case kZvDate: in.Skip(6); break;
    case kZvBoolean: in.Skip(1); break;
    case kZvLongint:
    case kZvTime: in.Skip(4); break;
    case kZvPicture:
    case kZvBlob: in.Skip(in.U32()); break;
    case kZvString:
      in.Skip(2);
      in.PString();
      break;
    default:
      if (!IsArray(type)) break;
      in = start;
      // Elements are read one by one and dropped, since their lengths stand within the data.
      return ReadElements(in, [](const Value&) {});
  }
  return in.Ok();
}

// Nothing is converted here: the value must already be of the field's kind. Reals take 8 bytes
// instead of the 10 in arrays, and the length of a text 4 instead of 2. A subtable writes nothing.
void WriteCell(ByteWriter& out, FieldType type, const Value& value) {
  switch (type) {
    case kAlphaField: return out.PString(value.text);
    case kRealField: return out.F64(value.real);
    case kTextField:
    case kPictureField:
    case kBlobField: return WriteLongBytes(out, value.text);
    case kDateField: return WriteDate(out, value);
    case kBooleanField: return out.U8(value.integer != 0);
    case kIntegerField: return out.U16(uint16_t(value.integer));
    case kLongintField:
    case kTimeField: return out.U32(uint32_t(value.integer));
    case kInteger64Field: return out.U64(uint64_t(value.integer));
    case kSubtableField: break;
  }
}

}  // namespace zv::server
