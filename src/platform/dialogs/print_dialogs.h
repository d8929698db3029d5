// The dialogs that ask how to print. For the printing sources alone.
#pragma once

#include "platform/dialogs/print_objects.h"
#include "platform/dialogs/print_printers.h"

namespace zv {

// False: cancelled, and nothing is changed.
bool AskForPageLayout(PageLayout& layout, CFOwned<PMPrinterObject>& printer);
bool AskForPrintChoices(PrintChoices& choices, CFOwned<PMPrinterObject>& printer);

}  // namespace zv
