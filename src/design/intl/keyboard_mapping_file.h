// "KeyboardMapping.xml" in the extensions folder: which keyboard layout goes with each language.
#pragma once

#include <cstdint>

#include "toolbox/system/intl/keyboard_manager.h"
#include "zvplugin.h"

namespace zv {

// The language that the file forces on the program, for ToolboxInit; kDefaultDialect: none. The
// toolbox need not run yet.
int32_t LoadMappingFile();

// Without a readable file: no entries, of version kNoKeyboardFile.
VKeyboardSettings ReadMappings();
void WriteMappingFile(const VKeyboardSettings& settings);  // a damaged file stays as it is

// The toolbox's calls about its keyboard. False: the selector is another's.
bool AnswerKeyboardCall(int16_t selector, HostCallBlock& call);

}  // namespace zv
