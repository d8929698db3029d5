#pragma once

#include <cstdint>

namespace zv {

class VFolder;

// These three once and in this order, when the toolbox runs.

// Who the program is, and where its windows go.
void InitStartupDefaults();
// The file of the help texts, which stays open but doesn't become the current one. -1: none.
int16_t OpenApplicationResourceFile();
// What the program reads from its resources and the machine.
void InitApplication();

// Opens the files in the extensions folder whose resources go before the program's. Searches then
// begin in the first of them by name.
void ScanBusinessKitFiles(const VFolder& extensions);

}  // namespace zv
