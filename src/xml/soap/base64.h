// Base64, of texts and of handles.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/memory.h"

namespace zv {

// Documents take lines of 60 characters; a header field is a single one.
enum class Base64Lines : bool { kOne, kSeveral };
std::string EncodeBase64(std::string_view bytes, Base64Lines lines = Base64Lines::kOne);
// Blanks and line ends don't count. None: the text isn't Base64.
std::optional<std::string> DecodeBase64(std::string_view text);

// New handles. Null: there is no memory for it, or the text isn't Base64. Nothing, and a null
// handle, give an empty one.
OwnedHandle EncodeBase64Handle(Handle bytes);  // in several lines
OwnedHandle DecodeBase64Handle(Handle text);

}  // namespace zv
