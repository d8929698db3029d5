// The dialog in which the user chooses documents for a method.
#pragma once

#include <memory>
#include <vector>

#include "toolbox/core/pstring.h"
#include "toolbox/system/files/dialog_filter.h"
#include "toolbox/system/files/file.h"

namespace zv {

enum DocumentOption : int32_t {
  kSeveralDocuments = 1,
  kOpensPackages = 2,
  kShowsPackagesAsFiles = 4,
  kKeepsAliases = 8,
  kBelongsToWindow = 16,
};

struct DocumentsToSelect {
  // Where the dialog begins: a folder, else a path; without either, or when there is none, in the
  // user's documents.
  const VFolder* folder = nullptr;
  PView path;
  // Not 0: it begins where the last dialog with this number has ended, whatever `path` says.
  int32_t rememberedAs = 0;
  // Types and extensions, "TEXT;.txt;.database;*". An extension has a full stop, "*" is all files.
  PView types;
  PView title;
  int32_t options = 0;  // DocumentOption
};
// From the first extension on, all that follow are extensions. Types that nobody knows are made for
// the dialog.
void AddDocumentTypes(PView types, VGetFileDialogFilter& filter);

// False: the user chose none.
bool SelectDocumentsDialog(const DocumentsToSelect& what,
                           std::vector<std::unique_ptr<VFile>>& documents);

}  // namespace zv
