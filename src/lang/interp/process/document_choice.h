// Documents that methods read and write: named by a path, or else chosen by the user. The variable
// DOCUMENT holds the last one.
#pragma once

#include "platform/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Types of documents, with the extension and the words that dialogs show for them.
bool LookupFileType(OSType type, PStr<3>* extension, PStr<32>* description);
void AddFileType(OSType type, PView extension, PView description);  // nothing when it is known

struct DocumentChoice {
  bool good = false;  // a document was named or chosen
  OSType creator = 0;
  FSSpec file{};
};

struct DocumentToSave {
  PView defaultName;
  bool alwaysAsk = false;  // also with a path, where the dialog then starts
  OSType type = "TEXT"_4;
  bool isDataFile = false;
  bool create = false;  // an existing file is replaced
  bool setDocument = true;
};
// The path comes back as it was chosen, empty when the user cancelled. The file that a path names
// is created when asked, and `error` tells how that went.
int16_t SelectDocumentToSave(PStr<255>& path, const DocumentToSave& what, DocumentChoice* choice,
                             int16_t* error = nullptr);

struct DocumentToOpen {
  OSType kind = 0;  // a type, or one of the codes that stand for several
  PView prompt;
  bool folder = false;
  bool attachToWindow = false;  // the dialog belongs to the front document
  bool setDocument = true;
};
int16_t SelectDocumentToOpen(PStr<255>& path, const DocumentToOpen& what, DocumentChoice* choice);

void SetDocumentVariable(PView path);

}  // namespace zv
