// What other programs hand over as dropped text: UTF-8 as a rule, or one of the mistakes that they
// and the window system make of it.
#pragma once

#include <string>
#include <string_view>

namespace zv {

std::u16string ReadDroppedText(std::string_view bytes);

}  // namespace zv
