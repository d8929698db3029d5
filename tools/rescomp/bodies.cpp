/*
 * Compiles the content of one resource. That is either a record in braces, built value by value,
 * or a form that starts with a word and has a function of its own in a table. A record is written
 * to one ByteWriter from front to back, and counted records inside it call the same item loop
 * again, so they can nest. Entry then adds the finished bytes to the collection under its type, id
 * and attributes.
 */
#include "tools/rescomp/bodies.h"

#include <fstream>
#include <iterator>

#include "platform/base/bytes.h"

namespace zv {
namespace {

// Declared ahead because counted records and items call each other.
void CompileItems(Source& source, std::string_view end, ByteWriter& out);

std::string BytesOfHex(Source& source) {
  const std::string digits = source.TakeText();
  std::string bytes;
  // The first digit of a byte while it waits for the second, or -1. In "4A 6f" the 4 waits, A
  // makes 0x4A, then 6 waits and f makes 0x6F.
  int high = -1;
  for (const char c : digits) {
    if (c == ' ') continue;
    const size_t value = std::string_view("0123456789ABCDEFabcdef").find(c);
    if (value == std::string_view::npos) source.Fail("a hex text holds digits and blanks only");
    // Small letters stand behind the capitals in the list: f is found at 21, and 21 - 6 = 15.
    const int digit = int(value < 16 ? value : value - 6);
    if (high >= 0) bytes += char(high << 4 | digit);
    high = high < 0 ? digit : -1;
  }
  if (high >= 0) source.Fail("a byte of a hex text has two digits");
  return bytes;
}

void CompileCountedRecords(Source& source, ByteWriter& out) {
  // The count is known only at the closing brace, so its place is kept and filled in then. An
  // offset stays right however much is written behind it.
  const size_t countAt = out.Size();
  out.U16(0);
  uint16_t count = 0;
  source.Expect("{");
  while (!source.TakeIf("}")) {
    source.Expect("(");
    CompileItems(source, ")", out);
    ++count;
  }
  out.SetU16(countAt, count);
}

// p32"text": the text's field has 32 bytes, the length byte included.
size_t FieldWidth(const Source& source, const std::string& word) {
  size_t width = 0;
  // "p32" gives 32; anything but digits behind the p makes the word an unknown one.
  for (const char digit : word.substr(1)) {
    if (digit < '0' || digit > '9') source.Fail("unknown word: " + word);
    width = width * 10 + size_t(digit - '0');
  }
  return width;
}

void CompileItem(Source& source, ByteWriter& out) {
  // A code needs no word for its kind in front.
  if (source.AtCode()) return out.U32(source.TakeCode());
  const Token word = source.Take();
  if (word.kind != Token::kWord) source.Fail("expected the kind of a value, not " + word.text);
  // Number words take all numbers that follow: "i16 1 2 3" writes six bytes, and without a number
  // nothing is written. The range of i8 covers signed and unsigned values, so -1 and 255 give the
  // same byte.
  if (word.text == "i8") {
    while (source.AtNumber()) out.U8(uint8_t(source.TakeInteger(-128, 255)));
  } else if (word.text == "i16") {
    while (source.AtNumber()) out.U16(uint16_t(source.TakeInt16()));
  } else if (word.text == "i32") {
    while (source.AtNumber()) out.U32(uint32_t(source.TakeInteger(INT32_MIN, UINT32_MAX)));
  } else if (word.text == "f64") {
    while (source.AtNumber()) out.F64(source.TakeReal());
  } else if (word.text == "rect") {
    for (int side = 0; side < 4; ++side) out.U16(uint16_t(source.TakeInt16()));
  } else if (word.text == "fill") {
    out.Zeros(size_t(source.TakeInteger(0, 1 << 20)));
  } else if (word.text == "even") {
    // Counts from the start of the whole record, even within counted records: after 5 bytes it
    // adds one zero, after 6 none.
    out.Zeros(out.Size() % 2);
  } else if (word.text == "n16") {
    CompileCountedRecords(source, out);
  } else if (word.text == "x") {
    out.Bytes(BytesOfHex(source));
  } else if (word.text == "t") {
    out.Bytes(source.TakeText());
  } else if (word.text == "t16") {  // behind its length
    // The limit keeps the length within its two bytes.
    const std::string text = source.TakeText(UINT16_MAX);
    out.U16(uint16_t(text.size()));
    out.Bytes(text);
  } else if (word.text == "c") {
    out.CString(source.TakeText());
  } else if (word.text == "p") {
    out.PString(source.TakeText(255));
  } else if (word.text[0] == 'p') {
    // The bare "p" has to be tested before this branch, as it would have a width of 0 here. One
    // byte of the width goes to the length, so p32 takes 31 characters.
    const size_t width = FieldWidth(source, word.text);
    out.PStringSlot(source.TakeText(width - 1), width);
  } else {
    source.Fail("unknown word: " + word.text);
  }
}

void CompileItems(Source& source, std::string_view end, ByteWriter& out) {
  while (!source.TakeIf(end)) CompileItem(source, out);
}

void CompileText(Source& source, const Entry& entry, Collection& collection) {
  entry.AddTo(collection, source.TakeText());
}

void CompileFile(Source& source, const Entry& entry, Collection& collection) {
  entry.AddTo(collection, ReadWholeFile(source.TakePath()));
}

// To add a form, add its word and a function that takes what stands behind that word.
constexpr struct {
  std::string_view word;
  void (*compile)(Source&, const Entry&, Collection&);
} kForms[] = {
    {"text", CompileText},       {"file", CompileFile},         {"png", CompilePicture},
    {"menu", CompileMenu},       {"dialog", CompileDialog},     {"alert", CompileAlert},
    {"bytemap", CompileByteMap}, {"codepage", CompileCodePage}, {"letters", CompileLetterCases},
    {"palette", CompilePalette},
};

}  // namespace

void Entry::AddTo(Collection& collection, std::string data) const {
  collection.Add({type, 0, attributes, name, std::move(data)}, id, place);
}

void Entry::AddCompanionTo(Collection& collection, ResType companion, std::string data) const {
  // The companion is stored under the id of its resource, so one has to be given. It gets the same
  // attributes but no name.
  if (!id) throw SourceError(place, "this resource needs an id of its own");
  collection.Add({companion, 0, attributes, {}, std::move(data)}, id, place);
}

std::string CompileRecord(Source& source) {
  ByteWriter out;
  CompileItems(source, "}", out);
  return std::string(out.View());
}

void CompileBody(Source& source, const Entry& entry, Collection& collection) {
  // The opening brace is taken here and the closing one by CompileRecord, which therefore must be
  // called behind the brace.
  if (source.TakeIf("{")) return entry.AddTo(collection, CompileRecord(source));
  for (const auto& form : kForms)
    if (source.TakeIf(form.word)) return form.compile(source, entry, collection);
  source.Fail("expected the content of the resource");
}

std::string ReadWholeFile(const std::string& path) {
  // Binary, so that line ends reach the resource unchanged.
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error(path + ": can't be read");
  // The empty braces make the iterator that stands for the end of the stream.
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace zv
