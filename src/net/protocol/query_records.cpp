/*
 * Puts a value into the fixed line of a query and carries separately what has no room there.
 * SetValue clears the old value and stores a number big-endian, or hands text to SetText, which
 * keeps at most 80 characters in the line. WriteLongTexts sends only the longer texts, each behind
 * the index of its line, and ReadLongTexts collects them until the data ends.
 */
#include "net/protocol/query_records.h"

#include <array>
#include <cstring>

namespace zv {
namespace {

constexpr size_t kTextLimit = 80;

template <class Number>
void PutNumber(QueryLine& line, Number number) {
  std::memcpy(line.value, &number, sizeof number);
}

}  // namespace

void QueryCriterion::SetValue(const TypedValue& value) {
  longText.clear();
  line.type = value.type;
  // A short number must leave no rest of an earlier value behind it.
  std::memset(line.value, 0, sizeof line.value);
  switch (value.type) {
    case kZvAlpha: SetText(PView(value.alpha)); break;
    case kZvString: SetText(PView(value.string.text)); break;
    case kZvText:
      if (value.text.characters && value.text.length > 0)
        SetText({*value.text.characters, static_cast<size_t>(value.text.length)});
      else
        SetText({});
      break;
    case kZvReal: ZvExtendedFromReal(line.value, value.real); break;
    case kZvDate:
      PutNumber(line,
                std::array{be16(value.date.day), be16(value.date.month), be16(value.date.year)});
      break;
    case kZvBoolean: PutNumber(line, be16(value.boolean)); break;
    case kZvInteger: PutNumber(line, be16(value.integer)); break;
    case kZvLongint: PutNumber(line, be32(value.longint)); break;
    case kZvTime: PutNumber(line, be32(value.time)); break;
    case kZvInteger64: PutNumber(line, be64(value.integer64)); break;
    // The type was set ahead of the switch, so it has to be taken back here.
    default: line.type = kZvUndefined; break;
  }
}

void QueryCriterion::SetText(std::string_view text) {
  line.type = kZvText;
  // Of 81 characters the line gets 80 and longText all; with 80 longText stays empty.
  longText = text.size() > kTextLimit ? text : std::string_view();
  PBuffer(line.value).Assign(text.substr(0, kTextLimit));
}

void WriteLongTexts(std::span<const QueryCriterion> criteria, ByteWriter& out) {
  for (size_t line = 0; line < criteria.size(); ++line) {
    const std::string& text = criteria[line].longText;
    if (text.empty()) continue;
    out.U16(static_cast<uint16_t>(line));
    out.U32(static_cast<uint32_t>(text.size()));
    out.Bytes(text);
  }
}

std::vector<LongQueryText> ReadLongTexts(ByteReader& in) {
  std::vector<LongQueryText> texts;
  while (in.Left() > 0 && in.Ok()) {
    const size_t line = in.U16(), length = in.U32();
    texts.push_back({line, in.Bytes(length)});
  }
  return texts;
}

}  // namespace zv
