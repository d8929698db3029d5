// Methods in files: as texts, which people, `formcomp` and other databases read, or as they are
// stored.
#pragma once

#include "design/methodeditor/method_document.h"

namespace zv {

// The user chooses the file and its kind. Texts are in UTF-8, with a line feed behind each line.
void ExportMethod(ME_Document& document, PView name);
// At the caret. Also texts in the program's own characters, and with other line ends.
void ImportMethod(ME_Document& document);

// Empty: these bytes are no text.
std::string TextOfMethodFile(std::string_view bytes);
// The same for a stored method. `home`: the table whose fields need no brackets.
std::string TextOfStoredMethod(std::string_view bytes, const ZvFieldReference& home);

}  // namespace zv
