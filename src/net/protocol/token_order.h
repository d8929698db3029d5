// Tokenised code in the other byte order.
#pragma once

#include <span>

namespace zv {

// Whole records of a line. False: they make no sense from some point on, and the rest stays as it
// is. `incoming`: the code is in the other order now.
bool SwapTokenStream(bool incoming, std::span<char> tokens);
// The same of a line with its header.
bool SwapCodeLine(bool incoming, std::span<char> line);

}  // namespace zv
