#include "tools/check_unused/unread_members.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <span>
#include <utility>

namespace zv {
namespace {

bool IsWordChar(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }
// 1'000
bool IsInNumber(std::string_view token, size_t at) {
  return token[at] == '\'' && std::isdigit(static_cast<unsigned char>(token[0]));
}
bool IsWord(std::string_view token) { return !token.empty() && IsWordChar(token[0]); }

// Without comments, texts and lines for the preprocessor. Of signs only "==", "::" and "->" are
// longer than one character.
std::vector<std::string_view> TokensOf(std::string_view text) {
  std::vector<std::string_view> tokens;
  bool isLineStart = true;
  for (size_t at = 0; at < text.size();) {
    const char c = text[at];
    const std::string_view rest = text.substr(at);
    size_t length = 1;
    if (c == '\n') {
      isLineStart = true;
    } else if (rest.starts_with("//") || (c == '#' && isLineStart)) {
      length = std::min(rest.find('\n'), rest.size());
    } else if (rest.starts_with("/*")) {
      length = std::min(rest.find("*/"), rest.size() - 2) + 2;
    } else if (rest.starts_with("R\"")) {
      const std::string end = ")" + std::string(rest.substr(2, rest.find('(') - 2)) + "\"";
      length = std::min(rest.find(end), rest.size() - end.size()) + end.size();
    } else if (c == '"' || c == '\'') {
      while (length < rest.size() && rest[length] != c) length += rest[length] == '\\' ? 2 : 1;
      ++length;
    } else if (!std::isspace(static_cast<unsigned char>(c))) {
      if (IsWordChar(c))
        while (length < rest.size() && (IsWordChar(rest[length]) || IsInNumber(rest, length)))
          ++length;
      else if (rest.starts_with("==") || rest.starts_with("::") || rest.starts_with("->"))
        length = 2;
      tokens.push_back(rest.substr(0, length));
      isLineStart = false;
    }
    at += length;
  }
  return tokens;
}

}  // namespace

class MemberScan::Reader {
 public:
  Reader(MemberScan& scan, const std::string& path, std::string_view text)
      : fScan(scan), fPath(path), fTokens(TokensOf(text)) {}

  void Read() {
    for (size_t at = 0; at < fTokens.size();) at = ReadStatement(at, {});
  }

 private:
  std::string_view At(size_t at) const {
    return at < fTokens.size() ? fTokens[at] : std::string_view();
  }

  // From a bracket to behind the one that closes it.
  size_t Behind(size_t at) const {
    int depth = 0;
    do {
      const std::string_view token = At(at++);
      depth += token == "{" || token == "(" || token == "[";
      depth -= token == "}" || token == ")" || token == "]";
    } while (depth > 0 && at < fTokens.size());
    return at;
  }

  // `owner`: the class that it belongs to; empty: none. Answers where the next one begins.
  size_t ReadStatement(size_t start, std::string_view owner) {
    size_t end = start, body = 0;
    for (; end < fTokens.size() && At(end) != ";" && At(end) != "}"; ++end) {
      if (At(end) == "(" || At(end) == "[") end = Behind(end) - 1;
      if (At(end) != "{") continue;
      body = end;
      end = Behind(end);
      const bool goesOn = At(end) == ";" || At(end) == ",";  // values of members
      if (!goesOn) break;
      --end;
    }
    const auto head = std::span(fTokens).subspan(start, body > start ? body - start : 0);
    const auto has = [head](std::string_view token) {
      return std::ranges::find(head, token) != head.end();
    };
    const auto keyword = std::ranges::find_if(
        head, [](std::string_view token) { return token == "struct" || token == "class"; });
    const bool isClass = keyword != head.end() && !has("(") && !has("=") && !has("enum");
    const bool isNamespace = has("namespace");
    if (isClass || isNamespace) {
      const std::string_view name = isClass ? *(keyword + 1) : std::string_view();
      size_t at = body + 1;
      while (at < fTokens.size() && At(at) != "}") at = ReadStatement(at, name);
      return at + 1;
    }
    if (end == start) return end + 1;
    if (owner.empty() || !ReadMembers(start, end, owner)) NoteUses(start, end);
    return At(end) == ";" ? end + 1 : end;
  }

  // False: it declares something else.
  bool ReadMembers(size_t start, size_t end, std::string_view owner) {
    constexpr std::array<std::string_view, 8> kOthers = {
        "using", "static", "friend", "enum", "template", "operator", "typedef", "virtual"};
    while (At(start + 1) == ":") start += 2;  // "private:"
    std::vector<size_t> names;
    int angles = 0;
    bool isValue = false;
    const auto statement = std::span(fTokens).subspan(start, end - start);
    const auto has = [statement](std::string_view token) {
      return std::ranges::find(statement, token) != statement.end();
    };
    if (has("operator") && has("default")) fScan.fWhole.insert(std::string(owner));  // compares all
    for (size_t at = start; at < end; ++at) {
      const std::string_view token = At(at), next = At(at + 1);
      if (std::ranges::find(kOthers, token) != kOthers.end()) return false;
      if (!isValue) angles += (token == "<") - (token == ">");
      if (token == "(" && !isValue && angles == 0) return false;
      if (angles > 0) continue;
      const bool isName =
          !isValue && at > start && IsWord(token) && At(at - 1) != "::" &&
          (next == ";" || next == "," || next == "=" || next == "{" || next == "[" || next == ":");
      if (isName) names.push_back(at);
      isValue = token == "," ? false : isValue || token == "=" || token == "{" || token == ":";
      if (token == "{" || token == "(" || token == "[") {
        const size_t behind = Behind(at);
        NoteUses(at, behind);
        at = behind - 1;
      }
    }
    for (const size_t at : names)
      fScan.fMembers.push_back({{std::string(At(at)), fPath}, std::string(owner)});
    return !names.empty();
  }

  void NoteUses(size_t start, size_t end) {
    for (size_t at = start; at < end; ++at) {
      const std::string_view token = At(at), next = At(at + 1), before = at > 0 ? At(at - 1) : "";
      if (!IsWord(token)) continue;
      if (token == "sizeof") fScan.fWhole.insert(std::string(At(at + 2)));
      const bool isInitialised =
          token[0] == 'f' && (next == "(" || next == "{") && (before == ":" || before == ",");
      if (next != "=" && !isInitialised) fScan.fRead.insert(std::string(token));
    }
  }

  MemberScan& fScan;
  const std::string& fPath;
  const std::vector<std::string_view> fTokens;
};

void MemberScan::AddSource(const std::string& path, std::string_view text) {
  Reader(*this, path, text).Read();
}

std::vector<MemberScan::Member> MemberScan::FindUnread() const {
  std::vector<Member> unread;
  for (const Declared& member : fMembers)
    if (!fRead.contains(member.name) && !fWhole.contains(member.owner)) unread.push_back(member);
  return unread;
}

}  // namespace zv
