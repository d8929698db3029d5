/*
 * Writes a document or one of its nodes through XMLZvDoc::Serialize, either as bytes in the
 * document's encoding or as program text by way of UTF-16. An empty result of the library becomes
 * nullopt in both.
 */
#include "xml/dom/dom_output.h"

#include <cstring>

#include "xml/dom/xml_text.h"

namespace zv {
namespace {

const VText kWide("UTF-16");

// The library writes a mark and this machine's order.
std::u16string CharactersOf(std::string_view bytes) {
  // Two bytes make one character. They are copied rather than cast, since a byte view promises no
  // alignment for 16-bit access.
  std::u16string text(bytes.size() / 2, u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * 2);
  if (text.starts_with(u'\uFEFF')) text.erase(0, 1);
  return text;
}

void ReplaceDeclaredEncoding(std::u16string& text, const VString& encoding) {
  // The search ends with the declaration, so "UTF-16" in the content stays as it is. In <?xml
  // version="1.0" encoding="UTF-16"?> the name gives way to the given encoding; without a
  // declaration nothing changes.
  const size_t end = text.starts_with(u"<?xml") ? text.find(u"?>") : text.npos;
  const std::u16string_view wide = kWide.GetView();
  const size_t found = text.find(wide);
  if (end != text.npos && found < end) text.replace(found, wide.size(), UniView(encoding));
}

}  // namespace

std::optional<std::string> ExportXMLToBytes(XMLZvDoc& document, const xercesc::DOMNode* node) {
  const std::string_view bytes = document.Serialize(node, document.encoding);
  if (bytes.empty()) return std::nullopt;
  return std::string(bytes);
}

std::optional<std::string> ExportXMLToText(XMLZvDoc& document, const xercesc::DOMNode* node,
                                           const VString& encoding) {
  std::u16string text = CharactersOf(document.Serialize(node, kWide));
  if (text.empty()) return std::nullopt;
  // This stays with the document, so a later ExportXMLToBytes writes in this encoding too.
  if (document.encoding.IsEmpty()) document.encoding = encoding;
  ReplaceDeclaredEncoding(text, document.encoding);
  return ProgramText(text);
}

}  // namespace zv
