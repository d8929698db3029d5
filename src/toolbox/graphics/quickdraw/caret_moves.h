// Where the caret goes in a text field with the arrow keys. Offsets count characters from 0.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/ui/text_edit.h"

namespace zv {

// In the script of the port's font.
bool IsInsideCharacter(std::string_view text, int32_t offset);

// To the beginning of a word, or of what stands between words; and to the end of one.
int32_t TEWordLeft(int32_t offset, const TERec& field);
int32_t TEWordRight(int32_t offset, const TERec& field);
int32_t TECharLeft(int32_t offset, const TERec& field);
int32_t TECharRight(int32_t offset, const TERec& field);
// The start of the offset's line; with `toEnd` that of the next one, on the last line its own.
int32_t TELineBoundary(const TERec& field, bool toEnd, int32_t offset);

}  // namespace zv
