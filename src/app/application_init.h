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

// Bytes for records that are kept in memory, by the user's preferences.
int32_t ComputeDataCacheSize();

struct CacheLimits {
  int32_t maximum, minimum;
  int32_t reserve;     // of the machine's memory, for others
  int16_t percentage;  // of the rest
};
int32_t ClampCacheSize(const CacheLimits& limits, int32_t physicalMemory);

}  // namespace zv
