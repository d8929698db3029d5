/*
 * Turns a list of types and extensions into the filters of a file dialog, runs the dialog and
 * hands back the chosen files. SelectDocumentsDialog collects starting folder, preference key,
 * filters and options in one VGetFileDialogFilter, which has to be complete before the dialog
 * runs. AddDocumentTypes adds the filters in the order of the list.
 */
#include "lang/commands/document_dialog.h"

#include <algorithm>
#include <string>

#include "lang/interp/process/document_types.h"
#include "resources/lang/document_commands.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/window_host.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

// The whole token has to match: "*.txt" is no wildcard.
bool IsWildcard(std::string_view token) {
  constexpr std::string_view kWildcards[] = {"*", "**", "***", "****", "??^"};
  return std::ranges::count(kWildcards, token) > 0;
}

// The first character lands in the highest byte and short tokens are filled with spaces: "txt"
// becomes 0x74787420. The cast keeps characters above 127 from spilling into the other bytes.
OSType CodeOf(std::string_view token) {
  OSType code = 0;
  for (size_t i = 0; i < 4; ++i)
    code = code << 8 | (i < token.size() ? static_cast<uint8_t>(token[i]) : uint8_t{' '});
  return code;
}

PStr<255> DescriptionOf(OSType type, std::string_view token) {
  if (const DocumentType* known = LookupFileType(type)) return known->description;
  if (!gFileTypes.IsMadeForDialogs(type)) return token;
  const std::string document = TextOf(kPlainDocumentText);
  return document + " ( " + std::string(token) + " )";
}

void AddFilter(VGetFileDialogFilter& filter, PView description, OSType type) {
  filter.AddFilter(std::make_unique<VFileFilter>(VText(description), type));
}

std::unique_ptr<VFolder> FolderToBeginIn(PView path) {
  auto folder = path.empty() ? nullptr : std::make_unique<VFolder>(path);
  if (!folder || !folder->Exists()) folder = std::make_unique<VFolder>(kUserDocumentsFolder);
  return folder;
}

}  // namespace

void AddDocumentTypes(PView types, VGetFileDialogFilter& filter) {
  constexpr size_t kLongestCode = 4;
  bool areExtensions = false, offersAll = false;
  for (std::string_view rest = types; !rest.empty();) {
    std::string_view token = rest.substr(0, rest.find(';'));
    // The last token has no semicolon behind it, so one character more than its size would be too
    // many: for "TEXT" 4 are removed, not 5.
    rest.remove_prefix(std::min(token.size() + 1, rest.size()));
    areExtensions |= token.starts_with('.');
    if (token.starts_with('.')) token.remove_prefix(1);
    // A lone full stop adds no filter, but it has already switched the rest of the list to
    // extensions.
    if (token.empty()) continue;
    if (IsWildcard(token)) {
      offersAll = true;
    } else if (token.size() > kLongestCode) {
      // What doesn't fit into a four-character code is an extension in any case, even without a
      // full stop.
      auto longer = std::make_unique<VFileFilter>(VText(PView(token)));
      longer->AddExtension(VText(PView(token)));
      filter.AddFilter(std::move(longer));
    } else {
      const OSType type = areExtensions ? filter.TypeOfExtension(CodeOf(token))
                                        : filter.TypeOfPlatformType(CodeOf(token));
      AddFilter(filter, DescriptionOf(type, token), type);
    }
  }
  // Added after the loop, so it comes last and only once, however many wildcards the list has.
  if (offersAll) AddFilter(filter, GetIndexedString(kAllFilesText), kAnyFileType);
}

bool SelectDocumentsDialog(const DocumentsToSelect& what,
                           std::vector<std::unique_ptr<VFile>>& documents) {
  const bool hasFolder = what.folder || what.rememberedAs;
  // Kept in a variable up to the end of the function, because the filter is given only its bare
  // pointer.
  const std::unique_ptr<VFolder> ownFolder = hasFolder ? nullptr : FolderToBeginIn(what.path);
  VGetFileDialogFilter filter;
  filter.SetDefaultFolder(what.folder ? what.folder : ownFolder.get());
  filter.SetPreferenceKey(static_cast<OSType>(what.rememberedAs));
  if (!what.title.empty()) filter.SetMessage(VText(what.title));

  AddDocumentTypes(what.types, filter);

  filter.options.allowMultipleFiles = what.options & kSeveralDocuments;
  filter.options.allowOpenPackages = what.options & kOpensPackages;
  // Opening packages includes supporting them, so either option switches this on.
  filter.options.supportPackages = what.options & (kOpensPackages | kShowsPackagesAsFiles);
  filter.SetDontResolveAliases(what.options & kKeepsAliases);
  if (what.options & kBelongsToWindow) filter.SetParentWindow(gWindowHost.FrontDocument());
  return VSystem::RunGetFileDialog(filter, &documents) != nullptr || !documents.empty();
}

}  // namespace zv
