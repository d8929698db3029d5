#pragma once

#include <string>

namespace zv {

// Packs a folder as servers hand it to clients, which unpack it under its own name. Throws what
// went wrong, and leaves no half archive then.
void PackBundle(const std::string& bundle, const std::string& archive);

}  // namespace zv
