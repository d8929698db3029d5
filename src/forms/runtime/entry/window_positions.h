// Where each user has left the window of a form. The structure keeps that for the forms whose
// window some method has asked to be remembered.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/draw/draw_types.h"

namespace zv {

// `content` is global. Nothing happens for other forms, or when the structure refuses it.
void StoreFormWindowPosition(int16_t form, int16_t user, const Rect& content);
// Where the user has left it. From now on that of the form is remembered. Nothing: he hasn't yet.
std::optional<Rect> RememberFormWindowPosition(int16_t form, int16_t user);

}  // namespace zv
