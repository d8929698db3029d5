// The names and numbers of the fonts that users choose from.
#pragma once

#include <cstdint>

#include "toolbox/core/array_kinds.h"

namespace zv::VSystem {

void LoadFonts();  // the program's own ones too

// In the order of the names, which is the same in both arrays. Hidden fonts are left out.
VArrayString& GetFontNames();
VArrayString& GetFontDisplayNames();

int16_t GetFontNumber(const VString& name);       // 0: unknown
void GetFontName(int16_t number, VString& name);  // 0 system font, 1 application font

}  // namespace zv::VSystem
