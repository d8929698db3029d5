// The printers of the machine, and the programs that know them. For the printing sources alone.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "platform/dialogs/print_objects.h"

namespace zv {

struct PMPrinterObject : CFObject {
  CFOwned<CFString> id, name;  // callers may keep them longer than the printer
};

struct PaperSize {
  const char* name;
  int width, height;  // points
};
std::span<const PaperSize> PaperSizes();

// The file printer first, then the queues of the printing system.
std::vector<CFOwned<PMPrinterObject>> AllPrinters();
CFOwned<PMPrinterObject> DefaultPrinter();
CFOwned<PMPrinterObject> FindPrinter(const CFString& id);  // null: there is no such printer

// Its exit status; -1 when it is missing, takes longer than a minute, or `goesOn` answers false,
// which is asked again and again.
int RunPrintProgram(const std::string& program, const std::vector<std::string>& arguments,
                    const std::function<bool()>& goesOn);

}  // namespace zv
