#include "net/protocol/query_records.h"

#include <array>
#include <cstring>

namespace zv {
namespace {

constexpr int32_t kTextLimit = 80;

void PutText(QueryLine& line, std::string_view text) {
  line.type = kZvText;
  PBuffer(line.value, kTextLimit + 1).Assign(text);
}

template <class Number>
void PutNumber(QueryLine& line, Number number) {
  std::memcpy(line.value, &number, sizeof number);
}

}  // namespace

void QueryLine::SetValue(const TypedValue& newValue) {
  type = newValue.type;
  std::memset(value, 0, sizeof value);
  switch (newValue.type) {
    case kZvAlpha: PutText(*this, PView(newValue.alpha)); break;
    case kZvString: PutText(*this, PView(newValue.string.text)); break;
    case kZvText:
      if (newValue.text.characters && newValue.text.length > 0)
        PutText(*this, {*newValue.text.characters, static_cast<size_t>(newValue.text.length)});
      else
        PutText(*this, {});
      break;
    case kZvReal: ZvExtendedFromReal(value, newValue.real); break;
    case kZvDate:
      PutNumber(*this, std::array{be16(newValue.date.day), be16(newValue.date.month),
                                  be16(newValue.date.year)});
      break;
    case kZvBoolean: PutNumber(*this, be16(newValue.boolean)); break;
    case kZvInteger: PutNumber(*this, be16(newValue.integer)); break;
    case kZvLongint: PutNumber(*this, be32(newValue.longint)); break;
    case kZvTime: PutNumber(*this, be32(newValue.time)); break;
    case kZvInteger64: PutNumber(*this, be64(newValue.integer64)); break;
    default: type = kZvUndefined; break;
  }
}

}  // namespace zv
