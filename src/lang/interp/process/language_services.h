// What the language does for the rooms below it.
#pragma once

#include <cstdint>

namespace zv {

// Fills LanguageHost, but for running code.
void InstallLanguageServices();

// The system variables of the process that methods look at: OK := ProcessOK, and ERROR.
void SetOKVariable();
void SetERRORVariable(int16_t code);

}  // namespace zv
