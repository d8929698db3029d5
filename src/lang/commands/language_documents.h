// Documents that commands read and write.
#pragma once

#include <optional>
#include <string>

#include "lang/interp/process/document_choice.h"
#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Items by the paths that methods write: the host's own, which begin with "/", and those with
// colons. What begins with ":", or has none, lies in the program's folder. A path of more than 255
// characters is -37. The item itself may be missing from a place.
OSErr FindItem(std::string_view path, FSRef& item);
struct ItemPlace {
  FSRef folder;
  std::u16string name;
};
OSErr FindItemPlace(std::string_view path, ItemPlace& place);

// See document_choice.h. A path that is too long is reported, and no dialog takes its place.
std::optional<ChosenDocument> ChooseDocument(const DocumentToOpen& what, int16_t message);
std::optional<ChosenDocument> ChooseNewDocument(const DocumentToSave& what, int16_t message);

// Documents that methods hold open are known by the numbers of their forks. They close with the
// process. -51: the number is none, or that of a file with resources or of the program's own.
OSErr CheckDocument(int32_t number);
void InstallLanguageDocuments();
void HoldDocument(int16_t number);
OSErr CloseDocument(int32_t number);

// One fork as a whole. All answer 0 or an error of the file system.
OSErr FindDocument(std::string_view path, FSSpec& file);
OSErr ReadDocument(const FSSpec& file, std::string& bytes, bool isResourceFork = false);
// See fork_replacer.h. The document becomes the program's.
struct DocumentFork {
  bool isResourceFork = false;
  bool isPrivate = false;
};
OSErr WriteDocument(PView path, OSType type, std::string_view bytes, DocumentFork fork = {});

}  // namespace zv
