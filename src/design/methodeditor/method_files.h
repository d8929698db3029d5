// Methods as texts in files, which people, `formcomp` and other databases read.
#pragma once

#include "design/methodeditor/method_document.h"

namespace zv {

// The user chooses the file. In UTF-8, with a line feed behind each line.
void ExportMethod(const ME_Document& document, PView name);
// At the caret. Also texts in the program's own characters, and with other line ends.
void ImportMethod(ME_Document& document);

// Empty: these bytes are no text.
std::string TextOfMethodFile(std::string_view bytes);

}  // namespace zv
