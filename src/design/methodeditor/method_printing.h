// A method on paper: all of its lines, whatever is folded, with the date, its name and the number
// on each page.
#pragma once

#include "design/methodeditor/method_document.h"
#include "shell/printing/document_print_session.h"

namespace zv {

// Asks the user how. The session keeps what he has chosen.
void PrintMethod(const ME_Document& document, PView name, VPrintSession& session);

}  // namespace zv
