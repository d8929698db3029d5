/*
 * Finds, opens, checks, closes, reads and writes the files that commands name by path or by
 * number. Paths first go through ColonPath, so the rest deals with one notation. A document that a
 * method keeps open is entered in gHeld by HoldDocument, under the number of its fork, and leaves
 * it through CloseDocument or at the end of its process. As numbers are used again, an entry
 * counts only while its number still stands for the same file.
 */
#include "lang/commands/language_documents.h"

#include <map>
#include <memory>
#include <tuple>

#include "lang/commands/sax_commands.h"
#include "lang/interp/process/error_dialogs.h"
#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/fork_replacer.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

// By their numbers, which may mean another file when somebody else has closed one.
struct HeldDocument {
  ProcessNumber process = 0;
  FSRef item;
};
std::map<int16_t, HeldDocument> gHeld;

// The number has to be in the table, still be open, and lead to the file that was noted when it
// was entered.
bool IsHeld(int16_t number) {
  const auto held = gHeld.find(number);
  FSRef item;
  return held != gHeld.end() && GetForkInfo(number, &item, nullptr, nullptr) == 0 &&
         held->second.item == item;
}

void CloseDocumentsOf(ProcessNumber process) {
  std::erase_if(gHeld, [&](const auto& held) {
    if (held.second.process != process) return false;
    // The number now belongs to another file or to none. The entry goes, but nothing is closed, or
    // somebody else would lose an open file.
    if (!IsHeld(held.first)) return true;
    std::ignore = EndXmlSaxDocument(held.first);  // else the next one of this number would go on
    FSClose(held.first);
    return true;
  });
}

// Compares the beginnings of full paths. When the folder or either path can't be had, the answer
// is false.
bool LiesIn(const FSRef& item, int32_t location) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(location, false);
  VText path, above;
  if (!folder || !FSRefToHFSPath(item, path)) return false;
  folder->GetPath(above);
  return !above.IsEmpty() && path.BeginsWith(above);
}

std::u16string FullPath(std::string_view path) {
  std::u16string full;
  // A path without a colon settles the first test, so path[0] is read only when there is at least
  // one character.
  if (path.find(':') == path.npos || path[0] == ':') {
    int16_t volume = 0;
    int32_t folder = 0;
    FindLastPathColon(":", volume, folder);
    const VFolder start(volume, folder);
    full = std::u16string_view(UniView(start.GetPathText()));
    // Takes off one leading colon at most: ":Data:a" becomes the path of the starting folder
    // followed by "Data:a".
    path.remove_prefix(path.starts_with(':'));
  }
  std::u16string rest;
  TextToUnicode(path, kTextEncodingMacRoman, rest);
  return full + rest;
}

bool IsPathTooLong(PView path, int16_t message) {
  constexpr size_t kLongestChosenPath = 254;
  if (path.size() <= kLongestChosenPath) return false;
  ReportFileError(message, kErrBadName, path);
  return true;
}

}  // namespace

OSErr FindItem(std::string_view given, FSRef& item) {
  constexpr size_t kLongestPath = 255;
  // The limit applies to the path after the change to colons, not to what was given.
  const std::string path = ColonPath(given);
  if (path.size() > kLongestPath) return kErrBadName;
  return path.empty() ? kErrNotFound : RefFromColonPath(FullPath(path), &item);
}

OSErr FindItemPlace(std::string_view given, ItemPlace& place) {
  const std::string colons = ColonPath(given);
  std::string_view path = colons;
  // A closing colon marks a folder, not an empty name: "Disk:Data:" gives the name "Data" in the
  // folder "Disk:".
  if (path.ends_with(':')) path.remove_suffix(1);
  const size_t colon = path.rfind(':');
  const std::string_view folder = colon == path.npos ? ":" : path.substr(0, colon + 1);
  // The name is filled in before the other checks, so it may have changed even when the call
  // fails.
  if (!TextToUnicode(path.substr(colon + 1), kTextEncodingMacRoman, place.name)) return kErrBadName;
  // Measured without the closing colon, so 256 characters that end in one still pass.
  if (path.size() > 255) return kErrBadName;
  return FindItem(folder, place.folder);
}

std::optional<ChosenDocument> ChooseDocument(const DocumentToOpen& what, int16_t message) {
  DocumentToOpen wanted = what;
  const std::string path = ColonPath(what.path);
  // Nothing is chosen when the converted path has more than 254 characters, and the message has
  // been shown by then.
  if (IsPathTooLong(wanted.path = path, message)) return std::nullopt;
  return SelectDocumentToOpen(wanted);
}

std::optional<ChosenDocument> ChooseNewDocument(const DocumentToSave& what, int16_t message) {
  DocumentToSave wanted = what;
  const std::string path = ColonPath(what.path);
  if (IsPathTooLong(wanted.path = path, message)) return std::nullopt;
  return SelectDocumentToSave(wanted);
}

OSErr CheckDocument(int32_t number) {
  // The range is tested on the full number. Once narrowed to 16 bits, 65541 would pass for
  // document 5.
  const bool isFork = number >= kFirstForkNumber && number <= kLastForkNumber;
  const auto document = static_cast<int16_t>(number);
  FSRef item;
  HFSUniStr255 fork;
  if (!isFork || GetForkInfo(document, &item, &fork, nullptr) != 0) return kErrBadFileNumber;
  // Held documents are accepted before the tests below, so a method may work on a file in the
  // program's folders if it holds it.
  if (IsHeld(document)) return 0;
  int16_t resources = 0;
  // The data fork has an empty name, so a name means another fork. The second test catches a file
  // whose resources are open under a different number.
  const bool holdsResources = fork.length > 0 || FSResourceFileAlreadyOpen(item, &resources);
  const bool isOurs = LiesIn(item, kClientLocalFolder) || LiesIn(item, kPreferencesFolder);
  return holdsResources || isOurs ? kErrBadFileNumber : OSErr{0};
}

void InstallLanguageDocuments() { AtProcessEnd(kCloseDocumentsStep, CloseDocumentsOf); }

void HoldDocument(int16_t number) {
  HeldDocument held{gProcesses.Current(), {}};
  GetForkInfo(number, &held.item, nullptr, nullptr);
  gHeld[number] = held;
  // By the end of the run the method may have closed the document and the number may have gone to
  // another file. Comparing the items keeps that one open.
  PutBackAfterRun(nullptr, [number, held] {
    const auto still = gHeld.find(number);
    if (still != gHeld.end() && still->second.item == held.item) CloseDocument(number);
  });
}

OSErr CloseDocument(int32_t number) {
  // Has to come before the entry is erased, because a held document can owe its acceptance to that
  // entry.
  if (const OSErr error = CheckDocument(number)) return error;
  gHeld.erase(static_cast<int16_t>(number));
  const auto document = static_cast<int16_t>(number);
  // The XML is ended while the fork is still open. If that fails the fork is closed all the same,
  // and the answer is an input/output error even when closing went well.
  const bool isWhole = EndXmlSaxDocument(document);
  const OSErr error = FSClose(document);
  return isWhole ? error : OSErr{kErrInputOutput};
}

OSErr FindDocument(std::string_view given, FSSpec& file) {
  const std::string path = ColonPath(given);
  int16_t volume = 0;
  int32_t folder = 0;
  FindLastPathColon(path, volume, folder);
  return path.empty() ? kErrNotFound : FSSpecToFSRef(volume, folder, path, file);
}

OSErr ReadDocument(const FSSpec& file, std::string& bytes, bool isResourceFork) {
  int16_t fork = 0;
  OSErr error =
      isResourceFork ? FSpOpenRF(file, kPermRead, &fork) : FSpOpenDF(file, kPermRead, &fork);
  if (error) return error;
  error = ReadWholeFork(fork, &bytes);
  // Closed whether or not the reading worked; the answer is the error of the reading, not that of
  // the closing.
  FSCloseFork(fork);
  return error;
}

OSErr WriteDocument(PView given, OSType type, std::string_view bytes, DocumentFork fork) {
  const std::string path = ColonPath(given);
  WrittenFork written{.path = path,
                      .type = type,
                      .creator = gSettings.applicationCreator,
                      .isResourceFork = fork.isResourceFork,
                      .isPrivate = fork.isPrivate};
  // Fills in the volume and folder in which ReplaceFork is to work, so it has to come first.
  FindLastPathColon(path, written.volume, written.folder);
  return ReplaceFork(written, bytes);
}

}  // namespace zv
