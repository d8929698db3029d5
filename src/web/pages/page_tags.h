// Expands the tags of a page. What can't be expanded shows as a text that says why; the rest of the
// page is there all the same.
#pragma once

#include <string>
#include <string_view>

namespace zv {

// `path`: of the file on disk, which may not include itself. An included page includes no others.
struct PageIdentity {
  std::string path;
  bool isIncluded = false;
};
// False: the process must stop, the page fills the memory, or nobody waits for it any more. Half a
// page would show how it is written.
[[nodiscard]] bool ExpandPageTags(std::string& page, const PageIdentity& identity);

}  // namespace zv
