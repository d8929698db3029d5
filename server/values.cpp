#include "server/values.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace zv {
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

std::string_view ShortText(const Value& value, size_t longest) {
  return std::string_view(value.text).substr(0, longest);
}

Value ReadDate(ByteReader& in) {
  const int16_t day = in.S16(), month = in.S16(), year = in.S16();
  return DateValue({day, month, year});
}

void WriteElement(ByteWriter& out, uint8_t type, int stringLength, const Value& value) {
  switch (type) {
    case kRealArray: return WriteReal(out, ConvertValue(value, kReal).real);
    case kIntegerArray: return out.U16(uint16_t(ConvertValue(value, kInteger).integer));
    case kLongintArray: return out.U32(uint32_t(ConvertValue(value, kLongint).integer));
    case kDateArray: return WriteDate(out, value);
    case kPictureArray: return WriteLongBytes(out, value.kind == Value::kBytes ? value.text : "");
    case kStringArray:
      return out.PStringSlot(ConvertValue(value, kText).text, size_t(stringLength) + 1);
    default: {
      const Value text = ConvertValue(value, kText);
      const std::string_view bytes = ShortText(text, INT16_MAX);
      out.U16(uint16_t(bytes.size()));
      out.Bytes(bytes);
    }
  }
}

Value ReadElement(ByteReader& in, uint8_t type, size_t stringWidth) {
  switch (type) {
    case kRealArray: {
      const auto extended = in.Get<be80>();
      return RealValue(x80tod(&extended));
    }
    case kIntegerArray: return IntegerValue(in.S16());
    case kLongintArray: return IntegerValue(in.S32());
    case kDateArray: return ReadDate(in);
    case kPictureArray: return {Value::kBytes, std::string(in.Bytes(in.U32()))};
    case kStringArray: return TextValue(std::string(in.PStringSlot(stringWidth)));
    default: return TextValue(std::string(in.Bytes(in.U16())));
  }
}

size_t SmallestElement(uint8_t type, size_t stringWidth) {
  switch (type) {
    case kRealArray: return 10;
    case kLongintArray:
    case kPictureArray: return 4;
    case kDateArray: return 6;
    case kStringArray: return stringWidth;
    default: return 2;
  }
}

bool IsArray(uint8_t type) {
  return (type >= kRealArray && type <= kPictureArray) || type == kStringArray ||
         type == kBooleanArray;
}

}  // namespace

uint8_t ArrayTypeOf(FieldType type) {
  switch (type) {
    case kReal:
    case kInteger64: return kRealArray;
    case kInteger: return kIntegerArray;
    case kLongint:
    case kTime: return kLongintArray;
    case kDate: return kDateArray;
    case kBoolean: return kBooleanArray;
    case kPicture:
    case kBlob: return kPictureArray;
    default: return kTextArray;
  }
}

void WriteArray(ByteWriter& out, uint8_t type, int stringLength, const std::vector<Value>& values) {
  stringLength = std::clamp(stringLength, 1, 255);
  out.U8(type);
  out.U32(uint32_t(values.size()));
  out.U32(0);  // the current element
  if (type == kBooleanArray) {
    std::string bits((values.size() + 8) / 8, '\0');
    for (size_t i = 1; i <= values.size(); ++i)
      if (ConvertValue(values[i - 1], kBoolean).integer != 0) bits[i / 8] |= char(1 << i % 8);
    return out.Bytes(bits);
  }
  if (type == kStringArray) out.U16(uint16_t(stringLength + 1));
  WriteElement(out, type, stringLength, {});
  for (const Value& value : values) WriteElement(out, type, stringLength, value);
}

bool ReadArray(ByteReader& in, std::vector<Value>& values) {
  const uint8_t type = in.U8();
  const int32_t count = in.S32();
  in.Skip(4);
  if (!IsArray(type) || count < 0) return false;
  if (type == kBooleanArray) {
    const std::string_view bits = in.Bytes((size_t(count) + 8) / 8);
    for (size_t i = 1; in.Ok() && i <= size_t(count); ++i)
      values.push_back(IntegerValue(bits[i / 8] >> i % 8 & 1));
    return in.Ok();
  }
  const size_t stringWidth = type == kStringArray ? in.U16() : 0;
  if (type == kStringArray && stringWidth == 0) return false;
  if (!in.Expect(int64_t(count) + 1, SmallestElement(type, stringWidth))) return false;
  ReadElement(in, type, stringWidth);
  for (int32_t i = 0; i < count && in.Ok(); ++i)
    values.push_back(ReadElement(in, type, stringWidth));
  return in.Ok();
}

bool SkipValue(ByteReader& in) {
  const ByteReader start = in;
  const uint8_t type = in.U8();
  switch (type) {
    case kWireReal: in.Skip(10); break;
    case kWireText: in.Skip(in.U16()); break;
    case kWireDate: in.Skip(6); break;
    case kWireBoolean: in.Skip(1); break;
    case kWireLongint:
    case kWireTime: in.Skip(4); break;
    case kWirePicture:
    case kWireBlob: in.Skip(in.U32()); break;
    case kWireString:
      in.Skip(2);
      in.PString();
      break;
    default:
      if (!IsArray(type)) break;
      in = start;
      std::vector<Value> elements;
      return ReadArray(in, elements);
  }
  return in.Ok();
}

void WriteCell(ByteWriter& out, FieldType type, const Value& value) {
  switch (type) {
    case kAlpha: return out.PString(value.text);
    case kReal: return out.F64(value.real);
    case kText:
    case kPicture:
    case kBlob: return WriteLongBytes(out, value.text);
    case kDate: return WriteDate(out, value);
    case kBoolean: return out.U8(value.integer != 0);
    case kInteger: return out.U16(uint16_t(value.integer));
    case kLongint:
    case kTime: return out.U32(uint32_t(value.integer));
    case kInteger64: return out.U64(uint64_t(value.integer));
    case kSubtable: break;
  }
}

}  // namespace zv
