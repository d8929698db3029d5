/*
 * Reads macros out of the text of a file and divides their bodies into plain text and marks to be
 * filled in later. ReadMacros makes all line ends returns and walks from one element to the next;
 * AddMacro takes the attributes and the body of each, and DivideText cuts the body into pieces.
 * The reader is a plain search for tags and no XML parser: it knows no entities, and what it
 * doesn't recognize within a body stays text. The macros hold copies, so nothing points into the
 * text once it is read.
 */
#include "design/methodeditor/macro_files.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "resources/design/method_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Entries without a third field have an empty `number`, which tells MarkAt to look for no
// attribute.
constexpr struct {
  TextId word;
  MacroPart part;
  TextId number = {};  // the attribute that it may have
} kMarks[] = {{kSelectionMarkText, MacroPart::kSelection},
              {kCaretMarkText, MacroPart::kCaret},
              {kUserMarkText, MacroPart::kUser},
              {kLoginMarkText, MacroPart::kLogin},
              {kDateMarkText, MacroPart::kDate, kFormatAttributeText},
              {kTimeMarkText, MacroPart::kTime, kFormatAttributeText},
              {kMethodNameMarkText, MacroPart::kMethodName},
              {kClipboardMarkText, MacroPart::kClipboard, kNumberAttributeText}};

// Line feeds are missing because WithReturns has replaced them before anything is searched.
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

// "<name>", "<name a="b">", "<name/>".
struct Tag {
  size_t start = std::string_view::npos, end = 0;
  std::string_view attributes;
  explicit operator bool() const { return start != std::string_view::npos; }
};

// The tag that begins at the place, if there is one of this name.
Tag TagAt(std::string_view text, size_t start, std::string_view name, std::string_view ending) {
  if (!text.substr(start + 1).starts_with(name)) return {};
  const size_t behindName = start + 1 + name.size(), end = text.find(ending, behindName);
  if (end == text.npos) return {};
  const std::string_view attributes = text.substr(behindName, end - behindName);
  // Else a longer name that begins with this one would be taken for it.
  if (!attributes.empty() && !IsBlank(attributes[0])) return {};
  // The ending that was found then belongs to a later tag. It also means that no attribute may
  // hold this character.
  if (attributes.find('<') != attributes.npos) return {};
  return {start, end + ending.size(), attributes};
}

Tag FindTag(std::string_view text, size_t from, std::string_view name, std::string_view ending) {
  for (size_t at = text.find('<', from); at != text.npos; at = text.find('<', at + 1))
    if (const Tag tag = TagAt(text, at, name, ending)) return tag;
  return {};
}

// What stands between the tags of an element.
struct Element {
  Tag start;
  std::string_view content;
  size_t end = 0;  // behind it
  explicit operator bool() const { return static_cast<bool>(start); }
};
// The first closing tag behind the start ends the element, so one can't hold another of the same
// name. If either tag is missing, the answer is empty.
Element FindElement(std::string_view text, size_t from, const std::string& name) {
  const std::string closing = "</" + name + ">";
  const Tag start = FindTag(text, from, name, ">");
  const size_t end = start ? text.find(closing, start.end) : text.npos;
  if (end == text.npos) return {};
  return {start, text.substr(start.end, end - start.end), end + closing.size()};
}

std::optional<std::string> AttributeOf(std::string_view attributes, TextId word) {
  const std::string opening = TextOf(word) + "=\"";
  for (size_t at = attributes.find(opening); at != attributes.npos;
       at = attributes.find(opening, at + 1)) {
    // The word must stand at the beginning or behind a blank, or "name" would be found at the end
    // of "surname". The search goes on behind such a hit.
    if (at > 0 && !IsBlank(attributes[at - 1])) continue;
    const std::string_view value = attributes.substr(at + opening.size());
    // Without a closing quote find answers npos, and the value is all that is left.
    return std::string(value.substr(0, value.find('"')));
  }
  return std::nullopt;
}
// from_chars leaves the number alone when it can't read one, so a missing attribute, an empty one
// or letters give 0. It stops at the first character that is no digit: "7x" gives 7.
int32_t NumberOf(std::string_view attributes, TextId word) {
  const std::string text = AttributeOf(attributes, word).value_or("");
  int32_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}
// A missing attribute counts as true. Any other spelling, such as "True", is false.
bool IsTrue(std::string_view attributes, TextId word) {
  const std::string text = AttributeOf(attributes, word).value_or("true");
  return text == "true" || text == "TRUE" || text == "1";
}

std::optional<MacroPiece> MarkAt(std::string_view text, size_t start, size_t& end) {
  for (const auto& mark : kMarks) {
    const Tag tag = TagAt(text, start, TextOf(mark.word), "/>");
    if (!tag) continue;
    end = tag.end;
    return MacroPiece{mark.part, mark.number ? NumberOf(tag.attributes, mark.number) : 0, {}};
  }
  return std::nullopt;
}

// `copied` is the place up to which the text has been taken over. Take "a", a mark of 4 characters
// and "b": the mark is found at 1, "a" is copied, `copied` becomes 5, and the last call adds "b".
// A "<" that begins no known mark is passed over and goes along with the text around it.
MacroText DivideText(std::string_view text) {
  MacroText pieces;
  size_t copied = 0;
  const auto copyTo = [&](size_t end) {
    if (end > copied) pieces.push_back({.text = std::string(text.substr(copied, end - copied))});
  };
  for (size_t at = text.find('<'); at != text.npos; at = text.find('<', std::max(copied, at + 1))) {
    size_t end = 0;
    std::optional<MacroPiece> mark = MarkAt(text, at, end);
    if (!mark) continue;
    copyTo(at);
    copied = end;
    pieces.push_back(std::move(*mark));
  }
  copyTo(text.size());
  return pieces;
}

bool HasSelection(const MacroText& text) {
  return std::ranges::find(text, MacroPart::kSelection, &MacroPiece::part) != text.end();
}

void AddMacro(const Element& element, ME_MacroArray& macros) {
  const std::string_view attributes = element.start.attributes;
  ME_Macro macro;
  macro.name = AttributeOf(attributes, kNameAttributeText).value_or("");
  // A name that was broken over two lines becomes one line again.
  std::erase(macro.name, '\r');
  macro.abbreviation = AttributeOf(attributes, kShortAttributeText).value_or("");
  if (macro.abbreviation.empty()) macro.abbreviation = macro.name;
  std::string_view body = FindElement(element.content, 0, TextOf(kTextElementText)).content;
  // One return at either end goes, so the body may stand on lines of its own between its tags.
  // Further ones belong to the macro. A body that was nothing but a return is empty by now and is
  // dropped below.
  if (body.starts_with('\r')) body.remove_prefix(1);
  if (body.ends_with('\r')) body.remove_suffix(1);
  if (macro.name.empty() || body.empty()) return;

  // The first such element is the code. A second one would stay plain text in `behind`.
  if (const Element code = FindElement(body, 0, "METHOD")) {
    macro.hasCode = true;
    macro.before = DivideText(body.substr(0, code.start.start));
    macro.code = DivideText(code.content);
    macro.behind = DivideText(body.substr(code.end));
  } else {
    macro.before = DivideText(body);
  }
  // What is selected would be gone before a name is typed.
  const bool usesSelection =
      HasSelection(macro.before) || HasSelection(macro.code) || HasSelection(macro.behind);
  macro.isInMenus = IsTrue(attributes, kMenuAttributeText);
  macro.isOffered = !usesSelection && IsTrue(attributes, kTipAttributeText);
  macros.push_back(std::move(macro));
}

// Return and line feed together become one return, and a line feed alone becomes one, too:
// "a\r\nb\nc" gives "a\rb\rc".
std::string WithReturns(std::string_view text) {
  std::string lines;
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] != '\n' || i == 0 || text[i - 1] != '\r') lines += text[i] == '\n' ? '\r' : text[i];
  return lines;
}

}  // namespace

ME_MacroArray ReadMacros(std::string_view text) {
  const std::string lines = WithReturns(text);
  ME_MacroArray macros;
  size_t at = 0;
  while (const Element element = FindElement(lines, at, TextOf(kMacroElementText))) {
    AddMacro(element, macros);
    at = element.end;
  }
  return macros;
}

// The mark must be written without blanks or attributes to be found. The answer is its place in
// the text after it has been taken out, which is where the caret belongs.
size_t TakeCaretMark(std::string& text) {
  const std::string mark = "<" + TextOf(kCaretMarkText) + "/>";
  const size_t place = text.rfind(mark);
  if (place != text.npos) text.erase(place, mark.size());
  return place;
}

}  // namespace zv
