// Documents that lie on other web servers.
#pragma once

#include <string>
#include <string_view>

namespace zv {

struct FetchedDocument {
  std::string bytes;
  std::string problem;  // why there are none
};
// Follows redirections, but not from an encrypted server to one that isn't. The password goes to
// its own server only.
FetchedDocument FetchDocument(std::string_view address);

}  // namespace zv
