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
std::string ExpandPageTags(std::string_view page, const PageIdentity& identity);

}  // namespace zv
