// The place where the user types, and what the platform itself shows there.
#pragma once

#include <string_view>

#include "platform/draw/draw_types.h"

namespace zv {

// For text editors that show their caret, with its place in the current port.
void UiNoteCaret(const Rect& caret);

// What an input method composes, underlined, until it is finished. Empty: it is.
void UiShowComposition(std::u16string_view text);

// A remark about what was typed, below the caret. The user's next key or press takes it away.
void UiShowRemark(std::u16string_view text);
void UiHideRemark();

}  // namespace zv
