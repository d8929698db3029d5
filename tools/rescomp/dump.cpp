/*
 * Writes a resource file back as text in the compiler's own source language. DumpDocks runs first
 * and is handed the set `told`; resources found in that set afterwards are left out, and each
 * other one becomes a header and a body. The body takes a readable form just where the bytes fit
 * that form exactly, and hex otherwise.
 */
#include "tools/rescomp/dump.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/base/text_encodings.h"
#include "tools/rescomp/bars.h"

namespace zv {
namespace {

std::string HexByte(char byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  return {kDigits[byte >> 4 & 15], kDigits[byte & 15]};
}

std::string Header(const Resource& resource) {
  std::string type;
  for (int shift = 24; shift >= 0; shift -= 8) type += char(resource.type >> shift);
  std::string header = Quoted(type, '\'') + " " + std::to_string(resource.id);
  if (resource.attributes) header += " attributes " + std::to_string(resource.attributes);
  if (!resource.name.empty()) header += " " + Quoted(resource.name);
  return header;
}

std::string HexBody(std::string_view data) {
  constexpr size_t kBytesPerLine = 32;
  std::string body = " { x";
  do {
    const std::string_view line = data.substr(0, kBytesPerLine);
    // The opening has four characters, so up to 32 bytes stay on the header's line. 40 bytes make
    // two lines of their own, with 32 and 8.
    if (data.size() > kBytesPerLine || body.size() > 4) body += "\n  ";
    body += '"';
    for (const char byte : line) body += HexByte(byte);
    body += '"';
    data.remove_prefix(line.size());
  } while (!data.empty());
  return body + " }";
}

// Line by line; texts that follow each other are one.
std::string TextBody(std::string_view text) {
  std::string body = " text";
  do {
    // Without a carriage return the minimum takes the whole rest; "ab\rcd" is cut into 3 and 2
    // characters. The text must not be empty, or size() - 1 would wrap, so Body checks that first.
    const size_t end = std::min(text.find('\r'), text.size() - 1) + 1;
    body += "\n  " + Quoted(text.substr(0, end));
    text.remove_prefix(end);
  } while (!text.empty());
  return body;
}

// Empty when the data is no well-formed list, or one whose end would get lost.
std::string ListBody(std::string_view data) {
  ByteReader reader(data);
  const int count = reader.U16();
  std::string body = " {";
  for (int item = 1; item <= count && reader.Ok(); ++item) {
    const std::string_view text = reader.PString();
    // Empty items are left out, as the numbers show the gap, but an empty last one is written to
    // keep the count.
    if (!text.empty() || item == count) body += "\n  " + std::to_string(item) + " " + Quoted(text);
  }
  return reader.Ok() && reader.Left() == 0 ? body + " }" : std::string();
}

std::string Body(const Resource& resource) {
  const std::string& data = resource.data;
  if (resource.type == "STR#"_4)
    if (const std::string list = ListBody(data); !list.empty()) return list;
  // Only data whose length byte covers all the rest, such as 3 and three characters, can be told
  // as a string.
  if (resource.type == "STR "_4 && !data.empty() &&
      data.size() == 1u + static_cast<unsigned char>(data[0]))
    return " { p" + Quoted(data.substr(1)) + " }";
  if (resource.type == "TEXT"_4 && !data.empty()) return TextBody(data);
  return HexBody(data);
}

}  // namespace

// A carriage return becomes \n because Source reads that escape back as one. Bytes above 127 are
// shown as UTF-8, so 0x8E gives é.
std::string Quoted(std::string_view text, char quote) {
  std::string source(1, quote);
  for (const char c : text) {
    std::u16string character;
    if (c == '\r')
      source += "\\n";
    else if (c == quote || c == '\\')
      source += std::string("\\") + c;
    else if (static_cast<unsigned char>(c) < 32 || c == 127)
      source += "\\x" + HexByte(c);
    else if (c > 0)
      source += c;
    else {
      std::string utf8;
      TextToUnicode({&c, 1}, kTextEncodingMacRoman, character);
      TextFromUnicode(character, kTextEncodingUTF8, utf8);
      source += utf8.empty() ? "\\x" + HexByte(c) : utf8;
    }
  }
  return source + quote;
}

std::string DumpAsSource(const ResFile& file) {
  std::string source;
  if (file.attributes) source = "attributes " + std::to_string(file.attributes) + ";\n";
  std::set<const Resource*> told;
  source += DumpDocks(file, told);
  for (const Resource& resource : file.resources)
    if (!told.contains(&resource)) source += Header(resource) + Body(resource) + "\n";
  return source;
}

}  // namespace zv
