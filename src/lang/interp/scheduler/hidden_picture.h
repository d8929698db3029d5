// A picture for those who know the word. Shift must be held while its last letter is typed.
#pragma once

#include <cstdint>

namespace zv {

void ClearTypedKeys();  // at every click
void NoteTypedKey(uint8_t character);

}  // namespace zv
