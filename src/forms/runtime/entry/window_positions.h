// Where each user has left the window of a form. The structure keeps that for the forms whose
// window some method has asked to be remembered.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

// `content` is global. Nothing happens for other forms, or when the structure refuses it.
void StoreFormWindowPosition(int16_t form, int16_t user, const Rect& content);

}  // namespace zv
