#include "tools/formcomp/method_compiler.h"

#include <algorithm>
#include <array>

#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/published_arguments.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/scopes.h"
#include "tools/formcomp/source_lines.h"

namespace zv {
namespace {

constexpr size_t kLineOverhead = 18;  // the header of a line and the end of its tokens
constexpr size_t kMostLines = INT16_MAX;

using Tokens = std::vector<TokenRecord>;

Tokens TokensOfLine(Handle line) {
  Tokens tokens;
  for (int32_t at = 0; at < std::ssize(TokensOf(line));)
    ReadNextToken(line, tokens.emplace_back(), at);
  return tokens;
}

[[noreturn]] void FailAt(const SourcePlace& place, std::string_view sign, const char* fault) {
  throw SourceError(place, "\"" + std::string(sign) + "\" " + fault);
}

void RequireMeaning(const Tokens& tokens, const SourcePlace& place) {
  constexpr char kFault[] = "means nothing";
  for (size_t i = 0; i < tokens.size(); ++i) {
    // Whatever has no meaning becomes a variable, also what was meant as a command or a method.
    const bool isCalled =
        i > 0 && tokens[i].kind == kOpenParenthesis && tokens[i - 1].kind == kProcessVariable;
    if (isCalled) FailAt(place, tokens[i - 1].text.View(), kFault);
    if (tokens[i].kind == kUnresolvedText) FailAt(place, tokens[i].text.View(), kFault);
  }
  const uint8_t second = tokens.size() > 1 ? tokens[1].kind : uint8_t{kEndOfLine};
  const bool isAlone = second == kEndOfLine || second == kComment;
  if (isAlone && !tokens.empty() && tokens[0].kind == kProcessVariable)
    FailAt(place, tokens[0].text.View(), kFault);
}

// The interpreter finds these, too, but only when a run comes to them.
void RequireBrackets(const Tokens& tokens, const SourcePlace& place) {
  static constexpr struct {
    uint8_t open, close;
    Symbol openSign, closeSign;
  } kPairs[] = {
      {kOpenParenthesis, kCloseParenthesis, kOpenParenthesisSymbol, kCloseParenthesisSymbol},
      {kOpenBrace, kCloseBrace, kOpenBraceSymbol, kCloseBraceSymbol},
      {kOpenCharacterIndex, kCloseCharacterIndex, kOpenCharacterSymbol, kCloseCharacterSymbol}};
  for (const auto& pair : kPairs) {
    int depth = 0;
    for (const TokenRecord& token : tokens) {
      depth += (token.kind == pair.open) - (token.kind == pair.close);
      if (depth < 0) FailAt(place, SymbolText(pair.closeSign), "has no beginning");
    }
    if (depth > 0) FailAt(place, SymbolText(pair.openSign), "has no end");
  }
}

void RequireAssignment(const Tokens& tokens, const SourcePlace& place) {
  constexpr std::array<uint8_t, 6> kPlaces = {kProcessVariable,      kLocalVariable,
                                              kInterprocessVariable, kNamedVariable,
                                              kParameterToken,       kFieldToken};
  const bool hasPlace = !tokens.empty() && std::ranges::count(kPlaces, tokens[0].kind) > 0;
  if (hasPlace && std::ranges::count(tokens, kAssignment, &TokenRecord::kind) == 0)
    FailAt(place, SymbolText(kAssignmentSymbol), "is missing");
}

void RequireDates(const Tokens& tokens, const SourcePlace& place) {
  for (const TokenRecord& token : tokens) {
    if (token.kind == kLiteralToken && token.literal == kZvDate && !IsValidDate(token.date))
      throw SourceError(place, "there is no such date: the month comes first, then day and year");
  }
}

int16_t OpenResources(const std::string& path) {
  FSRef file;
  HFSUniStr255 fork;
  FSGetDataForkName(&fork);
  int16_t number = 0;
  if (FSPathMakeRef(path, &file) != 0 || FSOpenResourceFile(file, fork, kPermRead, &number) != 0)
    throw std::runtime_error(path + ": no sound resource file");
  return number;
}

// Blocks that aren't closed would end the method where they begin.
class OpenBlocks {
 public:
  void Follow(Handle line, const SourcePlace& place) {
    int32_t start = 0;
    TokenRecord first;
    ReadNextToken(line, first, start);
    for (const auto& [begin, middle, end, name] : kBlocks) {
      if (first.kind == begin) fOpen.push_back({begin, name, place});
      if (first.kind != middle && first.kind != end) continue;
      const bool isOpen = !fOpen.empty() && fOpen.back().begin == begin;
      const bool isElseOfCase =
          first.kind == kElse && !fOpen.empty() && fOpen.back().begin == kCaseOf;
      if (!isOpen && !isElseOfCase)
        throw SourceError(place, std::string("this belongs to no \"") + name + "\"");
      if (first.kind == end) fOpen.pop_back();
    }
  }
  void ExpectNone() const {
    if (fOpen.empty()) return;
    throw SourceError(fOpen.back().place, std::string("\"") + fOpen.back().name + "\" has no end");
  }

 private:
  struct Block {
    uint8_t begin, middle, end;
    const char* name;
  };
  static constexpr Block kBlocks[] = {{kIf, kElse, kEndIf, "If"},
                                      {kCaseOf, kCase, kEndCase, "Case of"},
                                      {kWhile, kEndWhile, kEndWhile, "While"},
                                      {kFor, kEndFor, kEndFor, "For"},
                                      {kRepeat, kUntil, kUntil, "Repeat"}};
  struct Open {
    uint8_t begin;
    const char* name;
    SourcePlace place;
  };
  std::vector<Open> fOpen;
};

void AppendLine(const std::string& text, const SourcePlace& place, OpenBlocks& blocks,
                ByteWriter& code) {
  const OwnedHandle line = NewTokenStream();
  if (!line || !TokenizeLine({}, line.get(), ToProgramText(text, place), TextEscapes::kRead))
    throw SourceError(place, "the line is too long");
  blocks.Follow(line.get(), place);
  const Tokens tokens = TokensOfLine(line.get());
  RequireMeaning(tokens, place);
  RequireBrackets(tokens, place);
  RequireAssignment(tokens, place);
  RequireDates(tokens, place);
  const size_t length =
      static_cast<size_t>(HPtr<TokenStreamHeader>(line.get())->usedLength) + kLineOverhead;
  code.U16(static_cast<uint16_t>(length));
  code.Bytes(*line, length);
}

}  // namespace

void OpenLanguage(const std::string& path) {
  OpenResources(path);
  BuildCommandLists();
}

void OpenPlugin(const std::string& path) {
  const StResFile language(CurResFile());
  const int16_t file = OpenResources(path);
  const std::optional<PluginDefinition> plugin = ReadPluginDefinition();
  if (!plugin) throw std::runtime_error(path + ": not the resources of a plug-in");
  if (!plugin->faults.empty())
    throw std::runtime_error(path + ": the command " +
                             std::string(plugin->faults[0].command.View()) + " is not sound");
  AddPluginNames(*plugin, file);
  LoadPluginConstants(file);
}

bool GiveMethod(FormDescription& form, std::string_view object, int16_t id) {
  bool isFound = false;
  for (auto& page : form.pages)
    ForEachItem(page, [&](FormItem& item) {
      if (item.name != object) return;
      item.methodId = id;
      isFound = true;
    });
  return isFound;
}

std::string CompileMethod(const FormMethod& method) {
  if (method.lines.size() > kMostLines) throw SourceError(method.place, "the method is too long");
  ByteWriter code;
  code.Zeros(4 * sizeof(uint16_t));  // no editor has shown it
  code.U16(static_cast<uint16_t>(-static_cast<int>(method.lines.size())));
  SourcePlace place = method.place;
  OpenBlocks blocks;
  std::string faults;
  for (const std::string& text : method.lines) {
    ++place.line;
    try {
      AppendLine(text, place, blocks, code);
    } catch (const SourceError& fault) {
      faults += (faults.empty() ? "" : "\n") + std::string(fault.what());
    }
  }
  if (!faults.empty()) throw MethodFaults(faults);
  blocks.ExpectNone();
  return std::string(code.View());
}

std::string ArgumentsOfMethod(const FormMethod& method) {
  MethodScanner scanner;
  SourcePlace place = method.place;
  for (const std::string& text : method.lines) {
    ++place.line;
    const OwnedHandle line = NewTokenStream();
    if (line && TokenizeLine({}, line.get(), ToProgramText(text, place), TextEscapes::kRead))
      scanner.TakeLine(TokensOf(line.get()));
  }
  return SavePublishedArguments(scanner.Arguments());
}

std::vector<std::string> MethodText(std::string_view code) {
  ByteReader bytes(code);
  bytes.Skip(4 * sizeof(uint16_t));
  std::vector<std::string> lines;
  for (int count = std::abs(bytes.S16()); count > 0 && bytes.Ok(); --count) {
    const std::string_view tokens = bytes.Bytes(bytes.U16());
    if (tokens.size() < kLineOverhead) bytes.Fail();
    if (!bytes.Ok()) break;
    const OwnedHandle line(NewHandleOf(tokens.data(), static_cast<int32_t>(tokens.size())));
    lines.push_back(TokensToText({}, line.get()).text);
  }
  if (!bytes.Ok()) throw std::runtime_error("a method is damaged");
  return lines;
}

}  // namespace zv
