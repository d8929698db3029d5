/*
 * Moves whole documents between disk and memory for callers that know their formats. When reading,
 * a document is found by path or chosen by the user, loaded in one piece and handed to the
 * caller's `take`, whose refusal is reported like a read error. When writing, the complete bytes
 * go to ReplaceFork in one call. A DocumentVersion in the request links the two: it keeps a hash
 * of what was last read or stored, and a later write to a given path compares the file with it
 * first.
 */
#include "shell/user_documents.h"

#include "lang/interp/process/document_choice.h"
#include "net/link/language_host.h"
#include "platform/base/bytes.h"
#include "resources/shell/documents.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stream.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/fork_replacer.h"

namespace zv {
namespace {

// 64 << 20 is 67,108,864 bytes; a document of exactly this size still passes, since ReadWhole
// refuses only larger ones.
constexpr int64_t kLongestDocument = 64 << 20;  // labels and reports may hold pictures

void ShowFileError(int16_t message, int32_t error, PView name) {
  gLanguageHost.ShowErrorTextWithDetail(message, static_cast<int16_t>(error), name);
}

// The size is checked before the buffer grows, so an oversized file costs no memory. `longest`
// must not exceed INT32_MAX, because the size is narrowed to int32_t for GetData. An empty file
// succeeds with empty bytes and without a read.
int32_t ReadWhole(VFile& file, std::string& bytes, int64_t longest = kLongestDocument) {
  if (const int32_t error = file.Open(StreamFile::kRead); error != 0) return error;
  const int64_t size = file.GetSize();
  if (size < 0 || size > longest) return kPastEndOfBytes;
  bytes.resize(static_cast<size_t>(size));
  auto count = static_cast<int32_t>(size);
  const int32_t error = size == 0 ? 0 : file.GetData(bytes.data(), count);
  file.Close();
  return error;
}

bool IsMissing(int32_t error) { return error == kErrNotFound || error == kStreamNothingThere; }

// Mails and other disks keep only the name of a document, so its ending tells what it is.
std::string NameToPropose(PView name, OSType type) {
  std::string proposed(name);
  const OSType extension = gFileTypes.ExtensionOf(type);
  // An empty name stays empty, so that no bare ending is proposed, and a name that already has the
  // ending doesn't get it twice.
  if (name.empty() || extension == 0 || GetExtensionCodeOfName(VMacStr<63>(name)) == extension)
    return proposed;
  proposed += '.';
  // The characters are packed from the highest byte down, and a zero byte ends them. 0x74787400
  // gives "txt": shifts 24, 16 and 8 each append one, and at shift 0 the loop stops.
  for (int shift = 24; shift >= 0 && extension >> shift & 0xFF; shift -= 8)
    proposed += static_cast<char>(extension >> shift);
  return proposed;
}

}  // namespace

// Only the hash is kept, not the bytes. std::hash needs to agree with itself only within one run
// of the program, so this value can't be stored for the next.
void DocumentVersion::Take(std::string_view bytes) { fHash = std::hash<std::string_view>()(bytes); }

// With no version taken there is nothing to compare, and the file isn't opened. A missing file has
// nothing to lose. Other read errors lead to the question, just as changed bytes do, because the
// contents couldn't be compared.
bool DocumentVersion::MayReplace(const FSSpec& file) const {
  if (!fHash) return true;
  VFile document(file);
  std::string bytes;
  // Under the usual limit, a file above 64 MB would fail to load, and the user would be asked even
  // if nobody had changed it.
  const int32_t error = ReadWhole(document, bytes, INT32_MAX);  // pages may be larger
  if (IsMissing(error)) return true;
  if (error == 0 && std::hash<std::string_view>()(bytes) == fHash) return true;
  return AlertDanger(nullptr, kAskWriteOverDocumentText, {PView(file.name)});
}

bool ReadUserDocument(const UserDocument& kind,
                      const std::function<bool(std::string_view bytes)>& take, PStr<255>* path) {
  const std::optional<ChosenDocument> chosen =
      SelectDocumentToOpen({.path = kind.path, .kind = kind.type, .setDocument = false});
  if (!chosen) return false;
  VFile file(chosen->file);
  std::string bytes;
  int32_t error = ReadWhole(file, bytes);
  // From here a refusal by `take` is an error like the others, so the path and the version below
  // are set only for bytes that the caller has accepted.
  if (error == 0 && !take(bytes)) error = kPastEndOfBytes;
  if (error != 0) ShowFileError(kind.readError, error, PView(chosen->file.name));
  if (error == 0 && path) *path = chosen->path;
  if (error == 0 && kind.version) kind.version->Take(bytes);
  return error == 0;
}

// `path` takes the place of kind.path, which isn't looked at. A missing document is answered
// without a message, so the caller decides what that means; for kFailed the message has been
// shown.
NamedDocument ReadNamedDocument(const UserDocument& kind, PView path,
                                const std::function<bool(std::string_view bytes)>& take) {
  const std::optional<ChosenDocument> named =
      SelectDocumentToOpen({.path = path, .kind = kind.type, .setDocument = false});
  if (!named) return NamedDocument::kMissing;
  VFile file(named->file);
  std::string bytes;
  const int32_t error = ReadWhole(file, bytes);
  if (IsMissing(error)) return NamedDocument::kMissing;
  if (error == 0 && take(bytes)) return NamedDocument::kRead;
  // An error of 0 here means that the file was read but `take` refused it.
  ShowFileError(kind.readError, error != 0 ? error : kPastEndOfBytes, PView(named->file.name));
  return NamedDocument::kFailed;
}

bool WriteUserDocument(const UserDocument& kind, PStr<63>& name, std::string_view bytes,
                       PStr<255>* path) {
  const std::string proposed = NameToPropose(name, kind.type);
  const std::optional<ChosenDocument> chosen = SelectDocumentToSave(
      {.path = kind.path, .defaultName = proposed, .type = kind.type, .setDocument = false});
  if (!chosen) return false;
  const FSSpec& place = chosen->file;
  const bool isChosen = kind.path.empty();  // then he has been asked
  // Refusing here leaves both the file and the caller's `name` as they were.
  if (!isChosen && kind.version && !kind.version->MayReplace(place)) return false;
  // This precedes the write because ReplaceFork and the error message use it. The caller therefore
  // gets the new name even when the write fails.
  name = PView(place.name);
  const int32_t error = ReplaceFork({.volume = place.vRefNum,
                                     .folder = place.parID,
                                     .path = name,
                                     .type = kind.type,
                                     .creator = gSettings.applicationCreator,
                                     .isPrivate = kind.isPrivate},
                                    bytes);
  if (error != 0) ShowFileError(kind.writeError, error, name);
  if (error == 0 && path) *path = chosen->path;
  // Without this, the next write to the same path would take the program's own bytes for somebody
  // else's change and ask.
  if (error == 0 && kind.version) kind.version->Take(bytes);
  return error == 0;
}

}  // namespace zv
