/*
 * Reads and writes whole documents as strings of bytes, with the user choosing the file and being
 * told of errors. Reading goes from the open dialog through ReadWhole; writing goes from the save
 * dialog through Replace, which fills a second file before it touches the chosen one. A cancelled
 * dialog ends either call without a message, while a failing file call shows the one that the kind
 * of document gives.
 */
#include "forms/runtime/userenv/user_documents.h"

#include "lang/interp/process/document_choice.h"
#include "net/link/language_host.h"
#include "platform/base/bytes.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

// In bytes, 1,048,576. A file of just this length is still read; the limit also keeps the size
// within the int32_t that GetData takes.
constexpr int64_t kLongestDocument = 1 << 20;

void ShowFileError(int16_t message, int32_t error, const VFile& file) {
  VText name;
  file.GetName(name);
  PStr<255> detail;
  name.ToPString(detail);
  gLanguageHost.ShowErrorTextWithDetail(message, static_cast<int16_t>(error), detail);
}

int32_t ReadWhole(VFile& file, std::string& bytes) {
  if (const int32_t error = file.Open(StreamFile::kRead); error != 0) return error;
  const int64_t size = file.GetSize();
  if (size < 0 || size > kLongestDocument) return kPastEndOfBytes;
  bytes.resize(static_cast<size_t>(size));
  auto count = static_cast<int32_t>(size);
  // An empty document counts as read: it gives an empty string, which callers can tell from the
  // nothing of a cancelled choice.
  const int32_t error = size == 0 ? 0 : file.GetData(bytes.data(), count);
  file.Close();
  return error;
}

// Beside the old document, which then gives way.
int32_t Replace(VFile& document, std::string_view bytes) {
  VText name;
  document.GetName(name);
  VText beside(name);
  beside.AppendUniChar(u'~');
  VFile written(*document.GetParentFolder(), beside, document.GetType(), document.GetCreator());
  int32_t error = written.Create(true);
  if (error == 0) error = written.PutData(bytes.data(), static_cast<int32_t>(bytes.size()));
  if (const int32_t closing = written.Close(); error == 0) error = closing;
  // Reached only with the new bytes written and closed, so a write that fails leaves the old
  // document alone.
  if (error == 0 && document.Exists()) error = document.Delete();
  if (error == 0) error = written.Rename(name);
  if (error != 0) written.Delete();
  return error;
}

}  // namespace

std::optional<std::string> ReadUserDocument(const UserDocument& kind) {
  const std::optional<ChosenDocument> chosen =
      SelectDocumentToOpen({.kind = kind.type, .setDocument = false});
  if (!chosen) return {};
  VFile file(chosen->file);
  std::string bytes;
  if (const int32_t error = ReadWhole(file, bytes); error != 0) {
    ShowFileError(kind.readError, error, file);
    return {};
  }
  return bytes;
}

bool WriteUserDocument(const UserDocument& kind, PStr<63>& name, std::string_view bytes) {
  constexpr int16_t kPrompts = 31, kSavePrompt = 1;
  const std::optional<ChosenDocument> chosen =
      SelectDocumentToSave({.defaultName = name,
                            .type = kind.type,
                            .setDocument = false,
                            .prompt = GetIndexedString(kPrompts, kSavePrompt)});
  if (!chosen) return false;
  VFile file(chosen->file, kind.type, gSettings.applicationCreator);
  VText chosenName;
  file.GetName(chosenName);
  // The caller's name changes before anything is written, so it is the chosen one even if the
  // writing fails.
  chosenName.ToPString(name);
  const int32_t error = Replace(file, bytes);
  if (error != 0) ShowFileError(kind.writeError, error, file);
  return error == 0;
}

}  // namespace zv
