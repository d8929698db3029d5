// The printers of the machine, and the programs that know them. For the printing sources alone.
#pragma once

#include <string>
#include <vector>

#include "platform/print_objects.h"

namespace zv {

struct PMPrinterObject : CFObject {
  CFOwned<CFString> id, name;  // callers may keep them longer than the printer
};

CFOwned<PMPrinterObject> DefaultPrinter();
CFOwned<PMPrinterObject> FindPrinter(const CFString& id);  // null: there is no such printer

// Its exit status; -1 when it is missing or takes longer than a minute. `output` may be null.
int RunPrintProgram(const std::string& program, const std::vector<std::string>& arguments,
                    PMIdleProc idle, std::string* output = nullptr);

}  // namespace zv
