#include "design/methodeditor/method_files.h"

#include <algorithm>

#include "design/methodeditor/edit_commands.h"
#include "forms/runtime/userenv/user_documents.h"
#include "platform/base/text_encodings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr UserDocument kMethodText{.type = "TEXT"_4, .readError = 79, .writeError = 76};

bool IsBinary(std::string_view bytes) {
  return std::ranges::any_of(bytes, [](char c) {
    return static_cast<uint8_t>(c) < ' ' && c != '\t' && c != '\n' && c != '\r';
  });
}

}  // namespace

void ExportMethod(const ME_Document& document, PView name) {
  std::u16string unicode;
  std::string text = document.GetText(document.All()) + '\r', utf8;
  std::ranges::replace(text, '\r', '\n');
  TextToUnicode(text, kTextEncodingMacRoman, unicode);
  TextFromUnicode(unicode, kTextEncodingUTF8, utf8);
  PStr<63> file(name);
  WriteUserDocument(kMethodText, file, utf8);
}

std::string TextOfMethodFile(std::string_view bytes) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (bytes.starts_with(kByteOrderMark)) bytes.remove_prefix(kByteOrderMark.size());
  if (IsBinary(bytes)) return {};
  std::u16string unicode;
  if (!TextToUnicode(bytes, kTextEncodingUTF8, unicode)) return std::string(bytes);
  return std::string(ByteView(VText(std::u16string_view(unicode))));
}

void ImportMethod(ME_Document& document) {
  ReadUserDocument(kMethodText, [&document](std::string_view bytes) {
    std::string text = TextOfMethodFile(bytes);
    if (text.ends_with('\n') || text.ends_with('\r')) text.pop_back();
    return !text.empty() && PasteText(document, text, "Import");
  });
}

}  // namespace zv
