/*
 * Writes a method to a file the user chooses and reads one back into the document. Export takes
 * one of two ways: packed code lines joined with the home table's definition, or plain text
 * converted to UTF-8. Import tries the bytes as text first and unpacks them as stored code only if
 * that yields nothing; either way it ends up with text, which is pasted.
 */
#include "design/methodeditor/method_files.h"

#include <algorithm>

#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/line_structure.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/document_types.h"
#include "lang/tokens/home_fields.h"
#include "lang/tokens/method_line.h"
#include "lang/tokens/token_check.h"
#include "net/protocol/resource_types.h"
#include "resources/design/method_editor.h"
#include "shell/user_documents.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"
#include "toolbox/core/utf8.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file_types.h"

namespace zv {
namespace {

constexpr OSType kText = "TEXT"_4;  // kCodeType offers both

void NameFileTypes() {
  AddFileType({kText, "TXT", TextOf(kTextFileText)});
  AddFileType({kCodeType, "CZv", TextOf(kStoredMethodFileText)});
}

bool IsBinary(std::string_view bytes) {
  return std::ranges::any_of(bytes, [](char c) {
    // The cast matters where char is signed: bytes from 0x80 up would be negative there, so less
    // than a space, and accented UTF-8 text would count as binary.
    return static_cast<uint8_t>(c) < ' ' && c != '\t' && c != '\n' && c != '\r';
  });
}

// Whoever writes ".czv" means it, whatever the dialog's menu says.
bool IsNamedAsStored(const FSSpec& file) {
  VText name;
  name.FromPString(PView(file.name));
  return gFileTypes.TypeOfExtension(GetExtensionCodeOfName(name)) == kCodeType;
}

// Who reads it may be in a form of another table.
std::string TextForFile(const ME_Document& document) {
  // The added '\r' ends the last line too: lines A and B become "A\rB\r", then "A\nB\n".
  std::string text = WithoutHome(document.GetText(document.All()), document.Home()) + '\r';
  std::ranges::replace(text, '\r', '\n');
  return TextToUtf8(text);
}

}  // namespace

void ExportMethod(ME_Document& document, PView name) {
  NameFileTypes();
  const std::optional<ChosenDocument> chosen =
      SelectDocumentToSave({.defaultName = name, .type = kCodeType, .setDocument = false});
  if (!chosen) return;
  const bool isStored = chosen->platformType == kCodeType || IsNamedAsStored(chosen->file);
  std::string bytes;
  if (isStored) {
    // Both steps can fail, and they run before the file is written, so a method that can't be
    // stored leaves no half-written file.
    std::optional<std::vector<OwnedHandle>> lines = document.GetCode();
    if (!lines || !PackMethodCode({.lines = std::move(*lines)}, bytes))
      return Alert(TextOf(kMethodTooLongText));
    bytes = WithHomeTable(DefinitionOfHome(document.Home()), bytes);
  } else {
    bytes = TextForFile(document);
  }
  PStr<63> file;
  WriteUserDocument({.type = isStored ? kCodeType : kText, .writeError = 76, .path = chosen->path},
                    file, bytes);
}

std::string TextOfStoredMethod(std::string_view bytes, const ZvFieldReference& home) {
  StoredCode code;
  if (UnpackMethodCode(bytes, code) != 0) return {};
  std::string text;
  for (const OwnedHandle& line : code.lines) {
    // One unsound line gives up the whole method, so no partial text is handed back.
    if (ValidateTokenStream(DefinitionOfHome(home), line.get()) != kSoundTokens) return {};
    text += CTokens2Text().ConvertAll(home, line.get()) + '\r';
  }
  return text;
}

std::string TextOfMethodFile(std::string_view bytes) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (bytes.starts_with(kByteOrderMark)) bytes.remove_prefix(kByteOrderMark.size());
  if (IsBinary(bytes)) return {};
  return TextFromUtf8(bytes);
}

void ImportMethod(ME_Document& document) {
  NameFileTypes();
  ReadUserDocument({.type = kCodeType, .readError = 79}, [&document](std::string_view bytes) {
    std::string text = TextOfMethodFile(bytes);
    if (text.empty()) text = TextOfStoredMethod(bytes, document.Home());
    // The order matters: "A\r\n" loses both characters and becomes "A". One line end goes at most,
    // so "A\r\r" keeps its empty last line.
    if (text.ends_with('\n')) text.pop_back();
    if (text.ends_with('\r')) text.pop_back();
    return !text.empty() && PasteText(document, text, "Import");
  });
}

}  // namespace zv
