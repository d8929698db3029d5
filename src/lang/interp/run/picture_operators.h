// Operators that move, scale and join pictures.
#pragma once

#include "lang/values/value_ops.h"
#include "platform/base/types.h"

namespace zv {

// Ends the data of every picture of the language.
struct PictureTrailer {
  be16 top, left;  // where it lies when another picture is laid over it
  be16 carried;    // kept, and used by nobody here
};
static_assert(sizeof(PictureTrailer) == 6);

constexpr int16_t kNoPictureOperator = 70;

// Both leave the empty picture where there is nothing to show. The result is undefined before.
void ApplyPictureNumberOperator(const TypedValue& picture, double number, uint8_t code,
                                TypedValue& result);
// Answers 0 or the runtime error.
int16_t ApplyPicturePictureOperator(const TypedValue& left, const TypedValue& right, uint8_t code,
                                    TypedValue& result);

}  // namespace zv
