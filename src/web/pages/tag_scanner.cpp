/*
 * Finds tags in the text of a page and pairs the opening tag of a block with its end. FindPageTag
 * gives whichever comes first, a bracket from FindBracket or a comment that ReadComment recognizes
 * by kForms. FindBlock calls it again and again, counting nested blocks. Nothing is copied: the
 * contents are views into the page, and the places are offsets in it, so both become invalid once
 * the page's text changes.
 */
#include "web/pages/tag_scanner.h"

#include <algorithm>

#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr std::string_view kCommentStart = "<!--", kCommentEnd = "-->";

// Behind "<!--". The first that fits counts.
struct TagForm {
  // Compared without regard to case, right behind "<!--". A blank at its end is part of it: "ZvVAR
  // x" fits, "ZvVARx" doesn't.
  std::string_view opening;
  TagKind kind;
};
constexpr TagForm kForms[] = {
    {"ZvVAR ", TagKind::kValue},
    {"#ZvVAR ", TagKind::kValue},
    {"ZvHTMLVAR ", TagKind::kHtmlValue},
    {"#ZvHTMLVAR ", TagKind::kHtmlValue},
    {"ZvACTION/", TagKind::kAction},
    {"ZvSCRIPT/", TagKind::kScript},
    {"#ZvSCRIPT /", TagKind::kScript},
    {"#ZvSCRIPT/", TagKind::kScript},
    {"ZvINCLUDE ", TagKind::kInclude},
    {"#ZvINCLUDE ", TagKind::kInclude},
    {"ZvIF ", TagKind::kIf},
    {"#ZvIF ", TagKind::kIf},
    {"ZvELSE", TagKind::kElse},
    {"#ZvELSE", TagKind::kElse},
    {"ZvENDIF", TagKind::kEndIf},
    {"#ZvENDIF", TagKind::kEndIf},
    {"ZvLOOP ", TagKind::kLoop},
    {"#ZvLOOP ", TagKind::kLoop},
    {"ZvENDLOOP", TagKind::kEndLoop},
    {"#ZvENDLOOP", TagKind::kEndLoop},
};

// Relies on the order of TagKind: blocks stand from kIf to the end, so a kind that is no block
// belongs before kIf.
bool IsBlockTag(TagKind kind) { return kind >= TagKind::kIf; }

size_t FindIgnoringCase(std::string_view text, std::string_view word, size_t from) {
  const auto found = std::search(text.begin() + static_cast<ptrdiff_t>(std::min(from, text.size())),
                                 text.end(), word.begin(), word.end(), [](char a, char b) {
                                   return EqualIgnoringCase({&a, 1}, {&b, 1});
                                 });
  return found == text.end() ? text.npos : static_cast<size_t>(found - text.begin());
}

// "<!--ZvVAR a-->" at place 0 gives the content "a" and the end 14: 4 for the opening, 7 for the
// text, 3 for the closing. A comment that fits no form keeps kNone, but its end is set, so the
// search can go on behind it.
PageTag ReadComment(std::string_view page, size_t start) {
  PageTag tag{.start = start};
  const std::string_view inner = page.substr(start + kCommentStart.size());
  const size_t end = inner.find(kCommentEnd);
  tag.isClosed = end != inner.npos;
  tag.end = tag.isClosed ? start + kCommentStart.size() + end + kCommentEnd.size() : page.size();
  const std::string_view text = inner.substr(0, end);
  for (const TagForm& form : kForms) {
    if (!EqualIgnoringCase(text.substr(0, form.opening.size()), form.opening)) continue;
    tag.kind = form.kind;
    tag.content = text.substr(form.opening.size());
    break;
  }
  return tag;
}

// Scripts and applets have brackets of their own.
size_t SkipProgram(std::string_view page, size_t bracket, size_t from) {
  constexpr std::string_view kPrograms[][2] = {{"<script>", "</script>"},
                                               {"<applet>", "</applet>"}};
  for (const auto& [open, close] : kPrograms) {
    const size_t start = FindIgnoringCase(page, open, from);
    // Also true if there is no such program, as npos is greater than any place.
    if (start > bracket) continue;
    const size_t end = FindIgnoringCase(page, close, start);
    if (end != page.npos && end > bracket) return end;
  }
  return bracket;
}

// A value reaches from '[' to the next ']', without nesting. "[a]" at place 5 ends at 8. A '['
// without a ']' behind it is no tag, and none can follow.
std::optional<PageTag> FindBracket(std::string_view page, size_t from) {
  for (size_t start = page.find('[', from); start != page.npos; start = page.find('[', start)) {
    if (const size_t behind = SkipProgram(page, start, from); behind != start) {
      start = behind;
      continue;
    }
    const size_t end = page.find(']', start);
    if (end == page.npos) return {};
    return PageTag{.kind = TagKind::kValue,
                   .isBracket = true,
                   .start = start,
                   .end = end + 1,
                   .content = page.substr(start + 1, end - start - 1)};
  }
  return {};
}

}  // namespace

std::optional<PageTag> FindPageTag(std::string_view page, size_t from, bool brackets) {
  const std::optional<PageTag> bracket = brackets ? FindBracket(page, from) : std::nullopt;
  for (size_t start = page.find(kCommentStart, from); start != page.npos;) {
    if (bracket && bracket->start < start) return bracket;
    const PageTag tag = ReadComment(page, start);
    // With brackets in use, a comment such as ZvVAR is passed over like ordinary HTML, while ZvIF
    // and ZvLOOP still count.
    const bool counts = tag.kind != TagKind::kNone && (!brackets || IsBlockTag(tag.kind));
    if (counts || !tag.isClosed) return tag;
    start = page.find(kCommentStart, tag.end);
  }
  return bracket;
}

// Only tags of the opening's own kind change the depth. In IF, IF, ELSE, ENDIF, ELSE, ENDIF the
// first ELSE is met at depth 2 and left to the inner block; the second is met at depth 1 and
// taken, and the last ENDIF brings the depth to 0. Pass the same `brackets` that found the opening
// tag.
std::optional<PageBlock> FindBlock(std::string_view page, const PageTag& opening, bool brackets) {
  const bool isLoop = opening.kind == TagKind::kLoop;
  const TagKind begin = opening.kind, end = isLoop ? TagKind::kEndLoop : TagKind::kEndIf;
  PageBlock block;
  int depth = 1;
  for (auto tag = FindPageTag(page, opening.end, brackets); tag;
       tag = FindPageTag(page, tag->end, brackets)) {
    if (tag->kind == begin) {
      ++depth;
    } else if (tag->kind == TagKind::kElse && !isLoop && depth == 1 && !block.otherwise) {
      block.otherwise = tag;
    } else if (tag->kind == TagKind::kEndLoop) {
      block.hasLoop = true;
    }
    if (tag->kind == end && --depth == 0) {
      block.end = *tag;
      return block;
    }
  }
  // The text ran out before the depth reached 0. An unclosed comment ends with the page, so it
  // leads here too.
  return {};
}

}  // namespace zv
