// Documents that methods read and write: named by a path, or else chosen by the user. The variable
// DOCUMENT holds the last one.
#pragma once

#include <optional>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct ChosenDocument {
  PStr<255> path;
  FSSpec file;
  OSType platformType = 0;  // of a document that the user chose
};

struct DocumentToSave {
  PView path;  // none: the user is asked
  PView defaultName;
  bool alwaysAsk = false;  // also with a path, in whose folder the dialog then begins
  OSType type = "TEXT"_4;
  bool create = false;  // the file that the path names; an existing one is replaced
  bool setDocument = true;
  PView prompt;
};
// None: the user cancelled, or the path is too long. `error` tells how creating went.
constexpr int16_t kDocumentToBeCreated = -666;
std::optional<ChosenDocument> SelectDocumentToSave(const DocumentToSave& what,
                                                   int16_t* error = nullptr);

constexpr OSType kPagesAndImages = "CTD+"_4;  // all that can be put on a page with charts

struct DocumentToOpen {
  PView path;
  OSType kind = 0;  // a type, or one of the codes that stand for several; 0: all files
  PView prompt;
  bool folder = false;
  bool attachToWindow = false;  // the dialog belongs to the front document
  bool setDocument = true;
};
// Whether a file that is named by its path exists, opening it tells.
std::optional<ChosenDocument> SelectDocumentToOpen(const DocumentToOpen& what);

void SetDocumentVariable(PView path);

}  // namespace zv
