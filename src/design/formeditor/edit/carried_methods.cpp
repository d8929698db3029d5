/*
 * Writes the lines of copied methods as text, each after its length, and later makes tokens of
 * them again. Nothing marks where a method ends, so ReadMethodsAnew must go through the same
 * methods in the same order, and takes the number of lines from the stored code of each.
 */
#include "design/formeditor/edit/carried_methods.h"

#include "lang/tokens/code_bytes.h"
#include "lang/tokens/home_fields.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/method_line.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

// False: the texts belong to other methods, or are damaged.
bool ReadLines(ByteReader& texts, std::string& method) {
  StoredCode code;
  if (UnpackMethodCode(method, code) != 0) return false;
  for (const OwnedHandle& line : code.lines) {
    const std::string text(texts.Bytes(texts.U32()));
    if (!texts.Ok() || !TokenizeLine({}, line.get(), text, TextEscapes::kRead)) return false;
  }
  return PackMethodCode(code, method);
}

}  // namespace

std::string TextsOfMethods(const StoredObjects& objects, TableDefinition table) {
  ByteWriter texts;
  for (const StoredObjects::Luggage& method : objects.methods) {
    StoredCode code;
    // One method that can't be unpacked leaves no texts at all, as the lengths would no longer
    // match the lines. ReadMethodsAnew then changes nothing.
    if (UnpackMethodCode(method.bytes, code) != 0) return {};
    for (const OwnedHandle& line : code.lines) {
      NameHomeTable(table, line.get());
      const std::string text = CTokens2Text().ConvertAll({}, line.get());
      texts.U32(static_cast<uint32_t>(text.size()));
      texts.Bytes(text);
    }
  }
  return std::string(texts.View());
}

// A method that can't be read is refused when it is to be stored.
void ReadMethodsAnew(std::string_view texts, StoredObjects& objects) {
  if (texts.empty()) return;
  ByteReader lines(texts);
  for (StoredObjects::Luggage& method : objects.methods)
    if (!ReadLines(lines, method.bytes)) method.bytes.clear();
}

}  // namespace zv
