// Finds the tags that authors of pages write into comments of HTML, or between brackets.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace zv {

enum class TagKind : uint8_t {
  kNone,
  kValue,      // <!--ZvVAR expression-->, or [expression]
  kHtmlValue,  // as it is: <!--ZvHTMLVAR expression-->
  kAction,     // <!--ZvACTION/method/text-->
  kScript,     // <!--ZvSCRIPT/method/text-->
  kInclude,    // <!--ZvINCLUDE file-->
  kIf,
  kElse,
  kEndIf,
  kLoop,
  kEndLoop,
};

struct PageTag {
  TagKind kind = TagKind::kNone;
  bool isBracket = false;
  size_t start = 0;
  size_t end = 0;            // behind it
  bool isClosed = true;      // false: its "-->" is missing, and it ends with the text
  std::string_view content;  // between the opening text and the "-->"
};

// The next tag from a place on. `brackets`: values stand in brackets, and only blocks in comments.
// An unclosed comment that is no tag is found too.
std::optional<PageTag> FindPageTag(std::string_view page, size_t from, bool brackets);

struct PageBlock {
  std::optional<PageTag> otherwise;  // its "ZvELSE"
  PageTag end;
  bool hasLoop = false;
};
// What belongs to an opening tag; none: the block has no end.
std::optional<PageBlock> FindBlock(std::string_view page, const PageTag& opening, bool brackets);

}  // namespace zv
