// What each user of a database keeps in its structure: one resource of a type, under the user's id.
#pragma once

#include "platform/base/memory.h"
#include "platform/draw/draw_types.h"

namespace zv {

Handle GetUserPseudoResource(ResType type);  // it stays the structure's; null: there is none
bool SaveUserRectResource(ResType type, const Rect& bounds);  // false: it was not written

}  // namespace zv
