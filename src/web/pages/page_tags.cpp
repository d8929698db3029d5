/*
 * Replaces the tags of a page by values, replies of methods, other pages, and parts that are
 * repeated or chosen. PageExpander works in passes: Expand copies the plain text, hands each tag
 * to ExpandTag, and is called again for the bodies of blocks, all into the one fOutput. When
 * something that was put in holds tags itself, another pass goes over the whole result. Only the
 * first pass over a file counts as the designer's text; in later ones fewer brackets may run. Once
 * MustEnd holds, the work stops and Run answers false.
 */
#include "web/pages/page_tags.h"

#include <algorithm>
#include <utility>

#include "resources/lang/errors.h"
#include "resources/lang/line_check.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/text_compare.h"
#include "web/handlers/method_urls.h"
#include "web/pages/page_links.h"
#include "web/pages/picture_urls.h"
#include "web/pages/tag_loops.h"
#include "web/pages/tag_scanner.h"
#include "web/pages/tag_values.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr size_t kLongestPage = 64 * 1024 * 1024;  // bytes
// A value that holds its own tag would make it anew in each pass. After this many the page goes
// out as it is, with the tags that are left.
constexpr int kMostPasses = 65;

// "%1" or "^" of a message stands for what is missing.
std::string MissingMessage(std::string_view missing) {
  std::string text = TextOf(kSomethingMissingText);
  const size_t place = text.find_first_of("%^");
  if (place != text.npos) text.replace(place, text[place] == '%' ? 2 : 1, missing);
  return text;
}

std::string_view WithoutBlanksBehind(std::string_view text) {
  // For a text of nothing but blanks the search gives npos, and npos + 1 is 0, so the result is
  // empty.
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

// The "<" is escaped, so the visitor sees the tag and a later pass doesn't run it again.
std::string ErrorText(std::string_view tag, std::string_view content, std::string_view message) {
  return "&lt;!--" + std::string(tag) + ' ' + WebEscapeHtml(content) +
         "--&gt; : " + WebEscapeHtml(message);
}

class PageExpander {
 public:
  explicit PageExpander(const PageIdentity& identity)
      : fIdentity(identity), fBrackets(gWebSettings.tagsAreComments == 0) {}

  bool Run(std::string& page) {
    for (int pass = 0; pass < kMostPasses; ++pass) {
      fOrigin = pass == 0 && !fIdentity.path.empty() ? TagOrigin::kFile : TagOrigin::kText;
      // Moved from at the end of the pass before, which leaves its content unspecified.
      fOutput.clear();
      fMadeTags = false;
      Expand(page);
      // Asked once more, because Expand doesn't tell whether it was broken off. The page then
      // keeps the text it had before this pass.
      if (MustEnd()) return false;
      page = std::move(fOutput);
      if (!fMadeTags) break;
    }
    return true;
  }

 private:
  // Nobody waits for the page any more, or it would fill the memory.
  bool MustEnd() const {
    return fOutput.size() > kLongestPage || gProcesses.MustStop() || gWebProcess->sendResult != 0 ||
           !HasServer();
  }

  void Expand(std::string_view page) {
    size_t position = 0;
    while (!MustEnd()) {
      const std::optional<PageTag> tag = FindPageTag(page, position, fBrackets);
      if (!tag) break;
      fOutput += page.substr(position, tag->start - position);
      if (!tag->isClosed) {
        // Nothing behind an unclosed tag is expanded in this text: the message goes in front of
        // it, and the rest is copied as it stands.
        if (!std::exchange(fHasUnclosed, true)) AppendUnclosed(*tag);
        position = tag->start;
        break;
      }
      position = ExpandTag(page, *tag);
    }
    fOutput += page.substr(position);
  }

  // Answers where the page goes on.
  size_t ExpandTag(std::string_view page, const PageTag& tag) {
    // Copied without AppendMade, so a bracket that may not run doesn't cause another pass by
    // itself.
    if (tag.isBracket && !MayRun(tag)) {
      fOutput += page.substr(tag.start, tag.end - tag.start);
      return tag.end;
    }
    switch (tag.kind) {
      case TagKind::kValue:
      case TagKind::kHtmlValue: AppendMade(ValueOf(tag)); return tag.end;
      case TagKind::kAction:
      case TagKind::kScript: AppendMade(CallMethod(page, tag)); return tag.end;
      case TagKind::kInclude: AppendMade(Include(tag)); return tag.end;
      case TagKind::kIf:
      case TagKind::kLoop: return ExpandBlock(page, tag);
      // Among others an "else" or an end that belongs to no block; it stays in the page.
      default: fOutput += page.substr(tag.start, tag.end - tag.start); return tag.end;
    }
  }

  // People write brackets in all kinds of texts, also visitors. Only those of the designer's own
  // files call something; others name a variable.
  bool MayRun(const PageTag& bracket) const {
    return fOrigin == TagOrigin::kFile ||
           ReadWebExpression(bracket.content).kind == WebExpressionKind::kVariable;
  }

  // Tags in it are expanded in the next pass.
  void AppendMade(const std::string& text) {
    // A "[" counts only while brackets are tags, the start of a comment in either case.
    fMadeTags |= text.find(fBrackets ? "[" : "<!--") != text.npos || text.find("<!--") != text.npos;
    fOutput += text;
  }

  void AppendUnclosed(const PageTag& tag) {
    // Indexed by the number of the TagKind, so the order here must follow that enum. Kinds beyond
    // the table get the dots alone.
    static constexpr std::string_view kNames[] = {"",         "ZvVAR",    "ZvHTMLVAR",
                                                  "ZvACTION", "ZvSCRIPT", "ZvINCLUDE"};
    const auto kind = static_cast<size_t>(tag.kind);
    if (kind != 0 && kind < std::size(kNames))
      fOutput += "&lt;!--" + std::string(kNames[kind]) + ' ';
    fOutput += "... : ";
    fOutput += WebEscapeHtml(MissingMessage("-->"));
  }

  std::string ValueOf(const PageTag& tag) {
    std::string_view text = tag.content;
    // TakeFormat shortens the text, so from here on it is the expression alone.
    const std::optional<std::string_view> format = TakeFormat(text);
    if (WithoutBlanksBehind(text).empty()) return {};
    const WebValue result = EvaluateTagExpression(text, fOrigin);
    if (!result.error.empty()) {
      // The brackets are written as entities, or the next pass would take the message for a tag.
      if (tag.isBracket)
        return "&#91;" + WebEscapeHtml(text) + "&#93;" + WebEscapeHtml(result.error);
      return ErrorText(tag.kind == TagKind::kHtmlValue ? "ZvHTMLVAR" : "ZvVAR", text, result.error);
    }
    if (result.value.type == kZvPicture) {
      if (!result.value.bytes.data) return {};
      // The page can only refer to a picture by an address, and one is made here for a field or a
      // variable. For the picture of another expression nothing is written.
      const WebExpression named = ReadWebExpression(text);
      if (named.kind == WebExpressionKind::kField) return WebImageTagForFieldPlain(named.field);
      return named.kind == WebExpressionKind::kVariable ? WebImageTagForVariable(named.variable)
                                                        : std::string();
    }
    const std::string value = FormatValueForPage(result.value, format);
    // This kind goes in unescaped, and the next pass expands the tags in it.
    if (tag.kind == TagKind::kHtmlValue) return value;
    // The content of a field comes from a record, so its first byte proves nothing and it is
    // escaped like other text.
    const bool isFragment =
        IsFragment(value) && ReadWebExpression(text).kind != WebExpressionKind::kField;
    return isFragment ? value.substr(1) : WebEscapeHtml(value);
  }

  // A piece of a page says so with its first byte. As long as no method of this process has made
  // that byte, it has come with a record or a file, and whoever has written that wants to run tags.
  static bool IsFragment(std::string_view value) {
    return gWebProcess->makesFragments && value.starts_with(kPageFragmentMark);
  }

  // Behind parentheses, and neither in others nor in quotes.
  static size_t FindFormat(std::string_view text) {
    // In "f(a;b);0" the ";" at 3 lies within parentheses and is passed over, and the one at 6 is
    // found. "a;b" has no format, as no parenthesis was closed before it.
    int depth = 0;
    bool isQuoted = false, hasClosed = false;
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '"') isQuoted = !isQuoted;
      if (isQuoted) continue;
      if (text[i] == ';' && depth == 0 && hasClosed) return i;
      depth += (text[i] == '(') - (text[i] == ')');
      hasClosed |= text[i] == ')';
    }
    return text.npos;
  }

  // "String(total);### ##0"
  static std::optional<std::string_view> TakeFormat(std::string_view& text) {
    constexpr size_t kLongest = 253;
    const size_t mark = FindFormat(text);
    // In "String(total);### ##0" the mark is at 13, and 7 bytes of format follow. When more than
    // 253 follow, the text stays whole, with its ";", and is evaluated like that.
    if (mark == text.npos || text.size() - mark - 1 > kLongest) return {};
    const std::string_view format = text.substr(mark + 1);
    text = text.substr(0, mark);
    return format;
  }

  static std::string CallMethod(std::string_view page, const PageTag& tag) {
    constexpr size_t kShortest = 17;
    const std::string_view whole = page.substr(tag.start, tag.end - tag.start);
    // Also keeps the subtraction below from wrapping around.
    if (whole.size() < kShortest) return {};
    std::string reply;
    // Takes off "<!--" in front and "-->" behind, 4 and 3 bytes: of a tag of 20 bytes, 13 are
    // left.
    WebExecuteMethod(whole.substr(4, whole.size() - 7), &reply);
    return IsFragment(reply) ? reply.substr(1) : WebEscapeHtml(reply);
  }

  std::string Include(const PageTag& tag) const {
    const std::string_view name = TrimHttpBlanks(tag.content).substr(0, 255);
    std::string text;
    // The text of a method has an empty path, and IncludePage then looks in the web folder only.
    if (!fIdentity.isIncluded && IncludePage(name, fIdentity.path, text)) return text;
    return ErrorText("ZvINCLUDE", name, TextOf(kPageNotIncludedText));
  }

  // Collects what the body shows, for RepeatForLoop to have before the first round. The views
  // point into the page, which Run leaves unchanged until Expand is done.
  ShownExpressions ExpressionsIn(std::string_view body) const {
    std::vector<std::string_view> expressions;
    size_t position = 0;
    while (const std::optional<PageTag> tag = FindPageTag(body, position, fBrackets)) {
      // Moved on before the switch, since a "continue" there goes straight to the next tag, while
      // a "break" only leaves the switch.
      position = tag->end;
      std::string_view text = tag->content;
      switch (tag->kind) {
        case TagKind::kValue:
        case TagKind::kHtmlValue: TakeFormat(text); break;
        case TagKind::kIf: text = WithoutBlanksBehind(text); break;
        case TagKind::kNone:
        case TagKind::kElse:
        case TagKind::kEndIf: continue;
        // What a method, an included page or an inner loop will use can't be read from this body,
        // so no list is given rather than one with gaps.
        default: return {};
      }
      if (!WithoutBlanksBehind(text).empty()) expressions.push_back(text);
    }
    return expressions;
  }

  size_t ExpandBlock(std::string_view page, const PageTag& tag) {
    const bool isLoop = tag.kind == TagKind::kLoop;
    const std::string_view name = isLoop ? "ZvLOOP" : "ZvIF";
    const std::string_view content = WithoutBlanksBehind(tag.content);
    const std::optional<PageBlock> block = FindBlock(page, tag, fBrackets);
    // Without its end the block is given up: the page goes on right behind the opening tag, and
    // what follows is expanded once like the rest.
    if (!block) {
      fOutput += ErrorText(name, content, MissingMessage(isLoop ? "ZvENDLOOP" : "ZvENDIF"));
      return tag.end;
    }
    if (isLoop) {
      const std::string_view body = page.substr(tag.end, block->end.start - tag.end);
      // Each round adds to the same fOutput. The answer turns false as soon as the page must end.
      const auto expand = [&] {
        Expand(body);
        return !MustEnd();
      };
      // The message comes behind the rounds that were already written.
      if (const int16_t error = RepeatForLoop(content, ExpressionsIn(body), expand))
        fOutput += ErrorText(name, content, LoopErrorText(error));
    } else {
      ExpandCondition(page, tag, *block);
    }
    return block->end.end;
  }

  void ExpandCondition(std::string_view page, const PageTag& tag, const PageBlock& block) {
    const std::string_view condition = WithoutBlanksBehind(tag.content);
    const WebValue result = EvaluateTagExpression(condition, fOrigin);
    // When the condition gives no Boolean, neither part is written.
    if (result.value.type != kZvBoolean) {
      if (!block.hasLoop) fOutput += ErrorText("ZvIF", condition, TextOf(kNeedsBooleanText));
      return;
    }
    // The first part ends at the "else", if there is one, or else at the end tag. Only the chosen
    // part is expanded, so methods called in the other one don't run.
    const size_t trueEnd = block.otherwise ? block.otherwise->start : block.end.start;
    if (result.value.boolean)
      Expand(page.substr(tag.end, trueEnd - tag.end));
    else if (block.otherwise)
      Expand(page.substr(block.otherwise->end, block.end.start - block.otherwise->end));
  }

  // Only a reference: the identity must live as long as the expander, which ExpandPageTags ensures
  // by using it up within one call.
  const PageIdentity& fIdentity;
  // Whether square brackets are tags as well as comments. It stays the same for all passes, even
  // if a method changes the setting meanwhile.
  const bool fBrackets;
  TagOrigin fOrigin = TagOrigin::kText;  // what the tags of a file have made is text, too
  std::string fOutput;
  bool fMadeTags = false;
  bool fHasUnclosed = false;  // which was told; later passes meet it again
};

}  // namespace

bool ExpandPageTags(std::string& page, const PageIdentity& identity) {
  return PageExpander(identity).Run(page);
}

}  // namespace zv
