// Types of documents, with the extension and the words that dialogs show for them.
#pragma once

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct DocumentType {
  OSType type = 0;
  PStr<3> extension;
  PStr<32> description;
};

// Null: it is not known. Good until another type is added.
const DocumentType* LookupFileType(OSType type);
// Nothing happens when the type is known.
void AddFileType(const DocumentType& type);
void AddFileTypesOfCurrentFile();  // the documents of a plug-in, from its resources

}  // namespace zv
